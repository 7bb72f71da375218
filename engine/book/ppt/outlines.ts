// The outlines of shapes in the old format: custom paths, or the corresponding preset shapes of the new format.

import type { Size } from "../../view/imageSize";
import { short } from "../paged/elements";
import { presetOutline } from "../slides/outlines";
import type { Outline } from "../slides/slide";
import type { Properties } from "./properties";

/** Preset names by shape type; "-" for those without an equivalent. */
const presets =
  `- rect roundRect ellipse diamond triangle rtTriangle parallelogram flowChartManualOperation hexagon
octagon plus star5 rightArrow rightArrow homePlate cube wedgeRoundRectCallout star16 arc
line plaque can donut - - - - - -
- - straightConnector1 bentConnector2 bentConnector3 bentConnector4 bentConnector5 curvedConnector2 curvedConnector3 curvedConnector4
curvedConnector5 callout1 callout2 callout3 accentCallout1 accentCallout2 accentCallout3 borderCallout1 borderCallout2 borderCallout3
accentBorderCallout1 accentBorderCallout2 accentBorderCallout3 ribbon ribbon2 chevron pentagon noSmoking star8 star16
star32 wedgeRectCallout wedgeRoundRectCallout wedgeEllipseCallout wave foldedCorner leftArrow downArrow upArrow leftRightArrow
upDownArrow irregularSeal1 irregularSeal2 lightningBolt heart - quadArrow leftArrowCallout rightArrowCallout upArrowCallout
downArrowCallout leftRightArrowCallout upDownArrowCallout quadArrowCallout bevel leftBracket rightBracket leftBrace rightBrace leftUpArrow
bentUpArrow bentArrow star24 stripedRightArrow notchedRightArrow blockArc smileyFace verticalScroll horizontalScroll circularArrow
circularArrow uturnArrow curvedRightArrow curvedLeftArrow curvedUpArrow curvedDownArrow cloudCallout ellipseRibbon ellipseRibbon2 flowChartProcess
flowChartDecision flowChartInputOutput flowChartPredefinedProcess flowChartInternalStorage flowChartDocument flowChartMultidocument flowChartTerminator flowChartPreparation flowChartManualInput flowChartManualOperation
flowChartConnector flowChartPunchedCard flowChartPunchedTape flowChartSummingJunction flowChartOr flowChartCollate flowChartSort flowChartExtract flowChartMerge flowChartOfflineStorage
flowChartOnlineStorage flowChartMagneticTape flowChartMagneticDisk flowChartMagneticDrum flowChartDisplay flowChartDelay ${"- ".repeat(40)}
flowChartAlternateProcess flowChartOffpageConnector callout1 accentCallout1 borderCallout1 accentBorderCallout1 leftRightUpArrow sun moon bracketPair
bracePair star4 doubleWave actionButtonBlank actionButtonHome actionButtonHelp actionButtonInformation actionButtonForwardNext actionButtonBackPrevious actionButtonEnd
actionButtonBeginning actionButtonReturn actionButtonDocument actionButtonSound actionButtonMovie`.split(
    /\s+/,
  );

/** Old shapes are defined in a square with this side length, which is then stretched. */
const side = 21_600;

/**
 * Converts adjustment values. The old ones are given as fractions of that square. The new ones are mostly relative to
 * the shorter side, in which `wide` and `high` are measured as well.
 */
type Conversion = (old: (number | undefined)[], wide: number, high: number) => (number | undefined)[];

/**
 * The first pattern that matches the preset's name wins, and a name without a match gets no
 * adjustments. `wide` and `high` are 1 for the shorter side. For a right arrow of 200 by 100,
 * `wide` is 2, so the old defaults 0.75 and 0.25 become a shaft of 1 - 2 * 0.25 = 0.5 and a head
 * of (1 - 0.75) * 2 = 0.5. Callouts with lines list their points in reverse, with y before x.
 */
const conversions: [RegExp, Conversion][] = [
  [
    /^(right|notchedRight|stripedRight)Arrow$/,
    ([head = 0.75, shaft = 0.25], wide) => [1 - 2 * shaft, (1 - head) * wide],
  ],
  [/^left(Right)?Arrow$/, ([head = 0.25, shaft = 0.25], wide) => [1 - 2 * shaft, head * wide]],
  [/^downArrow$/, ([head = 0.75, shaft = 0.25], _, high) => [1 - 2 * shaft, (1 - head) * high]],
  [/^upArrow$/, ([head = 0.25, shaft = 0.25], _, high) => [1 - 2 * shaft, head * high]],
  [/^upDownArrow$/, ([shaft = 0.25, head = 0.2], _, high) => [1 - 2 * shaft, head * high]],
  [/^(homePlate|chevron)$/, ([tip = 0.75], wide) => [(1 - tip) * wide]],
  [/^(parallelogram|hexagon)$/, ([slant = 0.25], wide) => [slant * wide]],
  [/^(can|(left|right)Brac.*)$/, ([curve, tip], _, high) => [curve && curve * high, tip]],
  [/^(wedge|cloud).*Callout$/, ([x = 0.0625, y = 1.2]) => [x - 0.5, y - 0.5]],
  [/allout1$/, ([x2, y2, x1, y1]) => [y1, x1, y2, x2]],
  [/allout2$/, ([x3, y3, x2, y2, x1, y1]) => [y1, x1, y2, x2, y3, x3]],
  [/^(roundRect|triangle|octagon|plus|cube|bevel|plaque|donut|.*Pair|.*Connector\d)$/, (old) => old],
];

/**
 * Stored points take precedence over the shape type. Only a type beyond the end of the preset list
 * becomes a rectangle here.
 */
export function outlineOf(kind: number, properties: Properties, size: Size): Outline {
  if (properties.bytes("points")) return drawnOutline(properties, size);
  const name = presets[kind] ?? "rect";
  // An unset handle must stay undefined, since only then do the defaults in `conversions` apply. A
  // handle of 0 is a real value and stays 0.
  const old = [0, 1, 2, 3, 4, 5]
    .map((index) => properties.get("handles", index))
    .map((value) => value && value / side);
  // A horizontal or vertical line has a side of 0, by which the sizes below could not be divided.
  const shorter = Math.min(size.width, size.height) || 1;
  const handles = conversions.find(([names]) => names.test(name))?.[1](
    old,
    size.width / shorter,
    size.height / shorter,
  );
  // Shares become units of 1/100,000, so 0.25 is stored as 25,000. The first value is stored under
  // two names, `adj` and `adj1`, the second as `adj2`.
  const adjustments = new Map<string, number>();
  for (const [i, share] of handles?.entries() ?? []) {
    if (share !== undefined)
      for (const key of i ? [`adj${i + 1}`] : ["adj", "adj1"]) adjustments.set(key, share * 100_000);
  }
  return presetOutline(name, size, adjustments);
}

/**
 * Radians per unit of such an angle: 90 degrees are stored as 90 * 65,536 = 5,898,240, and the
 * product with this is π / 2. Dividing by it converts back.
 */
const degree = Math.PI / 180 / 0x10000;

/** Formulas by their type. Angles are in degrees as 16.16 fixed-point numbers. */
const formulas: ((a: number, b: number, c: number) => number)[] = [
  (a, b, c) => a + b - c,
  (a, b, c) => (a * b) / (c || 1),
  (a, b) => (a + b) / 2,
  (a) => Math.abs(a),
  (a, b) => Math.min(a, b),
  (a, b) => Math.max(a, b),
  (a, b, c) => (a > 0 ? b : c),
  Math.hypot,
  (a, b) => Math.atan2(b, a) / degree,
  (a, b) => a * Math.sin(b * degree),
  (a, b) => a * Math.cos(b * degree),
  (a, b, c) => a * Math.cos(Math.atan2(c, b)),
  (a, b, c) => a * Math.sin(Math.atan2(c, b)),
  (a) => Math.sqrt(a),
  (a, b, c) => a + (b - c) * 0x10000,
  (a, b, c) => c * Math.sqrt(1 - (a / b) ** 2),
  (a, b) => a * Math.tan(b * degree),
];

type Point = [number, number];

/**
 * The order matters: guides are calculated first, since points may refer to them, and the steps
 * then use up the points from first to last.
 */
function drawnOutline(properties: Properties, { width, height }: Size): Outline {
  const [left = 0, top = 0, right = side, bottom = side] = [0, 1, 2, 3].map((index) =>
    properties.get("extent", index),
  );
  const guides: number[] = [];
  // Resolves an operand that is a reference: from 0x400 on a guide, from 0x140 to 0x143 an edge of
  // the coordinate space, from 0x147 on a handle in its stored unit. A guide can only use those
  // before it; a later one is still undefined and counts as 0.
  const named = (id: number) =>
    id >= 0x400
      ? guides[id - 0x400]
      : id < 0x144
        ? [left, top, right, bottom][id - 0x140]
        : properties.get("handles", id - 0x147);
  properties.list("guides", (fields) => {
    const head = fields.short();
    // Bits 13 to 15 of the head tell for each operand whether it is a reference or a plain number.
    // The lower 13 bits select the formula.
    const [a = 0, b = 0, c = 0] = [13, 14, 15].map((bit) =>
      head & (1 << bit) ? named(fields.short()) : fields.short(),
    );
    // An unknown formula must add a value too, or the numbers of all later guides would shift.
    guides.push(formulas[head & 0x1fff]?.(a, b, c) ?? 0);
  });
  const corners = properties.list("points", (fields, size): Point => {
    // Points of 8 bytes have long coordinates, others short ones. A long one with 0x8000 in its
    // upper half refers to a guide: 0x80000002 means `guides[2]`.
    const [x = 0, y = 0] = [0, 1]
      .map(() => (size === 8 ? fields.long() : fields.short()))
      .map((value) => (value >> 16 === -0x8000 ? guides[value & 0xffff] : value));
    return [x, y];
  });
  // Some programs leave the size of the coordinate space empty. Then the points determine it.
  const reach = (axis: 0 | 1) => corners.reduce((most, corner) => Math.max(most, corner[axis]), 1);
  // `reach` is at least 1, so neither divisor can be 0. With the default extent and a width of
  // 100, an x of 10,800 becomes 50.
  const [across, down] = [width / (right - left || reach(0)), height / (bottom - top || reach(1))];
  const points = corners.map(([x, y]): Point => [(x - left) * across, (y - top) * down]);
  const listed = properties.list("steps", (fields) => fields.short() & 0xffff);
  // Without steps, the points form one closed polygon: move to the first, draw lines to the rest,
  // close. The limit keeps the count out of the upper three bits, which hold the kind.
  const steps = listed.length ? listed : [0x4000, Math.min(0x1fff, points.length - 1), 0x6001];
  const paths: Outline["paths"] = [];
  let path: Outline["paths"][number] = { d: "" };
  let at = 0;
  // All steps share this position, so each must take exactly its own points. Past the end, the
  // result is merely shorter.
  const take = (count: number) => {
    at += count;
    return points.slice(at - count, at);
  };
  for (const step of steps) {
    // The upper three bits are the kind, the rest is a count in which 0 means 1. So 0x2002 is kind
    // 1 with a count of 2: two curves with three points each.
    const kind = step >> 13;
    const count = step & 0x1fff || 1;
    // Kind 5 holds a code in bits 8 to 12 and the number of points in the low byte. Codes 3 and 4
    // are counterclockwise arcs, 5 and 6 clockwise ones; the even ones begin a new subpath. The
    // other codes below 10 become straight lines through their points.
    const special = kind === 5 ? (step >> 8) & 31 : 0;
    if (kind < 3)
      path.d +=
        "LCM"[kind] +
        take([count, 3 * count, 1][kind] ?? 0)
          .flat()
          .map(short)
          .join(" ");
    else if (kind === 3) path.d += "Z";
    else if (kind === 4) {
      // The next path starts without the shade and stroke settings of this one.
      paths.push(path);
      path = { d: "" };
    } else if (special === 10) path.shade = "none";
    else if (special === 11) path.isUnstroked = true;
    else if (special >= 3 && special <= 6)
      path.d += arcs(take(step & 255), special >= 5, special % 2 === 0 || !path.d);
    else if (special && special < 10)
      path.d += `${path.d ? "L" : "M"}${take(step & 255)
        .flat()
        .map(short)
        .join(" ")}`;
  }
  // A final step of kind 4 leaves an empty path behind, which is dropped.
  return { paths: [...paths, path].filter(({ d }) => d) };
}

/** Each arc has four points: two corners of the ellipse's bounding box, and the directions of its start and end. */
function arcs(points: Point[], isClockwise: boolean, startsAnew: boolean): string {
  let d = "";
  for (let i = 0; i + 4 <= points.length; i += 4) {
    const [left = 0, top = 0, right = 0, bottom = 0, ...ends] = points.slice(i, i + 4).flat();
    const [x, y, wide, high] = [
      (left + right) / 2,
      (top + bottom) / 2,
      Math.abs(right - left) / 2,
      Math.abs(bottom - top) / 2,
    ];
    // The factors turn a direction into the ellipse's own parameter, so that the point on the rim
    // lies on the ray from the centre. With radii of 100 and 50, the direction (100, 50) gives 45
    // degrees and the point (70.7, 35.4), which has the same slope.
    const [from = 0, to = 0] = [0, 2].map((end) =>
      Math.atan2(((ends[end + 1] ?? 0) - y) * wide, ((ends[end] ?? 0) - x) * high),
    );
    const turn = isClockwise ? 2 * Math.PI : -2 * Math.PI;
    // The remainder keeps the sign of `turn`. Clockwise from 0 to -90 degrees is thus a swing of
    // 270. Equal directions would give 0 and mean the full ellipse.
    const swing = (to - from + turn) % turn || turn;
    const onRim = (share: number) =>
      `${short(x + wide * Math.cos(from + swing * share))} ${short(y + high * Math.sin(from + swing * share))}`;
    // Each of the three bends covers at most 120 degrees, so the flag for large arcs can stay 0. A
    // single arc could not draw a full ellipse, as SVG omits arcs that end where they start.
    const bend = `A${short(wide)} ${short(high)} 0 0 ${Number(isClockwise)} `;
    d += `${startsAnew && !i ? "M" : "L"}${onRim(0)}${[1 / 3, 2 / 3, 1].map((share) => bend + onRim(share)).join("")}`;
  }
  return d;
}
