// Sentences that go on over the end of a page.

import { isCJKText } from "../../src/kit/text/sentences";

const number = /^(?:\d{1,4}|[ivxlc]{1,7})$/;
/** A page's number beside its running title. */
const title = /^(?:\d{1,4}\s[^.!?]{1,60}|[^.!?]{1,60}\s\d{1,4})$/u;

export function endsSentence(text: string): boolean {
  return /[.!?…。！？][^\p{L}\p{N}]*$/u.test(text.slice(-20));
}

/**
 * Joins the texts of two pages, which have a line for each paragraph. The pages' numbers are left out, and in the middle of a
 * sentence their running titles, too: elsewhere, these could be headings.
 */
export function joinPages(text: string, next: string): string {
  const isExtra = (line: string, goesOn: boolean) => number.test(line) || (goesOn && title.test(line));
  const lastLine = text.lastIndexOf("\n") + 1;
  const before = text.slice(0, lastLine).trimEnd();
  const own = before && isExtra(text.slice(lastLine), !endsSentence(before)) ? before : text;
  const goesOn = !endsSentence(own);
  const firstLine = next.split("\n", 1)[0] ?? "";
  const after = next.slice(firstLine.length).trimStart();
  const rest = after && isExtra(firstLine.trim(), goesOn) ? after : next;
  if (!goesOn) return `${own}\n${rest}`;
  if (/\p{Ll}-$/u.test(own) && /^\p{Ll}/u.test(rest)) return own.slice(0, -1) + rest;
  return own + (isCJKText(own.slice(-1)) ? "" : " ") + rest;
}
