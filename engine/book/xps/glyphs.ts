// A `Glyphs` element: its glyphs and their positions.

import type { Glyph, GlyphName } from "../../workers/glyphs";
import { cached } from "../paged/cached";
import { type EmbeddedFont, embeddedFont } from "../paged/embeddedFont";
import { attribute, flag, numeric } from "../paged/xml";
import type { Archive } from "../zip";
import type { Scope } from "./scope";

/**
 * A line of glyphs in the coordinates of its element, before any transform. `x` is the left end
 * for right-to-left text too.
 */
export interface GlyphRun {
  text: string;
  size: number;
  /** The left end of the baseline. */
  x: number;
  y: number;
  width: number;
  isRtl: boolean;
  /**
   * In each item, `x` and `y` are where the outline is drawn, while `start` and `advance` describe
   * the space it takes up on the line. The two differ if the glyph is shifted.
   */
  isSideways: boolean;
  /** `letters` are the characters that the glyph represents; `glyph` is undefined if the font lacks it. */
  placed: { glyph?: Glyph; letters: string; x: number; y: number; start: number; advance: number }[];
}

/** Returns fonts by path. In a collection, the number after "#" selects the font. */
export function fontsOf(archive: Archive): (address: string) => EmbeddedFont {
  return cached((address) => {
    // The whole address is the cache key, so two faces of one collection are separate fonts. A
    // missing or unreadable number selects face 0.
    const [path = "", face] = address.split("#");
    return embeddedFont(async () => {
      const bytes = await archive.read(path);
      return bytes && deobfuscated(bytes, path);
    }, Number(face) || 0);
  });
}

/** The first 32 bytes of a font may be obfuscated with the GUID in its file name. */
function deobfuscated(bytes: Uint8Array, path: string): Uint8Array {
  const digits = path.replace(/.*\/|\.[^.]*$|[{}-]/g, "");
  // A font that already begins with a known signature is returned unchanged, even if its name
  // looks like a GUID.
  const isPlain = /^(\0.\0\0|OTTO|true|ttcf)/s.test(String.fromCharCode(...bytes.subarray(0, 4)));
  if (isPlain || !/^[\da-f]{32}$/i.test(digits)) return bytes;
  // The key is the GUID's bytes in reverse order, so the last pair of digits applies to the first
  // byte of the font.
  const key = (digits.match(/../g) ?? []).map((pair) => Number.parseInt(pair, 16)).reverse();
  // Works on a copy, so that the bytes passed in stay as they were.
  const plain = bytes.slice();
  plain.set(bytes.subarray(0, 32).map((byte, i) => byte ^ (key[i % 16] ?? 0)));
  return plain;
}

export async function glyphRun(element: Element, scope: Scope): Promise<GlyphRun> {
  // A leading "{}" is an escape in the attribute and not part of the text.
  const text = attribute(element, "UnicodeString")?.replace(/^\{\}/, "") ?? "";
  const size = numeric(element, "FontRenderingEmSize") ?? 0;
  const [x, y] = [numeric(element, "OriginX") ?? 0, numeric(element, "OriginY") ?? 0];
  const isRtl = (numeric(element, "BidiLevel") ?? 0) % 2 === 1;
  const isSideways = flag(element, "IsSideways") ?? false;
  const address = attribute(element, "FontUri") ?? "";
  const entries = entriesOf(text, attribute(element, "Indices") ?? "");
  const font = scope.files.fonts(`${scope.path(address)}#${address.split("#")[1] ?? ""}`);
  const glyphs = await font(entries.map(({ name }) => name));
  const bolding = attribute(element, "StyleSimulations")?.includes("Bold") ? 0.02 : 0;
  let width = 0;
  const placed = entries.map(({ letters, advance: told, along, up }, i) => {
    const glyph = glyphs[i];
    const own = isSideways ? 1 : (glyph?.advance ?? 0.5);
    // An advance from the file replaces the font's own, including the extra width for simulated
    // bold. It may be 0, which is why this tests for undefined. At size 20, an advance of 0.6
    // takes up 12.
    const advance = (told ?? own + bolding) * size;
    const start = isRtl ? x - width - advance : x + width;
    // Right-to-left glyphs are set against the right end of their space. With x at 100, size 20,
    // an advance of 0.6 and a glyph 0.5 wide, the space starts at 88 and the glyph at 90.
    const left = isRtl ? x - width - (along + own) * size : start + along * size;
    width += advance;
    return { glyph, letters, x: left, y: y - up * size, start, advance };
  });
  return { text, size, x: isRtl ? x - width : x, y, width, isRtl, isSideways, placed };
}

interface Entry {
  name: GlyphName;
  letters: string;
  advance?: number;
  along: number;
  up: number;
}

/**
 * Each entry has the form "(letters:glyphs)number,advance,along,up", with lengths in
 * hundredths of an em. All parts are optional.
 */
function entriesOf(text: string, indices: string): Entry[] {
  const told = indices.trim() ? indices.split(";") : [];
  const entries: Entry[] = [];
  let glyphsLeft = 0;
  // Runs until both lists are used up. Letters beyond the last index become entries named by the
  // letter itself, and indices beyond the text become glyphs without letters.
  for (let i = 0, at = 0; i < told.length || at < text.length; i++) {
    const [, letterCount, glyphCount, rest = ""] = told[i]?.match(/^\s*(?:\((\d+)(?::(\d+))?\))?(.*)/s) ?? [];
    const [number, advance, along = 0, up = 0] = rest
      .split(",")
      .map((part) => (part.trim() ? Number(part) : undefined));
    const isPair = (text.codePointAt(at) ?? 0) > 0xffff;
    // Within a group of several glyphs, the first has already taken the letters. Outside one, a
    // character above 0xffff takes two UTF-16 units, so that it is not torn apart.
    const length = glyphsLeft > 0 ? 0 : Number(letterCount ?? (isPair ? 2 : 1));
    const letters = text.slice(at, at + length);
    // Counts the glyphs still to come in this group; a new count is read only when the previous
    // group is finished.
    glyphsLeft = (glyphsLeft || Number(glyphCount ?? 1)) - 1;
    at += length;
    if (number === undefined && !letters) continue;
    entries.push({
      name: number ?? letters,
      letters,
      advance: advance && advance / 100,
      along: along / 100,
      up: up / 100,
    });
  }
  return entries;
}
