// Searches the whole book, and marks the term on the page that a result leads to. The search runs in the
// background and yields to page turns.

import type { Feature } from "../feature";
import { post } from "../host";
import { nextTask } from "../nextTask";
import type { SearchHit } from "../protocol";
import type { Reader } from "../reader";
import { blockOf, plain, type Span, setApart } from "../text/blocks";
import { isPageNumber } from "../text/paragraphs";
import type { SectionText } from "../text/sectionText";
import { addMarks, removeMarks } from "../view/marks";
import type { PageView } from "../view/pageView";

/** Nobody would go through more results, and a single letter is on every line. */
const mostHits = 5000;
/** A long search tells its new results at this interval, in milliseconds. */
const tellTime = 400;
/** The number of characters cached for the next search. */
const mostKept = 20_000_000;
const before = 40;
const after = 80;

export function search(reader: Reader): Feature {
  const isPainted = Boolean(reader.book.sections[0]?.paint);
  let latest = 0;
  /** The text of documents that have been searched before. Only those with results are parsed again. */
  const read = new Map<number, string>();
  let room = mostKept;
  let marked: { view: PageView; marks: HTMLElement[]; page: Span }[] = [];

  const find = async (term: string): Promise<SearchHit[]> => {
    const turn = ++latest;
    const pattern = patternOf(term);
    const hits: SearchHit[] = [];
    if (!pattern) return hits;
    let told = { count: 0, time: performance.now() };
    const tellNew = () => {
      const time = performance.now();
      if (hits.length === told.count || time - told.time < tellTime) return;
      post({ event: "search-hits", term, hits: hits.slice(told.count) });
      told = { count: hits.length, time };
    };
    for (const index of reader.book.sections.keys()) {
      const known = read.get(index);
      if (known !== undefined && !matches(known, pattern).length) continue;
      const text = await reader.loadText(index).catch(() => null);
      await nextTask();
      // Lets pending page turns go first.
      await reader.run(() => undefined);
      // A newer search has replaced this one, whose result must not be sent any more.
      if (turn !== latest) return new Promise(() => undefined);
      if (!text) continue;
      const words = known ?? wordsOf(text);
      if (known === undefined && room > 0) {
        read.set(index, words);
        room -= words.length;
      }
      for (const span of findAll(text, words, pattern, isPainted)) {
        const { xpath: _, timestamp: __, ...location } = reader.locations.describe(text, span.start, false);
        hits.push({ excerpt: excerptOf(text, words, span), cfi: JSON.stringify(location) });
        if (hits.length >= mostHits) return hits;
      }
      tellNew();
    }
    return hits;
  };

  const unmark = () => {
    for (const { view, marks } of marked) {
      const standing = marks.filter((mark) => mark.isConnected);
      if (standing.length) removeMarks(view, standing);
    }
    marked = [];
  };

  /** The app needs the position, since a sheet may cover it. */
  const tellOfHit = () => {
    const { view, place } = reader;
    const marks = marked.find((each) => each.view === view)?.marks;
    if (!view || !marks) return;
    const hit = marks.find((mark) => view.units.offsetOf(mark, 0) >= place.offset) ?? marks[0];
    if (!hit) return;
    const { top } = view.frame.getBoundingClientRect();
    const box = hit.getBoundingClientRect();
    post({ event: "hit-shown", top: top + box.top * view.scale, bottom: top + box.bottom * view.scale });
  };

  return {
    // The marks only show the user where the result is, so they go with the next turn.
    moved: (view) => {
      const page = view.shownRange();
      if (!marked.some((each) => each.view === view && meet(each.page, page))) unmark();
    },
    operations: {
      doSearch: find,
      highlightSearchNode: (term, style) =>
        reader.do(() => {
          unmark();
          const pattern = patternOf(term);
          if (!pattern) return;
          marked = reader.views.map((view) => {
            const page = view.shownRange();
            const spans = findAll(view.text, wordsOf(view.text), pattern, isPainted).filter((span) =>
              meet(span, page),
            );
            const marks = addMarks(view, spans, (mark) => {
              mark.className = "pavrik-highlight-text";
              mark.style.cssText = style;
            });
            return { view, marks, page };
          });
          tellOfHit();
        }),
    },
  };
}

const meet = (one: Span, other: Span) => one.start < other.end && one.end > other.start;

interface Patterns {
  plain: RegExp;
  /** Also matches soft hyphens, for texts that contain them. */
  divided: RegExp;
}

/** Matches the term in any letter case, with any white space between its words and any kind of quotation marks. */
function patternOf(term: string): Patterns | null {
  const words = term.trim().split(/\s+/).filter(Boolean);
  if (!words.length) return null;
  const pattern = (joint: string) =>
    new RegExp(words.map((word) => [...word].map(anyForm).join(joint)).join("\\s+"), "giu");
  return { plain: pattern(""), divided: pattern(`${invisible}*`) };
}

const invisible = "[\u00ad\u200b]";

function anyForm(character: string): string {
  if (/['‘’]/.test(character)) return "['‘’]";
  if (/["“”„]/.test(character)) return '["“”„]';
  return character.replace(/[.*+?^${}()|[\]\\/]/, "\\$&");
}

function findAll(text: SectionText, words: string, patterns: Patterns, isPainted: boolean): Span[] {
  const spans: Span[] = [];
  for (const match of matches(words, patterns)) {
    const span = { start: match.index, end: match.index + match[0].length };
    const first = text.units[text.indexAt(span.start)];
    const last = text.units[text.indexAt(span.end - 1)];
    // A match must not extend over two paragraphs. On painted pages it may: their paragraphs are
    // guessed, and a space separates them.
    if (first && last && (isPainted || first === last || blockOf(first) === blockOf(last))) spans.push(span);
  }
  return spans;
}

function matches(words: string, { plain, divided }: Patterns): RegExpExecArray[] {
  return [...words.matchAll(new RegExp(invisible).test(words) ? divided : plain)];
}

/** A document's text without the page numbers of the printed edition, which would separate words. */
function wordsOf(text: SectionText): string {
  let words = text.text;
  for (const [i, unit] of text.units.entries()) {
    if (!isPageNumber(unit)) continue;
    const start = text.starts[i] ?? 0;
    const end = text.starts[i + 1] ?? text.length;
    words = words.slice(0, start) + " ".repeat(end - start) + words.slice(end);
  }
  return words;
}

/** The text around a result, cut at word boundaries unless a word is extremely long. */
function excerptOf(text: SectionText, words: string, { start, end }: Span): string {
  const [from, to] = [Math.max(0, start - before), Math.min(words.length, end + after)];
  let excerpt = setApart(text, words.slice(from, to), from);
  if (from > 0) excerpt = excerpt.replace(/^\S{1,15}\s/, "");
  if (to < words.length) excerpt = excerpt.replace(/\s\S{1,15}$/, "");
  return plain(excerpt.replace(/[\u00ad\u200b]/g, ""));
}
