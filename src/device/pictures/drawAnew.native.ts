// Pictures from outside, made smaller by the system's own decoder.

import { File } from "expo-file-system";
import { ImageManipulator, SaveFormat } from "expo-image-manipulator";
import { files } from "../storage/files";

/** So many pixels fit into the memory, which takes 4 bytes for each. */
export const mostReadable = 100_000_000;

/** The picture cannot be drawn, now or later. */
export class UnreadablePicture extends Error {}

/**
 * Writes a copy of a picture that every window can show. It has at most so many pixels, and is never enlarged. The
 * system's decoder knows no drawings, so it always comes to an end.
 */
export async function drawAnew(path: string, to: string, mostPixels: number): Promise<void> {
  const drawn = await (async () => {
    const whole = await ImageManipulator.manipulate(files.pageAddress(path)).renderAsync();
    const scale = Math.sqrt(mostPixels / (whole.width * whole.height));
    const picture =
      scale < 1
        ? await ImageManipulator.manipulate(whole)
            .resize({ width: Math.round(whole.width * scale) })
            .renderAsync()
        : whole;
    return picture.saveAsync({ compress: 0.85, format: SaveFormat.JPEG });
  })().catch((error) => {
    throw new UnreadablePicture(String(error));
  });
  await files.copy(drawn.uri, to);
  new File(drawn.uri).delete();
}
