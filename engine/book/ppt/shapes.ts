// The drawing of a slide or master: nested groups of shapes. A table is a group of rectangles and lines.

import { type ArtRecord, findRecords } from "../office/officeArt";
import type { Box } from "../paged/elements";
import {
  black,
  type Fill,
  type Frame,
  type Item,
  isOnItsSide,
  outOfGroup,
  pixelsOfEmu,
  type Shape,
  type TextBody,
} from "../slides/slide";
import { outlineOf } from "./outlines";
import { fillOf, lineOf, Properties, pictureFillOf, shadowOf } from "./properties";
import { dataOf, Fields, first, inner, longAt, type Maybe, nameIn, pixels, types } from "./records";
import type { Setting } from "./setting";
import { paragraphsIn } from "./text";

/**
 * Bits of the second 32-bit value in the shape's facts. The first value is the shape's ID, by
 * which `masterShape` refers to it.
 */
const flags = { isDeleted: 8, flipX: 0x40, flipY: 0x80, isBackground: 0x400 };
/**
 * Shape kinds that have neither fill nor line unless their properties ask for them.
 */
const pictureKinds = [75, 201];
const flagsOf = (shape: Maybe) => longAt(first(shape, types.shapeFacts), 4);
const drawingOf = (page: Maybe) => first(first(page, types.drawing), types.shapes);

/**
 * The masters serve here only to look up the shapes that placeholders inherit from; `itemsOn` does
 * not add their drawings to the result.
 */
export interface Source {
  page: Maybe;
  /** Whether a placeholder of this type is displayed. Those of a master are not, except for its footer. */
  shows(placeholder: number): boolean;
  /** The masters on which the page is based. */
  masters: Maybe[];
}

/**
 * Gives undefined if the page has no background shape, so that the caller can choose another
 * background.
 */
export function backgroundOf(page: Maybe, setting: Setting): Fill | undefined {
  const shape = inner(drawingOf(page), types.shape).find((each) => flagsOf(each) & flags.isBackground);
  return shape && fillOf(new Properties(shape), setting);
}

export function itemsOn({ page, shows, masters }: Source, setting: Setting): Item[] {
  const masterShapes = masters.flatMap((master) => [...findRecords(dataOf(drawingOf(master)), types.shape)]);

  function itemsIn(group: Maybe, depth: number): Item[] {
    // The first shape of a group describes the group itself.
    const [head, ...members] = inner(group);
    // Groups nested deeper than 30 levels are dropped, which bounds the recursion on damaged
    // files.
    const items = members.flatMap((member) =>
      member.type !== types.group ? shapesOf(member) : depth < 30 ? itemsIn(member, depth + 1) : [],
    );
    // Items of the outermost group are already in slide coordinates, so its own frame is ignored.
    if (!depth) return items;
    const properties = new Properties(head);
    const frame = frameOf(head, properties);
    // Members are placed in the coordinates of the group's own box and must be converted to its
    // frame. A hidden group, or one without a frame, hides all its members.
    return frame && !properties.is("isHidden")
      ? outOfGroup(items, frame, boxIn(first(head, types.groupBox)))
      : [];
  }

  function shapesOf(record: ArtRecord): Shape[] {
    const properties = new Properties(record);
    const masterId = properties.get("masterShape");
    const master = masterId
      ? masterShapes.find((each) => longAt(first(each, types.shapeFacts)) === masterId)
      : undefined;
    // This must precede `frameOf` and the checks below, because rotation and visibility may come
    // from the master. If no master is found, the inherited table is simply empty.
    properties.inherited = new Properties(master);
    const data = first(record, types.slideData);
    // The fifth byte is the placeholder's type; 0 is treated like no placeholder.
    const placeholder = first(data, types.placeholder)?.data[4];
    const frame = frameOf(record, properties);
    if (
      !frame ||
      flagsOf(record) & flags.isDeleted ||
      properties.is("isHidden") ||
      (placeholder && !shows(placeholder))
    )
      return [];
    const kind = first(record, types.shapeFacts)?.instance ?? 0;
    const art = nameIn(properties.bytes("artText"));
    // WordArt returns early, so its fill colours the letters and not the frame behind them.
    if (art) return [{ frame, text: artText(art, frame, properties, setting) }];
    const picture = pictureFillOf(properties, setting);
    const isBare = pictureKinds.includes(kind);
    const text = textOf(record, properties, setting);
    // An empty placeholder would only show its box, so it is left out unless it holds a picture.
    if (placeholder && !picture && !text.paragraphs.some(({ runs }) => runs[0]?.text)) return [];
    const shape: Shape = {
      frame,
      outline: (size) => outlineOf(kind, properties, size),
      fill: (properties.is("isFilled") ?? !isBare) ? fillOf(properties, setting) : undefined,
      line: (properties.is("isLined") ?? !isBare) ? lineOf(properties, setting) : undefined,
      shadow: shadowOf(properties, setting),
      href: setting.hrefOf([...findRecords(dataOf(data), types.action)][0]),
      text,
    };
    // The fill goes into a separate shape below the picture, so it shows through transparent
    // parts. Line, shadow, link and text belong to the upper shape only, or they would be drawn
    // twice.
    return picture
      ? [
          { frame, fill: shape.fill },
          { ...shape, fill: picture },
        ]
      : [shape];
  }

  return itemsIn(first(drawingOf(page), types.group), 0);
}

function boxIn(record: Maybe): Box {
  const fields = new Fields(dataOf(record));
  const isShort = dataOf(record).length < 16;
  const [a = 0, b = 0, right = 0, bottom = 0] = [0, 1, 2, 3].map(() =>
    pixels(isShort ? fields.short() : fields.long()),
  );
  // The short form starts with top and left, the long form with left and top. Short values 576,
  // 1152, 2304, 1728 give x = 192, y = 96 and a size of 192 × 192.
  const [x, y] = isShort ? [b, a] : [a, b];
  return { x, y, width: right - x, height: bottom - y };
}

function frameOf(shape: Maybe, properties: Properties): Frame | undefined {
  // A shape with neither anchor has no frame, and `shapesOf` leaves it out.
  const anchor = first(shape, types.boxInGroup) ?? first(shape, types.boxOnSlide);
  if (!anchor) return undefined;
  const box = boxIn(anchor);
  const [flipX, flipY] = [Boolean(flagsOf(shape) & flags.flipX), Boolean(flagsOf(shape) & flags.flipY)];
  const rotation = properties.fraction("rotation");
  // If a shape is rotated by about 90 degrees, its stored bounding box is rotated as well.
  const [width, height] = isOnItsSide(rotation) ? [box.height, box.width] : [box.width, box.height];
  // Swapping the sides must keep the centre: a box of 100 × 40 at 0, 0 becomes 40 × 100 at 30,
  // −30, still centred on 50, 20.
  return {
    x: box.x + (box.width - width) / 2,
    y: box.y + (box.height - height) / 2,
    width,
    height,
    rotation,
    flipX,
    flipY,
  };
}

/**
 * The index is the stored anchor. Several values share a vertical position, because some of them
 * also centre the text horizontally; `textOf` derives that from the same number.
 */
const anchors = [
  "top",
  "middle",
  "bottom",
  "top",
  "middle",
  "bottom",
  "top",
  "bottom",
  "top",
  "bottom",
] as const;
const flows = [undefined, "upright", "up", "down", undefined, "down"] as const;

function textOf(shape: ArtRecord, properties: Properties, setting: Setting): TextBody {
  const box = first(shape, types.textBox);
  const reference = first(box, types.textReference);
  // Text stored in the outline is appended to the box's own records. Lookups take the first match,
  // so the box's own records win.
  const records = [...inner(box), ...((reference && setting.outline[longAt(reference)]) ?? [])];
  const [later] = findRecords(dataOf(first(shape, types.slideData)), types.laterData);
  const numbering = first(later, types.numbering) ?? records.find(({ type }) => type === types.numbering);
  const anchor = properties.get("anchor") ?? 0;
  return {
    paragraphs: box ? paragraphsIn(records, numbering, setting) : [],
    insets: [0, 1, 2, 3].map((i) => pixelsOfEmu(properties.get("insets", i) ?? (i % 2 ? 45_720 : 91_440))),
    anchor: anchors[anchor] ?? "top",
    isCentred: [3, 4, 5, 8, 9].includes(anchor),
    isUnwrapped: properties.get("wrap") === 2,
    flow: flows[properties.get("flow") ?? 0],
  };
}

/** WordArt, displayed as normal text that approximately fills its frame. */
function artText(text: string, { width, height }: Box, properties: Properties, setting: Setting): TextBody {
  const lines = text.split(/\r\n|[\r\n]/);
  // Counts a line as 1.1 and a letter as 0.55 times the size. Ten letters in 275 × 110 allow 100
  // by height but 50 by width, so 50 is used. If all lines are empty, the width gives infinity and
  // the height decides.
  const size = Math.min(
    height / lines.length / 1.1,
    width / Math.max(...lines.map((line) => line.length)) / 0.55,
  );
  const fill = fillOf(properties, setting);
  // A gradient is reduced to its first listed colour; with a picture or no fill, the letters are
  // black.
  const color =
    fill?.kind === "solid" ? fill.color : fill?.kind === "gradient" ? fill.stops[0]?.color : undefined;
  const letters = { size, color: color ?? black, font: nameIn(properties.bytes("artFont")), isBold: true };
  const paragraphs = lines.map((line) => ({ align: "center", runs: [{ ...letters, text: line }] }));
  return { paragraphs, insets: [], anchor: "middle", isUnwrapped: true };
}
