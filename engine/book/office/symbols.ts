// Maps the characters of symbol fonts such as Symbol and Wingdings to Unicode, since few devices have these fonts.

import { codePoint } from "dingbat-to-unicode";

/**
 * Replacements for symbols outside the Basic Multilingual Plane, which most fonts lack. Covers those
 * that are common in lists and forms.
 */
const lookAlikes: Record<string, string> = {
  "🞏": "□",
  "🞐": "□",
  "🞑": "□",
  "🞎": "□",
  "🞍": "▪",
  "🞟": "◆",
  "🞙": "◆",
  "🗹": "☑",
  "🗷": "☒",
  "🗶": "✗",
  "🡨": "←",
  "🡪": "→",
  "🡩": "↑",
  "🡫": "↓",
  "🡸": "←",
  "🡺": "➔",
  "🡹": "↑",
  "🡻": "↓",
  "⬩": "◆",
  "⧫": "◆",
  "⚫": "●",
  "◼": "■",
  "⮚": "➢",
  "⮘": "◄",
  "🞂": "▸",
};

export function isSymbolFont(font: string): boolean {
  return /^(symbol|webdings|wingdings( [23])?)$/i.test(font);
}

/** Office stores a symbol by its code in the font, or by that code plus U+F000, in the private use area. */
export function fromSymbolFont(text: string, font: string): string {
  const known = isSymbolFont(font);
  return text.replace(known ? /[!-\xff\uf020-\uf0ff]/g : /[\uf020-\uf0ff]/g, (letter) => {
    const sign = codePoint(known ? font : "Symbol", letter.charCodeAt(0) & 0xff)?.string ?? letter;
    return lookAlikes[sign] ?? sign;
  });
}
