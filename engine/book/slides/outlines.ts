// Computes the outlines of shapes from formulas and path commands. The standard's preset shapes are
// defined in the same way as custom ones.

import definitions from "modern-openxml/presetShapeDefinitions";
import type { Size } from "../../view/imageSize";
import { cached } from "../paged/cached";
import { short } from "../paged/elements";
import { attribute, child, children, flag, numeric } from "../paged/xml";
import type { Outline } from "./slide";

/**
 * Evaluates a shape's description and returns SVG path data and the text area in pixels.
 * presetOutline finds a named description in the library's XML text and passes it to outlineOf,
 * which custom shapes can use directly. There the guides are computed first, in order, into a map
 * of known names, from which paths and text area then read their coordinates. Guides are in EMU,
 * and only the results are converted to pixels.
 */
const emuPerPixel = 9525;
/** Angles are in units of 1/60,000 degree. */
const radian = (180 * 60_000) / Math.PI;

/**
 * Operands that a guide leaves out arrive as 0. Divisions by zero aren't caught here, since
 * outlineOf replaces results that aren't finite with 0.
 */
const formulas: Record<string, (x: number, y: number, z: number) => number> = {
  "*/": (x, y, z) => (x * y) / z,
  "+-": (x, y, z) => x + y - z,
  "+/": (x, y, z) => (x + y) / z,
  "?:": (x, y, z) => (x > 0 ? y : z),
  abs: (x) => Math.abs(x),
  // The operands come as x, y, the reverse of Math.atan2. For 1 and 1 the result is 45 degrees, or
  // 2,700,000 units.
  at2: (x, y) => Math.atan2(y, x) * radian,
  // Scales x by the cosine of the direction of the vector (y, z): 10, 3, 4 gives 6, and the sine
  // below gives 8.
  cat2: (x, y, z) => x * Math.cos(Math.atan2(z, y)),
  sat2: (x, y, z) => x * Math.sin(Math.atan2(z, y)),
  cos: (x, y) => x * Math.cos(y / radian),
  sin: (x, y) => x * Math.sin(y / radian),
  tan: (x, y) => x * Math.tan(y / radian),
  max: (x, y) => Math.max(x, y),
  min: (x, y) => Math.min(x, y),
  mod: Math.hypot,
  // The value stands between its limits: 0, 150, 100 gives 100.
  pin: (x, y, z) => Math.max(x, Math.min(y, z)),
  sqrt: (x) => Math.sqrt(x),
  val: (x) => x,
};

const stepLetters: Record<string, string> = {
  moveTo: "M",
  lnTo: "L",
  quadBezTo: "Q",
  cubicBezTo: "C",
  close: "Z",
};

/**
 * Cuts out one definition, so that only this part is parsed. The search demands a tag without
 * attributes, which tells the preset "rect" from a text rectangle with its edges as attributes.
 */
const definitionOf = cached((name: string) => {
  const end = `</${name}>`;
  const start = definitions.indexOf(`<${name}><`);
  if (start < 0) return undefined;
  const text = definitions.slice(start, definitions.indexOf(end, start) + end.length);
  return new DOMParser().parseFromString(text, "application/xml").documentElement;
});

/** `adjustments` are the positions of the shape's handles by name. */
export function presetOutline(name: string, size: Size, adjustments = new Map<string, number>()): Outline {
  // The library's list of presets lacks this one arrow.
  if (name === "upArrow") return outlineOf(definitionOf("downArrow"), size, adjustments, true);
  // An unknown name is drawn as a rectangle.
  return outlineOf(definitionOf(name) ?? definitionOf("rect"), size, adjustments);
}

export function outlineOf(
  description: Element | undefined,
  { width, height }: Size,
  adjustments = new Map<string, number>(),
  isUpsideDown = false,
): Outline {
  const [w, h] = [width * emuPerPixel, height * emuPerPixel];
  const sides = {
    l: 0,
    t: 0,
    r: w,
    b: h,
    w,
    h,
    hc: w / 2,
    vc: h / 2,
    ss: Math.min(w, h),
    ls: Math.max(w, h),
  };
  const known = new Map(Object.entries({ ...sides, c: 360 * 60_000 }));
  /** Names such as "wd2" and "3cd4" are fractions: half the width, three quarters of a circle. */
  const valueFor = (name = ""): number => {
    // "3cd4" splits into 3, c and 4, giving 3 × 21,600,000 / 4 = 16,200,000. Known names come
    // first, then fractions, then plain numbers; anything else is 0.
    const [, times, whole = "", parts] = name.match(/^(\d*)(w|h|ss|c)d(\d+)$/) ?? [];
    return (
      known.get(name) ?? (parts ? (Number(times || 1) * valueFor(whole)) / Number(parts) : Number(name) || 0)
    );
  };
  // Adjustments come before the other guides, whose formulas refer to them. A guide sees only
  // names set before it.
  for (const guide of ["avLst", "gdLst"].flatMap((list) => children(child(description, list)))) {
    const name = attribute(guide, "name") ?? "";
    const [formula = "", x, y, z] = attribute(guide, "fmla")?.trim().split(/\s+/) ?? [];
    // A handle's given position replaces the formula of the same name.
    const value = adjustments.get(name) ?? formulas[formula]?.(valueFor(x), valueFor(y), valueFor(z)) ?? 0;
    known.set(name, Number.isFinite(value) ? value : 0);
  }
  const read = (element: Element | undefined, ...names: string[]) =>
    names.map((name) => valueFor(attribute(element, name)));

  // A path may have its own coordinate space: with a width of 100 on a shape 50 pixels wide, each
  // unit is half a pixel. Without one, its units are EMU.
  const paths = children(child(description, "pathLst")).map((path) => {
    const across = width / (numeric(path, "w") || w || 1);
    const down = height / (numeric(path, "h") || h || 1);
    // The pen's position in the path's own units, before scaling and flipping. Arcs start from it,
    // so the steps must be converted in order.
    let [x, y] = [0, 0];
    const goTo = ([toX = 0, toY = 0]: number[]) => {
      [x, y] = [toX, toY];
      return `${short(x * across)} ${short(isUpsideDown ? height - y * down : y * down)}`;
    };
    const arc = ([wide = 0, high = 0, start = 0, swing = 0]: number[]) => {
      // The angle is the direction seen from the centre, not the ellipse's parameter, hence the
      // conversion. With radii 2 and 1, 45 degrees becomes a parameter of about 63.4, and the
      // point (0.89, 0.89) does lie at 45 degrees.
      const onRim = (angle: number) => {
        const turn = Math.atan2(wide * Math.sin(angle / radian), high * Math.cos(angle / radian));
        return { x: wide * Math.cos(turn), y: high * Math.sin(turn) };
      };
      // The format gives no centre; it follows from the pen being at the arc's start angle.
      const middle = { x: x - onRim(start).x, y: y - onRim(start).y };
      // In three parts, since a single SVG arc can't be a full circle.
      const thirds = [1, 2, 3].map((third) => onRim(start + (swing * third) / 3));
      const bend = `A${short(wide * across)} ${short(high * down)} 0 0 ${swing > 0 ? 1 : 0} `;
      return thirds.map((end) => bend + goTo([middle.x + end.x, middle.y + end.y])).join("");
    };
    const steps = children(path).map((step) => {
      if (step.localName === "arcTo") return arc(read(step, "wR", "hR", "stAng", "swAng"));
      const points = children(step).map((point) => goTo(read(point, "x", "y")));
      return (stepLetters[step.localName] ?? "") + points.join(" ");
    });
    return { d: steps.join(""), shade: attribute(path, "fill"), isUnstroked: flag(path, "stroke") === false };
  });
  // Unlike path points, these edges are in the shape's own space, so a path's width and height
  // don't affect them.
  const edges = read(child(description, "rect"), "l", "t", "r", "b").map((edge) => edge / emuPerPixel);
  const [left = 0, top = 0, right = 0, bottom = 0] = edges;
  // Flipped, the lower edge becomes the upper one: with a height of 100 and a bottom of 30, the
  // area starts at 70.
  const textBox = {
    x: left,
    y: isUpsideDown ? height - bottom : top,
    width: right - left,
    height: bottom - top,
  };
  return { paths, textBox: textBox.width > 0 && textBox.height > 0 ? textBox : undefined };
}
