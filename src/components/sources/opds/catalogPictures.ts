// A catalogue's pictures are looked at before the app's window shows them: a heavy one would hold it up, for seconds or
// for good.

import { utf8ToBytes } from "@noble/hashes/utils.js";
import { isDecodedOutside } from "@/device/pictures/picture";
import { type CatalogAuth, hasCredentials } from "@/kit/opds/catalogAuth";
import { fetchPicture } from "@/kit/opds/opdsClient";
import { base64ToArrayBuffer } from "@/kit/util/base64";
import { smallCoverUrl } from "@/services/library/smallCover";

/** A browser has six connections to the device host, and the rest of the app needs some, too. */
let freeLanes = 3;
/** A list's pictures wait in its order: the rows in sight ask first. */
const waiting: (() => void)[] = [];

/** Whether the picture's own address can be shown. */
export const isShownAsIs = (src: string, auth: CatalogAuth): boolean =>
  isDecodedOutside && (src.startsWith("data:image/") || (isOnWeb(src) && !hasCredentials(auth)));

const isOnWeb = (src: string) => /^https?:/i.test(src);

/**
 * Answers a data URL; "" if there is no picture, or `isWanted` denies it when its turn has come. One that `goesFirst`
 * does not wait for those that have not begun.
 */
export async function showablePicture(
  src: string,
  auth: CatalogAuth,
  isWanted: () => boolean,
  goesFirst = false,
): Promise<string> {
  const [, type, base64, text = ""] = /^data:(image\/[^;,]+)[^,]*?(;base64)?,(.*)$/s.exec(src) ?? [];
  if (type) {
    const bytes = base64 ? new Uint8Array(base64ToArrayBuffer(text)) : utf8ToBytes(decodeURIComponent(text));
    return smallCoverUrl(bytes, type);
  }
  if (!isOnWeb(src)) return "";
  if (freeLanes > 0) freeLanes -= 1;
  else await new Promise<void>((start) => (goesFirst ? waiting.unshift(start) : waiting.push(start)));
  try {
    const found = isWanted() ? await fetchPicture(src, auth) : undefined;
    return found && isWanted() ? smallCoverUrl(found.bytes, found.type) : "";
  } finally {
    const start = waiting.shift();
    if (start) start();
    else freeLanes += 1;
  }
}
