// From bytes to text, also where a file does not name its encoding or names a wrong one.

import { analyse } from "chardet";

export interface Decoded {
  text: string;
  /** The encoding's standard name. */
  charset: string;
}

/** `known` is what an earlier reading of the same file found. */
export function decodePlainText(bytes: Uint8Array, known = ""): Decoded {
  const marked = byteOrderMark(bytes);
  if (marked) return decodeAs(marked, bytes);
  if (known) {
    try {
      return decodeAs(known, bytes);
    } catch {
      // No name of an encoding: it is found again.
    }
  }
  return decodeUnnamed(bytes);
}

/** Text of a markup or style file, in the encoding that it declares when the bytes agree. */
export function decodeMarkup(bytes: Uint8Array): string {
  const marked = byteOrderMark(bytes);
  if (marked) return decodeAs(marked, bytes).text;
  const head = new TextDecoder("latin1").decode(bytes.subarray(0, 1024));
  const declared =
    head.match(/^\s*<\?xml[^>]*encoding\s*=\s*["']([^"']+)/i) ?? head.match(/charset\s*=\s*["']?([\w-]+)/i);
  try {
    // A declaration that can be read byte by byte is not in two-byte text, whatever it says.
    const charset = declared?.[1]?.replace(/^utf-?(16|32).*/i, "utf-8") ?? "utf-8";
    return decodeAs(charset, bytes, true).text;
  } catch {
    return decodeUnnamed(bytes).text;
  }
}

function decodeUnnamed(bytes: Uint8Array): Decoded {
  const wide = withoutMark(bytes);
  if (wide) return decodeAs(wide, bytes);
  try {
    return decodeAs("utf-8", bytes, true);
  } catch {
    // Another encoding, or a fault somewhere.
  }
  for (const { name } of analyse(telling(bytes))) {
    try {
      return decodeAs(name, bytes);
    } catch {
      // Known by name only.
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

/** Two-byte text without a mark: every other byte of its spaces, digits and line ends is zero. */
function withoutMark(bytes: Uint8Array): string {
  const zeros = [0, 0];
  const length = Math.min(bytes.length, 4096);
  for (let i = 0; i < length; i++) if (bytes[i] === 0) zeros[i & 1] = (zeros[i & 1] ?? 0) + 1;
  const [even = 0, odd = 0] = zeros;
  if (Math.max(even, odd) < length / 50 || Math.min(even, odd) > Math.max(even, odd) / 10) return "";
  return even > odd ? "utf-16be" : "utf-16le";
}

/** The part that tells most: a text may begin with pages of plain letters. */
function telling(bytes: Uint8Array): Uint8Array {
  const first = bytes.findIndex((byte) => byte > 0x7f);
  return bytes.subarray(first, first + 65_536);
}
