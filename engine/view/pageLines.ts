// Finds the text that belongs to a point of a fixed page. Where text is positioned absolutely, browsers find only what is
// exactly there, and beside it the start or the end of the page.

import { blockOf } from "../text/blocks";
import { isText } from "../text/sectionText";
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
  text: Text;
  /** The offset of its text node. */
  start: number;
}

interface Block extends Box {
  lines: Line[];
}

/** How much more a distance across the lines counts than one along them: in a paragraph, and beside all text. */
const acrossLines = 20;
const besideText = 10;
/** The part of the text's width within which blocks at the same height belong to one column. */
const sameColumn = 0.4;

export class PageLines {
  readonly #blocks: Block[] = [];
  readonly #whole: Box;
  readonly #isDown: boolean;
  readonly #range: Range;

  constructor(private readonly view: PageView) {
    this.#range = view.document.createRange();
    const blocks = new Map<Element, Line[]>();
    const { units, starts } = view.units;
    let [down, along] = [0, 0];
    for (const [i, unit] of units.entries()) {
      const length = isText(unit) ? unit.data.trimEnd().length : 0;
      if (!isText(unit) || !length) continue;
      const block = blockOf(unit);
      const lines = blocks.get(block) ?? [];
      blocks.set(block, lines);
      for (const { left, right, top, bottom } of this.#boxesOf(unit, 0, length)) {
        if (right - left < bottom - top) down += length;
        else along += length;
        lines.push({ text: unit, start: starts[i] ?? 0, left, right, top, bottom });
      }
    }
    this.#isDown = down > along;
    for (const lines of blocks.values()) {
      const turned = lines.map((line) => ({ ...line, ...this.#turn(line) }));
      if (turned.length) this.#blocks.push({ ...around(turned), lines: turned });
    }
    this.#whole = around(this.#blocks);
  }

  /** The offset nearest to a point of the page. Beside the text, the line at the same height decides. */
  offsetAt(point: Point): number {
    const { piece, frame } = this.view;
    if (!this.#blocks.length || point.y < 0) return piece.start;
    if (point.y > frame.clientHeight) return piece.end;
    const { left: x, top: y } = this.#turn({ left: point.x, right: point.x, top: point.y, bottom: point.y });
    const { left, right } = this.#whole;
    const isBeside = x < left || x > right;
    const at = { x: Math.max(left, Math.min(x, right)), y };
    const lineIn = (block: Block) => nearest(block.lines, (line) => distance(line, at, acrossLines));
    const block = nearest(this.#blocks, (each) => {
      const along = distance(each, at, 0);
      const across = distance(each, at, 1) - along;
      // A block can have blank parts, in which others lie.
      const inner = distance(lineIn(each), at, 1) / 4;
      if (!isBeside) return along + across + inner;
      // A short heading in the middle of a column counts like a full line, but not the column behind it.
      return (along < sameColumn * (right - left) ? 0 : along) + besideText * across + inner;
    });
    return this.#offsetIn(lineIn(block), at);
  }

  #offsetIn(line: Line, { x }: Point): number {
    const { text, start } = line;
    const letters = Array.from({ length: text.length }, (_, i) => {
      const [box] = this.#boxesOf(text, i, i + 1);
      const { left, right, top, bottom } = this.#turn(box ?? new DOMRect());
      const middle = (top + bottom) / 2;
      const isHere = box && middle > line.top && middle < line.bottom && text.data[i]?.trim();
      return isHere ? [{ at: start + i, middle: (left + right) / 2 }] : [];
    }).flat();
    const [first, last] = [letters[0], letters.at(-1)];
    if (!first || !last) return start;
    const isFromRight = last.middle < first.middle;
    const next = letters.find(({ middle }) => (isFromRight ? middle < x : middle > x));
    return next?.at ?? last.at + 1;
  }

  #boxesOf(text: Text, start: number, end: number): DOMRectList {
    this.#range.setStart(text, start);
    this.#range.setEnd(text, end);
    return this.#range.getClientRects();
  }

  #turn({ left, right, top, bottom }: Box): Box {
    return this.#isDown
      ? { left: top, right: bottom, top: left, bottom: right }
      : { left, right, top, bottom };
  }
}

function around(boxes: Box[]): Box {
  return {
    left: Math.min(...boxes.map(({ left }) => left)),
    right: Math.max(...boxes.map(({ right }) => right)),
    top: Math.min(...boxes.map(({ top }) => top)),
    bottom: Math.max(...boxes.map(({ bottom }) => bottom)),
  };
}

function distance({ left, right, top, bottom }: Box, { x, y }: Point, weight: number): number {
  return Math.max(left - x, x - right, 0) + weight * Math.max(top - y, y - bottom, 0);
}

function nearest<T>(items: T[], distanceOf: (item: T) => number): T {
  return items.reduce((best, item) => (distanceOf(item) < distanceOf(best) ? item : best));
}
