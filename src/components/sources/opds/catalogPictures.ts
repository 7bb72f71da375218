// A catalogue's pictures are looked at before the app's window shows them: a heavy one would hold it up, for seconds or
// for good.

import { utf8ToBytes } from "@noble/hashes/utils.js";
import { isDecodedOutside } from "@/device/pictures/picture";
import { type CatalogAuth, hasCredentials } from "@/kit/opds/catalogAuth";
import { fetchPicture } from "@/kit/opds/opdsClient";
import { base64ToArrayBuffer } from "@/kit/util/base64";
import { createQueue } from "@/kit/util/serialQueue";
import { smallCoverUrl } from "@/services/library/smallCover";

/** A browser has six connections to the device host, and the rest of the app needs some, too. */
const lanes = [createQueue(), createQueue(), createQueue()] as const;
let next = 0;

/** Whether the picture's own address can be shown. */
export const isShownAsIs = (src: string, auth: CatalogAuth): boolean =>
  isDecodedOutside && (src.startsWith("data:image/") || (isOnWeb(src) && !hasCredentials(auth)));

const isOnWeb = (src: string) => /^https?:/i.test(src);

/** Answers a data URL; "" if there is no picture, or `isWanted` denies it when its turn has come. */
export async function showablePicture(
  src: string,
  auth: CatalogAuth,
  isWanted: () => boolean,
): Promise<string> {
  const [, type, base64, text = ""] = /^data:(image\/[^;,]+)[^,]*?(;base64)?,(.*)$/s.exec(src) ?? [];
  if (type) {
    const bytes = base64 ? new Uint8Array(base64ToArrayBuffer(text)) : utf8ToBytes(decodeURIComponent(text));
    return smallCoverUrl(bytes, type);
  }
  if (!isOnWeb(src)) return "";
  next = (next + 1) % lanes.length;
  const found = await lanes[next]?.(() => (isWanted() ? fetchPicture(src, auth) : undefined));
  return found && isWanted() ? smallCoverUrl(found.bytes, found.type) : "";
}
