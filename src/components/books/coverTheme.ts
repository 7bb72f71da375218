// Chooses the colours of generated covers by the book's format.

import type { coverColors } from "../base/themes";

type Palette = keyof typeof coverColors;

/**
 * Formats are compared exactly, in capitals: "EPUB" is green, but "epub" is not found.
 */
const palettes: readonly (readonly [Palette, readonly string[]])[] = [
  ["blue", ["PDF"]],
  ["orange", ["TXT", "AZW3", "AZW"]],
  ["green", ["EPUB"]],
  ["yellow", ["MOBI"]],
  ["pink", ["MD", "FB2", "DOCX", "DOC", "RTF", "CBT", "CBZ", "CB7", "CBR"]],
  ["purple", ["CHM", "XPS", "OXPS"]],
  ["red", ["PPTX", "PPT"]],
  ["navy", ["DJVU", "DJV"]],
  ["magenta", ["OFD"]],
];

/**
 * Unlisted formats, and an empty one, get orange, the colour that TXT also has.
 */
export function getCoverTheme(format: string): Palette {
  return palettes.find(([, formats]) => formats.includes(format))?.[0] ?? "orange";
}
