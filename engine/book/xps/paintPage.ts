// Draws a page as an SVG: canvases, paths and glyphs, filled with colours, gradients, pictures or other drawings.

import type { Size } from "../../view/imageSize";
import { cached } from "../paged/cached";
import { Drawing } from "../paged/drawing";
import { type Attributes, type Child, matrixText, short, svg } from "../paged/elements";
import { attribute, numbersIn, numeric } from "../paged/xml";
import { colorOf, gradientOf } from "./brushes";
import { geometryOf } from "./geometry";
import { glyphRun } from "./glyphs";
import { sizeOnPaper } from "./pictureSize";
import { type Property, type Scope, visualsIn } from "./scope";

/**
 * Stands for an unbounded area, since a brush has no outline of its own. What is visible of it is
 * decided by the clip or mask around it.
 */
const everywhere = { x: -20_000, y: -20_000, width: 60_000, height: 60_000 };
const transformOf = (matrix: DOMMatrix) => !matrix.isIdentity && matrixText(matrix);

export async function paintPage(page: Element, size: Size, pageScope: Scope): Promise<Blob> {
  const drawing = new Drawing();
  const { archive } = pageScope.files;
  // Each picture is read once per page, however many brushes use it.
  const pictureAt = cached(async (path: string) => {
    const bytes = await archive.read(path);
    return { href: await drawing.picture(path, async () => bytes), size: bytes && sizeOnPaper(bytes) };
  });

  // Draws an element and what it contains. Clip, mask and opacity are put on the same group as the
  // transform, so clip and mask are in the transformed coordinates, like the content.
  async function visual(element: Element, outer: Scope, depth: number): Promise<Child> {
    await drawing.step(depth);
    const scope = await outer.inside(element);
    const content: Child[] = [];
    if (element.localName === "Path") content.push(...(await path(element, scope, depth)));
    else if (element.localName === "Glyphs") content.push(await glyphs(element, scope, depth));
    else for (const inner of visualsIn(element)) content.push(await visual(inner, scope, depth + 1));
    const clip = scope.property(element, "Clip");
    const mask = scope.property(element, "OpacityMask");
    // SVG masks go by brightness unless told otherwise; here only the opacity of the brush counts.
    const veil = { ...everywhere, maskUnits: "userSpaceOnUse", style: "mask-type:alpha" };
    const group = {
      transform: transformOf(scope.matrix(element, "RenderTransform")),
      opacity: numeric(element, "Opacity"),
      "clip-path": clip && drawing.clip([outlineOf(clip)]),
      mask: mask && drawing.define("mask", veil, [await spread(mask, depth)]),
    };
    return svg("g", group, content);
  }

  function outlineOf(property: Property): Element {
    const { filled, rule, matrix } = geometryOf(property);
    return svg("path", { d: filled, "fill-rule": rule, "clip-rule": rule, transform: transformOf(matrix) });
  }

  // Returns the filled area first and the stroke after it, so that the stroke lies on top. Without
  // data there is nothing to draw.
  async function path(element: Element, scope: Scope, depth: number): Promise<Child[]> {
    const [data, fill, stroke] = ["Data", "Fill", "Stroke"].map((name) => scope.property(element, name));
    if (!data) return [];
    const area = fill && (await filled([outlineOf(data)], fill, depth));
    if (!stroke) return [area];
    const { stroked, matrix } = geometryOf(data);
    // A path's own transform applies to its points, but neither to its stroke nor to its brush.
    const width =
      (numeric(element, "StrokeThickness") ?? 1) /
      Math.sqrt(Math.abs(matrix.a * matrix.d - matrix.b * matrix.c));
    const dashes = numbersIn(attribute(element, "StrokeDashArray"));
    // SVG has one cap for dashes and line ends, so the one for dashes is used if there are any.
    // Shapes other than "Square" and "Flat" become round.
    const cap = attribute(element, dashes.length ? "StrokeDashCap" : "StrokeStartLineCap");
    const pen: Attributes = {
      stroke: await paint(stroke, depth, matrix.inverse()),
      "stroke-width": width,
      "stroke-dasharray": dashes.map((dash) => short(dash * width)).join(" "),
      "stroke-dashoffset": (numeric(element, "StrokeDashOffset") ?? 0) * width,
      "stroke-linecap": cap === "Square" ? "square" : cap && cap !== "Flat" && "round",
      "stroke-linejoin": attribute(element, "StrokeLineJoin")?.toLowerCase(),
      "stroke-miterlimit": numeric(element, "StrokeMiterLimit") ?? 10,
    };
    return [area, svg("path", { d: stroked, fill: "none", transform: transformOf(matrix), ...pen })];
  }

  async function glyphs(element: Element, scope: Scope, depth: number): Promise<Child> {
    const fill = scope.property(element, "Fill");
    if (!fill) return undefined;
    const { placed, size, isSideways } = await glyphRun(element, scope);
    const style = attribute(element, "StyleSimulations") ?? "";
    const color = solidOf(fill);
    const bold = style.includes("Bold") && {
      stroke: color,
      "stroke-width": 0.02,
      "stroke-linejoin": "round",
    };
    const shapes = placed.flatMap(({ glyph, letters, x, y }) => {
      // Maps one em to the font size and moves the origin to the glyph's position. Later steps are
      // multiplied on the right, so they work in ems and act on the outline first.
      let matrix = new DOMMatrix([size, 0, 0, size, x, y]);
      // After the quarter turn, the glyph is centred on its position by half its advance: 0.3 em
      // for an advance of 0.6.
      if (isSideways) matrix = matrix.rotate(-90).translate(-(glyph?.advance ?? 1) / 2, 0.88);
      const transform = matrixText(style.includes("Italic") ? matrix.skewX(-20) : matrix);
      // Letters that the font lacks are shown as ordinary text. A font size of 100 scaled by 0.01
      // is one em, like the outlines.
      if (!glyph) return svg("text", { transform: `${transform} scale(0.01)`, "font-size": 100 }, [letters]);
      return glyph.path ? svg("use", { href: drawing.outline(glyph.path), transform, ...bold }) : [];
    });
    return filled(shapes, fill, depth);
  }

  // A plain colour is set on the group and inherited by the shapes. For other brushes, the shapes
  // become a clip through which the brush's whole area is seen.
  async function filled(shapes: Element[], brush: Property, depth: number): Promise<Element> {
    const color = solidOf(brush);
    if (color) return svg("g", { fill: color }, shapes);
    return svg("g", { "clip-path": drawing.clip(shapes) }, [await spread(brush, depth)]);
  }

  /** The whole area that a brush covers. A single picture is drawn directly, since it would be blurred as a pattern. */
  async function spread(brush: Property, depth: number): Promise<Child> {
    const { element, scope } = brush;
    if (!element || !isTiled(element) || (attribute(element, "TileMode") ?? "None") !== "None")
      return svg("rect", { ...everywhere, fill: await paint(brush, depth) });
    const [x = 0, y = 0] = numbersIn(attribute(element, "Viewport"));
    const transform = matrixText(scope.matrix(element, "Transform").translate(x, y));
    return svg("g", { transform }, [await tile(element, scope, depth)]);
  }

  // Returns a value for a fill or stroke attribute: a colour, or a reference to a gradient or
  // pattern. `outer` is applied after the brush's own transform; paths use it to undo theirs.
  async function paint(brush: Property, depth: number, outer = new DOMMatrix()): Promise<string> {
    const { element, scope } = brush;
    const color = solidOf(brush);
    if (color || !element) return color ?? "none";
    const matrix = outer.multiply(scope.matrix(element, "Transform"));
    if (!isTiled(element)) return gradientOf(element, matrix, drawing);
    const [x = 0, y = 0, width = 1, height = 1] = numbersIn(attribute(element, "Viewport"));
    const mode = attribute(element, "TileMode") ?? "";
    // "FlipX" and "FlipY" mirror every second column or row, so the pattern holds two copies along
    // that axis, and "FlipXY" holds four. Plain tiling needs one.
    const [across = [], down = []] = ["X", "Y"].map((axis) => (mode.includes(axis) ? [1, -1] : [1]));
    const href = drawing.shared("g", {}, [await tile(element, scope, depth)]);
    const tiles = across.flatMap((a) =>
      down.map((d) =>
        svg("use", { href, transform: `matrix(${a} 0 0 ${d} ${(1 - a) * width} ${(1 - d) * height})` }),
      ),
    );
    const frame = { x, y, width: width * across.length, height: height * down.length };
    return drawing.define(
      "pattern",
      { ...frame, patternUnits: "userSpaceOnUse", patternTransform: matrixText(matrix) },
      tiles,
    );
  }

  /** One tile of a brush: a section of a picture or drawing, scaled to its displayed size. */
  async function tile(brush: Element, scope: Scope, depth: number): Promise<Child> {
    const [, , width, height] = numbersIn(attribute(brush, "Viewport"));
    const view = numbersIn(attribute(brush, "Viewbox"));
    // The inner svg stretches the section given by Viewbox to the size of Viewport, regardless of
    // proportions, and cuts off what lies outside it.
    const frame = {
      width,
      height,
      viewBox: view.join(" "),
      preserveAspectRatio: "none",
      opacity: numeric(brush, "Opacity"),
    };
    const inner = scope.property(brush, "Visual");
    // A drawing used as a brush goes back through `visual`, one level deeper and in the scope
    // where it was defined.
    if (inner?.element) return svg("svg", frame, [await visual(inner.element, inner.scope, depth + 1)]);
    // Of "{ColorConvertedBitmap a.png b.icc}", only "a.png" is kept; the colour profile is not
    // applied.
    const source = attribute(brush, "ImageSource")?.replace(/^\{ColorConvertedBitmap\s+(\S+).*/, "$1");
    const { href, size } = await pictureAt(scope.path(source ?? ""));
    // The picture is scaled to its size on paper, the unit in which Viewbox is given. If that is
    // unknown, it is taken to be as large as the section.
    const transform = `scale(${size?.width ?? view[2]} ${size?.height ?? view[3]})`;
    return href && svg("svg", frame, [svg("use", { href, transform })]);
  }

  return drawing.finish(size, [await visual(page, pageScope, 0)]);
}

const isTiled = ({ localName }: Element) => localName === "ImageBrush" || localName === "VisualBrush";

/**
 * Undefined for brushes without a single colour, which is how callers tell that they need a
 * gradient or tiles.
 */
function solidOf({ text, element }: Property): string | undefined {
  const color = text ?? attribute(element, "Color");
  return color && colorOf(color, numeric(element, "Opacity"));
}
