// Light copies of pictures that the app's window cannot show, or not without standing still.

import { drawAnew, mostReadable, UnreadablePicture } from "@/device/pictures/drawAnew";
import { files } from "@/device/storage/files";
import { imageSize } from "@/kit/text/pictureHeader";
import { createQueue } from "@/kit/util/serialQueue";

/** Enough to hold the size, behind a photo's other details. */
const HEAD = 1_000_000;

/** In milliseconds. A scan takes some seconds on a slow device; a drawing shows at once, or perhaps never. */
const PATIENCE = 40_000;
const PATIENCE_FOR_DRAWINGS = 8_000;

// One at a time: browsers have a single process for them, and a picture that never gets ready would hold up the others.
const inTurn = createQueue();

/** Writes a copy with at most so many pixels. Rejects with an `UnreadablePicture` if the picture cannot be drawn. */
export function makeLightCopy(picture: string, copy: string, mostPixels: number): Promise<void> {
  return inTurn(async () => {
    const size = imageSize(await files.readBytes(picture, 0, HEAD));
    if (size && size.width * size.height > mostReadable)
      throw new UnreadablePicture(`A picture of ${size.width} × ${size.height} pixels`);
    // Both sides are rounded, and the copy must not be too large again.
    await drawAnew(picture, copy, 0.99 * mostPixels, size ? PATIENCE : PATIENCE_FOR_DRAWINGS);
  });
}
