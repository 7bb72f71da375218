// Importing a file into the library: reads its metadata and its cover. The app sends one file at a time and expects
// exactly one answer for each.

import { withShortTexts } from "../src/kit/text/bookTexts";
import { coverUrl } from "./book/cover";
import { openBook } from "./book/open";
import { post, postError } from "./host";
import type { BookInfo, PavrikGlobal } from "./protocol";
import { inTime } from "./timeLimit";

/**
 * Success and failure, a timeout included, lead to one message each. The abort in `finally` runs
 * in both cases and closes the book that `readInfo` opened.
 */
export const addMobileBook: PavrikGlobal["BookHelper"]["addMobileBook"] = async (url, bookName, ...rest) => {
  const stop = new AbortController();
  try {
    post({ event: "metadata", ...(await inTime(readInfo(stop.signal, url, bookName, ...rest))) });
  } catch (error) {
    postError(error);
  } finally {
    stop.abort();
  }
};

/**
 * Outlives a single import, so that keys keep rising from one file to the next.
 */
let lastKey = 0;

async function readInfo(
  signal: AbortSignal,
  url: string,
  bookName: string,
  extension: string,
  md5: string,
  size: number,
  path: string,
  parserRegex: string,
): Promise<{ bookInfo: BookInfo; isIncomplete?: true }> {
  // Removes only the last extension: "a.b.epub" becomes "a.b".
  const name = bookName.replace(/\.[^./]+$/, "");
  const format = extension.toUpperCase();
  const book = await openBook({ url, name, format, charset: "", parserRegex }, signal);
  // Opening may end after the time limit. The abort event has then already fired and a listener
  // would not hear it, so the book is closed directly.
  if (signal.aborted) book.close?.();
  signal.addEventListener("abort", () => book.close?.());
  const { title, ...metadata } = book.metadata;
  // Two files within one millisecond still get different keys: at time 1000 after key 1000, the
  // next is 1001.
  lastKey = Math.max(Date.now(), lastKey + 1);
  const bookInfo = withShortTexts({
    ...metadata,
    key: String(lastKey),
    name: title || name,
    md5,
    cover: await coverUrl(book),
    format,
    size,
    page: book.pageCount ?? 0,
    path,
    charset: book.charset ?? "",
    layout: book.layout === "pre-paginated" ? book.layout : "",
  });
  return book.isIncomplete ? { bookInfo, isIncomplete: true } : { bookInfo };
}
