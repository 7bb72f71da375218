// Finds page numbers and running heads, which don't belong to the text.

import { type Line, lineOf, type Run, rowsOf, usualSize } from "./lines";

/** Another page of the book, and its distance in pages. */
export interface Neighbour {
  distance: number;
  runs: Run[];
}

/** How many lines at each edge may be running heads. */
const depth = 3;
const number = "(?:\\d{1,4}|(?=[ivxl])l?x{0,3}(?:ix|iv|v?i{0,3}))";
const onlyNumber = new RegExp(
  `^[-–—[(\\s]*(?:(?:page|p\\.|seite)\\s*)?${number}(?:\\s*(?:/|of)\\s*\\d+)?[-–—\\])\\s]*$`,
  "i",
);

export function withoutMargins<R extends Run>(runs: R[], neighbours: Neighbour[], bodySize: number): R[] {
  const rows = rowsOf(runs, usualSize(runs));
  const others = neighbours.map(({ distance, runs: theirs }) => {
    const all = rowsOf(theirs, usualSize(theirs));
    return { distance, lines: [...all.slice(0, depth), ...all.slice(-depth)].map(lineOf) };
  });
  const isRepeated = (line: Line) =>
    others.some(({ distance, lines }) => lines.some((other) => isSameHead(line, other, distance)));

  for (const fromTop of [true, false]) {
    const edge = (fromTop ? rows.slice(0, depth + 1) : rows.slice(-depth - 1).reverse()).map(lineOf);
    let count = 0;
    for (const [i, line] of edge.slice(0, depth).entries()) {
      // Slide titles are often repeated, and chapter numbers often stand alone.
      if (line.size > 1.15 * bodySize || !(onlyNumber.test(line.text) || isRepeated(line))) break;
      // A gap separates running heads from the text.
      const inner = edge[i + 1];
      if (!inner || Math.abs(inner.base - line.base) > 1.5 * Math.min(line.size, inner.size)) count = i + 1;
    }
    rows.splice(fromTop ? 0 : rows.length - count, count);
  }
  return rows.flat();
}

/** Whether the line has the same height and text on another page, or ends with a number that grows with the pages. */
function isSameHead(line: Line, other: Line, distance: number): boolean {
  if (Math.abs(line.base - other.base) > line.size / 2) return false;
  const words = ({ text }: Line) => text.replace(/[\d\s]+/g, "");
  const numbers = ({ text }: Line) => (text.match(/^\d+\b|\b\d+$/g) ?? []).map(Number);
  return words(line) === words(other) || numbers(line).some((own) => numbers(other).includes(own + distance));
}
