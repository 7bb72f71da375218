// Fonts embedded in a document. They are mostly subsets that browsers reject, and documents refer to glyphs by ID. So a
// worker reads the outlines, which are then drawn as paths.

import type { Glyph, GlyphName, jobs } from "../../workers/glyphs";
import { startWorker } from "../../workers/start";

const reader = startWorker<typeof jobs>("glyphs", { timeLimit: 10_000 });
let fontCount = 0;

/** Glyphs by ID or character; undefined for those that the font lacks. */
export type EmbeddedFont = (names: GlyphName[]) => Promise<(Glyph | undefined)[]>;

/** `face` selects a font from a collection. */
export function embeddedFont(read: () => Promise<Uint8Array | null>, face = 0): EmbeddedFont {
  const key = fontCount++;
  const known = new Map<GlyphName, Glyph | undefined>();
  let isBroken = false;

  async function learn(names: GlyphName[]): Promise<void> {
    let glyphs = await reader.call("glyphs", key, names);
    if (!glyphs) {
      const bytes = await read();
      if (!bytes) throw new Error("The font is missing");
      glyphs = await reader.call("glyphs", key, names, { bytes: bytes.slice(), face });
    }
    for (const [i, name] of names.entries()) known.set(name, glyphs?.[i]);
  }

  return async (names) => {
    const missing = [...new Set(names)].filter((name) => !known.has(name));
    if (missing.length && !isBroken) {
      await learn(missing).catch((error) => {
        console.warn("Unreadable font", error);
        isBroken = true;
      });
    }
    return names.map((name) => known.get(name));
  };
}
