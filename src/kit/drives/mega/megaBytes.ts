// Bytes, 32-bit words and large integers in MEGA's encoding, which is big-endian.

import { equalBytes } from "@noble/ciphers/utils.js";
import { arrayBufferToBase64, base64ToArrayBuffer } from "../../util/base64";

/** The low 8 bits of each character. */
export function binaryStringToBytes(text: string): Uint8Array {
  const bytes = new Uint8Array(text.length);
  for (let at = 0; at < text.length; at++) bytes[at] = text.charCodeAt(at);
  return bytes;
}

/** A text with half a surrogate pair has no UTF-8 form and gives the low 8 bits of each unit. */
export function utf8Bytes(text: string): Uint8Array {
  return /\p{Surrogate}/u.test(text) ? binaryStringToBytes(text) : new TextEncoder().encode(text);
}

export function base64UrlEncode(bytes: Uint8Array): string {
  return arrayBufferToBase64(bytes).replace(/\+/g, "-").replace(/\//g, "_").replace(/=/g, "");
}

export function base64UrlDecode(text: string): Uint8Array {
  return new Uint8Array(base64ToArrayBuffer(text.replace(/-/g, "+").replace(/_/g, "/")));
}

export function readWordBE(bytes: Uint8Array, offset: number): number {
  return view(bytes).getUint32(offset);
}

export function writeWordBE(bytes: Uint8Array, offset: number, word: number): void {
  view(bytes).setUint32(offset, word);
}

function view(bytes: Uint8Array): DataView {
  return new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
}

export function bytesToBigInt(bytes: Uint8Array): bigint {
  let digits = "0x0";
  for (const byte of bytes) digits += byte.toString(16).padStart(2, "0");
  return BigInt(digits);
}

export function modPow(base: bigint, exponent: bigint, modulus: bigint): bigint {
  let result = 1n;
  let square = base % modulus;
  for (let rest = exponent; rest > 0n; rest >>= 1n) {
    if (rest & 1n) result = (result * square) % modulus;
    square = (square * square) % modulus;
  }
  return result;
}

/** A node's attributes with their prefix, padded to whole blocks, ready to be encrypted. */
export function packMegaAttributes(attributes: object): Uint8Array {
  const text = utf8Bytes(`MEGA${JSON.stringify(attributes)}`);
  const block = new Uint8Array(Math.ceil(text.length / 16) * 16);
  block.set(text);
  return block;
}

/** Undefined when these are no attributes, as after decryption with a wrong key. Some clients write Latin-1. */
export function parseMegaAttributes(block: Uint8Array): unknown {
  const end = block.indexOf(0);
  const bytes = end < 0 ? block : block.subarray(0, end);
  const decoded = new TextDecoder().decode(bytes);
  const isUtf8 = !decoded.includes("\ufffd") || equalBytes(utf8Bytes(decoded), bytes);
  const text = isUtf8 ? decoded : String.fromCharCode(...bytes);
  try {
    return text.startsWith('MEGA{"') ? JSON.parse(text.slice(4)) : undefined;
  } catch {
    return undefined;
  }
}

/** The 16 bytes that encrypt a node. A file's key has its two halves combined by XOR. */
export function foldMegaKey(key: Uint8Array): Uint8Array {
  const folded = key.slice(0, 16);
  return key.length < 32 ? folded : folded.map((byte, index) => byte ^ (key[16 + index] ?? 0));
}
