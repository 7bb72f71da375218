// Splits a text into words: at spaces or, in scripts without them, by the browser's dictionary.

export interface Word {
  start: number;
  end: number;
  /** The script has no spaces between words. */
  isDense: boolean;
}

const letters = /[\p{L}\p{M}\p{N}]+(?:['’][\p{L}\p{M}]+)*/gu;
const unspaced = /[\u0e00-\u0eff\u1000-\u109f\u1780-\u17ff\u3005-\u30ff\u3400-\u9fff\uf900-\ufaff]/;

export function wordsOf(text: string): Word[] {
  const words: Word[] = [];
  for (const { 0: found, index } of text.matchAll(letters)) {
    if (unspaced.test(found)) words.push(...segments(found, index));
    else words.push({ start: index, end: index + found.length, isDense: false });
  }
  return words;
}

let segmenter: Intl.Segmenter | undefined;

function segments(text: string, at: number): Word[] {
  segmenter ??= new Intl.Segmenter(undefined, { granularity: "word" });
  return Array.from(segmenter.segment(text), ({ segment, index }) => ({
    start: at + index,
    end: at + index + segment.length,
    isDense: true,
  }));
}
