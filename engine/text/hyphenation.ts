// Where words may be divided, for languages that the browser can't hyphenate by itself.

import createHyphenator from "hyphen";

/** A word of each language that is divided there, to see whether the browser does it. */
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

/** Answers a word with soft hyphens; null where the browser knows the language, or nobody does. */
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

/** Places within a word, as numbers of letters before them. */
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
