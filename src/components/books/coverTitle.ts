// How a name stands on a drawn cover, without a break in the middle of a word.

const LINE_WIDTH = 71;
const LARGEST = 12;
const SMALLEST = 8;

/** Lines may end at blanks, after hyphens, and anywhere in the scripts of East Asia and Thailand. */
const breaks = /[\s\u0e00-\u0eff\u2e80-\u9fff\uff00-\uffef]|(?<=-)(?!\d)/;

/** In font sizes, for a bold face and on the wide side. */
function widthOf(word: string): number {
  let width = 0;
  for (const letter of word) {
    if (/[mwMW\uac00-\ud7af]/.test(letter)) width += 1;
    else if (/[fijlrtI.,:;'!()-]/.test(letter)) width += 0.42;
    else width += letter === letter.toLowerCase() ? 0.66 : 0.78;
  }
  return width;
}

/** Long words are drawn smaller. Where even that is not enough, the name is one line that ends in dots. */
export function coverTitle(name: string): { text: string; fontSize: number; lines: number } {
  // Names that come from files.
  const text = name.replaceAll("_", " ");
  // No more words than these are seen.
  const widest = Math.max(...text.split(breaks, 4).map(widthOf));
  const fitting = Math.min(LARGEST, Math.floor(LINE_WIDTH / widest));
  return fitting < SMALLEST ? { text, fontSize: 10, lines: 1 } : { text, fontSize: fitting, lines: 2 };
}
