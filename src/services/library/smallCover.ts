// Covers are made small before they are stored: they are synced, and lists show many of them at once.

import { cacheDirectory, files } from "@/device/storage/files";
import { createKey } from "@/kit/records/recordKey";
import { isLightPicture, lightCover } from "@/kit/text/pictureHeader";
import { arrayBufferToBase64, base64ToArrayBuffer } from "@/kit/util/base64";
import { makeLightCopy } from "../display/lightPicture";

/** As large as those that the reader engine makes of a book. */
const COVER_PIXELS = 1600 * 1100;

const temporaryPicture = () => files.join(cacheDirectory, "temp", `${createKey()}.jpg`);

/** Calls `use` with the picture's file or, if it is too large for a cover, with a small copy. Rejects if it is none. */
export async function withSmallCover<Result>(
  picture: string,
  use: (cover: string) => Promise<Result>,
): Promise<Result> {
  if (isLightPicture(await files.readBytes(picture), lightCover)) return use(picture);
  const copy = temporaryPicture();
  try {
    await makeLightCopy(picture, copy, COVER_PIXELS);
    return await use(copy);
  } finally {
    await files.remove(copy);
  }
}

/** The same for a data URL. A book whose picture cannot be drawn gets no cover. */
export async function smallCoverUrl(cover: string): Promise<string> {
  const bytes = new Uint8Array(base64ToArrayBuffer(cover.slice(cover.indexOf(",") + 1)));
  if (isLightPicture(bytes, lightCover)) return cover;
  const picture = temporaryPicture();
  try {
    await files.write(picture, bytes);
    return await withSmallCover(
      picture,
      async (copy) => `data:image/jpeg;base64,${arrayBufferToBase64(await files.readBytes(copy))}`,
    );
  } catch (error) {
    console.warn("The book gets no cover", error);
    return "";
  } finally {
    await files.remove(picture);
  }
}
