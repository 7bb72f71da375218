// Reads the outlines of glyphs from the fonts that documents bring along.

import { create, type Font, type FontCollection } from "fontkitten";
import { serve } from "./serve";

declare module "fontkitten" {
  /** It is declared for Node's buffers, and reads any bytes. */
  function create(bytes: Uint8Array): Font | FontCollection;
}

/** A glyph's number in its font, or a letter. */
export type GlyphName = number | string;

/** In units of the font's size, upright on a page whose y runs down. */
export interface Glyph {
  path: string;
  advance: number;
}

const mostFonts = 40;
const fonts = new Map<number, Font>();

/** Null when the font is not here and has to be sent along. */
function glyphs(key: number, names: GlyphName[], file?: { bytes: Uint8Array; face: number }) {
  if (file) {
    const opened = create(file.bytes);
    const font = opened.isCollection ? opened.fonts[file.face] : opened;
    if (fonts.size >= mostFonts) fonts.clear();
    if (font) fonts.set(key, font);
  }
  const font = fonts.get(key);
  return font ? names.map((name) => attempt(() => glyphOf(font, name))) : null;
}

function glyphOf(font: Font, name: GlyphName): Glyph | undefined {
  const id = typeof name === "number" ? name : numberOf(font, name);
  if (id === undefined) return undefined;
  const glyph = font.getGlyph(id);
  const unit = 1 / font.unitsPerEm;
  const steps = glyph.path.commands.map(({ command, args }) => {
    const numbers = args.map((value, i) => Number((value * (i % 2 ? -unit : unit)).toFixed(4)));
    return letters[command] + numbers.join(" ");
  });
  return { path: steps.join(""), advance: (attempt(() => glyph.advanceWidth) ?? font.unitsPerEm) * unit };
}

const letters = { moveTo: "M", lineTo: "L", quadraticCurveTo: "Q", bezierCurveTo: "C", closePath: "Z" };

/** Symbol fonts keep their signs in the private range. */
function numberOf(font: Font, letter: string): number | undefined {
  const code = letter.codePointAt(0) ?? 0;
  return font.glyphForCodePoint(code).id || font.glyphForCodePoint(0xf000 + code).id || undefined;
}

/** Fonts that were cut down lack whole tables. */
function attempt<T>(read: () => T): T | undefined {
  try {
    return read();
  } catch {
    return undefined;
  }
}

export const jobs = serve({ glyphs });
