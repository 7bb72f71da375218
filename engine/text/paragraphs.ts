// The paragraphs of a document as the user sees them.

import { blockOf, blockSpans, type Span } from "./blocks";
import { TightText } from "./find";
import { isNoteMark } from "./footnotes";
import { markedTypes } from "./markedTypes";
import { isText, PICTURE, type SectionText, type UnitList } from "./sectionText";

const known = new WeakMap<SectionText, Span[]>();

/** All paragraphs in reading order, without those that are not displayed in the text, such as footnotes. */
export function paragraphsOf(text: SectionText): Span[] {
  let spans = known.get(text);
  if (!spans) {
    spans = readableSpans(text);
    known.set(text, spans);
  }
  return spans;
}

/** The paragraphs in a part of the document, cut at its ends. */
export function paragraphsIn(text: SectionText, part: Span): Span[] {
  return paragraphsOf(text)
    .filter(({ start, end }) => start < part.end && end > part.start)
    .map(({ start, end }) => ({ start: Math.max(start, part.start), end: Math.min(end, part.end) }));
}

export function readableSpans(list: UnitList): Span[] {
  const all = blockSpans(list).flatMap((span) => splitAtGaps(list, span));
  const shown = all.filter(({ start }) => !isHidden(list, start));
  // A chapter that consists of notes displays them.
  return shown.length ? shown : all;
}

/** Some books separate paragraphs by empty lines within one element. */
function splitAtGaps(list: UnitList, { start, end }: Span): Span[] {
  const spans: Span[] = [];
  let from = start;
  for (let i = list.indexAt(start) + 1; i < list.units.length; i++) {
    const at = list.starts[i] ?? 0;
    if (at >= end) break;
    if (!list.breaks.has(i) || !isGap(list.units[i])) continue;
    spans.push({ start: from, end: at });
    from = at;
  }
  if (!spans.length) return [{ start, end }];
  return [...spans, { start: from, end }].filter((span) => readSpan(list, span));
}

function isGap(unit: Node | undefined): boolean {
  let lines = 0;
  for (let node = unit?.previousSibling; node; node = node.previousSibling) {
    if (node.nodeName.toLowerCase() === "br") lines++;
    else if (!isText(node) || node.data.trim()) break;
  }
  return lines > 1;
}

const notes = /\b(foot|end|rear)?notes?\b/;

function isHidden(list: UnitList, offset: number): boolean {
  const unit = list.units[list.indexAt(offset)];
  if (!unit) return false;
  for (let at: Element | null = blockOf(unit); at && at !== list.root; at = at.parentElement) {
    if (at.hasAttribute("hidden") || at.classList.contains("hide")) return true;
    if (at.localName === "aside" && notes.test(at.getAttribute("epub:type") ?? "")) return true;
  }
  return false;
}

/**
 * The text of a span with collapsed white space and a space for each forced line break, without pictures, invisible
 * characters and page numbers. It maps its characters back to the document.
 */
export class ReadText {
  readonly text: string;
  readonly #starts: number[] = [];
  readonly #ends: number[] = [];

  constructor(
    list: UnitList,
    { start, end }: Span,
    isLeftOut: (unit: Node, before: string) => boolean = isPageNumber,
  ) {
    let text = "";
    let isAfterBlank = true;
    const addBlank = (from: number, to: number) => {
      if (isAfterBlank) {
        if (text) this.#ends[text.length - 1] = to;
        return;
      }
      text += " ";
      this.#starts.push(from);
      this.#ends.push(to);
      isAfterBlank = true;
    };
    for (let i = list.indexAt(start); i < list.units.length; i++) {
      const unit = list.units[i];
      const at = list.starts[i] ?? 0;
      if (!unit || at >= end) break;
      if (isLeftOut(unit, text)) continue;
      if (list.breaks.has(i) && at > start) addBlank(at, at);
      const data = isText(unit) ? unit.data : PICTURE;
      const last = Math.min(data.length, end - at);
      for (let j = Math.max(0, start - at); j < last; j++) {
        const code = data.charCodeAt(j);
        if (code === softHyphen || code === zeroWidthSpace) continue;
        if (isBlank(code)) {
          addBlank(at + j, at + j + 1);
          continue;
        }
        text += data[j];
        this.#starts.push(at + j);
        this.#ends.push(at + j + 1);
        isAfterBlank = false;
      }
    }
    this.text = isAfterBlank ? text.slice(0, -1) : text;
  }

  /** The range of the document's text that corresponds to [from, to) of this text. */
  spanOf(from: number, to: number): Span {
    return { start: this.#starts[from] ?? 0, end: this.#ends[to - 1] ?? 0 };
  }
}

const softHyphen = 0xad;
const zeroWidthSpace = 0x200b;

/** White space that browsers collapse, and pictures. */
function isBlank(code: number): boolean {
  return code === 32 || (code >= 9 && code <= 13 && code !== 11) || code === 0xfffc;
}

/** Page numbers of the printed edition, which may be in the middle of a sentence. */
export function isPageNumber(unit: Node): boolean {
  const mark = isText(unit) && unit.length < 10 ? unit.parentElement : null;
  return mark !== null && /\bpagebreak\b/.test(markedTypes(mark));
}

/**
 * The next occurrence of a sentence after an offset or, if there is none, the first in the whole text. White space is
 * ignored, since the app changes it when it splits texts into sentences.
 */
export function findSentence(text: SectionText, sentence: string, from: number): Span | null {
  const spans = paragraphsOf(text);
  const next = spans.findIndex(({ end }) => end > from);
  const later = next < 0 ? [] : spans.slice(next);
  const first = later[0];
  if (first && first.start < from) later[0] = { start: from, end: first.end };
  for (const span of [...later, ...spans.slice(0, next < 0 ? undefined : next + 1)]) {
    const read = spokenText(text, span);
    const found = new TightText(read.text).find(sentence);
    if (found) return read.spanOf(found.start, found.end);
  }
  return null;
}

/** A text as it is read aloud: without the marks of footnotes. */
export function spokenText(list: UnitList, span: Span): ReadText {
  return new ReadText(list, span, (unit, before) => isPageNumber(unit) || isNoteMark(unit, before));
}

/** The same as a single line. */
export const readAloud = (list: UnitList, span: Span): string => lineOf(spokenText(list, span));

/** A single line of plain text, for translation and other questions. */
export const readSpan = (list: UnitList, span: Span): string => lineOf(new ReadText(list, span));

/** The same with its forced line breaks, such as those of verse. */
export function readLines(list: UnitList, { start, end }: Span): string {
  const starts = [start];
  for (let i = list.indexAt(start); (list.starts[i] ?? end) < end; i++) {
    const [unit, at = 0] = [list.units[i], list.starts[i]];
    if (list.breaks.has(i)) starts.push(at);
    if (!unit || !isText(unit) || !unit.parentElement?.closest("pre")) continue;
    for (const { index } of unit.data.matchAll(/\n/g)) starts.push(at + index + 1);
  }
  const inside = starts.filter((at, i) => i === 0 || (at > start && at < end));
  const lines = inside.map((at, i) => readSpan(list, { start: at, end: inside[i + 1] ?? end }));
  return lines.filter(Boolean).join("\n");
}

const lineOf = ({ text }: ReadText) => text.replace(/\s+/g, " ").trim();
