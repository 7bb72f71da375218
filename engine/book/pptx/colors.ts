// Colours: given by value or from the theme, and modified by a list of transforms.

import { cached } from "../paged/cached";
import { attribute, child, children, type Maybe } from "../paged/xml";
import { black, type Color } from "../slides/slide";
import type { Setting } from "./deck";

/** Given in thousandths of a per cent, or as a number with a per cent sign. */
export function share(element: Maybe, name: string): number | undefined {
  // Both "50000" and "50%" give 0.5. Unreadable text gives 0, but a missing attribute gives
  // undefined so that callers can choose a default.
  const text = attribute(element, name);
  return text ? Number.parseFloat(text) / (text.endsWith("%") ? 100 : 100_000) || 0 : undefined;
}

export const colorsIn = (parent: Maybe) =>
  children(parent).filter(({ localName }) => localName.endsWith("Clr"));

/** The colour inside an element. `given` is the colour with which a format of the theme is used. */
export function colorIn(parent: Maybe, setting: Setting, given?: Color): Color | undefined {
  const [element] = colorsIn(parent);
  return element && colorOf(element, setting, given);
}

export function colorOf(element: Element, setting: Setting, given?: Color): Color {
  const name = attribute(element, "val") ?? "";
  const base =
    element.localName !== "schemeClr"
      ? plain(element)
      : name === "phClr"
        ? (given ?? black)
        : themeColor(name, setting);
  // The transforms are applied in the order of the file, each to the result of the previous one,
  // so the order affects the colour.
  return children(element).reduce(changed, base);
}

const usualMap: Record<string, string> = { tx1: "dk1", bg1: "lt1", tx2: "dk2", bg2: "lt2" };

export function themeColor(name: string, { theme, colorMap }: Setting): Color {
  // The slide's own mapping comes first, then the usual one, then the name itself: "tx1" normally
  // leads to "dk1", while "accent1" is found directly.
  const [element] = colorsIn(child(theme, "clrScheme", attribute(colorMap, name) ?? usualMap[name] ?? name));
  return element ? plain(element) : named(/^(bg|lt)/.test(name) ? "white" : "black");
}

function plain(element: Element): Color {
  const value = attribute(element, "val") ?? "";
  const part = (name: string) => share(element, name) ?? 0;
  // These parts are linear light and need gamma correction, unlike hexadecimal ones.
  if (element.localName === "scrgbClr") return withParts(black, (_, i) => fromLinear(part("rgb"[i] ?? "")));
  // Hues are in 60,000ths of a degree. A full circle is 21,600,000, which `share` has divided by
  // 100,000, hence 216.
  if (element.localName === "hslClr") return fromHsl([part("hue") / 216, part("sat"), part("lum")], 1);
  // For a system colour, the value last used on the author's computer is preferred to its name.
  const hex = (attribute(element, "lastClr") ?? value).match(/^[\da-f]{6}$/i)?.[0];
  if (hex) return withParts(black, (_, i) => Number.parseInt(hex.slice(2 * i, 2 * i + 2), 16));
  // CSS spells out what the file abbreviates: "dkBlue" becomes "darkBlue". "medium" is excluded so
  // that it is not extended twice.
  return named(
    value === "window"
      ? "white"
      : value
          .replace(/^dk/, "dark")
          .replace(/^lt/, "light")
          .replace(/^med(?!ium)/, "medium"),
  );
}

/** The names are those of CSS, which a canvas understands. */
const named = cached((name: string): Color => {
  // The canvas turns a valid name into hexadecimal digits. It ignores an unknown name and keeps
  // its initial black.
  const pen = document.createElement("canvas").getContext("2d");
  if (pen) pen.fillStyle = name;
  const parts = String(pen?.fillStyle).match(/[\da-f]{2}/g) ?? [];
  return withParts(black, (_, i) => Number.parseInt(parts[i] ?? "0", 16));
});

const clamp = (value: number) => Math.max(0, Math.min(1, value));
const toLinear = (level: number) => (level / 255) ** 2.2;
const fromLinear = (light: number) => 255 * clamp(light) ** (1 / 2.2);

/**
 * Changes the three levels by their index and leaves the opacity as it is.
 */
function withParts([red, green, blue, alpha]: Color, change: (level: number, i: number) => number): Color {
  return [change(red, 0), change(green, 1), change(blue, 2), alpha];
}

function changed(color: Color, step: Element): Color {
  const amount = share(step, "val") ?? 0;
  const [red, green, blue, alpha] = color;
  // An amount of 1 leaves the colour unchanged and 0 gives white; for shade below, 0 gives black.
  // Both work on linear light.
  if (step.localName === "tint")
    return withParts(color, (level) => fromLinear(1 - (1 - toLinear(level)) * amount));
  if (step.localName === "shade") return withParts(color, (level) => fromLinear(toLinear(level) * amount));
  if (step.localName === "inv") return withParts(color, (level) => 255 - level);
  if (step.localName === "gray") return withParts(color, () => 0.3 * red + 0.59 * green + 0.11 * blue);
  const [, what = "", how] = step.localName.match(/^(hue|sat|lum|alpha)(Mod|Off)?$/) ?? [];
  // "Mod" multiplies the old value, "Off" adds to it, and a name without either replaces it. A hue
  // offset of 5,400,000 arrives as 54 and adds 54 / 216, a quarter turn.
  const set = (old: number, scale = 1) => (how === "Mod" ? old * amount : (how ? old : 0) + amount / scale);
  if (what === "alpha") return [red, green, blue, clamp(set(alpha))];
  if (!what) return color;
  const [hue, saturation, light] = toHsl(color);
  return fromHsl(
    [
      what === "hue" ? set(hue, 216) : hue,
      what === "sat" ? set(saturation) : saturation,
      what === "lum" ? set(light) : light,
    ],
    alpha,
  );
}

/** Each from 0 to 1. */
type Hsl = [number, number, number];

function toHsl([red, green, blue]: Color): Hsl {
  const [most, least] = [Math.max(red, green, blue), Math.min(red, green, blue)];
  const range = most - least;
  const light = (most + least) / 510;
  // Greys have no hue, and this avoids dividing by a range of 0, also for black and white.
  if (range < 0.01) return [0, 0, light];
  // The strongest part selects the third of the colour circle. The result is negative for reds
  // with more blue than green, which `fromHsl` accepts.
  const sixths =
    most === red
      ? (green - blue) / range
      : most === green
        ? (blue - red) / range + 2
        : (red - green) / range + 4;
  return [sixths / 6, range / 255 / (1 - Math.abs(2 * light - 1)), light];
}

function fromHsl([hue, saturation, light]: Hsl, alpha: number): Color {
  const reach = clamp(saturation) * Math.min(clamp(light), 1 - clamp(light));
  // The numbers 0, 8 and 4 are not levels but the offsets of red, green and blue on a circle of
  // twelve. With hue 0, full saturation and half lightness, red becomes 255 and the others 0.
  return withParts([0, 8, 4, alpha], (shift) => {
    // The remainder is taken twice because it is negative for a negative hue: -1 becomes 11.
    const twelfths = (((shift + hue * 12) % 12) + 12) % 12;
    return 255 * (clamp(light) - reach * Math.max(-1, Math.min(twelfths - 3, 9 - twelfths, 1)));
  });
}
