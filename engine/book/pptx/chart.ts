// The content of a chart, from the values that are cached from its spreadsheet.

import { attribute, child, children, descendants, flag, type Maybe, numeric, textOf } from "../paged/xml";
import { black, type Color, type Fill, mixed, pixelsOfPoints, type Run, white } from "../slides/slide";
import { themeColor } from "./colors";
import { inherited, type Setting } from "./deck";
import { fillIn, mainColor } from "./looks";

export interface Series {
  kind: "bar" | "line" | "area" | "pie" | "doughnut" | "scatter";
  name: string;
  /**
   * Undefined marks a missing or non-numeric value. Positions match those of the categories, so
   * gaps must stay in place.
   */
  values: (number | undefined)[];
  /** The x values of a scatter chart. */
  xs: (number | undefined)[];
  color: Color;
  /** One for each value. */
  colors: Color[];
  /** "sum" stacks the series; "share" also scales each stack to the full height. */
  stacking?: "sum" | "share";
  hasLine: boolean;
  hasDots: boolean;
  labels?: "value" | "share";
  /**
   * Percentages stay fractions here: 0.25 becomes "25%" only when it is written out.
   */
  isPercent: boolean;
}

export interface Chart {
  title: string;
  categories: string[];
  series: Series[];
  isSideways: boolean;
  /** The limits of the axis, if they are fixed. */
  least?: number;
  most?: number;
  /** The side of the legend: "l", "r", "t" or "b". */
  legend?: string;
  background?: Fill;
  letters: Omit<Run, "text">;
}

/**
 * Points with an index from this limit on are dropped, so that one huge index cannot make the list
 * enormous.
 */
const mostPoints = 2000;
/**
 * The first match decides. "pie" is matched anywhere and in either case because of names like
 * ofPieChart. Plots that match nothing become lines.
 */
const kinds: [RegExp, Series["kind"]][] = [
  [/^bar/, "bar"],
  [/^area/, "area"],
  [/pie/i, "pie"],
  [/^doughnut/, "doughnut"],
  [/^(scatter|bubble)/, "scatter"],
];

const settingOf = (parent: Maybe, ...names: string[]) => attribute(child(parent, ...names), "val");

export function chartOf(space: Element, setting: Setting): Chart {
  const chart = child(space, "chart");
  const area = child(chart, "plotArea");
  const plots = children(area).filter(({ localName }) => localName.endsWith("Chart"));
  const all = plots
    .flatMap((plot) => children(plot, "ser").map((element) => ({ plot, element })))
    .slice(0, 60);
  // The index and count run over the series of all plots, so that the default colours of a
  // combined bar and line chart continue from one plot to the next.
  const series = all.map(({ plot, element }, i) => seriesOf(element, plot, i, all.length, setting));
  const heading = child(chart, "title");
  const [format] = descendants(child(space, "txPr") ?? area, "defRPr");
  // A scatter chart has value axes in both directions; the second one listed is taken for the
  // limits.
  const scale = child(children(area, "valAx")[series[0]?.kind === "scatter" ? 1 : 0], "scaling");
  const written = descendants(heading, "t")
    .map((part) => part.textContent)
    .join("");
  // The name of a single series serves as the title if there is a title element without text, or
  // if the file says explicitly that the automatic title is not deleted.
  const namedBySeries = series.length === 1 && (heading || settingOf(chart, "autoTitleDeleted") === "0");
  // Font sizes are in hundredths of a point, with 10 points as the default. The legend position
  // keeps its last letter, so "tr" becomes "r".
  return {
    title: written || pointsIn(heading).join(" ") || (namedBySeries && series[0]?.name) || "",
    categories: pointsIn(child(all[0]?.element, "cat")).map((name) => name ?? ""),
    series,
    isSideways: plots.some((plot) => settingOf(plot, "barDir") === "bar"),
    least: numeric(child(scale, "min"), "val"),
    most: numeric(child(scale, "max"), "val"),
    legend: child(chart, "legend") && (settingOf(chart, "legend", "legendPos") ?? "r").slice(-1),
    background: fillIn(child(space, "spPr"), setting),
    letters: {
      size: pixelsOfPoints((numeric(format, "sz") ?? 1000) / 100),
      color: mainColor(fillIn(format, setting)) ?? themeColor("tx1", setting),
      font: attribute(child(setting.theme, "fontScheme", "minorFont", "latin"), "typeface") ?? "",
    },
  };
}

function seriesOf(element: Element, plot: Element, index: number, count: number, setting: Setting): Series {
  const kind = kinds.find(([names]) => names.test(plot.localName))?.[1] ?? "line";
  // Empty or unreadable text becomes undefined, a gap, whereas the text "0" remains a real zero.
  const numbers = (holder: Maybe) =>
    pointsIn(holder).map((text) => (text && Number.isFinite(Number(text)) ? Number(text) : undefined));
  const style = Number(settingOf(plot.ownerDocument.documentElement, "style") ?? 2);
  const source = child(element, "val") ?? child(element, "yVal");
  const values = numbers(source);
  // The fill is asked first, then the outline, then the marker, since a line series may have its
  // colour only in the latter two.
  const colorOf = (owner: Maybe) => {
    const holders = [child(owner, "spPr"), child(owner, "spPr", "ln"), child(owner, "marker", "spPr")];
    return inherited(holders, (holder) => mainColor(fillIn(holder, setting)));
  };
  const isVaried =
    kind === "pie" ||
    kind === "doughnut" ||
    (kind === "bar" && count === 1 && flag(child(plot, "varyColors"), "val"));
  const usual = (i: number) => usualColor(style, i, isVaried ? values.length : count, setting);
  const own = new Map(
    children(element, "dPt").map((point) => [Number(settingOf(point, "idx")), colorOf(point)]),
  );
  const color = colorOf(element);
  const grouping = settingOf(plot, "grouping");
  // Label settings of the series replace those of the plot as a whole; the two are not merged.
  const shows = (name: string) => flag(child(child(element, "dLbls") ?? child(plot, "dLbls"), name), "val");
  return {
    kind,
    name: pointsIn(child(element, "tx")).join(" ") || textOf(child(element, "tx", "v")),
    values,
    xs: numbers(child(element, "xVal")),
    color: color ?? usual(index),
    colors: values.map((_, i) => own.get(i) ?? color ?? usual(isVaried ? i : index)),
    stacking: grouping === "stacked" ? "sum" : grouping === "percentStacked" ? "share" : undefined,
    hasLine: plot.localName !== "bubbleChart" && !child(element, "spPr", "ln", "noFill"),
    hasDots: settingOf(element, "marker", "symbol") !== "none",
    labels: shows("showVal") ? "value" : shows("showPercent") ? "share" : undefined,
    isPercent: textOf(descendants(source, "formatCode")[0]).includes("%"),
  };
}

/** Depending on the chart style, the default colours are greys, the theme's six accents, or shades of one of them. */
function usualColor(style: number, index: number, count: number, setting: Setting): Color {
  // Styles repeat in groups of eight: 1 gives column 0, the greys; 2 gives column 1, all accents;
  // 3 to 8 give the shades of accents 1 to 6.
  const column = (style - 1) % 8;
  if (column === 1)
    return mixed(
      themeColor(`accent${(index % 6) + 1}`, setting),
      index % 12 < 6 ? white : black,
      index < 6 ? 0 : 0.35,
    );
  const base: Color = column ? themeColor(`accent${column - 1}`, setting) : [128, 128, 128, 1];
  // Runs from dark to light around the base. With a count of 4, index 0 gives -0.375 and is mixed
  // with 0.19 of black; index 3 gives 0.375 and is mixed with 0.6 of white.
  const lightness = (index + 0.5) / count - 0.5;
  return lightness < 0 ? mixed(base, black, -0.5 * lightness) : mixed(base, white, 1.6 * lightness);
}

/** The values by their index. For multi-level categories, those of the lowest level. */
function pointsIn(holder: Maybe): (string | undefined)[] {
  const points: (string | undefined)[] = [];
  // A "d" or "y" in the number format indicates a date. Bracketed and quoted parts are removed
  // first, since "[Red]" also contains a "d".
  const isDate = /[dy]/i.test(
    textOf(descendants(holder, "formatCode")[0]).replace(/General|\[.*?\]|".*?"/g, ""),
  );
  for (const point of descendants(descendants(holder, "lvl")[0] ?? holder, "pt")) {
    const index = numeric(point, "idx") ?? points.length;
    const text = textOf(child(point, "v"));
    // Spreadsheet dates are days since the end of 1899.
    const day =
      isDate && holder?.localName === "cat" && new Date((Number(text) - 25_569) * 86_400_000).toJSON();
    // For a category with a date format, 25570 becomes "1970-01-02". Text that is no number gives
    // an invalid date, whose toJSON is null, so the text itself is kept.
    if (index < mostPoints) points[index] = day ? day.slice(0, 10) : text;
  }
  // Fills the holes left by skipped indexes with undefined; a later map would otherwise pass over
  // them.
  return Array.from(points);
}
