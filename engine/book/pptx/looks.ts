// Fills, lines and shadows, either a shape's own or formats of the theme to which it refers by index.

import { attribute, child, children, descendants, type Maybe, numeric } from "../paged/xml";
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
import { colorIn, colorOf, colorsIn, share } from "./colors";
import { inherited, type Setting } from "./deck";

export const degrees = (angle = 0) => angle / 60_000;

/** The fill among an element's children; undefined if it is inherited. */
export function fillIn(parent: Maybe, setting: Setting, given?: Color): Fill | undefined {
  return inherited(children(parent), (element) => fillOf(element, setting, given));
}

function fillOf(fill: Element, setting: Setting, given?: Color): Fill | undefined {
  const color = (parent: Maybe) => colorIn(parent, setting, given) ?? black;
  const edges = (box: Maybe) => ["l", "t", "r", "b"].map((edge) => share(box, edge) ?? 0);
  switch (fill.localName) {
    case "noFill":
      return noFill;
    case "solidFill":
      return solid(color(fill));
    case "pattFill": {
      // From a normal viewing distance, a pattern looks like a blend of its two colours.
      const cover = Number(attribute(fill, "prst")?.match(/^pct(\d+)/)?.[1] ?? 30) / 100;
      return solid(mixed(color(child(fill, "bgClr")), color(child(fill, "fgClr")), cover));
    }
    case "gradFill": {
      const stops = descendants(fill, "gs").map((stop) => ({
        at: share(stop, "pos") ?? 0,
        color: color(stop),
      }));
      const [left = 0, top = 0, right = 0, bottom = 0] = edges(child(fill, "path", "fillToRect"));
      const angle = degrees(numeric(child(fill, "lin"), "ang"));
      if (!stops.length) return undefined;
      return {
        kind: "gradient",
        stops,
        angle,
        middle: child(fill, "path") && [(left + 1 - right) / 2, (top + 1 - bottom) / 2],
      };
    }
    case "blipFill": {
      const blip = child(fill, "blip");
      const source = setting.deck.target(blip, "embed");
      if (!source) return noFill;
      const [dark, light] = colorsIn(child(blip, "duotone")).map((tone) => colorOf(tone, setting, given));
      const tile = child(fill, "tile");
      // A picture that extends beyond the shape is cropped as well.
      const reach = edges(child(fill, "stretch", "fillRect"));
      const cut = reach.map((edge, i) => -edge / (1 - edge - (reach[(i + 2) % 4] ?? 0)));
      return {
        kind: "picture",
        source,
        crop: reach.some(Boolean) ? cut : edges(child(fill, "srcRect")),
        tileScale: tile && (share(tile, "sx") ?? 1),
        opacity: share(child(blip, "alphaModFix"), "amt"),
        tones: dark && light ? [dark, light] : child(blip, "grayscl") && [black, white],
        seeThrough: colorIn(child(blip, "clrChange", "clrFrom"), setting),
      };
    }
    default:
      return undefined;
  }
}

/** A single colour, for uses that do not support other fills. */
export function mainColor(fill: Fill | undefined): Color | undefined {
  return fill?.kind === "solid"
    ? fill.color
    : fill?.kind === "gradient"
      ? fill.stops[fill.stops.length >> 1]?.color
      : undefined;
}

/** The entry of a theme's list to which a style refers by its index. */
export function themeFormat(reference: Maybe, list: string, { theme }: Setting): Element | undefined {
  const index = numeric(reference, "idx") ?? 0;
  return children(child(theme, "fmtScheme", index > 1000 ? "bgFillStyleLst" : list))[(index % 1000) - 1];
}

export function themeFill(reference: Maybe, setting: Setting): Fill | undefined {
  const format = themeFormat(reference, "fillStyleLst", setting);
  return format && fillOf(format, setting, colorIn(reference, setting));
}

/** `lines` begins with the nearest one. Lines of the theme use the colour in `reference`. */
export function lineOf(lines: Maybe[], reference: Maybe, setting: Setting): Line | undefined {
  const color = mainColor(inherited(lines, (line) => fillIn(line, setting, colorIn(reference, setting))));
  const named = (name: string, key: string) => inherited(lines, (line) => attribute(child(line, name), key));
  return (
    color && {
      color,
      width: pixelsOfEmu(inherited(lines, (line) => numeric(line, "w")) ?? 9525),
      dash: named("prstDash", "val"),
      isRound: inherited(lines, (line) => attribute(line, "cap")) === "rnd",
      head: named("headEnd", "type"),
      tail: named("tailEnd", "type"),
    }
  );
}

export function shadowOf(sources: Maybe[], reference: Maybe, setting: Setting): Shape["shadow"] {
  const shadow = child(
    inherited(sources, (source) => child(source, "effectLst")),
    "outerShdw",
  );
  const color = colorIn(shadow, setting, colorIn(reference, setting));
  const [distance = 0, blur = 0] = ["dist", "blurRad"].map((name) => pixelsOfEmu(numeric(shadow, name) ?? 0));
  const angle = (degrees(numeric(shadow, "dir")) * Math.PI) / 180;
  return color && { color, blur, x: distance * Math.cos(angle), y: distance * Math.sin(angle) };
}
