// OCR of scanned pages by the account server.

import { pdfPages } from "@/device/pages/pdfPages";
import { files } from "@/device/storage/files";
import { getPdfPassword } from "@/kit/library/bookKind";
import type { Book } from "@/kit/records/records";
import { isRateLimitedResult } from "@/kit/text/textAnalysis";
import { arrayBufferToBase64 } from "@/kit/util/base64";
import { dig } from "@/kit/util/dig";
import { getMimeType } from "@/kit/util/mimeTypes";
import { getOcrResult } from "@/services/account/readerApi";
import { bookPath } from "@/services/library/libraryFolders";
import { readCache, writeCache } from "./cacheFile";

/**
 * A stored rate-limit notice counts as a miss, so the page can be recognised again later.
 */
export async function loadOcrCache(book: Book, index: number): Promise<string | undefined> {
  const text = dig(await readCache("ocr", `${book.key}_${index}`), "text");
  return typeof text === "string" && !isRateLimitedResult(text) ? text : undefined;
}

/** "" for a blank page, undefined after a failure. */
export async function recognisePage(book: Book, index: number): Promise<string | undefined> {
  // Rendering leaves a picture file, which the next line removes even if reading it fails. Its
  // extension gives the MIME type of the data URL.
  const picture = await pdfPages.render(bookPath(book), index, 1.4, getPdfPassword(book));
  const bytes = await files.readBytes(picture).finally(() => files.remove(picture));
  const type = getMimeType(picture.slice(picture.lastIndexOf(".") + 1));
  const text = (await getOcrResult(`data:${type};base64,${arrayBufferToBase64(bytes)}`)).data?.text;
  // Neither an empty result nor a rate-limit notice is cached, though both are returned. A blank
  // page is therefore sent to the server again on the next call.
  if (text && !isRateLimitedResult(text)) await writeCache("ocr", `${book.key}_${index}`, { text });
  return text;
}
