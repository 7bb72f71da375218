// Decodes text in the code pages of Windows and the old Macintosh. Office files specify them by number, by a font's
// character set or by a language.

const labels: Record<number, string> = {
  866: "ibm866",
  932: "shift_jis",
  936: "gbk",
  949: "euc-kr",
  950: "big5",
  1200: "utf-16le",
  10000: "macintosh",
  10001: "shift_jis",
  10002: "big5",
  10003: "euc-kr",
  10007: "x-mac-cyrillic",
  10008: "gbk",
  20866: "koi8-r",
  54936: "gb18030",
  65001: "utf-8",
};

/** The upper half of the DOS code pages, which browsers don't support. */
const dosLetters: Record<number, string> = {
  437: "ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒáíóúñÑªº¿⌐¬½¼¡«»░▒▓│┤╡╢╖╕╣║╗╝╜╛┐└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡÷≈°∙·√ⁿ²■\u00a0",
  850: "ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜø£Ø×ƒáíóúñÑªº¿®¬½¼¡«»░▒▓│┤ÁÂÀ©╣║╗╝¢¥┐└┴┬├─┼ãÃ╚╔╩╦╠═╬¤ðÐÊËÈıÍÎÏ┘┌█▄¦Ì▀ÓßÔÒõÕµþÞÚÛÙýÝ¯´\u00ad±‗¾¶§÷¸°¨·¹³²■\u00a0",
};

const decoders = new Map<number, TextDecoder>();

/** Unknown code pages are treated as Western (Windows-1252). */
export function decodeCodePage(bytes: Uint8Array, codePage: number): string {
  const upper = dosLetters[codePage];
  if (upper) return Array.from(bytes, (byte) => upper[byte - 128] ?? String.fromCharCode(byte)).join("");
  let decoder = decoders.get(codePage);
  if (!decoder) {
    decoder = new TextDecoder(charsetOf(codePage) ?? "windows-1252");
    decoders.set(codePage, decoder);
  }
  return decoder.decode(bytes);
}

/** The name that browsers give to a code page; undefined if they can't decode it. */
export function charsetOf(codePage: number): string | undefined {
  const isWindows = codePage === 874 || (codePage >= 1250 && codePage <= 1258);
  return isWindows ? `windows-${codePage}` : labels[codePage];
}

const byCharset: Record<number, number> = {
  0: 1252,
  77: 10000,
  78: 10001,
  79: 10003,
  80: 10008,
  81: 10002,
  89: 10007,
  128: 932,
  129: 949,
  134: 936,
  136: 950,
  161: 1253,
  162: 1254,
  163: 1258,
  177: 1255,
  178: 1256,
  186: 1257,
  204: 1251,
  222: 874,
  238: 1250,
};

/** Whether characters may take two bytes, as in Chinese, Japanese and Korean. */
export function isDoubleByte(codePage: number): boolean {
  return /^(gb|shift_jis|euc-kr|big5)/.test(labels[codePage] ?? "");
}

/** The code page of a font's character set; undefined for "default" and for symbol fonts. */
export function codePageOfCharset(charset: number): number | undefined {
  return byCharset[charset];
}

/** Windows primary language IDs: language tag and code page. */
const languages: Record<number, [string, number]> = {
  1: ["ar", 1256],
  2: ["bg", 1251],
  3: ["ca", 1252],
  4: ["zh", 936],
  5: ["cs", 1250],
  6: ["da", 1252],
  7: ["de", 1252],
  8: ["el", 1253],
  9: ["en", 1252],
  10: ["es", 1252],
  11: ["fi", 1252],
  12: ["fr", 1252],
  13: ["he", 1255],
  14: ["hu", 1250],
  16: ["it", 1252],
  17: ["ja", 932],
  18: ["ko", 949],
  19: ["nl", 1252],
  20: ["nb", 1252],
  21: ["pl", 1250],
  22: ["pt", 1252],
  24: ["ro", 1250],
  25: ["ru", 1251],
  26: ["hr", 1250],
  27: ["sk", 1250],
  28: ["sq", 1250],
  29: ["sv", 1252],
  30: ["th", 874],
  31: ["tr", 1254],
  32: ["ur", 1256],
  33: ["id", 1252],
  34: ["uk", 1251],
  35: ["be", 1251],
  36: ["sl", 1250],
  37: ["et", 1257],
  38: ["lv", 1257],
  39: ["lt", 1257],
  41: ["fa", 1256],
  42: ["vi", 1258],
  47: ["mk", 1251],
  63: ["kk", 1251],
};

/** Full language IDs for which the script differs from the usual one. */
const countries: Record<number, [string, number]> = {
  1028: ["zh-TW", 950],
  3076: ["zh-HK", 950],
  5124: ["zh-MO", 950],
  3098: ["sr", 1251],
};

/** The language for a Windows language ID, such as 0x0419. */
export function languageOf(identifier: number): { tag: string; codePage: number } {
  const [tag, codePage] = countries[identifier] ?? languages[identifier & 0x3ff] ?? ["", 1252];
  return { tag, codePage };
}

const fontSuffixes: Record<string, number> = { ce: 1250, cyr: 1251, greek: 1253, tur: 1254, baltic: 1257 };

/** Early versions of Windows had a separate font for each script, with a suffix in its name: "Arial Cyr". */
export function codePageOfFont(name: string, charset: number | undefined): number | undefined {
  const suffix = name.match(/ (ce|cyr|greek|tur|baltic)$/i)?.[1]?.toLowerCase();
  return (!charset && suffix ? fontSuffixes[suffix] : undefined) ?? byCharset[charset ?? -1];
}

/**
 * Checks text whose declared code page is unreliable: Western words don't have three
 * different accented letters in a row.
 */
export function looksWestern(bytes: Uint8Array): boolean {
  let run = 0;
  return bytes.every((byte, i) => {
    run = byte > 160 && byte !== bytes[i - 1] ? run + 1 : 0;
    return run < 3;
  });
}
