// Small copies of pictures, for lists that show many of them.

import { files } from "../storage/files";

/** Writes a copy of this height. `address` is one that the page can load. */
export async function makeThumbnail(address: string, to: string, height: number): Promise<void> {
  const reply = await fetch(address);
  const picture = await createImageBitmap(await reply.blob(), {
    resizeHeight: height,
    resizeQuality: "medium",
  });
  const canvas = new OffscreenCanvas(picture.width, picture.height);
  const context = canvas.getContext("2d");
  if (!context) throw new Error("No canvas");
  // JPEG has no transparency: transparent areas would turn black.
  context.fillStyle = "white";
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.drawImage(picture, 0, 0);
  picture.close();
  await files.write(to, await canvas.convertToBlob({ type: "image/jpeg", quality: 0.8 }));
}
