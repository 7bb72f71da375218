// Fits a book's title on a generated cover without breaking words.

const LINE_WIDTH = 71;
const MAX_FONT_SIZE = 12;
const MIN_FONT_SIZE = 8;

/** Lines can break at spaces, after hyphens, and between any characters of East Asian scripts and Thai. */
const breaks = /[\s\u0e00-\u0eff\u2e80-\u9fff\uff00-\uffef]|(?<=-)(?!\d)/;

/** Estimates a word's width in units of the font size, for a wide bold font. */
function widthOf(word: string): number {
  let width = 0;
  for (const letter of word) {
    if (/[mwMW\uac00-\ud7af]/.test(letter)) width += 1;
    else if (/[fijlrtI.,:;'!()-]/.test(letter)) width += 0.42;
    else width += letter === letter.toLowerCase() ? 0.66 : 0.78;
  }
  return width;
}

/** Long words get a smaller font. If even that is too wide, the title is a single line with an ellipsis. */
export function coverTitle(name: string): { text: string; fontSize: number; lines: number } {
  // Titles taken from file names often have underscores instead of spaces.
  const text = name.replaceAll("_", " ");
  // Later words do not fit on the cover anyway.
  const widest = Math.max(...text.split(breaks, 4).map(widthOf));
  const fitting = Math.min(MAX_FONT_SIZE, Math.floor(LINE_WIDTH / widest));
  return fitting < MIN_FONT_SIZE ? { text, fontSize: 10, lines: 1 } : { text, fontSize: fitting, lines: 2 };
}
