// Small copies of pictures, for lists that show many of them.

import { files } from "../storage/files";

/** Writes a copy of this height. Answers false, without decoding the picture, if `mayDecode` refuses its bytes. */
export async function makeThumbnail(
  path: string,
  to: string,
  height: number,
  mayDecode: (bytes: Uint8Array) => boolean,
): Promise<boolean> {
  const file = await (await fetch(files.pageAddress(path))).blob();
  if (!mayDecode(new Uint8Array(await file.arrayBuffer()))) return false;
  const picture = await createImageBitmap(file, {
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
  return true;
}
