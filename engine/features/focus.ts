// Paragraph mode and the reading ruler: one paragraph or a few lines are highlighted, and each step moves the highlight
// on before the page is turned.

import type { Feature } from "../feature";
import type { Reader } from "../reader";
import { paragraphsOf } from "../text/paragraphs";
import { acrossColumn, around, type Box, boxesOf, type Line, linesOnPage } from "../view/lines";
import type { PageView } from "../view/pageView";
import { Spotlight } from "../view/spotlight";

/** Opacity of the overlay over the rest of the page in paragraph mode. */
const paragraphVeil = 0.75;
/** Space above and below the highlighted lines. */
const margin = 2;

/** The area highlighted at one step: a box for each column that it extends over. */
type Stop = Box[];

export function focus(reader: Reader): Feature {
  const { isParagraphMode, isReadingRuler, readingRulerLineHeight, readingRulerBackgroundOpacity } =
    reader.options;
  const isRuler = isReadingRuler === "yes";
  if ((!isRuler && isParagraphMode !== "yes") || reader.book.layout === "pre-paginated") return {};

  const lineCount = Math.max(1, Math.round(Number(readingRulerLineHeight) || 0));
  const veil = Number(readingRulerBackgroundOpacity);
  const spotlight = new Spotlight(pageColour(reader), isRuler ? veil : paragraphVeil);
  const stopsOf = (view: PageView) => {
    if (view.geometry.mode === "page") return [];
    return isRuler ? rulerStops(view, lineCount) : paragraphStops(view);
  };
  let stops: Stop[] = [];
  let current = 0;
  let pageStart = -1;
  let isFromBehind = false;
  /** The offset of the last text that was followed; its page may still be sliding in. */
  let followed = -1;

  const show = () => spotlight.show(stops[current] ?? []);
  const showScrolled = (view: PageView) => {
    stops = stopsOf(view);
    const line = readingLine(view);
    const isPast = (stop: Stop) => stop.some((box) => isBefore(view, box, line));
    current = Math.max(0, stops.findLastIndex(isPast));
    show();
  };

  return {
    attach: (view) => {
      view.document.addEventListener("scroll", () => {
        if (reader.view === view && view.isScrolled) showScrolled(view);
      });
    },
    moved: async (view) => {
      // During a page turn, lines are not at their final positions.
      await reader.stage.atRest();
      if (reader.view !== view) return;
      if (view.isScrolled) {
        showScrolled(view);
        return;
      }
      const { start, end } = view.shownRange();
      const wanted = followed >= start && followed < end ? followed : reader.place.offset;
      const share = stops.length ? current / stops.length : 0;
      stops = stopsOf(view);
      // If the layout of the same page has changed, the user is still at about the same step.
      if (start === pageStart) current = Math.round(share * stops.length);
      else current = isFromBehind ? stops.length - 1 : Math.max(0, stopAt(view, wanted, stops));
      pageStart = start;
      isFromBehind = false;
      show();
    },
    step: (direction) => {
      if (!reader.view || reader.view.isScrolled) return false;
      isFromBehind = direction < 0 && current === 0;
      followed = -1;
      if (!stops[current + direction]) return false;
      current += direction;
      show();
      return true;
    },
    focusOn: (view, span) => {
      followed = Math.max(span.start, view.shownRange().start);
      const stop = view.isScrolled ? -1 : stopAt(view, followed, stops);
      if (stop < 0) return;
      current = stop;
      show();
    },
    close: () => spotlight.close(),
  };
}

function pageColour({ options }: Reader): string {
  const { backgroundColor, isDarkMode } = options;
  if (CSS.supports("color", backgroundColor)) return backgroundColor;
  return isDarkMode === "yes" ? "#2c2f31" : "#fff";
}

function rulerStops(view: PageView, count: number): Stop[] {
  const stops: Stop[] = [];
  let lines: Line[] = [];
  const close = () => {
    if (lines.length) stops.push([widen(view, lines)]);
    lines = [];
  };
  for (const line of linesOnPage(view)) {
    if (lines.length === count || (lines[0] && lines[0].column !== line.column)) close();
    lines.push(line);
  }
  close();
  return stops;
}

/** A picture between paragraphs is a step of its own. */
function paragraphStops(view: PageView): Stop[] {
  const paragraphs = paragraphsOf(view.text);
  const stops: Stop[] = [];
  let owner: unknown;
  let columns = new Map<number, Line[]>();
  const close = () => {
    if (columns.size) stops.push([...columns.values()].map((lines) => widen(view, lines)));
    columns = new Map();
  };
  for (const line of linesOnPage(view)) {
    const own = paragraphs.find(({ start, end }) => line.at >= start && line.at < end) ?? line.at;
    if (own !== owner) close();
    owner = own;
    columns.set(line.column, [...(columns.get(line.column) ?? []), line]);
  }
  close();
  return stops.map((stop, i) => stop.map((box) => withTail(view, box, stops[i + 1]?.[0])));
}

/** Extends a paragraph's box to the next paragraph, so that it includes a translation below. */
function withTail(view: PageView, box: Box, next: Box | undefined): Box {
  const { inset, height } = view.geometry;
  if (view.flow === "vertical") {
    return { ...box, left: next ? Math.min(box.left, next.right + margin) : inset };
  }
  const isBelow = next && next.left === box.left && next.top >= box.top;
  return { ...box, bottom: Math.max(box.bottom, isBelow ? next.top - margin : inset + height) };
}

function stopAt(view: PageView, offset: number, stops: Stop[]): number {
  const [box] = boxesOf(view, { start: offset, end: offset + 1 });
  if (!box) return -1;
  const x = (box.left + box.right) / 2;
  const y = (box.top + box.bottom) / 2;
  const holds = ({ left, top, right, bottom }: Box) => x >= left && x <= right && y >= top && y <= bottom;
  return stops.findIndex((stop) => stop.some(holds));
}

function widen(view: PageView, lines: Line[]): Box {
  const [first, ...rest] = lines;
  if (!first) return { left: 0, top: 0, right: 0, bottom: 0 };
  const box = acrossColumn(view, rest.reduce(around, first as Box), first.column);
  return {
    left: box.left - margin,
    top: box.top - margin,
    right: box.right + margin,
    bottom: box.bottom + margin,
  };
}

/**
 * The line being read in scrolled text: a third of the way down the screen or, near the
 * ends of the text, nearer to the edge.
 */
function readingLine(view: PageView): number {
  const { before, after, screen } = view.room();
  return Math.max(Math.min(screen / 3, before + 10), screen - after - 10);
}

function isBefore(view: PageView, box: Box, line: number): boolean {
  const { inset, width } = view.geometry;
  return view.flow === "vertical" ? inset + width - box.right <= line : box.top - inset <= line;
}
