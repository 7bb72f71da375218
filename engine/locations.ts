// Converts between places (a document and an offset in its text) and the positions that the app stores.

import { type PagePart, writePagePart } from "../src/kit/text/pagePart";
import type { Book, ContentsItem, Section } from "./book/book";
import { resolveLink } from "./book/links";
import type { BookLocation, ChapterItem, LocationLike } from "./protocol";
import { readable } from "./text/blocks";
import { TightText, tighten, tightTextOf } from "./text/find";
import type { SectionText } from "./text/sectionText";
import { parseXpath, xpathAt } from "./text/xpath";

export interface Place {
  section: number;
  offset: number;
  /** On a fixed page: what was on the screen. */
  part?: PagePart;
  /** On a fixed page: what to show if the text doesn't tell, as a fraction of the page's height. */
  depth?: number;
}

/** What is known of a place on a fixed page beside its text. */
export interface Spot {
  part?: PagePart;
  /** How far down the page the user is reading. */
  depth: number;
}

interface ContentsEntry {
  label: string;
  href: string;
  section: number;
  id: string;
  /** Nesting depth in the table of contents. */
  level: number;
}

export class Locations {
  readonly chapterList: ChapterItem[];
  readonly #entries: ContentsEntry[] = [];
  readonly #anchors = new WeakMap<SectionText, { entry: ContentsEntry; at: number; depth: number }[]>();
  /** The fraction of its document that precedes each contents entry: known once the document has been shown. */
  readonly #shares = new Map<ContentsEntry, number>();
  readonly #before: number[] = [];
  readonly #total: number;
  /** Section index by the spine item's step in a CFI. */
  readonly #steps = new Map<string, number>();

  constructor(readonly book: Book) {
    this.chapterList = book.contents.map((item) => this.#chapterItem(item, 0));
    let total = 0;
    for (const [index, section] of book.sections.entries()) {
      this.#steps.set(stepOf(cfiStep(section.cfi, index)), index);
      this.#before.push(total);
      total += this.#sizeOf(section);
    }
    this.#total = Math.max(total, 1);
  }

  #chapterItem(item: ContentsItem, level: number): ChapterItem {
    const target = item.href ? resolveLink(this.book, "", item.href) : null;
    const section = target?.kind === "inside" ? target.section : -1;
    if (target?.kind === "inside") {
      this.#entries.push({ label: item.label, href: item.href, section, id: target.id, level });
    }
    const subitems = item.subitems.map((child) => this.#chapterItem(child, level + 1));
    // A heading without a link takes the target of its first child.
    if (section < 0 && subitems[0]) return { ...subitems[0], label: item.label, subitems };
    return { label: item.label, index: Math.max(0, section), href: item.href, subitems };
  }

  /** The fraction of the book before a place, from 0 to 1. */
  fractionAt(text: SectionText, offset: number, part?: PagePart): number {
    const section = this.book.sections[text.index];
    const inside = part
      ? Math.max(0, Math.min(1, part.top))
      : text.length
        ? Math.min(1, offset / text.length)
        : 0;
    return ((this.#before[text.index] ?? 0) + inside * (section ? this.#sizeOf(section) : 0)) / this.#total;
  }

  /** The document at a fraction of the book, and the fraction within that document. */
  atFraction(fraction: number): { section: number; inside: number } {
    const wanted = Math.max(0, Math.min(1, fraction || 0)) * this.#total;
    let section = this.book.sections.length - 1;
    while (section > 0 && (this.#before[section] ?? 0) > wanted) section--;
    const own = this.book.sections[section];
    return {
      section,
      inside: own ? Math.min(1, (wanted - (this.#before[section] ?? 0)) / this.#sizeOf(own)) : 0,
    };
  }

  /** All fixed pages count the same, whatever their size in bytes. */
  #sizeOf(section: Section): number {
    return this.book.layout === "pre-paginated" ? 1 : Math.max(1, section.size);
  }

  #anchorsIn(text: SectionText): { entry: ContentsEntry; at: number; depth: number }[] {
    let anchors = this.#anchors.get(text);
    if (!anchors) {
      anchors = this.#entries
        .filter((entry) => entry.section === text.index)
        .map((entry) => ({
          entry,
          at: entry.id ? (text.offsetOfId(entry.id) ?? 0) : 0,
          depth: this.book.sections[text.index]?.depthOf?.(entry.id) ?? 0,
        }));
      this.#anchors.set(text, anchors);
      for (const { entry, at } of anchors) this.#shares.set(entry, at / Math.max(1, text.length));
    }
    return anchors;
  }

  chapterAt(text: SectionText, offset: number, depth?: number): { label: string; href: string } {
    const entry = this.#entryAt(text, offset, depth);
    return { label: entry?.label ?? "", href: entry?.href ?? this.book.sections[text.index]?.href ?? "" };
  }

  /** The contents entry that a place belongs to: the last one at or before it. */
  #entryAt(text: SectionText, offset: number, depthHere = 1): ContentsEntry | undefined {
    let best: ContentsEntry | undefined;
    let bestOffset = -1;
    for (const { entry, at, depth } of this.#anchorsIn(text)) {
      if (depth > depthHere) continue;
      // White space before a heading belongs to its chapter.
      const isHere = at <= offset || (at - offset < 200 && !text.slice(offset, at).trim());
      if (isHere && at >= bestOffset) {
        best = entry;
        bestOffset = at;
      }
    }
    return best ?? this.#entryBefore(text.index);
  }

  /**
   * The start and end of the chapter around a place, including its subchapters. In a book without
   * contents, each document is a chapter.
   */
  async chapterAround(
    text: SectionText,
    offset: number,
    textOf: (section: number) => Promise<SectionText>,
  ): Promise<{ start: Place; end: Place }> {
    const here = text.index;
    if (!this.#entries.length)
      return { start: { section: here, offset: 0 }, end: { section: here + 1, offset: 0 } };
    const offsetsIn = async (section: number) =>
      this.#anchorsIn(section === here ? text : await textOf(section));
    const own = this.#entryAt(text, offset);
    const start = { section: own?.section ?? 0, offset: 0 };
    if (own) start.offset = (await offsetsIn(own.section)).find(({ entry }) => entry === own)?.at ?? 0;

    const first = own ? this.#entries.indexOf(own) + 1 : 0;
    const next = this.#entries.findIndex(({ level }, at) => at >= first && level <= (own?.level ?? level));
    const others = new Set(next < 0 ? [] : this.#entries.slice(next));
    const from = start.section === here ? Math.max(offset, start.offset) : offset;
    const isAfter = ({ entry, at }: { entry: ContentsEntry; at: number }) =>
      others.has(entry) && (entry.section > here || at > from);
    const later = [...others].map(({ section }) => section).filter((section) => section >= here);
    for (const section of [...new Set(later)].sort((one, other) => one - other)) {
      const ends = (await offsetsIn(section)).filter(isAfter).map(({ at }) => at);
      if (ends.length) return { start, end: { section, offset: Math.min(...ends) } };
    }
    return { start, end: { section: this.book.sections.length, offset: 0 } };
  }

  /**
   * The page of each contents entry, by its href. `starts` holds the first page of each document and the page after the
   * last one; `pageOf` knows the pages that are laid out. An entry within a document that was never shown is left out.
   */
  pagesOfEntries(
    starts: readonly number[],
    text: SectionText,
    pageOf: (offset: number) => number | undefined,
  ): Record<string, number> {
    const pages: Record<string, number> = {};
    for (const { entry, at } of this.#anchors.get(text) ?? []) {
      const page = pageOf(at);
      if (page !== undefined) pages[entry.href] ??= page;
    }
    const begun = new Set<number>();
    for (const entry of this.#entries) {
      const { section, id, href } = entry;
      const share = this.#shares.get(entry) ?? (id && begun.has(section) ? undefined : 0);
      begun.add(section);
      const start = starts[section] ?? 1;
      const end = starts[section + 1] ?? start + 1;
      if (share !== undefined)
        pages[href] ??= start + Math.min(Math.floor(share * (end - start)), end - start - 1);
    }
    return pages;
  }

  #entryBefore(section: number): ContentsEntry | undefined {
    let best: ContentsEntry | undefined;
    for (const entry of this.#entries) {
      if (entry.section < section && entry.section >= (best?.section ?? 0)) best = entry;
    }
    return best;
  }

  describe(text: SectionText, offset: number, isLast: boolean, spot?: Spot): BookLocation {
    const chapter = this.chapterAt(text, offset, spot?.depth);
    const share = Math.min(0.9999, Math.round(this.fractionAt(text, offset, spot?.part) * 1e6) / 1e6);
    const pagePart = spot?.part && writePagePart(spot.part);
    const xpath = this.book.hasCfi ? xpathAt(text, offset) : undefined;
    return {
      text: readable(text, offset, 80),
      chapterTitle: chapter.label,
      chapterDocIndex: String(text.index),
      chapterHref: chapter.href,
      count: String(offset),
      percentage: isLast ? "1" : String(share),
      cfi: this.book.hasCfi ? text.cfiAt(offset) : "",
      page: "",
      ...(pagePart && { pagePart }),
      ...(xpath && { xpath }),
      timestamp: Math.floor(Date.now() / 1000),
    };
  }

  /** The document that a position refers to. The most reliable of its fields decides. */
  sectionOf(location: LocationLike): number {
    const cfi = typeof location.cfi === "string" ? location.cfi : "";
    const known = this.#steps.get(stepOf(cfi));
    if (known !== undefined) return known;
    const index = Number(location.chapterDocIndex || Number.NaN);
    const isThere = Number.isInteger(index) && index >= 0 && index < this.book.sections.length;
    if (isThere && !this.isRecut(location, index)) return index;
    if (typeof location.xpath === "string") {
      const parsed = parseXpath(location.xpath);
      if (parsed && this.book.sections[parsed.section]) return parsed.section;
    }
    // A place at the start of a document may have been rounded down into the previous one.
    return this.atFraction(Number(location.percentage) + 1e-6).section;
  }

  /**
   * Whether this document no longer contains a place, or text of this length that begins there: the documents of a plain
   * text change when the user chooses another rule for splitting it into chapters.
   */
  isRecut(location: LocationLike, index: number, length = 0): boolean {
    const { chapterHref, percentage } = location;
    if (this.book.hasCfi || this.book.pageCount || !chapterHref || !percentage) return false;
    const start = this.#before[index] ?? 0;
    const position = Number(percentage) * this.#total;
    // Percentages are rounded, most of all near the end of the book.
    const slack = this.#total * (Number(percentage) < 0.9999 ? 1e-6 : 1e-4);
    const section = this.book.sections[index];
    const end = start + (section ? this.#sizeOf(section) : 0);
    if (position < start - slack || position + length > end + slack) return true;
    const target = resolveLink(this.book, "", String(chapterHref));
    if (target?.kind !== "inside") return true;
    if (target.section === index) return false;
    // The chapter may have begun in an earlier document.
    const beginsHere = this.#entries.some(({ section, id }) => section === index && !id);
    return beginsHere || target.section !== this.#entries.findLast(({ section }) => section < index)?.section;
  }

  /** The fraction of this document, from 0 to 1, at which a percentage of the book lies. */
  #insideOf(index: number, { percentage }: LocationLike): number {
    const section = this.book.sections[index];
    if (!section) return Number.NaN;
    return (Number(percentage) * this.#total - (this.#before[index] ?? 0)) / this.#sizeOf(section);
  }

  /** Whether text of this length that began at a position continues in this document, after a new split. */
  continuesIn(text: SectionText, location: LocationLike, length: number): boolean {
    const before = -this.#insideOf(text.index, location) * text.length;
    return before > 0 && before < 1.2 * length + 100;
  }

  /** Finds a place that was saved when the text was split into other documents: by its words, near where they were. */
  findAgain(text: SectionText, location: LocationLike): number | null {
    const likely = this.#insideOf(text.index, location) * text.length;
    const slack = Math.max(2_000, text.length / 50);
    if (!(likely > -slack && likely < text.length + slack)) return null;
    const words = tighten(String(location.text ?? ""));
    // A new chapter may begin in the middle of these words.
    for (const length of [words.length, 30, 12]) {
      const found = tightTextOf(text).findNearest(words.slice(0, length), likely);
      if (found && Math.abs(found.start - likely) < slack) return found.start;
    }
    return null;
  }
}

/** The offset in its document that a position refers to. Always gives a result. */
export function offsetIn(text: SectionText, location: LocationLike, inside = 0): number {
  const cfi = typeof location.cfi === "string" ? location.cfi : "";
  const named = cfi ? text.offsetOfCfi(cfi) : null;
  if (named !== null) return named;
  const count = location.count === "" || location.count === undefined ? Number.NaN : Number(location.count);
  const words = typeof location.text === "string" ? location.text : "";
  // The app's comic and PDF readers store the page number in place of the words.
  if (count === 0 && words === String(text.index + 1)) return 0;
  if (Number.isFinite(count) && count <= text.length) {
    if (
      !words ||
      tighten(text.slice(count, count + words.length * 2)).startsWith(tighten(words).slice(0, 20))
    ) {
      return count;
    }
    // The text before the place has changed: another edition, or another rule for splitting chapters.
    return new TightText(text.text).findNearest(words, count)?.start ?? count;
  }
  const found = words ? new TightText(text.text).find(words) : null;
  return found?.start ?? Math.round(inside * text.length);
}

function stepOf(cfi: string): string {
  return cfi.match(/^epubcfi\((\/\d+(?:\[[^\]]*\])?\/\d+)/)?.[1]?.replace(/\[[^\]]*\]/g, "") ?? "";
}

export function cfiStep(own: string | undefined, index: number): string {
  return own ?? `epubcfi(/6/${(index + 1) * 2})`;
}
