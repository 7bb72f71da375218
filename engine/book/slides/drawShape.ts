// Draws shapes and tables as HTML elements: each outline is a small SVG with the text above it.

import type { Size } from "../../view/imageSize";
import { type Attributes, type Child, css, html, short, svg } from "../paged/elements";
import { paragraphsOf, textBox } from "./drawText";
import {
  type Cell,
  cssColor,
  type Fill,
  type Item,
  type Line,
  type Outline,
  type PictureFill,
  type Shape,
  type Table,
} from "./slide";

/** Returns the path under which the book provides a picture for an area of this size. */
export type PictureAddress = (fill: PictureFill, size: Size) => string;

/** Lengths of dashes and gaps in multiples of the line width. */
const dashes: Record<string, number[]> = {
  dot: [1, 3],
  dash: [4, 3],
  lgDash: [8, 3],
  dashDot: [4, 3, 1, 3],
  lgDashDot: [8, 3, 1, 3],
  lgDashDotDot: [8, 3, 1, 3, 1, 3],
  sysDash: [3, 1],
  sysDot: [1, 1],
  sysDashDot: [3, 1, 1, 1],
  sysDashDotDot: [3, 1, 1, 1, 1, 1],
};

/** Line ends, for a line that comes from the left and ends at 0, 0. */
const lineEnds: Record<string, string> = {
  triangle: "M.7 0L-2.6 1.6V-1.6Z",
  stealth: "M.7 0L-2.6 1.6L-1.5 0L-2.6 -1.6Z",
  arrow: "M.8 0L-2.7 2.1L-3.1 1.4L-.8 0L-3.1 -1.4L-2.7 -2.1Z",
  diamond: "M1.5 0L0 1.5L-1.5 0L0 -1.5Z",
  oval: "M1.5 0A1.5 1.5 0 0 1 -1.5 0A1.5 1.5 0 0 1 1.5 0",
};

/**
 * Half-transparent black or white, laid over the painted area: 6 of 15 is 40 %, 3 of 15 is 20 %.
 */
const shades: Record<string, string> = {
  darken: "#0006",
  darkenLess: "#0003",
  lighten: "#fff6",
  lightenLess: "#fff3",
};

/** A size of 100,000 pixels or more is an error in the file, and its shadow would need too much memory. */
const vast = /(?:^|[^\d.])\d{6}|e\+/;
const widestLine = 200;

export function drawItems(items: Item[], addressOf: PictureAddress): Child[] {
  // Counts over all items of a call, since the ids of gradients, clips, filters and markers must
  // not repeat among the SVGs of one page.
  let count = 0;

  function drawing(shape: Shape, { paths }: Outline): Child {
    const { frame, fill, line, shadow } = shape;
    if (!line && (!fill || fill.kind === "none")) return undefined;
    // The path data is tested as well as the frame, because an outline can contain huge numbers
    // even if its frame is small.
    if ([frame.width, frame.height, ...paths.map(({ d }) => d)].some((numbers) => vast.test(String(numbers))))
      return undefined;
    const definitions: Element[] = [];
    const define = (name: string, attributes: Attributes, content: Child[]) => {
      definitions.push(svg(name, { ...attributes, id: `d${++count}` }, content));
      return `url(#d${count})`;
    };
    const areas = paths.filter(({ shade }) => shade !== "none");
    const content: Child[] = [];
    if (fill?.kind === "picture") {
      // The picture is cut to the areas of the outline that are filled. Its lines are drawn later,
      // above it.
      const clip = define(
        "clipPath",
        {},
        areas.map(({ d }) => svg("path", { d, "clip-rule": "evenodd" })),
      );
      const filter = recolouring(fill);
      const look = {
        filter: filter.length > 0 && define("filter", { "color-interpolation-filters": "sRGB" }, filter),
        opacity: fill.opacity,
      };
      content.push(
        svg("g", { "clip-path": clip }, [svg("image", { ...placed(fill, frame, addressOf), ...look })]),
      );
    }
    // False for pictures and for shapes without a fill. The paths below then get "none" and show
    // just their lines.
    const paint =
      fill?.kind === "gradient"
        ? define(...gradientOf(fill, frame))
        : fill?.kind === "solid" && cssColor(fill.color);
    const end = (kind = "") => {
      // Line ends are drawn in units of the line width, but at least 2 pixels, so that those of a
      // hairline stay visible. The marker ignores the stroke width, or the scale would apply
      // twice.
      const unit = Math.max(2, line?.width ?? 0);
      const tip = svg("path", {
        d: lineEnds[kind],
        fill: line && cssColor(line.color),
        transform: `scale(${short(unit)})`,
      });
      // The reversed orientation at the start lets one drawing serve for both ends of the line.
      const marker = { markerUnits: "userSpaceOnUse", orient: "auto-start-reverse", overflow: "visible" };
      return kind in lineEnds && define("marker", marker, [tip]);
    };
    const pen = line && { ...penOf(line), "marker-start": end(line.head), "marker-end": end(line.tail) };
    for (const { d, shade = "", isUnstroked } of paths) {
      const area = shade !== "none" && paint;
      content.push(
        svg("path", { d, fill: area || "none", "fill-rule": "evenodd", ...(!isUnstroked && pen) }),
      );
      if (area && shade in shades) content.push(svg("path", { d, fill: shades[shade] }));
    }
    const { x, y, width, height, rotation = 0, flipX, flipY } = frame;
    // Applied from right to left: the centre moves to 0, 0, then the shape is mirrored, then
    // rotated, then moved back. Mirroring after the rotation would reverse its direction.
    const transform = `translate(${short(width / 2)} ${short(height / 2)}) rotate(${short(rotation)}) scale(${flipX ? -1 : 1} ${flipY ? -1 : 1}) translate(${short(-width / 2)} ${short(-height / 2)})`;
    // The filter is on the outer element and the rotation on the group inside, so the shadow falls
    // in the same direction however the shape is turned. A blur of 300 is limited to 200 and
    // halved to 100 pixels.
    const filter =
      shadow &&
      `drop-shadow(${[shadow.x, shadow.y, Math.min(widestLine, shadow.blur) / 2].map((length) => `${short(length)}px`).join(" ")} ${cssColor(shadow.color)})`;
    // Browsers don't draw an SVG without width or height, but a horizontal or vertical line lacks one of them.
    const style = css({ left: x, top: y, width: Math.max(1, width), height: Math.max(1, height), filter });
    return svg("svg", { class: "shape", style }, [
      svg("defs", {}, definitions),
      svg("g", { transform }, content),
    ]);
  }

  function shapeOf(shape: Shape): Child[] {
    const { frame, text, href } = shape;
    const { x, y, width, height, rotation = 0, flipX, flipY } = frame;
    // A shape without an outline is drawn as a plain rectangle.
    const outline = shape.outline?.(frame) ?? { paths: [{ d: `M0 0H${short(width)}V${short(height)}H0Z` }] };
    const inner = outline.textBox ?? { x: 0, y: 0, width, height };
    // Text is never mirrored. In a shape that is flipped vertically, it is upside down.
    const left = Boolean(flipX) === Boolean(flipY) ? inner.x : width - inner.x - inner.width;
    // The centre of the shape, measured from the corner of the text box, so that the text turns
    // with the shape and not around its own centre. With a width of 200 and a box that starts at
    // 30, it is at 70 pixels.
    const origin = `${short(width / 2 - left)}px ${short(height / 2 - inner.y)}px`;
    // Later elements lie above earlier ones: the link has to come last to receive clicks on the
    // text.
    return [
      drawing(shape, outline),
      text && textBox(text, { ...inner, x: x + left, y: y + inner.y }, rotation + (flipY ? 180 : 0), origin),
      href && html("a", { href, style: css({ position: "absolute", left: x, top: y, width, height }) }),
    ];
  }

  return items.flatMap((item) => ("rows" in item ? tableOf(item) : shapeOf(item)));
}

/**
 * Shapes let the pointer through, or they would block text and links beneath them. Their overflow
 * is visible because thick lines and arrowheads reach beyond the frame.
 */
export const shapeSheet = `
.shape{position:absolute;overflow:visible;pointer-events:none;user-select:none}
table{position:absolute;table-layout:fixed;border-collapse:collapse}
td{overflow:hidden}`;

function penOf({ color, width, dash = "", isRound }: Line): Attributes {
  // Dashes are multiplied by this limited width and not by the one in the file: `dash` at 2 pixels
  // gives "8 6".
  const thickness = Math.max(1, Math.min(widestLine, width));
  return {
    stroke: cssColor(color),
    "stroke-width": thickness,
    "stroke-dasharray": dash in dashes && dashes[dash]?.map((part) => short(part * thickness)).join(" "),
    "stroke-linecap": isRound && "round",
    "stroke-linejoin": "round",
  };
}

function gradientOf(
  { stops, angle, middle }: Extract<Fill, { kind: "gradient" }>,
  { width, height }: Size,
): [string, Attributes, Child[]] {
  // Sorted in a copy, since `sort` would reorder the stops of the fill itself. SVG needs ascending
  // offsets.
  const colours = [...stops]
    .sort((a, b) => a.at - b.at)
    .map(({ at, color }) => svg("stop", { offset: at, "stop-color": cssColor(color) }));
  if (middle) {
    const [cx, cy] = middle;
    // The radius reaches the farthest corner, in fractions of the shape: about 0.71 from the
    // middle at 0.5, 0.5 and 1.41 from a corner.
    return ["radialGradient", { cx, cy, r: Math.hypot(Math.max(cx, 1 - cx), Math.max(cy, 1 - cy)) }, colours];
  }
  const [cos, sin] = [Math.cos((angle * Math.PI) / 180), Math.sin((angle * Math.PI) / 180)];
  // Half the extent of the frame along the gradient, so the first and last colours fall exactly on
  // its corners or edges. At 90 degrees, a frame of 200 by 100 has a reach of 50, and the line
  // runs from y 0 to 100.
  const reach = (Math.abs(cos) * width + Math.abs(sin) * height) / 2;
  const line = {
    x1: width / 2 - cos * reach,
    y1: height / 2 - sin * reach,
    x2: width / 2 + cos * reach,
    y2: height / 2 + sin * reach,
  };
  return ["linearGradient", { ...line, gradientUnits: "userSpaceOnUse" }, colours];
}

/** Position and size of the whole picture, of which the frame shows the cropped area. */
function placed(fill: PictureFill, frame: Size, addressOf: PictureAddress): Attributes {
  // Fractions of the picture. Cropping 0.25 on the left and right of a frame 100 wide makes the
  // picture 200 wide and puts it at -50. The lower limit of 0.01 avoids a division by zero if
  // everything is cropped.
  const [left = 0, top = 0, right = 0, bottom = 0] = fill.crop ?? [];
  const size = {
    width: frame.width / Math.max(0.01, 1 - left - right),
    height: frame.height / Math.max(0.01, 1 - top - bottom),
  };
  return {
    ...size,
    x: -left * size.width,
    y: -top * size.height,
    href: addressOf(fill, size),
    preserveAspectRatio: "none",
  };
}

function recolouring({ tones, seeThrough }: PictureFill): Element[] {
  const steps: Element[] = [];
  if (seeThrough) {
    // Each colour channel is tested for similarity. Pixels that match in all three become transparent.
    const near = ["R", "G", "B"].map((name, i) => {
      // Splits the channel into 32 steps of 8 values and gives 1 for the step of the sought
      // colour: for 200 it is step 25, which covers 200 to 207.
      const tableValues = Array.from({ length: 32 }, (_, step) =>
        Number(step === (seeThrough[i] ?? 0) >> 3),
      ).join(" ");
      return svg(`feFunc${name}`, { type: "discrete", tableValues });
    });
    // The matrix adds the three results and subtracts 2, so alpha is 1 only if all of them match.
    // The composite then keeps the picture outside this mask.
    steps.push(
      svg("feComponentTransfer", {}, near),
      svg("feColorMatrix", { values: `${"0 ".repeat(15)}1 1 1 0 -2` }),
      svg("feComposite", { in: "SourceGraphic", operator: "out" }),
    );
  }
  if (tones) {
    const rows = [0, 1, 2].map((i) => {
      // Maps brightness to a range between two colours: black becomes the first tone and white the
      // second, as the weights add up to 1.
      const [dark = 0, light = 0] = tones.map((tone) => (tone[i] ?? 0) / 255);
      return [...[0.3, 0.59, 0.11].map((weight) => weight * (light - dark)), 0, dark].map(short).join(" ");
    });
    // Works on the result of the steps above, if there are any. It has to follow them, because the
    // transparent colour is compared with the original pixels.
    steps.push(svg("feColorMatrix", { values: `${rows.join(" ")} 0 0 0 1 0` }));
  }
  return steps;
}

function tableOf({ frame, columns, rows, isRtl }: Table): Element {
  const width = columns.reduce((sum, each) => sum + each, 0);
  return html("table", { style: css({ left: frame.x, top: frame.y, width }), dir: isRtl && "rtl" }, [
    html(
      "colgroup",
      {},
      columns.map((each) => html("col", { style: css({ width: each }) })),
    ),
    html(
      "tbody",
      {},
      rows.map(({ height, cells }) => html("tr", { style: css({ height }) }, cells.map(cellOf))),
    ),
  ]);
}

function cellOf({ text, fill, borders, columnSpan, rowSpan }: Cell): Element {
  // A table cell has a single background colour, so a gradient is reduced to its first stop. A
  // picture gives none.
  const color =
    fill?.kind === "solid" ? fill.color : fill?.kind === "gradient" ? fill.stops[0]?.color : undefined;
  // The order matters: `borders` and `insets` are read by the same index.
  const sides = ["left", "top", "right", "bottom"].flatMap((side, i) => {
    const line = borders[i];
    const border =
      line &&
      `${short(Math.max(1, line.width))}px ${(line.dash ?? "") in dashes ? "dashed" : "solid"} ${cssColor(line.color)}`;
    return css({ [`border-${side}`]: border, [`padding-${side}`]: text.insets[i] });
  });
  const style = [css({ background: color && cssColor(color), "vertical-align": text.anchor }), ...sides].join(
    ";",
  );
  // Vertical text runs downwards. For "up", the block is mirrored in both directions, which is a
  // half turn.
  const flow =
    text.flow &&
    css({ "writing-mode": "vertical-rl", margin: "auto", transform: text.flow === "up" && "scale(-1)" });
  return html("td", { style, colspan: columnSpan, rowspan: rowSpan }, [
    html("div", { style: flow }, paragraphsOf(text)),
  ]);
}
