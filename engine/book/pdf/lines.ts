// Groups the text runs of a page into lines and columns, in reading order.

/** A piece of text that the file sets as a unit. `base` is the distance of its baseline from the top. */
export interface Run {
  text: string;
  left: number;
  right: number;
  base: number;
  size: number;
  isRtl?: boolean;
  /** Set in a monospaced font. */
  isTyped?: boolean;
  /** Followed by a space in the file. */
  endsWord?: boolean;
}

export interface Line<R extends Run = Run> extends Run {
  /** In reading order, each with the space that follows it, if any. */
  parts: { run: R; gap: "" | " " }[];
}

/** The minimum width of a gutter and of a column, in ems. */
const gutterWidth = 0.7;
const columnWidth = 8;
const leastLines = 3;

/** The font size of most characters. */
export function usualSize(runs: Run[]): number {
  const counts = new Map<number, number>();
  for (const { size, text } of runs) {
    const rounded = Math.round(size * 10) / 10;
    counts.set(rounded, (counts.get(rounded) ?? 0) + text.length);
  }
  return [...counts].sort((one, other) => other[1] - one[1])[0]?.[0] || 10;
}

function isMostlyRtl(runs: Run[]): boolean {
  return runs.reduce((sum, { isRtl, text }) => sum + (isRtl ? text.length : -text.length), 0) > 0;
}

export function columnsOf<R extends Run>(runs: R[]): Line<R>[][] {
  const em = usualSize(runs);
  const sorted = [...runs].sort((one, other) => one.base - other.base);
  return split(sorted, em, isMostlyRtl(runs), 4).map((column) => linesOf(column, em));
}

/** A horizontal band of the page, which extends over the full width or is divided by a gutter. */
interface Band<R> {
  runs: R[];
  sides?: [R[], R[]];
}

function split<R extends Run>(runs: R[], em: number, isRtl: boolean, depth: number): R[][] {
  let best: Band<R>[] = [];
  let bestScore = 0;
  for (const gutter of depth ? guttersIn(runs, em) : []) {
    const bands = bandsAt(runs, gutter, em);
    // The more even the two sides, the more probably they are columns.
    const score = bands.reduce((sum, { sides }) => sum + (sides ? Math.min(...sides.map(inkOf)) : 0), 0);
    if (score > bestScore) [best, bestScore] = [bands, score];
  }
  if (!bestScore) return runs.length ? [runs] : [];
  return best
    .flatMap(({ runs: all, sides }) => (sides ? (isRtl ? [sides[1], sides[0]] : sides) : [all]))
    .flatMap((part) => split(part, em, isRtl, depth - 1));
}

const inkOf = (runs: Run[]) => runs.reduce((sum, { left, right }) => sum + right - left, 0);

/** Candidates for a gutter: before an edge at which many lines begin, or after one at which many end. */
function guttersIn(runs: Run[], em: number): number[] {
  const frequent = (edges: number[]) => {
    const counts = new Map<number, number>();
    for (const edge of edges) counts.set(edge, (counts.get(edge) ?? 0) + 1);
    const found = [...counts].filter(([, count]) => count >= leastLines);
    return found
      .sort((one, other) => other[1] - one[1])
      .slice(0, 8)
      .map(([edge]) => edge);
  };
  return [
    ...frequent(runs.map(({ left }) => Math.floor(left))).map((edge) => edge - gutterWidth * em),
    ...frequent(runs.map(({ right }) => Math.ceil(right))),
  ];
}

/** Lines that cross the gutter, such as a title or a wide table, separate the columns above from those below. */
function bandsAt<R extends Run>(runs: R[], gutter: number, em: number): Band<R>[] {
  const crossing = runs.filter(
    ({ left, right }) => right > gutter && left < gutter + gutterWidth * em - 0.01,
  );
  const stretches: { runs: R[]; isWide: boolean }[] = [];
  let next = 0;
  for (const run of runs) {
    while ((crossing[next]?.base ?? Number.POSITIVE_INFINITY) < run.base - em / 2) next++;
    const isWide = (crossing[next]?.base ?? Number.POSITIVE_INFINITY) <= run.base + em / 2;
    const last = stretches.at(-1);
    if (last?.isWide === isWide) last.runs.push(run);
    else stretches.push({ runs: [run], isWide });
  }
  const bands: Band<R>[] = [];
  for (const { runs: own, isWide } of stretches) {
    const sides: [R[], R[]] = [
      own.filter(({ left }) => left < gutter),
      own.filter(({ left }) => left >= gutter),
    ];
    const last = bands.at(-1);
    if (!isWide && sides.every((side) => isColumn(side, em))) bands.push({ runs: own, sides });
    else if (last && !last.sides) last.runs = last.runs.concat(own);
    else bands.push({ runs: own });
  }
  return bands;
}

/** Bullets, page numbers in a table of contents and most table cells are too narrow for a column. */
function isColumn(runs: Run[], em: number): boolean {
  return rowsOf(runs, em).filter((row) => inkOf(row) >= columnWidth * em).length >= leastLines;
}

/** Groups runs into lines, from the top. Superscripts and subscripts belong to the line of their text. */
export function rowsOf<R extends Run>(runs: R[], em: number): R[][] {
  const rows: R[][] = [];
  let main = { base: Number.NEGATIVE_INFINITY, size: 0, length: 0 };
  const placed = runs.map((run) => ({
    run,
    length: run.text.length,
    ...(isInitial(run, runs, em) ? { base: run.base - 0.7 * (run.size - em), size: em } : run),
  }));
  for (const each of placed.sort((one, other) => one.base - other.base)) {
    const isOnLine = each.base - main.base < 0.6 * Math.max(each.size, main.size);
    if (isOnLine) rows.at(-1)?.push(each.run);
    else rows.push([each.run]);
    if (!isOnLine || each.length > main.length) main = each;
  }
  return rows;
}

/** Whether a run is a drop cap, which extends over several lines. */
function isInitial(run: Run, runs: Run[], em: number): boolean {
  if (run.size < 2 * em || !/^\P{L}?\p{Lu}$/u.test(run.text)) return false;
  const isBeside = ({ left, base, size }: Run) =>
    size < 1.2 * em &&
    Math.abs(left - run.right) < 2 * em &&
    base < run.base - em / 2 &&
    base > run.base - run.size;
  return runs.some(isBeside);
}

function linesOf<R extends Run>(runs: R[], em: number): Line<R>[] {
  return rowsOf(runs, em).map(lineOf);
}

export function lineOf<R extends Run>(row: R[]): Line<R> {
  const isRtl = isMostlyRtl(row);
  const ordered = inReadingOrder(withoutDoubles([...row].sort((one, other) => one.left - other.left)), isRtl);
  const parts = ordered.map((run, i) => ({ run, gap: gapBetween(run, ordered[i + 1]) }));
  const main = row.reduce((longest, run) => (run.text.length > longest.text.length ? run : longest));
  return {
    parts,
    text: parts.map(({ run, gap }) => run.text + gap).join(""),
    left: row.reduce((least, { left }) => Math.min(least, left), main.left),
    right: row.reduce((most, { right }) => Math.max(most, right), main.right),
    base: main.base,
    size: usualSize(row),
    isRtl,
    isTyped: row.every(({ isTyped, text }) => isTyped || /^\d+$/.test(text)),
  };
}

/** Some files simulate bold text or shadows by drawing the text twice. */
function withoutDoubles<R extends Run>(row: R[]): R[] {
  return row.filter((run, i) => {
    const before = row[i - 1];
    return (
      before?.text !== run.text ||
      run.left - before.left > Math.min(0.15 * run.size, (run.right - run.left) / 3)
    );
  });
}

/** Text in the opposite direction keeps its own order within the line. */
function inReadingOrder<R extends Run>(fromLeft: R[], isRtl: boolean): R[] {
  const groups: R[][] = [];
  const isAgainst = (run: R | undefined) =>
    run && Boolean(run.isRtl) !== isRtl && /[\p{L}\d]/u.test(run.text);
  for (const run of isRtl ? fromLeft.reverse() : fromLeft) {
    const last = groups.at(-1);
    if (last && isAgainst(run) && isAgainst(last[0])) last.unshift(run);
    else groups.push([run]);
  }
  return groups.flat();
}

function gapBetween(run: Run, next: Run | undefined): "" | " " {
  if (!next || /\s$/.test(run.text) || /^\s/.test(next.text)) return "";
  const gap = Math.max(next.left - run.right, run.left - next.right) / Math.max(run.size, next.size);
  if (eastAsian.test(run.text.slice(-1)) && eastAsian.test(next.text.slice(0, 1)))
    return gap > 0.8 ? " " : "";
  return gap > (run.endsWord ? 0.05 : 0.14) ? " " : "";
}

/** Scripts without spaces between words. */
export const eastAsian = /[\u0e00-\u0e7f\u3000-\u30ff\u3400-\u9fff\uf900-\ufaff\uff00-\uffef]/;
