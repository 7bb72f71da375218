// Converts a chart to simple shapes: title, legend, axes, and bars, lines, areas or slices. 3D charts are drawn flat.

import { type Box, short } from "../paged/elements";
import { presetOutline } from "../slides/outlines";
import { type Color, type Line, type Shape, solid, white } from "../slides/slide";
import type { Chart, Series } from "./chart";

type Point = [number, number];

const gridLine: Line = { color: [160, 160, 160, 0.7], width: 1 };
/** Average width of a character in ems. */
const letterWidth = 0.52;

/**
 * Each part cuts its strip from the same `room`, which shrinks along the way. The order of title,
 * legend and plot therefore determines the layout: the title spans the full width, and the plot
 * gets what is left.
 */
export function chartShapes(chart: Chart, frame: Box): Shape[] {
  const { title, legend, series, letters } = chart;
  const { size } = letters;
  const shapes: Shape[] = [{ frame, fill: chart.background }];
  const room = {
    x: frame.x + size / 2,
    y: frame.y + size / 2,
    width: frame.width - size,
    height: frame.height - size,
  };
  if (title) {
    // Estimates how often the title wraps. At size 10, 40 characters take 40 * 12 * 0.52 = 250
    // pixels, which is two lines in a room 200 wide, and the strip becomes 35 high.
    const lines = Math.ceil((title.length * size * 1.2 * letterWidth) / room.width);
    const box = take(room, "t", size * (1.5 * lines + 0.5));
    shapes.push(label(chart, title, box, "center", { size: size * 1.2, isBold: true }));
  }
  const [first] = series;
  const isRound = first?.kind === "pie" || first?.kind === "doughnut";
  // Round charts show the first series only, and their legend explains the slices by category. In
  // other charts the series themselves serve as keys, as they have a name and a colour.
  const keys = isRound
    ? chart.categories.map((name, i) => ({ name, color: first.colors[i] ?? white }))
    : series;
  if (legend) shapes.push(...legendOf(chart, keys, room, legend));
  return [...shapes, ...(isRound ? slices(chart, first, room) : plot(chart, room))];
}

/** Cuts a strip from one side of the remaining space and returns it. */
function take(room: Box, side: string, wanted: number): Box {
  const [place, length] =
    side === "l" || side === "r" ? (["x", "width"] as const) : (["y", "height"] as const);
  // At most 40% of the remaining length is given away, so a long legend or long names cannot use
  // up the space of the plot.
  const amount = Math.min(wanted, 0.4 * room[length]);
  // Must be copied before the room shrinks, as the strip keeps the old origin. With x 0 and width
  // 100, taking 20 from "r" leaves a room 80 wide, and the strip is moved to x 80.
  const strip = { ...room, [length]: amount };
  room[length] -= amount;
  if (side === "l" || side === "t") room[place] += amount;
  else strip[place] += room[length];
  return strip;
}

/**
 * An estimate from the longest text plus one character of padding. Without texts, the padding
 * remains.
 */
const widthOf = ({ letters }: Chart, texts: string[]) =>
  (Math.max(0, ...texts.map((text) => text.length)) + 1) * letters.size * letterWidth;

/**
 * A frame of width 0 stands for a point: the text is not wrapped and is placed around that point.
 */
function label(
  chart: Chart,
  text: string,
  frame: Box,
  align = "center",
  look: Partial<Chart["letters"]> = {},
): Shape {
  const paragraphs = [{ align, runs: [{ ...chart.letters, ...look, text }] }];
  return { frame, text: { paragraphs, insets: [], anchor: "middle", isUnwrapped: frame.width === 0 } };
}

const spot = ([x, y]: Point): Box => ({ x, y, width: 0, height: 0 });

/**
 * The points are already in slide coordinates, so the frame lies at the origin and has no size.
 */
function path(points: Point[], look: Pick<Shape, "fill" | "line">): Shape {
  const d = `M${points.map((point) => point.map(short).join(" ")).join("L")}`;
  return { frame: spot([0, 0]), outline: () => ({ paths: [{ d }] }), ...look };
}

function legendOf(chart: Chart, keys: { name: string; color: Color }[], room: Box, side: string): Shape[] {
  const { size } = chart.letters;
  const width =
    widthOf(
      chart,
      keys.map(({ name }) => name),
    ) +
    1.5 * size;
  const isColumn = side === "l" || side === "r";
  // A legend above or below has as many columns as fit. With 5 keys of width 90 in a room 300
  // wide, there are 3 columns and 2 rows.
  const across = isColumn ? 1 : Math.max(1, Math.min(keys.length, Math.floor(room.width / width)));
  const rows = Math.ceil(keys.length / across);
  const box = take(room, side, isColumn ? width : (rows + 0.3) * 1.5 * size);
  // If the names are wider than the strip, cells get the height of two lines. Rows are squeezed if
  // they would not fit otherwise.
  const cell = {
    width: Math.min(width, box.width),
    height: Math.min((width > box.width ? 2.6 : 1.5) * size, box.height / rows),
  };
  return keys.flatMap(({ name, color }, i) => {
    const x = box.x + (box.width - across * cell.width) / 2 + (i % across) * cell.width;
    const y = box.y + (box.height - rows * cell.height) / 2 + Math.floor(i / across) * cell.height;
    const swatch = {
      x: x + 0.5 * size,
      y: y + cell.height / 2 - 0.3 * size,
      width: 0.6 * size,
      height: 0.6 * size,
    };
    const text = { x: x + 1.4 * size, y, width: cell.width - 1.4 * size, height: cell.height };
    return [{ frame: swatch, fill: solid(color) }, label(chart, name, text, "left")];
  });
}

/**
 * Rounding hides the noise of binary fractions, and Number drops trailing zeros:
 * 0.30000000000000004 is written as 0.3, and as a percentage 0.125 becomes "12.5%".
 */
const written = (value: number, isPercent: boolean) =>
  isPercent
    ? `${Number((value * 100).toFixed(1))}%`
    : String(Number(value.toPrecision(Math.abs(value) < 1000 ? 4 : 12)));

function slices(chart: Chart, series: Series, room: Box): Shape[] {
  const radius = Math.min(room.width, room.height) / 2.1;
  // Converts a position on the circle to a point. Turns begin at the top and go clockwise, so 0.25
  // is on the right; a reach of 1 is the rim.
  const at = (turns: number, reach: number): Point => [
    room.x + room.width / 2 + reach * radius * Math.sin(2 * Math.PI * turns),
    room.y + room.height / 2 - reach * radius * Math.cos(2 * Math.PI * turns),
  ];
  // Negative values count by their size, as a slice cannot have a negative angle.
  const total = series.values.reduce((sum: number, value = 0) => sum + Math.abs(value), 0);
  const labels: Shape[] = [];
  let done = 0;
  const shapes = series.values.map((value = 0, i) => {
    // If all values are zero, the division gives NaN, which becomes a share of 0.
    const share = Math.abs(value) / total || 0;
    // Curves are approximated by short straight lines, about 120 for a full circle. A quarter has
    // 31.
    const steps = Math.ceil(share * 120) + 1;
    const rim = Array.from({ length: steps + 1 }, (_, step) => done + (share * step) / steps);
    // The way back along the inner edge. For a pie, all its points coincide with the centre.
    const hole = [...rim].reverse().map((turns) => at(turns, series.kind === "doughnut" ? 0.5 : 0));
    const text = series.labels === "share" ? `${Math.round(share * 100)}%` : written(value, series.isPercent);
    if (series.labels && share) labels.push(label(chart, text, spot(at(done + share / 2, 0.75))));
    // Only advanced after the rim and label are placed, since both start from the end of the
    // previous slice.
    done += share;
    return path([...rim.map((turns) => at(turns, 1)), ...hole], { fill: solid(series.colors[i] ?? white) });
  });
  return [...shapes, ...labels];
}

/** Rounded axis steps that cover all values. */
function scaleOf(values: number[], least?: number, most?: number) {
  // Zero is always part of the range unless a limit is fixed, so that bars have a base line.
  const low = least ?? values.reduce((a, b) => Math.min(a, b), 0);
  // The extra 2% keeps the highest value from touching the top. For values up to 100, this gives
  // 102, a rough step of 11.3, a step of 20 and an axis from 0 to 120.
  const high = most ?? values.reduce((a, b) => Math.max(a, b * 1.02), 0);
  const rough = (high > low ? high - low : 1) / 9;
  const power = 10 ** Math.floor(Math.log10(rough));
  const step = power * ([1, 2, 5].find((factor) => factor * power >= rough) ?? 10);
  const from = least ?? Math.floor(low / step) * step;
  // At least one step, since `shareOf` divides by the span. This matters when all values are zero.
  const span = Math.max(step, (most ?? Math.ceil(high / step) * step) - from);
  // The small excess over 1 keeps the last tick when the division falls just short of a whole
  // number.
  const ticks = Array.from(
    { length: Math.min(20, Math.floor(span / step + 1.001)) },
    (_, i) => from + i * step,
  );
  // Values outside fixed limits are drawn at the edge of the plot.
  return { ticks, shareOf: (value: number) => Math.max(0, Math.min(1, (value - from) / span)) };
}

/** For each series and value, where it begins and ends on the axis. */
function spansOf(all: Series[]): (Point | undefined)[][] {
  // How far each stack has grown. Positive and negative values grow apart from zero: 3, -2 and 4
  // give the spans 0 to 3, 0 to -2 and 3 to 7. The result depends on the order of the series.
  const heights = new Map<string, number>();
  return all.map(({ values, stacking, kind }) =>
    values.map((value, i) => {
      if (value === undefined || !stacking) return value === undefined ? undefined : [0, value];
      // Values of 1 and 3 at the same position become 0 to 0.25 and 0.25 to 1. A whole of 0 is
      // replaced by 1 to avoid dividing by it.
      const whole =
        stacking === "share" ? all.reduce((sum, each) => sum + Math.abs(each.values[i] ?? 0), 0) || 1 : 1;
      const key = `${kind} ${i} ${value < 0}`;
      const from = heights.get(key) ?? 0;
      heights.set(key, from + value / whole);
      return [from, from + value / whole];
    }),
  );
}

function plot(chart: Chart, room: Box): Shape[] {
  const { series, isSideways, categories } = chart;
  const { size } = chart.letters;
  const spans = spansOf(series);
  const isShares = series.some(({ stacking }) => stacking === "share");
  // Stacks of shares end at exactly 1; without this limit, the extra 2% would extend the axis
  // beyond 100%.
  const scale = scaleOf(
    spans.flat().flatMap((span) => span ?? []),
    chart.least,
    chart.most ?? (isShares ? 1 : undefined),
  );
  const count = Math.max(1, ...series.map(({ values }) => values.length));
  const xOf = ({ xs }: Series, i: number) => xs[i] ?? i + 1;
  const xScale =
    series[0]?.kind === "scatter" &&
    scaleOf(series.flatMap((each) => each.values.map((_, i) => xOf(each, i))));
  const numbers = scale.ticks.map((tick) => written(tick, isShares || Boolean(series[0]?.isPercent)));
  const names = xScale
    ? xScale.ticks.map((tick) => ({ text: written(tick, false), along: xScale.shareOf(tick) }))
    : Array.from({ length: count }, (_, i) => ({
        text: categories[i] ?? String(i + 1),
        along: (i + 0.5) / count,
      }));
  const namesWidth = widthOf(
    chart,
    names.map(({ text }) => text),
  );
  // All four strips must be taken before the first call of `at`, which reads the room as it is
  // then. The left one goes first, so the strip below starts at the edge of the plot.
  const left = take(room, "l", isSideways ? namesWidth : widthOf(chart, numbers) + size);
  const below = take(room, "b", size * (!isSideways && namesWidth * count > room.width ? 3 : 1.8));
  take(room, "t", size / 2);
  take(room, "r", size / 2);
  // `along` is a share of the category axis, `value` is in units of the value axis. As y grows
  // downwards, it is inverted; in sideways charts the first category is thus at the bottom.
  const at = (along: number, value: number): Point => {
    const [x, y] = isSideways ? [scale.shareOf(value), along] : [along, scale.shareOf(value)];
    return [room.x + x * room.width, room.y + (1 - y) * room.height];
  };
  const beside = (text: string, [, y]: Point) =>
    label(chart, text, { x: left.x, y, width: left.width - size / 3, height: 0 }, "right");
  const under = (text: string, [x]: Point, width = 0) =>
    label(chart, text, { ...below, x: x - width / 2, width });

  const shapes = scale.ticks.flatMap((tick, i) => [
    path([at(0, tick), at(1, tick)], { line: gridLine }),
    (isSideways ? under : beside)(numbers[i] ?? "", at(0, tick)),
  ]);
  const needed = isSideways ? 1.2 * size : Math.min(namesWidth, 5 * size);
  // Shows only every nth name if space is short: 24 names that need 30 pixels each in a width of
  // 300 give 720 / 300, so every third is shown.
  const every = Math.ceil((needed * names.length) / (isSideways ? room.height : room.width));
  for (const { text, along } of names.filter((_, i) => i % every === 0))
    shapes.push(
      isSideways
        ? beside(text, at(along, 0))
        : under(text, at(along, 0), (every * room.width) / names.length),
    );

  const bars = series.filter(({ kind, stacking }) => kind === "bar" && !stacking);
  // Each category has a band of equal width. Its unstacked bars stand side by side, with 1.5 bar
  // widths left as a gap: 2 bars in 4 categories are 1 / 4 / 3.5 = 0.07 wide. Stacked bars use the
  // centre of the band.
  const thickness = 1 / count / (Math.max(1, bars.length) + 1.5);
  const labels: Shape[] = [];
  for (const [s, each] of series.entries()) {
    const isBar = each.kind === "bar";
    const shift = bars.includes(each) ? (bars.indexOf(each) + 0.5 - bars.length / 2) * thickness : 0;
    // Missing values are left out, so a line runs straight across the gap. The index is kept
    // because colours and values are looked up by it.
    const points = (spans[s] ?? []).flatMap((span, i) =>
      span
        ? {
            i,
            from: span[0],
            to: span[1],
            along: xScale ? xScale.shareOf(xOf(each, i)) : (i + 0.5) / count + shift,
          }
        : [],
    );
    const tops = points.map(({ along, to }) => at(along, to));
    if (each.kind === "area")
      shapes.push(
        path([...tops, ...points.map(({ along, from }) => at(along, from)).reverse()], {
          fill: solid(each.color),
        }),
      );
    else if (!isBar && each.hasLine) shapes.push(path(tops, { line: { color: each.color, width: 3 } }));
    for (const { i, along, from, to } of points) {
      const fill = solid(each.colors[i] ?? each.color);
      const [near, far] = [along - thickness / 2, along + thickness / 2];
      // Labels of stacked bars are centred in their segment, as the end of one is the beginning of
      // the next.
      const [x, y] = at(along, each.stacking && isBar ? (from + to) / 2 : to);
      if (isBar) shapes.push(path([at(near, from), at(near, to), at(far, to), at(far, from)], { fill }));
      else if (each.kind !== "area" && each.hasDots)
        shapes.push({
          frame: { x: x - 4, y: y - 4, width: 8, height: 8 },
          fill,
          outline: (dot) => presetOutline("ellipse", dot),
        });
      if (!each.labels) continue;
      const text = written(each.values[i] ?? 0, each.isPercent);
      const outside: Point = isSideways ? [x + widthOf(chart, [text]) / 2, y] : [x, y - 0.8 * size];
      labels.push(label(chart, text, spot(each.stacking && isBar ? [x, y] : outside)));
    }
  }
  // Labels come last so that no later series covers them.
  return [...shapes, ...labels];
}
