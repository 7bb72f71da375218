// Decodes text whose encoding may be missing or declared wrongly.

import { analyse } from "chardet";

export interface Decoded {
  text: string;
  /** The encoding's standard name. */
  charset: string;
}

/** `known` is the encoding that was detected when this file was read before. */
export function decodePlainText(bytes: Uint8Array, known = ""): Decoded {
  const marked = byteOrderMark(bytes);
  if (marked) return decodeAs(marked, bytes);
  if (known) {
    try {
      return decodeAs(known, bytes);
    } catch {
      // The name is not valid, so the encoding is detected again.
    }
  }
  return decodeUnnamed(bytes);
}

/** Decodes markup or a style sheet, in the declared encoding if that fits the bytes. */
export function decodeMarkup(bytes: Uint8Array): string {
  const marked = byteOrderMark(bytes);
  if (marked) return decodeAs(marked, bytes).text;
  const head = new TextDecoder("latin1").decode(bytes.subarray(0, 1024));
  const declared =
    head.match(/^\s*<\?xml[^>]*encoding\s*=\s*["']([^"']+)/i) ?? head.match(/charset\s*=\s*["']?([\w-]+)/i);
  try {
    // If the declaration can be read as ASCII, the text can't be UTF-16 or UTF-32, whatever it says.
    const charset = declared?.[1]?.replace(/^utf-?(16|32).*/i, "utf-8") ?? "utf-8";
    return decodeAs(charset, bytes, true).text;
  } catch {
    return decodeUnnamed(bytes).text;
  }
}

function decodeUnnamed(bytes: Uint8Array): Decoded {
  const wide = withoutMark(bytes);
  if (wide) return decodeAs(wide, bytes);
  if (isEscapedJapanese(bytes)) return decodeAs("iso-2022-jp", bytes);
  try {
    return decodeAs("utf-8", bytes, true);
  } catch {
    // Another encoding, or a single damaged character.
  }
  const sample = telling(bytes);
  if (isDamagedUtf8(sample)) return decodeAs("utf-8", bytes);
  if (isRussianOfDos(sample)) return decodeAs("ibm866", bytes);
  if (isPersian(sample)) return decodeAs("windows-1256", bytes);
  if (isThai(sample)) return decodeAs("windows-874", bytes);
  for (const { name } of analyse(sample)) {
    try {
      // Where the Ukrainian "і" stands in this encoding, its Russian kind has a piece of a frame.
      return decodeAs(name === "KOI8-R" && sample.includes(0xa6) ? "koi8-u" : name, bytes);
    } catch {
      // The browser has no decoder for this encoding.
    }
  }
  return decodeAs("utf-8", bytes);
}

function decodeAs(charset: string, bytes: Uint8Array, fatal = false): Decoded {
  const decoder = new TextDecoder(charset, { fatal });
  return { text: decoder.decode(bytes), charset: decoder.encoding };
}

function byteOrderMark(bytes: Uint8Array): string {
  if (bytes[0] === 0xef && bytes[1] === 0xbb && bytes[2] === 0xbf) return "utf-8";
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return "utf-16be";
  return bytes[0] === 0xff && bytes[1] === 0xfe ? "utf-16le" : "";
}

/**
 * Detects UTF-16 without a byte order mark by its ASCII signs and East Asian commas and stops. Each of them has a byte
 * that no other text contains. The wrong byte order also finds some, since it reads "一" as "N".
 */
function withoutMark(bytes: Uint8Array): string {
  const sample = bytes.subarray(0, 4096);
  const [little = 0, big = 0] = ["utf-16le", "utf-16be"].map(
    (charset) => decodeAs(charset, sample).text.match(/[\n\r -~、。，]/g)?.length ?? 0,
  );
  const [more, fewer] = [Math.max(little, big), Math.min(little, big)];
  // A single one can be a stray zero.
  if (more < 2 || more < sample.length / 50 || fewer > more / 2) return "";
  return big > little ? "utf-16be" : "utf-16le";
}

/** The encoding of old Japanese mails has only ASCII bytes, and would pass for UTF-8. */
function isEscapedJapanese(bytes: Uint8Array): boolean {
  const first = bytes.indexOf(0x1b);
  const mark = first < 0 ? "" : String.fromCharCode(...bytes.subarray(first + 1, first + 3));
  return /^\$[@B]|^\([IJ]/.test(mark);
}

/** Text in another encoding has at most one sequence that would be valid in UTF-8 for two that are not. */
function isDamagedUtf8(bytes: Uint8Array): boolean {
  const text = new TextDecoder().decode(bytes);
  const damaged = text.match(/\ufffd/g)?.length ?? 0;
  const valid = text.match(/[\u0080-\ufffc]/g)?.length ?? 0;
  return valid > damaged * 3;
}

/** In this encoding, which is not among those that are detected, the small letters lie in two separate ranges. */
function isRussianOfDos(bytes: Uint8Array): boolean {
  const letters = within(bytes, 0x80, 0xff);
  const [capitals, first, second] = [
    within(bytes, 0x80, 0x9f),
    within(bytes, 0xa0, 0xaf),
    within(bytes, 0xe0, 0xef),
  ];
  return first > letters * 0.3 && second > letters * 0.15 && capitals + first + second > letters * 0.9;
}

/** Bytes to which this encoding gives no sign. Other texts that consist of such letters use them all the time. */
const thaiGaps = [
  [0x81, 0x84],
  [0x86, 0x90],
  [0x98, 0x9f],
  [0xdb, 0xde],
  [0xfc, 0xff],
] as const;

function isThai(bytes: Uint8Array): boolean {
  const letters = within(bytes, 0x80, 0xff);
  const isDense = letters > 100 && letters > bytes.length * 0.6;
  // Japanese syllables in EUC begin with one of two bytes, and can do without the others, too.
  const isJapanese = within(bytes, 0xa4, 0xa5) > letters * 0.25;
  if (!isDense || isJapanese || within(bytes, 0xa1, 0xc0) < letters * 0.25) return false;
  // A short text in another encoding can miss all gaps, but seldom has as many bytes for vowels and tone marks.
  const vowels = within(bytes, 0xd1, 0xd5) + within(bytes, 0xe0, 0xe9);
  if (vowels < letters * 0.22) return false;
  const strange = thaiGaps.reduce((sum, [first, last]) => sum + within(bytes, first, last), 0);
  return strange < letters * 0.005;
}

/**
 * Persian and Urdu have letters of their own on both sides of the quotation marks. They pass for another Arabic encoding
 * or for Hebrew, where these are control characters. The letter alif is the most frequent.
 */
function isPersian(bytes: Uint8Array): boolean {
  const letters = within(bytes, 0x80, 0xff);
  const own = within(bytes, 0x81, 0x90) + within(bytes, 0x98, 0x9f);
  return letters > bytes.length * 0.5 && own > letters * 0.01 && within(bytes, 0xc7, 0xc7) > letters * 0.05;
}

function within(bytes: Uint8Array, first: number, last: number): number {
  return bytes.reduce((count, byte) => count + Number(byte >= first && byte <= last), 0);
}

const sampleSize = 65_536;

/**
 * The most useful sample for detection. English would outvote another language, so only what is not ASCII is taken: the
 * words if their script has no ASCII letters, or else whole lines, since Latin letters tell little by themselves.
 */
function telling(bytes: Uint8Array): Uint8Array {
  const text = bytes.subarray(bytes.findIndex((byte) => byte > 0x7f));
  const words = partsBeyondAscii(text, 0x20);
  // Equal neighbours can also be a line that is drawn with dashes.
  const pairs = words.filter((byte, i) => byte > 0x7f && (words[i - 1] ?? 0) > 0x7f && byte !== words[i - 1]);
  if (pairs.length > within(words, 0x80, 0xff) / 2) return words;
  const lines = partsBeyondAscii(text, 0x0d);
  // In a book with only a few accents, they tell less than its English.
  return lines.length > 500 ? lines : text.subarray(0, sampleSize);
}

/** The parts that have a byte above 0x7f. Each ends with a control character or space up to `lastEnd`. */
function partsBeyondAscii(bytes: Uint8Array, lastEnd: number): Uint8Array {
  const parts = new Uint8Array(sampleSize);
  let length = 0;
  let start = 0;
  let isTelling = false;
  for (let i = 0; i <= bytes.length && length < sampleSize; i++) {
    const byte = bytes[i] ?? 0;
    if (byte > 0x7f) isTelling = true;
    if (byte > lastEnd) continue;
    if (isTelling) {
      const part = bytes.subarray(start, Math.min(i + 1, start + sampleSize - length));
      parts.set(part, length);
      length += part.length;
    }
    start = i + 1;
    isTelling = false;
  }
  return parts.subarray(0, length);
}
