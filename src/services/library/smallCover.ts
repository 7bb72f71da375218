// Covers are made small before they are stored: they are synced, and lists show many of them at once.

import { cacheDirectory, files } from "@/device/storage/files";
import { createKey } from "@/kit/records/recordKey";
import { isLightPicture, lightCover } from "@/kit/text/pictureHeader";
import { arrayBufferToBase64 } from "@/kit/util/base64";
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

/** The same as a data URL. It is empty if the picture cannot be drawn: the book is added without a cover then. */
export async function smallCoverUrl(bytes: Uint8Array, type: string): Promise<string> {
  const urlOf = (cover: Uint8Array, coverType: string) =>
    `data:${coverType};base64,${arrayBufferToBase64(cover)}`;
  if (isLightPicture(bytes, lightCover)) return urlOf(bytes, type);
  const picture = temporaryPicture();
  try {
    await files.write(picture, new Uint8Array(bytes));
    return await withSmallCover(picture, async (copy) => urlOf(await files.readBytes(copy), "image/jpeg"));
  } catch (error) {
    console.warn("The book gets no cover", error);
    return "";
  } finally {
    await files.remove(picture);
  }
}
