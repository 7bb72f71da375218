// The positions and glyphs of a text object's characters.

import type { GlyphName } from "../../workers/glyphs";
import { attribute, child, children, numbersIn, numeric, textOf } from "../paged/xml";

export interface Letter {
  /** Empty for a glyph without a character of its own. */
  text: string;

  glyph: GlyphName;
  x: number;
  y: number;
  /** Its width, as far as it is known without the font. */
  width: number;
  /** Distance to the next character. */
  step: number;
}

const longestRun = 10_000;

/** `advanceOf` returns a glyph's advance width in ems, if the font contains it. */
export function lettersOf(object: Element, advanceOf?: (glyph: GlyphName) => number | undefined): Letter[] {
  const size = numeric(object, "Size") ?? 0;
  const stretch = numeric(object, "HScale") ?? 1;
  const direction = ((numeric(object, "ReadDirection") ?? 0) * Math.PI) / 180;
  const letters: Letter[] = [];
  /** Glyph substitutions precede the text to which they apply. Some programs count their positions across all texts. */
  const swaps = new Map<number, Element>();
  let [read, startX, startY] = [0, 0, 0];
  for (const part of children(object)) {
    if (part.localName === "CGTransform") {
      const at = numeric(part, "CodePosition") ?? 0;
      swaps.set(at < read ? at + read : at, part);
    }
    if (part.localName !== "TextCode") continue;
    const codes = [...(part.textContent ?? "").replace(/\\(?:u|0x)?(00[\da-f]{2})/gi, fromEscape)];
    const [across, down] = [stepsIn(attribute(part, "DeltaX")), stepsIn(attribute(part, "DeltaY"))];
    [startX, startY] = [numeric(part, "X") ?? startX, numeric(part, "Y") ?? startY];
    let [x, y] = [startX, startY];
    for (const [i, { text, glyph }] of paired(codes, (at) => swaps.get(read + at)).entries()) {
      const width = size * stretch * (advanceOf?.(glyph) ?? (text > "\u2000" ? 1 : 0.5));
      const isTold = across.length > 0 || down.length > 0;
      const step = isTold ? (across[i] ?? across.at(-1) ?? 0) : width * Math.cos(direction);
      letters.push({ text, glyph, x, y, width, step });
      x += step;
      y += isTold ? (down[i] ?? 0) : width * Math.sin(direction);
    }
    read += codes.length;
  }
  return letters;
}

const fromEscape = (_: string, code: string) => String.fromCharCode(Number.parseInt(code, 16));

/** One entry for each position on the line. */
function paired(
  codes: string[],
  swapAt: (at: number) => Element | undefined,
): Pick<Letter, "text" | "glyph">[] {
  const places: Pick<Letter, "text" | "glyph">[] = [];
  for (let at = 0; at < codes.length || (at === 0 && swapAt(0)); ) {
    const swap = swapAt(at);
    const own = codes.slice(at, at + Math.max(1, numeric(swap, "CodeCount") ?? 1));
    const numbers = numbersIn(textOf(child(swap, "Glyphs")));
    const glyphs = numbers.length ? numbers : own;
    for (const [i, glyph] of glyphs.entries())
      places.push({ glyph, text: i === glyphs.length - 1 ? own.slice(i).join("") : (own[i] ?? "") });
    at += own.length || 1;
  }
  return places;
}

/** "g 3 4.5" is short for three times 4.5. */
function stepsIn(text = ""): number[] {
  const steps: number[] = [];
  for (const [, count = "1", step] of text.matchAll(/(?:g\s+(\d+)\s+)?([^\sg]+)/g)) {
    for (let i = 0; i < Number(count) && steps.length < longestRun; i++) steps.push(Number(step) || 0);
  }
  return steps;
}
