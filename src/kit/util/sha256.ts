import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex, utf8ToBytes } from "@noble/hashes/utils.js";

/** Returns the digest's 32 bytes. */
export function jsDigestSHA256(bytes: Uint8Array): Uint8Array {
  return sha256(bytes);
}

/** The SHA-256 of a text's UTF-8 bytes, in lower-case hex. */
export async function generateSHA256Hash(text: string): Promise<string> {
  return bytesToHex(sha256(utf8ToBytes(text)));
}
