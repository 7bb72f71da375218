// Plain text. Its chapters are found by their headings and become documents when they are read. Positions are offsets
// in these documents, so the way in which lines are joined to paragraphs must not change.

import { BookError } from "../host";
import { engineErrorTexts } from "../protocol";
import { type Book, type BookFile, type ContentsItem, emptyMetadata, type Section } from "./book";
import { findHeadings, findHeadingsBy, type Heading } from "./chapterHeadings";
import { decodePlainText } from "./encoding";
import { htmlDocument } from "./markup";

/** Text without headings is split into parts of about this length. */
const partLength = 50_000;
/** Longer chapters are split into several documents, so that none takes long to open. */
const longestPart = 400_000;

export async function openPlainText(file: BookFile): Promise<Book> {
  const { text: raw, charset } = decodePlainText(file.bytes, file.charset);
  if (isNoText(raw)) throw new BookError(engineErrorTexts.damaged);
  if (!raw.trim()) throw new BookError(engineErrorTexts.empty);
  const text = raw.includes("\r") ? raw.replace(/\r\n?/g, "\n") : raw;
  const found = file.parserRegex ? await findHeadingsBy(file.parserRegex, text) : null;
  const headings = found?.length ? found : findHeadings(text);
  const parts = headings.length ? chapters(text, headings) : evenParts(text, 0, text.length, partLength);
  const width = wrapWidth(text);
  return {
    metadata: emptyMetadata,
    sections: parts.map((part) => section(text, part, width)),
    contents: parts.flatMap((part, i) => contentsItem(part, headings.length ? "" : `Chapter ${i}`)),
    layout: "reflowable",
    hasCfi: false,
    charset,
    cover: async () => null,
    resource: async () => null,
  };
}

function isNoText(content: string): boolean {
  const start = content.slice(0, 10_000);
  return (start.match(/(?!\s)[\p{Cc}\ufffd]/gu)?.length ?? 0) > start.length / 20;
}

interface Part {
  start: number;
  end: number;
  /** Title of the chapter that begins with this part. */
  title?: string;
}

function chapters(text: string, headings: Heading[]): Part[] {
  const parts: Part[] = [];
  const first = headings[0]?.start ?? 0;
  if (text.slice(0, first).trim()) parts.push(...evenParts(text, 0, first, longestPart));
  for (const [i, { start, title }] of headings.entries()) {
    const end = headings[i + 1]?.start ?? text.length;
    const [head, ...rest] = evenParts(text, start, end, longestPart);
    if (head) parts.push({ ...head, title }, ...rest);
  }
  return parts;
}

/** Splits at empty lines or, if there are none, at line ends. */
function evenParts(text: string, start: number, end: number, length: number): Part[] {
  const parts: Part[] = [];
  let from = start;
  while (end - from > length * 1.5) {
    const near = text.slice(from + length, from + length * 1.2);
    const cut = near.match(/\n\s*\n/) ?? near.match(/\n/) ?? near.match(/[.!?。！？]\s*|\s/);
    const next = from + length + (cut ? (cut.index ?? 0) + cut[0].length : 0);
    parts.push({ start: from, end: next });
    from = next;
  }
  parts.push({ start: from, end });
  return parts;
}

function section(text: string, { start, end, title }: Part, width: number): Section {
  return {
    href: String(start),
    size: end - start,
    load: async () => {
      const lines = text.slice(start, end).split("\n");
      const heading = title === undefined ? "" : `<h2>${escapeMarkup(lines.shift()?.trim() ?? "")}</h2>`;
      return htmlDocument(heading + paragraphs(lines, width).map(paragraph).join(""));
    },
  };
}

function contentsItem({ start, title }: Part, fallback: string): ContentsItem[] {
  const label = title ?? fallback;
  return label ? [{ label, href: String(start), subitems: [] }] : [];
}

function paragraph(text: string): string {
  return `<p>${escapeMarkup(text)}</p>`;
}

function escapeMarkup(text: string): string {
  return text.replace(/&/g, "&amp;").replace(/</g, "&lt;");
}

/** Each line is a paragraph, unless the text has hard line breaks at a certain width. */
export function paragraphs(lines: string[], width: number): string[] {
  const found: string[] = [];
  let last = "";
  for (const line of lines) {
    const text = line.trim();
    if (text) {
      const goesOn = width > 0 && last && !/^(?:\s{2,}|\u3000|\t)/.test(line) && isFull(last, text, width);
      if (goesOn) found.push(`${found.pop()}${joint(last, text)}${text}`);
      else found.push(text);
    }
    last = text;
  }
  return found;
}

/** Characters of scripts without spaces between words. They are twice as wide as others. */
const wide = "\\u2e80-\\uabff\\uf900-\\uffef";
const wideLetters = new RegExp(`[${wide}]`, "g");
const firstWord = new RegExp(`^(?:[${wide}]|[^\\s${wide}]+)`);
const wideJoint = new RegExp(`[${wide}]\n|\n[${wide}]`);

function joint(before: string, next: string): string {
  return wideJoint.test(`${before.slice(-1)}\n${next.charAt(0)}`) ? "" : " ";
}

function columns(text: string): number {
  return text.length + (text.match(wideLetters)?.length ?? 0);
}

/** Whether the next line's first word would not have fitted into this line, which makes the break a mere line wrap. */
function isFull(line: string, next: string, width: number): boolean {
  return columns(line) + columns(next.match(firstWord)?.[0] ?? "") + 1 > width;
}

/** The width at which the text is wrapped by hard line breaks; 0 if each line is a paragraph. */
export function wrapWidth(text: string): number {
  // A sample from the middle, since front matter is formatted differently.
  const from = Math.max(0, Math.floor(text.length / 2) - 50_000);
  const lines = text
    .slice(from, from + 100_000)
    .split("\n")
    .slice(from ? 1 : 0)
    .map((line) => line.trim());
  const widths = lines
    .filter(Boolean)
    .map(columns)
    .sort((a, b) => a - b);
  const at = (share: number) => widths[Math.floor(widths.length * share)] ?? 0;
  const width = at(0.9);
  if (widths.length < 20 || width < 40 || width > 110 || at(0.99) > width * 1.2) return 0;
  // Verse and dialogue also have lines of similar length, but these begin and end like sentences.
  let pairs = 0;
  let broken = 0;
  for (const [i, line] of lines.entries()) {
    const next = lines[i + 1];
    if (!line || !next) continue;
    pairs++;
    if (isFull(line, next, width) && !/[.!?…。！？”」』]\n|\n\p{Lu}/u.test(`${line}\n${next}`)) broken++;
  }
  return pairs > 10 && broken > pairs * 0.45 ? width : 0;
}
