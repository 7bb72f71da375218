// Finds the text that belongs to a point of a page of flowing text. Browsers do so only for points on a line: beside,
// between and below the lines of a box that goes on over several pages, such as the body, they name what stands at the
// same height on the first of these pages.

import { blockOf } from "../text/blocks";
import { isElement, isText, type Unit } from "../text/sectionText";
import type { PageView } from "./pageView";
import type { Point } from "./zoom";

/** With the lines of a vertical text turned to the horizontal, as is all that follows. */
interface Box {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

interface Line extends Box {
  unit: Unit;
  /** The offset of its text node or picture. */
  start: number;
}

/** The offset that belongs to a point of the frame. `named` is the one that the browser gives for it. */
export function offsetAtPoint(view: PageView, point: Point, named: number): number {
  const at = turn(view, { left: point.x, right: point.x, top: point.y, bottom: point.y });
  const isHere = (box: Box) => isInColumn(view, at, box);
  if (boxesBeside(view, named).some((box) => isHere(box) && isLevel(box, at))) return named;

  const { start, end } = view.shownRange();
  const shown = linesIn(view, start, end);
  const column = shown.filter(isHere);
  // In a cell of a table, the lines of the others do not count.
  const hit = view.document.elementFromPoint(point.x, point.y);
  const own = column.filter(({ unit }) => hit?.contains(unit));
  const lines = own.length ? own : column;

  const beside = nearestLevel(lines, at);
  if (beside) return offsetIn(view, beside, at.left);
  const index = lines.findLastIndex(({ bottom }) => bottom < at.top);
  const [above, below] = [lines[index], lines[index + 1]];
  if (above && below && blockOf(above.unit) === blockOf(below.unit)) {
    const { top, bottom } = at.top - above.bottom < below.top - at.top ? above : below;
    const middle = (top + bottom) / 2;
    return offsetIn(view, nearestLevel(lines, { ...at, top: middle, bottom: middle }) ?? above, at.left);
  }
  // A column without any lines follows the end of the chapter.
  const last = shown.at(-1);
  if (last && (above === last || !lines.length))
    return Math.min(end, last.start + (isText(last.unit) ? last.unit.length : 1));
  if (above) return offsetIn(view, above, isFromRight(above) ? above.left : above.right);
  return below && below !== shown[0]
    ? offsetIn(view, below, isFromRight(below) ? below.right : below.left)
    : start;
}

function turn({ flow }: PageView, { left, right, top, bottom }: Box): Box {
  return flow === "vertical"
    ? { left: top, right: bottom, top: -right, bottom: -left }
    : { left, right, top, bottom };
}

const isLevel = ({ top, bottom }: Box, at: Box) => top <= at.top && bottom >= at.top;
const gapTo = ({ left, right }: Box, at: Box) => Math.max(left - at.left, at.left - right, 0);

function isInColumn({ geometry, flow }: PageView, at: Box, { left, right }: Box): boolean {
  if (geometry.mode !== "double" || flow === "vertical") return true;
  const middle = geometry.width / 2;
  return (left + right) / 2 < middle === at.left < middle;
}

/** The nearest part of the line at this height. A line with a formula or a link consists of several. */
function nearestLevel(lines: Line[], at: Box): Line | undefined {
  const level = lines.filter((line) => isLevel(line, at));
  return level.sort((one, other) => gapTo(one, at) - gapTo(other, at))[0];
}

/** The visible lines of a part of the text, in reading order. */
function linesIn(view: PageView, start: number, end: number): Line[] {
  const { units, starts } = view.units;
  const range = view.document.createRange();
  const lines: Line[] = [];
  for (let i = view.units.indexAt(start); (starts[i] ?? end) < end; i++) {
    const unit = units[i];
    if (!unit || (isText(unit) && !unit.data.trim())) continue;
    range.selectNode(unit);
    const boxes = boxesIn(view, isText(unit) ? range : unit);
    lines.push(...boxes.map((box) => ({ ...box, unit, start: starts[i] ?? end })));
  }
  return lines;
}

/** The visible boxes of the characters before and after an offset. */
function boxesBeside(view: PageView, offset: number): Box[] {
  const { start, end } = view.piece;
  const characters = [offset - 1, offset].filter((at) => at >= start && at < end);
  return characters.flatMap((at) => boxesIn(view, view.rangeOf(at, at + 1)));
}

function boxesIn(view: PageView, item: Range | Element): Box[] {
  const { clientWidth, clientHeight } = view.frame;
  const lineHeight = "startContainer" in item ? lineHeightAt(item.startContainer) : 0;
  return [...item.getClientRects()]
    .filter(
      ({ left, right, top, bottom }) =>
        right > left && bottom > top && right > 0 && left < clientWidth && bottom > 0 && top < clientHeight,
    )
    .map((box) => withLeading(turn(view, box), lineHeight));
}

/** The white above and below the letters belongs to their line, too. */
function withLeading(box: Box, lineHeight: number): Box {
  const half = Math.max(0, lineHeight - (box.bottom - box.top)) / 2;
  return { ...box, top: box.top - half, bottom: box.bottom + half };
}

function lineHeightAt(node: Node): number {
  const element = isElement(node) ? node : node.parentElement;
  return (element && Number.parseFloat(getComputedStyle(element).lineHeight)) || 0;
}

function isFromRight({ unit }: Line): boolean {
  const element = isText(unit) ? unit.parentElement : unit;
  return element !== null && getComputedStyle(element).direction === "rtl";
}

/** The offset in a line that is nearest to a place along it. */
function offsetIn(view: PageView, line: Line, along: number): number {
  const { unit, start, left, right, top, bottom } = line;
  const [x, y] = [Math.max(left + 0.5, Math.min(along, right - 0.5)), (top + bottom) / 2];
  if (!isText(unit)) return x > (left + right) / 2 === isFromRight(line) ? start : start + 1;
  const point = view.flow === "vertical" ? { x: -y, y: x } : { x, y };
  return Math.max(start, Math.min(caretAt(view, point), start + unit.length));
}

/** The offset that the browser gives for a point. */
export function caretAt(view: PageView, { x, y }: Point): number {
  const caret = view.document.caretRangeFromPoint(x, y);
  return caret ? view.units.offsetOf(caret.startContainer, caret.startOffset) : -1;
}
