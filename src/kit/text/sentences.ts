// Splits text into sentences for read-aloud, and checks where on the page a spoken sentence is. Lengths are in UTF-16
// code units.

import { goesOn } from "./sentencePoints";

/** Of Latin, Greek, Cyrillic, Chinese, Japanese and Korean; then Arabic and Urdu, Indian, Armenian, Ethiopic, Khmer, Burmese. */
const terminators = "。！？!?….;；｡؟؛۔।॥։።፧។။";
/** Quotes and brackets that close. Some marks also open, but then a word follows directly. */
const closing = `(?:[”’)\\]」』）】〉》]|(?:\\s?[»›]|["'“‘«‹])(?![\\p{L}\\p{N}]))`;
// Only the first mark of "?!" or "..." belongs to the sentence.
const sentenceEnd = new RegExp(`([${terminators}](?:${closing})*)(?:[${terminators}]|${closing})*`, "gu");
// Thai has no such marks: its clauses and sentences end with a blank.
const afterCutMark = /(?<=[,，،;；:：、…]|[\u0E00-\u0E7F]\s)/;
const letterOrNumber = /[\p{L}\p{N}]/u;

/** `maxLength` defaults to 50 for mostly Chinese, Japanese or Korean text, and to 150 for other text. */
export function splitSentences(text: string, maxLength = isCJKText(text) ? 50 : 150): string[] {
  const pieces: string[] = [];
  let start = 0;
  for (const { 0: marks, 1: end = "", index } of text.matchAll(sentenceEnd)) {
    const next = index + marks.length;
    const before = text.slice(Math.max(start, index - 200), index);
    const after = text.slice(next, next + 100);
    if (marks === end && end[0] === "." && goesOn(before, end, after, maxLength)) continue;
    pieces.push(text.slice(start, index + end.length));
    start = next;
  }
  return [...pieces, text.slice(start)]
    .map((piece) => piece.trim())
    .filter(Boolean)
    .flatMap((piece) => splitLongSentence(piece, maxLength))
    .filter((piece) => letterOrNumber.test(piece));
}

/**
 * Splits a long sentence after its clauses and joins these into chunks of up to `maxLength`. The text itself is
 * unchanged, including its spaces and numbers such as "3,000". A single clause is never split, even if it is too long.
 */
function splitLongSentence(sentence: string, maxLength: number): string[] {
  if (sentence.length <= maxLength) return [sentence];
  return pack(sentence.split(afterCutMark), "", maxLength);
}

/** Joins parts into chunks of up to `maxLength`, not counting leading and trailing spaces. */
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

/** Joins short strings with spaces; a string of `maxLength` or more stays alone. */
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
 * Whether the sentence at `index` is the last one that ends on the page. Compares only letters and digits, because a
 * page can start and end in the middle of a sentence, so its text may be split differently from the queue.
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

/** Only the letters and digits of a text: these are the same however the text was split and joined. */
export const lettersOf = (text: string): string => text.replace(/[^\p{L}\p{N}]+/gu, "");
