// Fonts like Symbol and Wingdings have signs in the places of letters. Few devices have
// those fonts, but Unicode has the signs.

import { codePoint } from "dingbat-to-unicode";

/** Signs beyond the basic plane are missing from most fonts: those that lists and forms use have look-alikes. */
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

/** Office writes these signs by their place in the font, or by that place in the private range from U+F000. */
export function fromSymbolFont(text: string, font: string): string {
  const known = isSymbolFont(font);
  return text.replace(known ? /[!-\xff\uf020-\uf0ff]/g : /[\uf020-\uf0ff]/g, (letter) => {
    const sign = codePoint(known ? font : "Symbol", letter.charCodeAt(0) & 0xff)?.string ?? letter;
    return lookAlikes[sign] ?? sign;
  });
}
