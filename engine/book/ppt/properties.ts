// A shape's property table, and the fill, line and shadow that it defines.

import {
  black,
  type Color,
  type Fill,
  type Line,
  mixed,
  noFill,
  pixelsOfEmu,
  type Shape,
  solid,
  white,
} from "../slides/slide";
import { dataOf, Fields, first, type Maybe, types } from "./records";
import type { Setting } from "./setting";
import { rgb } from "./text";

/**
 * Some IDs are the first of several successive ones, which `get` reaches by its index: `insets`
 * covers 0x81 to 0x84. `colorFor` builds names from a part and "Color" or "Opacity", so these must
 * keep that pattern.
 */
const numbers = {
  rotation: 0x4,
  insets: 0x81,
  wrap: 0x85,
  anchor: 0x87,
  flow: 0x88,
  artText: 0xc0,
  artFont: 0xc5,
  crop: 0x100,
  picture: 0x104,
  seeThrough: 0x107,
  extent: 0x140,
  points: 0x145,
  steps: 0x146,
  handles: 0x147,
  guides: 0x156,
  fillKind: 0x180,
  fillColor: 0x181,
  fillOpacity: 0x182,
  backColor: 0x183,
  backOpacity: 0x184,
  fillPicture: 0x186,
  fillAngle: 0x18b,
  fillFocus: 0x18c,
  fillMiddle: 0x18d,
  fillStops: 0x197,
  lineColor: 0x1c0,
  lineOpacity: 0x1c1,
  lineWidth: 0x1cb,
  dash: 0x1ce,
  lineEnds: 0x1d0,
  shadowColor: 0x201,
  shadowOpacity: 0x204,
  shadowOffset: 0x205,
  masterShape: 0x301,
};

/** Boolean properties: property ID and bit. The bit 16 positions higher specifies whether the value is set. */
const switches = {
  isFilled: [0x1bf, 4],
  isLined: [0x1ff, 3],
  hasShadow: [0x23f, 1],
  isHidden: [0x3bf, 1],
} as const;
/**
 * Properties whose data is an array with a 6-byte header. The constructor needs them to find where
 * the data of the next property starts.
 */
const lists = [0x145, 0x146, 0x151, 0x152, 0x155, 0x156, 0x157, 0x197, 0x1cf, 0x383];

type Name = keyof typeof numbers;

/**
 * The table is parsed once, in the constructor. Numbers and switches fall back to `inherited`,
 * which is assigned afterwards; byte data and lists come from the shape's own table alone.
 */
export class Properties {
  /**
   * Holds the raw value of each property; for one with extra data, this is the stored length.
   */
  readonly #values = new Map<number, number>();
  readonly #bytes = new Map<number, Uint8Array>();
  /** The properties of the master's placeholder that this shape fills. */
  inherited?: Properties;

  constructor(shape: Maybe) {
    const table = first(shape, types.properties);
    const data = dataOf(table);
    const count = table?.instance ?? 0;
    const fields = new Fields(data);
    // The table has `count` entries of 6 bytes, followed by the extra data in the same order. With
    // 3 entries, that data starts at 18.
    for (let i = 0, at = 6 * count; i < count; i++) {
      // The low 14 bits of the key are the ID, and the highest bit tells that extra data exists.
      const [key, value] = [fields.short(), fields.long()];
      this.#values.set(key & 0x3fff, value);
      if (!(key & 0x8000) || value <= 0) continue;
      // The length of an array may or may not include its header.
      const { length, size } = listIn(data.subarray(at));
      // For 4 elements of 8 bytes, a value of 32 leaves out the header, so 38 bytes are taken; a
      // value of 38 is used as it is. A wrong end here would shift the data of all later
      // properties.
      const end = at + value + (lists.includes(key & 0x3fff) && length * size === value ? 6 : 0);
      this.#bytes.set(key & 0x3fff, data.subarray(at, end));
      at = end;
    }
  }

  /** `index` is the offset from the first of several successive properties, such as the four insets. */
  get(name: Name, index = 0): number | undefined {
    // A stored 0 is a value and hides the inherited one; only a missing property is looked up in
    // the master.
    return this.#values.get(numbers[name] + index) ?? this.inherited?.get(name, index);
  }

  /** A 16.16 fixed-point number. */
  fraction(name: Name, usual = 0, index = 0): number {
    // `usual` is an ordinary number, not fixed-point: a stored 0x8000 gives 0.5, and a missing
    // value gives `usual` itself.
    return (this.get(name, index) ?? usual * 0x10000) / 0x10000;
  }

  is(name: keyof typeof switches): boolean | undefined {
    const [number, bit] = switches[name];
    const value = this.#values.get(number) ?? 0;
    // For `isFilled`, 0x100010 means true and 0x100000 false, while 0x10 alone is unset and left
    // to the master. If nobody sets it the result is undefined, which callers distinguish from
    // false.
    return value & (0x10000 << bit) ? Boolean(value & (1 << bit)) : this.inherited?.is(name);
  }

  bytes(name: Name): Uint8Array | undefined {
    return this.#bytes.get(numbers[name]);
  }

  list<T>(name: Name, read: (fields: Fields, size: number) => T): T[] {
    const bytes = this.bytes(name) ?? new Uint8Array();
    const { length, size } = listIn(bytes);
    // The header may promise more elements than the data holds, so only complete ones are read.
    // Without data this is −2, which `Array.from` treats as an empty list.
    const whole = Math.min(length, Math.floor((bytes.length - 6) / size));
    return Array.from({ length: whole }, (_, i) => read(new Fields(bytes, 6 + i * size), size));
  }
}

function listIn(bytes: Uint8Array): { length: number; size: number } {
  const head = new Fields(bytes);
  // The header consists of the element count, a skipped value and the element size. A size read as
  // zero or negative, such as 0xfff0, is taken as 4 bytes.
  const [length, , size] = [head.short() & 0xffff, head.short(), head.short()];
  return { length, size: size > 0 ? size : 4 };
}

/**
 * Keys are the low byte of a colour value that refers to another colour of the shape. Other keys
 * fall back to the fill colour.
 */
const otherColors: Record<number, Name> = {
  240: "fillColor",
  242: "lineColor",
  243: "shadowColor",
  245: "backColor",
  247: "fillColor",
};

/**
 * The colour may be given by value, by its index in the colour scheme, or as a darker or lighter
 * variant of another colour of the shape.
 */
function colorOf(value: number, properties: Properties, setting: Setting): Color {
  if (value & 0x8000000) return setting.scheme[value & 255] ?? black;
  if (!(value & 0x10000000)) return rgb(value);
  const other = properties.get(otherColors[value & 255] ?? "fillColor") ?? 0xffffff;
  // If the other colour is a variant too, white replaces it. Otherwise two colours that refer to
  // each other would recurse without end.
  const base = other & 0x10000000 ? white : colorOf(other, properties, setting);
  // In 0x108001f0, the low byte 240 selects the fill colour, the 1 above it black, and 0x80 the
  // share 128/255. A direction other than 1 or 2 leaves the base unchanged.
  const towards = [undefined, black, white][(value >> 8) & 15];
  return towards ? mixed(towards, base, ((value >> 16) & 255) / 255) : base;
}

/**
 * `usual` is a stored colour value, so it passes through `colorOf` like one from the file. The
 * opacity replaces the fourth component and is 1 if missing.
 */
function colorFor(
  part: "fill" | "back" | "line" | "shadow",
  usual: number,
  properties: Properties,
  setting: Setting,
): Color {
  const [red, green, blue] = colorOf(properties.get(`${part}Color`) ?? usual, properties, setting);
  return [red, green, blue, properties.fraction(`${part}Opacity`, 1)];
}

/**
 * The index is the stored fill kind. An index beyond the list gives undefined, which ends as a
 * solid fill.
 */
const fillKinds = [
  "solid",
  "pattern",
  "texture",
  "picture",
  "line",
  "round",
  "round",
  "line",
  "round",
  "background",
];

export function fillOf(properties: Properties, setting: Setting): Fill | undefined {
  // Only an explicit false means no fill. If the switch is unset, the fill is still built, and the
  // caller decides whether to use it.
  if (properties.is("isFilled") === false) return noFill;
  const kind = fillKinds[properties.get("fillKind") ?? 0];
  const front = colorFor("fill", 0xffffff, properties, setting);
  const back = colorFor("back", 0xffffff, properties, setting);
  const source = properties.get("fillPicture");
  if (kind === "background") return setting.background;
  if (kind === "pattern") return solid(mixed(back, front, 0.35));
  // Without a picture number, a texture or picture fill falls through to the solid front colour.
  if (source && (kind === "texture" || kind === "picture"))
    return {
      kind: "picture",
      source: String(source),
      tileScale: kind === "texture" ? 1 : 0,
      opacity: front[3],
    };
  if (kind !== "line" && kind !== "round") return solid(front);

  const listed = properties.list("fillStops", (fields) => ({
    color: colorOf(fields.long(), properties, setting),
    at: fields.long() / 0x10000,
  }));
  // A gradient needs at least two stops; with fewer, it runs from the front to the back colour.
  const plain =
    listed.length > 1
      ? listed
      : [
          { color: front, at: 0 },
          { color: back, at: 1 },
        ];
  const [angle, focus] = [properties.fraction("fillAngle"), properties.get("fillFocus") ?? 0];
  // A focus with an absolute value between 25 and 75 puts one colour in the middle and the other
  // on both sides.
  const isMirrored = Math.abs(Math.abs(focus) - 50) < 25;
  // These three settings together determine which colour comes first.
  const isReversed = [angle < 0, focus <= 0, isMirrored].filter(Boolean).length % 2 === 1;
  // With angle 0, a focus of 100 meets none of the conditions and keeps the order, while a focus
  // of 0 meets one and reverses it. Only the positions change, so in a reversed list they run
  // downwards.
  const stops = plain.map(({ color, at }) => ({ color, at: isReversed ? 1 - at : at }));
  if (kind === "round")
    return {
      kind: "gradient",
      stops,
      angle: 0,
      middle: [properties.fraction("fillMiddle"), properties.fraction("fillMiddle", 0, 1)],
    };
  // Squeezes the gradient into the first half and repeats it backwards in the second: a stop at
  // 0.5 appears at 0.25 and 0.75.
  const mirrored = stops.flatMap(({ color, at }) => [
    { color, at: at / 2 },
    { color, at: 1 - at / 2 },
  ]);
  return { kind: "gradient", stops: isMirrored ? mirrored : stops, angle: 90 - angle };
}

export function pictureFillOf(properties: Properties, setting: Setting): Fill | undefined {
  const source = properties.get("picture");
  // The value −1 stands for no transparent colour, whether it is stored or the property is
  // missing.
  const key = properties.get("seeThrough") ?? -1;
  if (!source) return undefined;
  return {
    kind: "picture",
    source: String(source),
    // The file has them in the order top, bottom, left, right.
    crop: [2, 0, 3, 1].map((index) => properties.fraction("crop", 0, index)),
    seeThrough: key === -1 ? undefined : colorOf(key, properties, setting),
  };
}

/**
 * The leading space makes the first entry empty, so index 0 is a solid line and index 1 is
 * "sysDash".
 */
const dashes =
  " sysDash sysDot sysDashDot sysDashDotDot dot dash lgDash dashDot lgDashDot lgDashDotDot".split(" ");
const lineEnds = ["", "triangle", "stealth", "diamond", "oval", "arrow"];

/**
 * The default width of 9525 EMU is 1/96 inch. The tail's end is the property right after the
 * head's.
 */
export function lineOf(properties: Properties, setting: Setting): Line {
  return {
    color: colorFor("line", 0, properties, setting),
    width: pixelsOfEmu(properties.get("lineWidth") ?? 9525),
    dash: dashes[properties.get("dash") ?? 0],
    head: lineEnds[properties.get("lineEnds") ?? 0],
    tail: lineEnds[properties.get("lineEnds", 1) ?? 0],
  };
}

export function shadowOf(properties: Properties, setting: Setting): Shape["shadow"] {
  // Unlike a fill, a shadow needs an explicit true from the shape or its master.
  if (!properties.is("hasShadow")) return undefined;
  const [x = 0, y = 0] = [0, 1].map((index) => pixelsOfEmu(properties.get("shadowOffset", index) ?? 25_400));
  return { color: colorFor("shadow", 0x808080, properties, setting), x, y, blur: 0 };
}
