// Groups the lines of a page into paragraphs and headings, based on line spacing, indents, lengths and font sizes.

import { columnsOf, eastAsian, type Line, type Run, usualSize } from "./lines";

export interface Thresholds {
  /** A line begins a paragraph if its distance from the previous one exceeds the usual line spacing by this factor. */
  spacing: number;
  /** Text whose font size exceeds the usual one by this factor is a heading. */
  title: number;
  /** The usual font size, if it is known from more than this page. */
  bodySize?: number;
}

export const usualThresholds: Thresholds = { spacing: 1.5, title: 1.2 };

export interface Paragraph<R extends Run = Run> {
  lines: Line<R>[];
  kind: "h1" | "h2" | "p";
  /** The first line is indented. */
  isIndented: boolean;
}

const longestTitle = 200;
const sentenceEnd = /[.!?:…。！？؟][\p{Pe}\p{Pf}"'\d]*\s*$/u;
const bullet = /^(?:[•◦▪■□●○‣⁃∙·➢►✓\uf000-\uf8ff]|[-–*]\s)/;
const numbered = /^(?:\[\w{1,8}\]|\(?(?:\d{1,3}|[a-z]|[ivx]{1,4})[.)])\s/;

export function paragraphsOf<R extends Run>(runs: R[], thresholds: Thresholds): Paragraph<R>[] {
  const bodySize = thresholds.bodySize ?? usualSize(runs);
  const columns = columnsOf(runs);
  const leading = usualLeading(columns);
  const isLarge = ({ size }: Run) => size / bodySize > Math.max(thresholds.title - 0.01, 1.03);
  // Monospaced text is code if there is other text as well; otherwise the document is a typescript.
  const hasCode = runs.filter(({ isTyped, text }) => !isTyped && text.length > 30).length > 1;
  const paragraphs: Paragraph<R>[] = [];
  for (const column of columns) {
    const lines = column.map((line) =>
      line.isRtl ? { ...line, left: -line.right, right: -line.left } : line,
    );
    const width = lines.reduce((most, { left, right }) => Math.max(most, right - left), 0);
    const groups: Paragraph<R>[] = [];
    for (const [i, line] of lines.entries()) {
      const before = lines[i - 1];
      const isApart =
        !before ||
        !isAlike(before, line) ||
        (hasCode && before.isTyped && line.isTyped) ||
        line.base - before.base > Math.max(thresholds.spacing, 1.08) * leading * line.size ||
        (!isLarge(line) && startsAnew(lines, i, width));
      const isIndented = line.left - (lines[i + 1] ?? line).left > 0.6 * line.size;
      if (isApart) groups.push({ lines: [line], kind: "p", isIndented });
      else groups.at(-1)?.lines.push(line);
    }
    for (const group of groups) {
      const [first] = group.lines;
      const text = textOf(group);
      if (first && isLarge(first) && text.length <= longestTitle && /[\p{L}\d]/u.test(text)) {
        group.kind = first.size >= 1.6 * bodySize ? "h1" : "h2";
      }
    }
    const open = groups[0] && continuedBy(paragraphs, groups[0]);
    if (open) open.lines.push(...(groups.shift()?.lines ?? []));
    paragraphs.push(...groups);
  }
  return paragraphs;
}

const isAlike = (one: Run, other: Run) => Math.abs(one.size - other.size) <= 0.08 * one.size;

/** The usual distance between successive lines, in ems. */
function usualLeading(columns: Line[][]): number {
  const distances = columns
    .flatMap((lines) =>
      lines.flatMap((line, i) => {
        const before = lines[i - 1];
        return before && isAlike(before, line) ? (line.base - before.base) / line.size : [];
      }),
    )
    .sort((one, other) => one - other);
  // If there are only a few lines and they are far apart, they are single lines and not a paragraph.
  return Math.min(distances[Math.floor(distances.length / 3)] ?? 1.2, distances.length > 8 ? 2.4 : 1.4);
}

/** Whether a line begins a paragraph although its distance from the previous one is normal. */
function startsAnew(lines: Line[], index: number, columnWidth: number): boolean {
  const [before, line] = [lines[index - 1], lines[index]];
  if (!before || !line || bullet.test(line.text)) return true;
  if (hyphenAtEnd.test(before.text)) return false;
  // Entries of a table of contents.
  if (/(?:\. ?){4}\s*\w{1,5}$/.test(before.text)) return true;
  if ([before, line].every(({ text }) => /^\P{Ll}.*\s\d{1,4}$/u.test(text))) return true;
  const em = line.size;
  const isEnded = sentenceEnd.test(before.text);
  const around = lines.slice(Math.max(0, index - 2), index + 2).filter((other) => isAlike(line, other));
  const room = Math.max(...around.map(({ right }) => right)) - before.right;
  const firstWord = eastAsian.test(line.text[0] ?? "") ? 1 : (line.text.match(/^\S*/)?.[0].length ?? 0);
  const wordWidth = ((line.right - line.left) * (firstWord + 1)) / line.text.length;
  const goesOn = !isEnded && /^\p{Ll}/u.test(line.text);
  // The next word would have fitted into the previous line.
  if (room > wordWidth + (goesOn ? 6 : 1) * em) return true;
  if (!goesOn && before.right - before.left < 0.5 * columnWidth) return true;
  const indent = (line.left - before.left) / em;
  if (numbered.test(line.text)) return isEnded || indent < -0.6;
  const isHanging = bullet.test(before.text) || numbered.test(before.text);
  return isEnded && !isHanging && indent > 0.6;
}

/** The paragraph that continues in the first one of the next column or page. There may be footnotes in between. */
export function continuedBy<P extends Paragraph>(before: P[], next: Paragraph): P | undefined {
  const [first] = next.lines;
  if (!first || next.kind !== "p" || bullet.test(first.text) || numbered.test(first.text)) return undefined;
  const open = before.findLast(({ lines }) => (lines.at(-1)?.size ?? 0) > 0.92 * first.size);
  const last = open?.lines.at(-1);
  if (!open || !last || open.kind !== "p" || !isAlike(last, first) || sentenceEnd.test(last.text))
    return undefined;
  if (first.isTyped !== last.isTyped) return undefined;
  if (/^\p{Ll}/u.test(first.text)) return open;
  const above = open.lines.at(-2);
  const isFull = above && last.right - last.left > 0.85 * (above.right - above.left);
  return isFull && !next.isIndented && !bullet.test(open.lines[0]?.text ?? "") ? open : undefined;
}

const hyphenAtEnd = /\p{L}[-‐\u00ad]$/u;

/** What joins a line to the next one of its paragraph; "divided" if its hyphen only comes from hyphenation. */
export function jointOf(line: string, next: string, around: string): "" | " " | "divided" {
  if (eastAsian.test(line.slice(-1)) && eastAsian.test(next.slice(0, 1))) return "";
  if (!hyphenAtEnd.test(line)) return /\S[—–/-]$/.test(line) ? "" : " ";
  const rest = next.match(/^\p{L}+/u)?.[0];
  const start = line.match(/[\p{L}-]+.$/u)?.[0] ?? "";
  if (line.endsWith("\u00ad") || /^\p{Lu}{2,}. \p{Lu}{2}/u.test(`${start} ${next}`)) return "divided";
  // Keeps or removes the hyphen as in other occurrences of the word.
  if (!rest || around.includes(start + rest)) return "";
  return /^\p{Ll}/u.test(rest) || around.includes(start.slice(0, -1) + rest) ? "divided" : "";
}

/** Some PDFs set an accent as a separate character before its letter. */
const accents: Record<string, string> = {
  "¨": "\u0308",
  "´": "\u0301",
  ˆ: "\u0302",
  "˜": "\u0303",
  ˇ: "\u030c",
  "˘": "\u0306",
  "˚": "\u030a",
};

/** `around` is more text of the same book, which shows how words are spelt. */
export function textOf({ lines }: Paragraph, around = ""): string {
  return lines
    .map(({ text }, i) => {
      const next = lines[i + 1];
      const joint = next ? jointOf(text, next.text, around) : "";
      return joint === "divided" ? text.slice(0, -1) : text + joint;
    })
    .join("")
    .replace(/^[\uf000-\uf8ff]/, "•")
    .replace(/([¨´ˆ˜ˇ˘˚])(\p{L})/gu, (_, accent: string, letter: string) =>
      (letter.replace("ı", "i") + accents[accent]).normalize(),
    )
    .replace(/(?: ?\.){5,}/g, " …");
}
