// Reads glyph outlines from the fonts embedded in documents.

import { create, type Font, type FontCollection } from "fontkitten";
import { serve } from "./serve";

declare module "fontkitten" {
  /** The library's types ask for Node's `Buffer`, but any byte array works. */
  function create(bytes: Uint8Array): Font | FontCollection;
}

/** A glyph ID, or a character. */
export type GlyphName = number | string;

/** Scaled to a font size of 1, with the y axis pointing down. */
export interface Glyph {
  path: string;
  advance: number;
}

const mostFonts = 40;
const fonts = new Map<number, Font>();

/** Null if this worker does not have the font yet; then the call is repeated with the file. */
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

/** Symbol fonts map their glyphs to the private use area. */
function numberOf(font: Font, letter: string): number | undefined {
  const code = letter.codePointAt(0) ?? 0;
  return font.glyphForCodePoint(code).id || font.glyphForCodePoint(0xf000 + code).id || undefined;
}

/** Subset fonts may lack whole tables. */
function attempt<T>(read: () => T): T | undefined {
  try {
    return read();
  } catch {
    return undefined;
  }
}

export const jobs = serve({ glyphs });
