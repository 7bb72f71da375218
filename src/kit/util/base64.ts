// Base64 for bytes, and a lenient Base64 codec for text.

export function arrayBufferToBase64(bytes: ArrayBuffer | Uint8Array): string {
  const view = new Uint8Array(bytes);
  let binary = "";
  // In chunks, because a function call can take only a limited number of arguments.
  for (let at = 0; at < view.length; at += 0x8000) {
    binary += String.fromCharCode(...view.subarray(at, at + 0x8000));
  }
  return btoa(binary);
}

export function base64ToArrayBuffer(text: string): ArrayBuffer {
  return bytesOf(text).buffer;
}

export const Base64 = {
  encode(text: string): string {
    if (typeof text !== "string") throw new Error("Input must be a string");
    return arrayBufferToBase64(encodeUtf8(text));
  },

  /** Ignores all characters outside the Base64 alphabet, including padding and line breaks. */
  decode(text: string): string {
    const digits = text.replace(/[^A-Za-z0-9+/]/g, "");
    if (digits.length % 4 === 1) throw new Error("Invalid Base64 character");
    return decodeUtf8(bytesOf(digits));
  },

  encodeURL(text: string): string {
    return Base64.encode(text).replace(/\+/g, "-").replace(/\//g, "_").replace(/=/g, "");
  },

  decodeURL(text: string): string {
    return Base64.decode(text.replace(/-/g, "+").replace(/_/g, "/"));
  },
};

function bytesOf(base64: string): Uint8Array<ArrayBuffer> {
  const binary = atob(base64);
  const bytes = new Uint8Array(binary.length);
  for (let at = 0; at < binary.length; at++) bytes[at] = binary.charCodeAt(at);
  return bytes;
}

// Own UTF-8 coders, because the account server's other clients handle malformed text differently from the platform's
// coders: an unpaired surrogate may keep its value instead of becoming U+FFFD.

const replacement = 0xfffd;

function encodeUtf8(text: string): Uint8Array {
  const bytes: number[] = [];
  for (let at = 0; at < text.length; at++) {
    let code = text.charCodeAt(at);
    if (code >= 0xd800 && code < 0xdc00 && at + 1 < text.length) {
      const low = text.charCodeAt(at + 1);
      if (low >= 0xdc00 && low < 0xe000) {
        code = 0x10000 + ((code - 0xd800) << 10) + (low - 0xdc00);
        at++;
      } else {
        code = replacement;
      }
    }
    if (code < 0x80) bytes.push(code);
    else if (code < 0x800) bytes.push(0xc0 | (code >> 6), tail(code));
    else if (code < 0x10000) bytes.push(0xe0 | (code >> 12), tail(code >> 6), tail(code));
    else bytes.push(0xf0 | (code >> 18), tail(code >> 12), tail(code >> 6), tail(code));
  }
  return Uint8Array.from(bytes);
}

function tail(code: number): number {
  return 0x80 | (code & 0x3f);
}

/** A malformed sequence becomes one U+FFFD and consumes as many bytes as its first byte announces. */
function decodeUtf8(bytes: Uint8Array): string {
  let text = "";
  let at = 0;
  while (at < bytes.length) {
    const lead = bytes[at] ?? 0;
    const length =
      lead < 0x80 ? 1 : lead >= 0xf8 || lead < 0xc0 ? 0 : lead >= 0xf0 ? 4 : lead >= 0xe0 ? 3 : 2;
    const tails = bytes.subarray(at + 1, at + length);
    let code = length === 1 ? lead : lead & (0x7f >> length);
    for (const byte of tails) code = (code << 6) | (byte & 0x3f);
    const isSound =
      length > 0 && tails.length === length - 1 && tails.every((byte) => (byte & 0xc0) === 0x80);
    text += String.fromCodePoint(isSound && code <= 0x10ffff ? code : replacement);
    at += length || 1;
  }
  return text;
}
