// Sentences that go on over the end of a page.

import { isCJKText } from "../../src/kit/text/sentences";

/** A page's number, alone or beside its running title. */
const pageNumber = /^(?:[ivxlc]{1,7}|\d{1,4}(?:\s[^.!?]{1,60})?|[^.!?]{1,60}\s\d{1,4})$/u;

export function endsSentence(text: string): boolean {
  return /[.!?…。！？][^\p{L}\p{N}]*$/u.test(text.slice(-20));
}

/**
 * Joins the texts of two pages, with a line for each paragraph. In the middle of a sentence, the numbers and running titles of
 * the pages are left out.
 */
export function joinPages(text: string, next: string): string {
  const lastLine = text.lastIndexOf("\n") + 1;
  const before = text.slice(0, lastLine).trimEnd();
  const isCut = before && !endsSentence(before) && pageNumber.test(text.slice(lastLine));
  const own = isCut ? before : text;
  if (endsSentence(own)) return `${text}\n${next}`;
  const firstLine = next.split("\n", 1)[0] ?? "";
  const after = next.slice(firstLine.length).trimStart();
  const rest = after && pageNumber.test(firstLine.trim()) ? after : next;
  if (/\p{Ll}-$/u.test(own) && /^\p{Ll}/u.test(rest)) return own.slice(0, -1) + rest;
  return own + (isCJKText(own.slice(-1)) ? "" : " ") + rest;
}
