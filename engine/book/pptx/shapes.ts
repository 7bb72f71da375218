// The shape tree of a slide. A placeholder inherits missing properties from the
// corresponding one on the layout and the master.

import {
  attribute,
  child,
  children,
  descendants,
  flag,
  type Maybe,
  numbersIn,
  numeric,
  readXml,
  relationsOf,
  targetOf,
} from "../paged/xml";
import { outlineOf, presetOutline } from "../slides/outlines";
import { type Fill, type Frame, type Item, outOfGroup, pixelsOfEmu, type Shape } from "../slides/slide";
import { chartOf } from "./chart";
import { chartShapes } from "./chartShapes";
import { colorIn } from "./colors";
import { inherited, type Setting } from "./deck";
import { degrees, fillIn, lineOf, shadowOf, themeFill, themeFormat } from "./looks";
import { tableOf } from "./tables";
import { textOf } from "./text";

/** The first child of a shape contains its non-visual properties. */
export const placeholderOf = (shape: Element) => child(shape.firstElementChild, "nvPr", "ph");

/** Masters have one placeholder for all types of titles, and one for all types of content. */
export function roleOf(placeholder: Maybe): string {
  // Everything that isn't a title, date, footer, slide number or header counts as "body", also a
  // placeholder without a type. Both sides of a comparison must go through this function, since
  // "ctrTitle" on a slide has to match "title" on the master.
  const type = attribute(placeholder, "type") ?? "body";
  return /^(title|ctrTitle)$/.test(type) ? "title" : /^(dt|ftr|sldNum|hdr)$/.test(type) ? type : "body";
}

/** `isModel`: the tree belongs to a layout or master, whose placeholders are not displayed. */
export async function itemsIn(
  tree: Maybe,
  setting: Setting,
  isModel = false,
  groupFill?: Fill,
): Promise<Item[]> {
  const items: Item[] = [];
  // Children that match none of the names below, such as the group's own properties, are passed
  // over. A hidden group is skipped before the recursion, so its contents disappear with it.
  for (const element of children(tree)) {
    if (flag(child(element.firstElementChild, "cNvPr"), "hidden") || (isModel && placeholderOf(element)))
      continue;
    if (/^(sp|pic|cxnSp)$/.test(element.localName)) items.push(...shapesOf(element, setting, groupFill));
    else if (element.localName === "graphicFrame") items.push(...(await graphicOf(element, setting)));
    else if (element.localName === "grpSp") {
      const properties = child(element, "grpSpPr");
      const place = child(properties, "xfrm");
      // A group without a fill of its own passes on the one from the group around it, so `grpFill`
      // in a nested shape finds the nearest group that has a fill.
      const inner = await itemsIn(element, setting, isModel, fillIn(properties, setting) ?? groupFill);
      // The items are still in the group's inner coordinates, given by `chOff` and `chExt`, and
      // are mapped from there to `off` and `ext`. A group without `xfrm` leaves them where they
      // are.
      items.push(...(place ? outOfGroup(inner, frameOf(place), frameOf(place, "chOff", "chExt")) : inner));
    }
  }
  return items;
}

/**
 * The names of the corner and size elements are parameters because a group's `xfrm` contains two
 * rectangles. Whatever is missing counts as 0, so an absent `place` gives an empty frame at the
 * origin.
 */
function frameOf(place: Maybe, corner = "off", size = "ext"): Frame {
  const length = (name: string, key: string) => pixelsOfEmu(numeric(child(place, name), key) ?? 0);
  return {
    x: length(corner, "x"),
    y: length(corner, "y"),
    width: length(size, "cx"),
    height: length(size, "cy"),
    rotation: degrees(numeric(place, "rot")),
    flipX: flag(place, "flipH"),
    flipY: flag(place, "flipV"),
  };
}

/** A shape, followed by the placeholders from which it inherits. */
function lineage(shape: Element, { layout, master }: Setting): Maybe[] {
  // Only placeholders inherit. The list starts with the shape itself and goes on to the layout and
  // the master, and the lookups in `shapesOf` and `textOf` depend on this order. Entries may be
  // undefined if a page has no counterpart.
  const own = placeholderOf(shape);
  if (!own) return [shape];
  const find = (page: Maybe, fits: (placeholder: Element) => boolean) =>
    children(child(page, "cSld", "spTree")).find((each) => {
      const placeholder = placeholderOf(each);
      return placeholder && fits(placeholder);
    });
  const hasRole = (placeholder: Element) => roleOf(placeholder) === roleOf(own);
  const hasIndex = (placeholder: Element) =>
    (numeric(placeholder, "idx") ?? 0) === (numeric(own, "idx") ?? 0);
  // The index tells apart several placeholders of the same role. With bodies 1 and 2 on the
  // layout, a body with `idx` 2 takes the second; one with `idx` 7 falls back to the first body. A
  // missing `idx` counts as 0.
  const onLayout = find(layout, (each) => hasIndex(each) && hasRole(each)) ?? find(layout, hasRole);
  return [shape, onLayout, find(master, hasRole)];
}

/**
 * One element can result in no shape (an empty placeholder), in one, or in two: a picture with a
 * fill behind it, or a diagram shape whose text has a separate frame.
 */
function shapesOf(element: Element, setting: Setting, groupFill?: Fill): Shape[] {
  const sources = lineage(element, setting);
  const properties = sources.map((source) => child(source, "spPr"));
  const style = inherited(sources, (source) => child(source, "style"));
  const geometry = inherited(properties, (each) => child(each, "prstGeom") ?? child(each, "custGeom"));
  // Outside a group, `grpFill` gives undefined, and the search goes on with the theme fill of the
  // same source.
  const ownFill = (each: Maybe) => (child(each, "grpFill") ? groupFill : fillIn(each, setting));
  // Each source is asked for its direct fill and then for its style before the next source has its
  // turn. The style of the shape itself therefore wins over a direct fill on the layout.
  const fill = flag(element, "useBgFill")
    ? setting.background
    : inherited(
        sources,
        (source) => ownFill(child(source, "spPr")) ?? themeFill(child(source, "style", "fillRef"), setting),
      );
  // The shape's own style takes precedence over inherited properties.
  const withThemes = (list: string, reference: string, ownOf: (properties: Maybe) => Maybe) =>
    sources.flatMap((source) => [
      ownOf(child(source, "spPr")),
      themeFormat(child(source, "style", reference), list, setting),
    ]);
  // The position is inherited as a whole: a shape with an `xfrm` of its own takes nothing from the
  // layout's. Connectors never get a fill, whatever their style says.
  const shape: Shape = {
    frame: frameOf(inherited(properties, (each) => child(each, "xfrm"))),
    outline: geometry && outlineFor(geometry),
    fill: element.localName === "cxnSp" ? undefined : fill,
    line: lineOf(
      withThemes("lnStyleLst", "lnRef", (each) => child(each, "ln")),
      child(style, "lnRef"),
      setting,
    ),
    shadow: shadowOf(
      withThemes("effectStyleLst", "effectRef", (each) => each),
      child(style, "effectRef"),
      setting,
    ),
    href: setting.hrefOf(child(element.firstElementChild, "cNvPr", "hlinkClick")),
  };
  // The image is found in the element itself, whereas `fill` is what lies behind it, visible
  // through transparent parts. If there is such a fill, the work is divided: the shape behind
  // keeps the shadow and the picture in front keeps the line, so neither is drawn twice.
  if (element.localName === "pic") {
    const picture = { ...shape, fill: fillIn(element, setting) };
    return fill
      ? [
          { ...shape, line: undefined },
          { ...picture, shadow: undefined },
        ]
      : [picture];
  }
  // A placeholder counts as empty if it has no `t` element. It is still kept if its own properties
  // contain a fill; a fill inherited from the layout is not enough.
  const placeholder = placeholderOf(element);
  // Empty placeholders are only visible while editing.
  if (placeholder && !descendants(element, "t").length && !fillIn(properties[0], setting)) return [];
  const role = placeholder && roleOf(placeholder);
  // Titles and bodies have their own styles on the master, and dates, footers, slide numbers and
  // headers share "otherStyle". Shapes that are no placeholders have only the presentation's
  // defaults.
  const styles = [
    role &&
      child(setting.master, "txStyles", role === "title" || role === "body" ? `${role}Style` : "otherStyle"),
    child(setting.presentation, "defaultTextStyle"),
  ].map((each) => each || undefined);
  const letters = child(style, "fontRef");
  const look = {
    color: colorIn(letters, setting),
    font: attribute(letters, "idx") === "major" ? "+mj-lt" : undefined,
  };
  const text = textOf({ bodies: sources.map((source) => child(source, "txBody")), styles, look }, setting);
  // In diagrams, the text has a frame of its own.
  const apart = child(element, "txXfrm");
  if (!apart) return [{ ...shape, text }];
  // The text's rotation is relative to the shape, so both are added: in a shape turned by 90
  // degrees, text with -90 ends up level.
  const frame = frameOf(apart);
  return [
    shape,
    { frame: { ...frame, rotation: (frame.rotation ?? 0) + (shape.frame.rotation ?? 0) }, text },
  ];
}

/**
 * Returns a function because the outline depends on the final size. A preset needs its name and
 * the adjusted handles: a guide "adj" with the formula "val 16667" becomes the pair "adj", 16667.
 * Without a preset name, the path is taken from the geometry itself.
 */
function outlineFor(geometry: Element): Shape["outline"] {
  const preset = attribute(geometry, "prst");
  if (!preset) return (size) => outlineOf(geometry, size);
  const handles = descendants(geometry, "gd").map((guide): [string, number] => [
    attribute(guide, "name") ?? "",
    numbersIn(attribute(guide, "fmla"))[0] ?? 0,
  ]);
  return (size) => presetOutline(preset, size, new Map(handles));
}

/** A table, a chart, a diagram, or the preview picture of an embedded object. */
async function graphicOf(element: Element, setting: Setting): Promise<Item[]> {
  const { deck } = setting;
  // A graphic frame has its `xfrm` as a direct child, but the placeholders from which it may
  // inherit have it inside `spPr`.
  const frame = frameOf(
    inherited(lineage(element, setting), (each) => child(each, "xfrm") ?? child(each, "spPr", "xfrm")),
  );
  const [content] = children(child(element, "graphic", "graphicData"));
  if (content?.localName === "tbl") return [tableOf(content, frame, setting)];
  if (content?.localName === "chart") {
    const chart = await deck.read(deck.target(content, "id"));
    return chart ? chartShapes(chartOf(chart.root, setting), frame) : [];
  }
  // The data part names the drawing by a relationship id, but the id is looked up among the
  // relations of the slide's element, not those of the data part.
  if (content?.localName === "relIds") {
    const data = await deck.read(deck.target(content, "dm"));
    const id = attribute(descendants(data?.root, "dataModelExt")[0], "relId") ?? "";
    const drawing = await deck.read(deck.relationsOf(element).get(id)?.target);
    const tree = child(drawing?.root, "spTree");
    // `itemsIn` would call this function again for nested frames, so they are taken out of the
    // tree first.
    if (tree) for (const nested of descendants(tree, "graphicFrame")) nested.remove();
    if (tree) return outOfGroup(await itemsIn(tree, setting), frame, { ...frame, x: 0, y: 0 });
    return [{ frame, text: diagramText(data?.root, setting) }];
  }
  // Everything else is treated as an embedded object. Its preview is a `pic` inside the content
  // or, failing that, in the older drawing.
  const [picture] = descendants(content, "pic");
  return [{ frame, fill: picture ? fillIn(picture, setting) : await olderPicture(content, setting) }];
}

/** The text of a diagram that was saved without its drawing. */
function diagramText(data: Maybe, setting: Setting): Shape["text"] {
  const texts = descendants(data, "pt").map((point) =>
    textOf({ bodies: [child(point, "t")], styles: [] }, setting),
  );
  // `paragraphOf` gives even an empty paragraph one run with empty text, so the text has to be
  // checked, not the number of runs.
  const paragraphs = texts.flatMap((text) => text.paragraphs).filter(({ runs }) => runs[0]?.text);
  return { paragraphs, insets: [], anchor: "middle", isCentred: true };
}

/** Before 2010, the previews of embedded objects were stored in a separate drawing. */
async function olderPicture(object: Maybe, { deck }: Setting): Promise<Fill | undefined> {
  const path = targetOf(deck.relationsOf(object), "vmlDrawing");
  const id = attribute(object, "spid");
  if (!path || !id) return undefined;
  const shapes = descendants(await readXml(deck.archive, path), "shape");
  // The id is compared with the values of all attributes, so it doesn't matter which of them holds
  // it.
  const shape = shapes.find((each) => [...each.attributes].some(({ value }) => value === id));
  const relation = attribute(child(shape, "imagedata"), "o:relid") ?? "";
  // The relation id belongs to the old drawing, so it is resolved with that drawing's relations
  // and not with the slide's.
  const source = (await relationsOf(deck.archive, path)).get(relation)?.target;
  return source ? { kind: "picture", source } : undefined;
}
