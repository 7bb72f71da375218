// The user's notes and highlights. They are kept as long as the book is open, so that they can be
// drawn whenever text is laid out again.

import { buildHighlightStyleForType, getHighlightValue } from "../../src/kit/text/highlightUtil";
import type { Feature } from "../feature";
import { FixedReader } from "../fixedReader";
import type { LocationLike, NoteClickHandler, NoteRecord } from "../protocol";
import type { Reader } from "../reader";
import type { Span } from "../text/blocks";
import { tightTextOf } from "../text/find";
import type { SectionText } from "../text/sectionText";
import { ownMark } from "../text/sectionText";
import { addMarks, removeMarks } from "../view/marks";
import type { PageView } from "../view/pageView";
import { tapped } from "../view/tapped";

/** The stored range of a note: offsets in its document's text, and the length of that text. */
export interface NoteRange extends Span {
  section: number;
  length: number;
  /** The book's own words in this range, if the note has others: text rules show them, or it goes on over other pages. */
  words?: string;
  /** The ranges on the following pages. */
  rest?: NoteRange[];
}

/** A note or, if it goes over several pages, its part on one of them. */
interface Kept {
  note: NoteRecord;
  range: NoteRange | null;
  section: number;
  /** The original place of the note, if the text has been split into other documents since. */
  before?: LocationLike;
}

export function notes(reader: Reader): Feature {
  const kept = new Map<string, Kept[]>();
  let onClick: NoteClickHandler | undefined;

  const keep = (record: NoteRecord): Kept[] => {
    const range = readRange(record.range);
    const ranges = [range, ...(range?.rest ?? [])];
    return ranges.map((range, i) => {
      const text = range?.words ?? record.text;
      // The icon stands at the end of the text.
      const note = { ...record, text, notes: i < ranges.length - 1 ? "" : record.notes };
      const section = range?.section ?? Number(note.chapterIndex);
      const location = readJson<LocationLike>(note.cfi ?? "");
      const isRecut = location && reader.locations.isRecut(location, section, text.length);
      return { note, range, section, ...(isRecut && { before: location }) };
    });
  };

  const findIn = (text: SectionText, { note, range, section, before }: Kept): Span | null => {
    if (section === text.index && (!before || range?.length === text.length))
      return findNote(text, note, range);
    if (!before) return null;
    const start = reader.locations.findAgain(text, before);
    if (start !== null) return tightTextOf(text).findAt(note.text, start);
    const isContinued = reader.locations.continuesIn(text, before, note.text.length);
    return isContinued ? tightTextOf(text).findEndOf(note.text) : null;
  };

  const draw = (view: PageView, part: Span, some: Iterable<Kept>) => {
    for (const kept of some) {
      const found = findIn(view.text, kept);
      if (found) drawNote(view, part, found, kept.note);
    }
    markLightText(view);
  };

  /** Redraws all visible pages that contain some of these notes. */
  const change = async (some: Kept[], draws: (view: PageView) => void) => {
    if (reader instanceof FixedReader) {
      const sections = new Set(some.map(({ section }) => section));
      for (const view of reader.strip.views) if (!view.isEmpty && sections.has(view.text.index)) draws(view);
      if (!reader.isFlowing) return;
    }
    const view = reader.view;
    if (!view) return;
    const starts = some.flatMap((kept) => {
      const isHere = kept.before === undefined && kept.section === view.text.index;
      return findIn(view.text, kept)?.start ?? (isHere ? 0 : []);
    });
    if (!starts.length) return;
    await reader.redraw(Math.min(...starts), draws);
  };

  const add = async (list: NoteRecord[], handler: NoteClickHandler) => {
    onClick = handler;
    const fresh = list.filter((note) => !isAlike(note, kept.get(note.key)?.at(-1)?.note));
    await erase(fresh.flatMap(({ key }) => kept.get(key) ?? []));
    const parts = fresh.map(keep);
    for (const [i, { key }] of fresh.entries()) kept.set(key, parts[i] ?? []);
    await change(parts.flat(), (view) => draw(view, view.piece, parts.flat()));
  };

  const erase = async (gone: Kept[]) => {
    for (const { note } of gone) kept.delete(note.key);
    await change(gone, (view) => {
      for (const { note } of gone) {
        const drawn = [...view.document.querySelectorAll(`[data-key="${CSS.escape(note.key)}"]`)];
        for (const icon of drawn.filter((element) => element.hasAttribute(ownMark))) icon.remove();
        removeMarks(
          view,
          drawn.filter((element) => element.isConnected),
        );
      }
    });
  };

  return {
    decorate: (view, part) => draw(view, part, [...kept.values()].flat()),
    moved: markLightText,
    attach: (view) =>
      view.document.addEventListener("click", (event) => {
        const drawn = tapped(event, "pavrik-mark[data-key]");
        if (!drawn || !onClick) return;
        event.stopImmediatePropagation();
        onClick({ target: drawn });
      }),
    operations: {
      renderHighlighters: (list, handler) => reader.do(() => add(list, handler)),
      createOneNote: (note, handler) => reader.run(() => add([note], handler)),
      removeOneNote: (key) =>
        reader.do(() => {
          const gone = kept.get(key);
          return gone && erase(gone);
        }),
    },
  };
}

function isAlike(one: NoteRecord, other: NoteRecord | undefined): boolean {
  return one.color === other?.color && one.range === other.range && !one.notes === !other.notes;
}

function readRange(text: string): NoteRange | null {
  const range = readJson<NoteRange>(text);
  if (!isSound(range)) return null;
  const rest = Array.isArray(range.rest) ? range.rest.filter(isSound) : [];
  return { ...range, rest };
}

function isSound(range: Partial<NoteRange> | null): range is NoteRange {
  const { section = -1, start = -1, end = -1, length = -1 } = range ?? {};
  return (
    [section, start, end, length].every(Number.isInteger) && section >= 0 && start < end && end <= length
  );
}

function readJson<Value extends object>(text: string): Partial<Value> | null {
  try {
    const value: unknown = JSON.parse(text);
    return typeof value === "object" ? value : null;
  } catch {
    return null;
  }
}

/** If the text has changed since, the note belongs to the nearest occurrence of its words. */
function findNote(text: SectionText, note: NoteRecord, range: NoteRange | null): Span | null {
  if (range?.length === text.length) return range;
  return tightTextOf(text).findNearest(note.text, range ? (range.start / range.length) * text.length : 0);
}

function drawNote(view: PageView, part: Span, found: Span, note: NoteRecord): void {
  const span = { start: Math.max(found.start, part.start), end: Math.min(found.end, part.end) };
  if (span.start >= span.end) return;
  const style = buildHighlightStyleForType(note.color, false, view.flow === "vertical");
  const isFilled = getHighlightValue(note.color).styleType === "background";
  const marks = addMarks(view, [span], (mark) => {
    mark.className = isFilled ? "pavrik-note pavrik-filled" : "pavrik-note";
    mark.dataset.key = note.key;
    mark.style.cssText = style;
  });
  const last = marks.at(-1);
  if (!note.notes || !last || found.end > part.end) return;
  const icon = view.document.createElement(last.localName);
  icon.className = "pavrik-note-icon";
  icon.dataset.key = note.key;
  icon.setAttribute(ownMark, "");
  last.after(icon);
  view.changed();
}

/** Highlight colours are light, so on a dark page with light text they have to be darkened. */
function markLightText(view: PageView): void {
  const filled = view.document.querySelector(".pavrik-filled")?.parentElement;
  if (!filled) return;
  const [red = 0, green = 0, blue = 0] = (getComputedStyle(filled).color.match(/[\d.]+/g) ?? []).map(Number);
  const isLight = 0.3 * red + 0.6 * green + 0.1 * blue > 140;
  view.document.documentElement.toggleAttribute("data-pavrik-light", isLight);
}
