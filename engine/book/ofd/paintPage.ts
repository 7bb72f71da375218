// Draws a page as an SVG in millimetres: paths, text, pictures and seals.

import type { Drawing } from "../paged/drawing";
import { type Attributes, type Child, fontFamily, matrixText, svg } from "../paged/elements";
import {
  attribute,
  child,
  children,
  flag,
  type Maybe,
  matrixIn,
  numbersIn,
  numeric,
  textOf,
} from "../paged/xml";
import { isZip, openZip } from "../zip";
import { paintOf } from "./colors";
import { boxIn, documentsIn, matrixOf, type Page } from "./document";
import { lettersOf } from "./letters";
import { type Seal, sealsOn } from "./seals";

/** Text in system fonts has this size and is scaled, since font sizes of a few units would be rounded. */
const setSize = 100;
/**
 * The letters must be replaced in a single pass: B becomes C and C becomes Z, so replacing one
 * after the other would turn curves into closed paths. Other letters stay as they are.
 */
const pathLetters: Record<string, string> = { S: "M", B: "C", C: "Z" };

/** `prefix` separates the IDs of a seal's pictures from those of the page. */
export async function paintPage(page: Page, drawing: Drawing, prefix = ""): Promise<Child[]> {
  // The functions below share this document and the drawing. Objects are painted recursively from
  // the layers down, and a seal that is itself an OFD file comes back to paintPage with a prefix.
  const { document } = page;

  /** `outer` are the drawing parameters that the object inherits, the nearest first. */
  async function paint(object: Element, outer: Element[], depth: number): Promise<Child> {
    // Comes before the visibility check, so hidden objects count too. The cell of a pattern also
    // passes through here one level deeper, so nested patterns add to the depth.
    await drawing.step(depth);
    if (flag(object, "Visible") === false) return undefined;
    const parameters = [...parametersOf(object), ...outer];
    // The order decides which value wins: the object's own, then its drawing parameters, then the
    // inherited ones.
    const sources = [object, ...parameters];
    const content: Child[] = [];
    if (object.localName === "PathObject")
      content.push(svg("path", { ...outlineOf(object), ...(await penOf(sources, depth)) }));
    else if (object.localName === "TextObject") content.push(await text(object, await penOf(sources, depth)));
    else if (object.localName === "ImageObject") content.push(await image(object));
    // Parts inherit the drawing parameters, but not the attributes that the object itself carries.
    for (const part of document.partsOf(object)) content.push(await paint(part, parameters, depth + 1));
    // Alpha goes up to 255: a value of 51 gives an opacity of 0.2.
    const alpha = numeric(object, "Alpha");
    const own = matrixText(matrixIn(attribute(object, "CTM")));
    let drawn = svg("g", { transform: own, opacity: alpha && alpha / 255 }, content);
    const clips = child(object, "Clips");
    // Each clip wraps the result of the previous one, so only what lies within all of them remains
    // visible, whereas the areas of one clip add up. A clip without paths is skipped.
    for (const clip of children(clips)) {
      const areas = children(clip).flatMap((area) => {
        const path = child(area, "Path");
        const transform = matrixText(matrixIn(attribute(area, "CTM")).multiply(matrixOf(path)));
        return path
          ? svg("path", {
              ...outlineOf(path),
              transform: flag(clips, "TransFlag") ? own + transform : transform,
            })
          : [];
      });
      if (areas.length) drawn = svg("g", { "clip-path": drawing.clip(areas) }, [drawn]);
    }
    // The corner of the boundary is the origin for the content, its CTM and its clips, so this
    // shift must be the outermost group.
    const { x, y } = boxIn(attribute(object, "Boundary"));
    return svg("g", { transform: `translate(${x} ${y})` }, [drawn]);
  }

  // Follows the chain of "Relative" links. The set keeps the nearest parameters first and ends the
  // loop if the chain is circular.
  function parametersOf(object: Element): Element[] {
    const found = new Set<Element>();
    for (
      let at = document.resource(object, "DrawParam");
      at && !found.has(at);
      at = document.resource(at, "Relative")
    )
      found.add(at);
    return [...found];
  }

  /** By default, text is filled and a path is stroked. */
  async function penOf(sources: Element[], depth: number): Promise<Attributes> {
    // The first source is the object itself. Only its own Fill and Stroke flags are heeded, while
    // colors and line styles may come from any source.
    const [object] = sources;
    const isText = object?.localName === "TextObject";
    // Missing and empty attributes are passed over in favor of the next source.
    const value = (name: string) => sources.map((source) => attribute(source, name)).find(Boolean);
    const color = async (name: string) => {
      const found = sources.map((source) => child(source, name)).find(Boolean);
      const pattern = child(found, "Pattern");
      return pattern ? patternOf(pattern, depth) : found && paintOf(found, document, drawing);
    };
    // Filled text without a color is black, but a path without one stays unfilled even if its Fill
    // flag is set.
    const fill =
      (flag(object, "Fill") ?? isText) ? ((await color("FillColor")) ?? (isText ? "black" : "none")) : "none";
    // Without a stroke there is no stroke width in the result, which the text function takes as
    // zero.
    if (!(flag(object, "Stroke") ?? !isText)) return { fill };
    // A line width of 0 becomes 0.1, since SVG would draw nothing at zero width.
    return {
      fill,
      stroke: (await color("StrokeColor")) ?? "black",
      "stroke-width": Number(value("LineWidth") ?? 0.353) || 0.1,
      "stroke-linejoin": value("Join")?.toLowerCase(),
      "stroke-linecap": value("Cap")?.toLowerCase(),
      "stroke-dasharray": numbersIn(value("DashPattern")).join(" "),
      "stroke-dashoffset": value("DashOffset"),
    };
  }

  async function patternOf(pattern: Element, depth: number): Promise<string> {
    const cell = child(pattern, "CellContent");
    // A tile is as large as the cell or its step, whichever is greater. A width of 5 with a step
    // of 8 leaves a gap of 3; with a step of 3, the tile stays 5 wide and the cell is not cut.
    const side = (size: string, step: string) =>
      Math.max(numeric(pattern, size) ?? 0, numeric(pattern, step) ?? 0);
    const patternTransform = matrixText(matrixIn(attribute(pattern, "CTM")));
    const frame = {
      width: side("Width", "XStep"),
      height: side("Height", "YStep"),
      patternUnits: "userSpaceOnUse",
    };
    // The cell starts without inherited drawing parameters.
    return drawing.define("pattern", { ...frame, patternTransform }, [
      cell && (await paint(cell, [], depth + 1)),
    ]);
  }

  async function text(object: Element, pen: Attributes): Promise<Element> {
    const font = document.resource(object, "Font");
    // The letters are computed twice: first to learn which glyphs to request from the font, then
    // with their advance widths, which set the positions where the text gives no distances.
    const names = lettersOf(object).map(({ glyph }) => glyph);
    const found = (await document.font(font)?.(names)) ?? [];
    // The font's results are matched to the names by index. Without a usable font the map holds
    // only undefined, and all letters are set as system text.
    const glyphs = new Map(names.map((name, i) => [name, found[i]]));
    const size = numeric(object, "Size") ?? 0;
    const isBold = (numeric(object, "Weight") ?? 400) > 500;
    // Outlines are measured in ems and scaled by the font size, so the pen must be divided by it:
    // 0.4 mm at size 4 becomes 0.1.
    const width = Number(pen["stroke-width"] ?? 0) / size;
    const shapes = lettersOf(object, (name) => glyphs.get(name)?.advance).map(
      ({ text, glyph, x, y, step }) => {
        // Read from the end for the effect on a glyph: it is slanted, stretched, rotated, then
        // enlarged and moved to its place. The angle is negative because y points down, so letters
        // lean to the right.
        const matrix = new DOMMatrix([size, 0, 0, size, x, y])
          .rotate(numeric(object, "CharDirection") ?? 0)
          .scale(numeric(object, "HScale") ?? 1, 1)
          .skewX(flag(object, "Italic") ? -14 : 0);
        const outline = glyphs.get(glyph);
        // Chinese fonts have half-width Latin letters. Those of a replacement font are wider and need to be condensed.
        const isCramped = /[A-Z@%&mw]/.test(text) && step > 0 && step < 0.56 * size;
        // No outline from the font: the character is set at the fixed size and scaled back by the
        // same factor. The stroke is multiplied by that factor to keep its width.
        if (!outline)
          return svg(
            "text",
            {
              transform: matrixText(matrix.scale((isCramped ? 0.7 : 1) / setSize, 1 / setSize)),
              "stroke-width": width * setSize,
            },
            [text],
          );
        // Outlines are thickened by a stroke of 3% of an em in the fill color, unless they have a
        // stroke already. It is spread last to override the zero width.
        const bold = isBold && !width && { stroke: pen.fill, "stroke-width": 0.03 };
        return (
          outline.path &&
          svg("use", {
            href: drawing.outline(outline.path),
            transform: matrixText(matrix),
            "stroke-width": width,
            ...bold,
          })
        );
      },
    );
    const face = {
      "font-family": familyOf(font),
      "font-size": setSize,
      "font-weight": (isBold || flag(font, "Bold")) && "bold",
    };
    return svg("g", { ...pen, ...face }, shapes);
  }

  async function image(object: Element): Promise<Child> {
    const [href, mask] = await Promise.all(
      ["ResourceID", "ImageMask"].map((name) => {
        // The prefix is part of the picture's ID only; the archive is read with the plain path.
        const path = document.fileOf(document.resource(object, name));
        return path && drawing.picture(prefix + path, () => document.archive.read(path));
      }),
    );
    const { width, height } = boxIn(attribute(object, "Boundary"));
    // A picture fills a unit square. Without a CTM it is stretched to the boundary; otherwise the
    // paint function has already applied the CTM to the surrounding group.
    const transform = !object.hasAttribute("CTM") && `scale(${width} ${height})`;
    return (
      href &&
      svg("use", { href, transform, mask: mask && drawing.define("mask", {}, [svg("use", { href: mask })]) })
    );
  }

  async function seal({ box, part, bytes, path }: Seal): Promise<Child> {
    // The unit square suits a plain picture. A seal in OFD form replaces it with the box of its
    // first page, and the view is stretched to the seal's box either way.
    let view = boxIn("0 0 1 1");
    let content: Child[] = [];
    if (isZip(bytes)) {
      const [inner] = await documentsIn(openZip(bytes));
      const face = inner?.pages[0] && (await inner.page(inner.pages[0]));
      if (face) [view, content] = [face.box, await paintPage(face, drawing, path)];
    } else content = [svg("use", { href: await drawing.picture(path, async () => bytes) })];
    const viewBox = [view.x, view.y, view.width, view.height].join(" ");
    // The part is relative to the seal's corner: with a seal at x = 100 and a part at 20, the clip
    // starts at 120.
    const clip = part && drawing.clip([svg("rect", { ...part, x: box.x + part.x, y: box.y + part.y })]);
    // Like ink, a seal does not hide the text below it.
    return svg("g", { "clip-path": clip, style: "mix-blend-mode:multiply" }, [
      svg("svg", { ...box, viewBox, preserveAspectRatio: "none" }, content),
    ]);
  }

  const content: Child[] = [];
  // Painted one after the other, because later layers cover earlier ones.
  for (const layer of page.layers) content.push(await paint(layer, [], 0));
  // A prefix means that this page is itself a seal, so its own seals are not looked up and the
  // nesting ends there.
  for (const each of prefix ? [] : await sealsOn(page)) content.push(await seal(each));
  return content;
}

function outlineOf(path: Element): Attributes {
  const d = textOf(child(path, "AbbreviatedData")).replace(/[SBC]/g, (letter) => pathLetters[letter] ?? "");
  // The same outline may serve as a shape or as a clip, so the rule is set for both.
  const rule = attribute(path, "Rule") === "Even-Odd" && "evenodd";
  return { d, "fill-rule": rule, "clip-rule": rule };
}

/** The named font, with a generic family for devices that lack it. */
function familyOf(font: Maybe): string {
  // The first match decides: "SimHei" contains "hei" and gets the sans-serif family, while a name
  // without a match gets the Chinese serif one.
  const names = ["FontName", "FamilyName"].map((name) => attribute(font, name) ?? "");
  const kind = /courier|mono/i.test(names.join())
    ? "monospace"
    : /黑|hei|arial|helvetica|calibri|sans|等线/i.test(names.join())
      ? '"Noto Sans CJK SC",sans-serif'
      : /times|roman|georgia|cambria/i.test(names.join())
        ? '"Times New Roman",serif'
        : '"Noto Serif CJK SC",serif';
  return [...names.filter(Boolean).map(fontFamily), kind].join(",");
}
