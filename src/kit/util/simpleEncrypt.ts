// Obfuscates a text. This is not secure encryption: the key can be derived from two texts.

import { utf8ToBytes } from "@noble/hashes/utils.js";
import { arrayBufferToBase64, base64ToArrayBuffer } from "./base64";
import { jsDigestSHA256 } from "./sha256";

/**
 * An empty text or key gives "", which simpleDecrypt in turn answers with "".
 */
export function simpleEncrypt(text: string, key: string): string {
  return text && key ? arrayBufferToBase64(mask(utf8ToBytes(text), key)) : "";
}

/**
 * A wrong key is not reported: the decoder replaces invalid UTF-8 instead of throwing.
 */
export function simpleDecrypt(text: string, key: string): string {
  if (!text || !key) return "";
  try {
    return new TextDecoder().decode(mask(new Uint8Array(base64ToArrayBuffer(text)), key));
  } catch (error) {
    console.error("Decryption failed:", error);
    return "";
  }
}

/**
 * XOR undoes itself, so both directions share this function. The key's 32-byte digest repeats:
 * byte 32 meets stream[0] again.
 */
function mask(bytes: Uint8Array, key: string): Uint8Array {
  const stream = jsDigestSHA256(utf8ToBytes(key));
  return bytes.map((byte, index) => byte ^ (stream[index % stream.length] ?? 0));
}
