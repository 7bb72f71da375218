import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex, utf8ToBytes } from "@noble/hashes/utils.js";

/** The 32 bytes of the digest. */
export function jsDigestSHA256(bytes: Uint8Array): Uint8Array {
  return sha256(bytes);
}

/** The digest of a text's UTF-8 bytes, in lower-case hexadecimal. */
export async function generateSHA256Hash(text: string): Promise<string> {
  return bytesToHex(sha256(utf8ToBytes(text)));
}
