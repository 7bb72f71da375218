// Hyphenation for languages that the browser does not support.

import createHyphenator from "hyphen";

/** A long word in each language, to test whether the browser hyphenates it. */
const samples: Record<string, string> = {
  bg: "университет",
  ca: "universitat",
  cs: "nejkrásnější",
  da: "universitetet",
  de: "Silbentrennung",
  en: "hyphenation",
  es: "universidad",
  et: "ülikoolidele",
  fi: "yliopistossa",
  fr: "typographie",
  hr: "sveučilište",
  id: "perpustakaan",
  it: "università",
  lt: "universitetas",
  lv: "universitāte",
  nb: "universitetet",
  nl: "lettergrepen",
  pl: "uniwersytet",
  pt: "universidade",
  ro: "universitate",
  ru: "университет",
  sk: "najkrajšieho",
  sl: "univerzitetna",
  sv: "universitetet",
  tr: "üniversite",
  uk: "університет",
};

const hyphen = "\u00ad";
const shortestWord = 6;

export type Hyphenate = (word: string) => string;

/**
 * A function that adds soft hyphens to a word; null if the browser supports the language,
 * or if there are no patterns for it.
 */
export async function hyphenatorFor(language: string): Promise<Hyphenate | null> {
  const base =
    language
      .toLowerCase()
      .split(/[-_]/)[0]
      ?.replace(/^n[no]$/, "nb") ?? "";
  const sample = samples[base];
  if (!sample || isDivided(sample, language)) return null;
  const response = await fetch(new URL(`hyphens/${base}.json`, location.href));
  if (!response.ok) return null;
  const hyphenate = createHyphenator(await response.json(), {
    hyphenChar: hyphen,
    minWordLength: shortestWord,
  });
  return (word) => (word.length < shortestWord ? word : hyphenate(word));
}

/** The positions in a word at which it may be hyphenated. */
export function divisions(word: string, hyphenate: Hyphenate): number[] {
  const places: number[] = [];
  let length = 0;
  for (const part of hyphenate(word).split(hyphen)) {
    if (length) places.push(length);
    length += part.length;
  }
  return places;
}

function isDivided(word: string, language: string): boolean {
  const box = document.createElement("div");
  box.lang = language;
  box.style.cssText = "position:fixed;visibility:hidden;width:1px;font:10px/10px serif;hyphens:auto";
  box.textContent = word;
  document.body.append(box);
  const { scrollHeight } = box;
  box.remove();
  return scrollHeight > 15;
}
