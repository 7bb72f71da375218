// Cuts text into pieces that can be spoken one by one, and finds spoken pieces again on a page.
// Lengths count UTF-16 code units.

// A run without a terminator, with the terminator and the quote that may follow it.
const rawPiece = /[^。！？!?….;；]+[。！？!?….;；]?["'“”‘’]?/g;
const afterCutMark = /(?<=[,，;；:：、…])/;
const letterOrNumber = /[\p{L}\p{N}]/u;

/** The cap on a piece's length is by default 50 for mostly Chinese, Japanese or Korean text, else 150. */
export function splitSentences(text: string, maxLength = isCJKText(text) ? 50 : 150): string[] {
  const pieces = text.match(rawPiece) ?? [text];
  return pieces
    .map((piece) => piece.trim())
    .filter(Boolean)
    .flatMap((piece) => splitLongSentence(piece, maxLength))
    .filter((piece) => letterOrNumber.test(piece));
}

/**
 * Packs a long sentence's clauses into chunks, each as the text has it: with blanks between clauses where the script
 * has them, and none within "3,000". A clause is never cut, however long it is.
 */
function splitLongSentence(sentence: string, maxLength: number): string[] {
  if (sentence.length <= maxLength) return [sentence];
  return pack(sentence.split(afterCutMark), "", maxLength);
}

/** Lengths are those of the trimmed chunks. */
function pack(parts: readonly string[], joint: string, maxLength: number): string[] {
  const chunks: string[] = [];
  let chunk = "";
  for (const part of parts) {
    const longer = chunk ? chunk + joint + part : part;
    if (longer.trim().length <= maxLength) {
      chunk = longer;
    } else {
      chunks.push(chunk.trim());
      chunk = part;
    }
  }
  return [...chunks, chunk.trim()].filter(Boolean);
}

export function isCJKText(text: string): boolean {
  const count = text.match(/[\u3000-\u9FFF\uAC00-\uD7AF\uF900-\uFAFF]/g)?.length ?? 0;
  return count / text.length > 0.3;
}

/** Joins short strings with blanks; a string of the full length or more stays alone. */
export function mergeStringsByLength(strings: readonly string[] | undefined, maxLength: number): string[] {
  const merged: string[] = [];
  let short: string[] = [];
  for (const string of strings ?? []) {
    if (string.length < maxLength) {
      short.push(string);
    } else {
      merged.push(...pack(short, " ", maxLength), string);
      short = [];
    }
  }
  return [...merged, ...pack(short, " ", maxLength)];
}

/**
 * Whether the sentence at `index` is the last one that ends on the page. Only letters and numbers count: the page may begin
 * and end within a sentence, and is then cut into other pieces than the queue.
 */
export function checkReachPageEnd(
  index: number,
  queue: readonly { text: string }[],
  pageSentences: readonly string[],
): boolean {
  const page = lettersOf(pageSentences.join(""));
  let spoken = "";
  for (let at = index; at >= 0 && spoken.length < page.length; at--) {
    spoken = lettersOf(queue[at]?.text ?? "") + spoken;
  }
  const next = lettersOf(queue[index + 1]?.text ?? "");
  const begun = next.slice(0, Math.min(next.length, page.length) - 1);
  return (spoken + begun).includes(page, spoken.length - page.length);
}

/** What a text keeps however it is cut and joined. */
export const lettersOf = (text: string): string => text.replace(/[^\p{L}\p{N}]+/gu, "");
