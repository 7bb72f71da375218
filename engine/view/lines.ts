// The positions of the visible lines and words, in pixels of the window.

import type { Span } from "../text/blocks";
import { isText } from "../text/sectionText";
import type { PageView } from "./pageView";

export interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

export interface Line extends Box {
  /** Offset of the first text on this line, or of the first on this page. */
  at: number;
  /** The column of the line, where two pages are side by side. */
  column: number;
}

/** The visible lines in reading order. A picture counts as a line. */
export function linesOnPage(view: PageView): Line[] {
  const lines: Line[] = [];
  const shown = view.shownRange();
  const { units, starts } = view.units;
  for (let i = view.units.indexAt(shown.start); i < units.length; i++) {
    const start = starts[i] ?? 0;
    const unit = units[i];
    if (!unit || start >= shown.end) break;
    const at = Math.max(start, shown.start);
    const end = Math.min(start + (isText(unit) ? unit.length : 1), shown.end);
    for (const box of boxesOf(view, { start: at, end })) {
      const column = columnOf(view, box);
      const last = lines.at(-1);
      if (last?.column === column && isBeside(view, last, box)) Object.assign(last, around(last, box));
      else lines.push({ ...box, at, column });
    }
  }
  return lines;
}

/** The bounding boxes of a part of the text, one for each of its lines. */
export function boxesOf(view: PageView, { start, end }: Span): Box[] {
  const { left, top } = view.frame.getBoundingClientRect();
  const boxes: Box[] = [];
  const range = view.document.createRange();
  const { units, starts } = view.units;
  for (let i = view.units.indexAt(start); i < units.length; i++) {
    const at = starts[i] ?? 0;
    const unit = units[i];
    if (!unit || at >= end) break;
    if (isText(unit)) {
      range.setStart(unit, Math.max(0, start - at));
      range.setEnd(unit, Math.min(unit.length, end - at));
    } else range.selectNode(unit);
    for (const rect of range.getClientRects()) {
      if (rect.width < 1 || rect.height < 1) continue;
      boxes.push({
        left: rect.left + left,
        top: rect.top + top,
        right: rect.right + left,
        bottom: rect.bottom + top,
      });
    }
  }
  return boxes;
}

/** The box extended to the column's full width or, in vertical text, to its full height. */
export function acrossColumn(view: PageView, box: Box, column: number): Box {
  const { inset, top, width, height } = view.geometry;
  if (view.flow === "vertical") return { ...box, top, bottom: top + height };
  const { size, step } = columnsOf(view);
  const left = column * step;
  return { ...box, left: inset + left, right: inset + Math.min(width, left + size) };
}

export function around(a: Box, b: Box): Box {
  return {
    left: Math.min(a.left, b.left),
    top: Math.min(a.top, b.top),
    right: Math.max(a.right, b.right),
    bottom: Math.max(a.bottom, b.bottom),
  };
}

function columnsOf({ geometry, flow }: PageView): { size: number; step: number } {
  const { mode, width, gap } = geometry;
  const isDouble = mode === "double" && flow !== "vertical";
  const size = isDouble ? (width - gap) / 2 : width;
  return { size, step: size + gap };
}

function columnOf(view: PageView, box: Box): number {
  if (view.flow === "vertical") return 0;
  const { step } = columnsOf(view);
  return Math.max(0, Math.floor((box.left - view.geometry.inset + view.geometry.gap / 2) / step));
}

/** Superscripts and side notes belong to the same line as the text beside them. */
function isBeside({ flow }: PageView, a: Box, b: Box): boolean {
  const [from, to] = flow === "vertical" ? (["left", "right"] as const) : (["top", "bottom"] as const);
  const shared = Math.min(a[to], b[to]) - Math.max(a[from], b[from]);
  return shared > 0.5 * Math.min(a[to] - a[from], b[to] - b[from]);
}
