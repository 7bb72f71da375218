// MEGA's encryption: of keys, of nodes' attributes, of files, and of the session's id.

import { cbc, ecb } from "@noble/ciphers/aes.js";
import { concatBytes, equalBytes, hexToBytes } from "@noble/ciphers/utils.js";
import { ciphers, type FileCipher } from "@/device/storage/ciphers";
import { files } from "@/device/storage/files";
import { DriveError } from "../driveClient";
import {
  base64UrlDecode,
  base64UrlEncode,
  bytesToBigInt,
  foldMegaKey,
  modPow,
  packMegaAttributes,
  parseMegaAttributes,
  readWordBE,
  writeWordBE,
} from "./megaBytes";

const unpadded = { disablePadding: true };
const zeroVectorCbc = (key: Uint8Array) => cbc(key, new Uint8Array(16), unpadded);

export const encryptKey = (key: Uint8Array, withKey: Uint8Array): string =>
  base64UrlEncode(ecb(withKey, unpadded).encrypt(key));

/** Bytes after the last whole block stay as they are. */
export function decryptKey(stored: string, withKey: Uint8Array): Uint8Array {
  const bytes = base64UrlDecode(stored);
  bytes.set(ecb(withKey, unpadded).decrypt(bytes.subarray(0, bytes.length & ~15)));
  return bytes;
}

export const encryptAttributes = (attributes: object, nodeKey: Uint8Array): string =>
  base64UrlEncode(zeroVectorCbc(foldMegaKey(nodeKey)).encrypt(packMegaAttributes(attributes)));

/** Undefined when the key does not fit. */
export const decryptAttributes = (stored: string, nodeKey: Uint8Array): unknown =>
  parseMegaAttributes(zeroVectorCbc(foldMegaKey(nodeKey)).decrypt(base64UrlDecode(stored)));

/** The private key is four numbers, each behind its count of bits: p, q, d, and the inverse of p modulo q. */
export function rsaCrtDecrypt(message: Uint8Array, privateKey: Uint8Array): Uint8Array {
  let at = 0;
  function next(): bigint {
    const [high, low] = privateKey.subarray(at, at + 2);
    if (high === undefined || low === undefined) throw new DriveError("refused", "invalid credentials");
    const start = at + 2;
    at = start + ((high * 256 + low + 7) >> 3);
    return bytesToBigInt(privateKey.subarray(start, at));
  }
  const [p, q, d, u] = [next(), next(), next(), next()];
  const c = bytesToBigInt(message.subarray(2));
  const m1 = modPow(c, d % (p - 1n), p);
  const m2 = modPow(c, d % (q - 1n), q);
  const h = ((((m2 - m1) % q) + q) * u) % q;
  const digits = (h * p + m1).toString(16);
  return hexToBytes(digits.length % 2 ? `0${digits}` : digits);
}

/** Files are sent, and their MAC is computed, in chunks that grow by 128 KiB up to 1 MiB. */
const chunkSize = (index: number) => Math.min(index + 1, 8) * 131_072;

/** Where a file ends with a whole chunk, or is empty, the last one has no bytes. */
export function chunksOf(size: number): { offset: number; length: number }[] {
  const chunks = [];
  for (let offset = 0; offset <= size; offset += chunkSize(chunks.length - 1)) {
    chunks.push({ offset, length: Math.min(chunkSize(chunks.length), size - offset) });
  }
  return chunks;
}

type Way = Pick<FileCipher, "from" | "to">;

/** With a new key. Answers the node's key, which combines that key with the nonce and the MAC. */
export async function encryptFile(way: Way): Promise<{ nodeKey: Uint8Array; size: number }> {
  const [key, nonce] = [ciphers.randomBytes(16), ciphers.randomBytes(8)];
  const { chunks, size } = await runCipher({ ...way, direction: "encrypt", key }, nonce);
  const mac = condense(chunks, key);
  return { nodeKey: concatBytes(foldMegaKey(concatBytes(key, nonce, mac)), nonce, mac), size };
}

/** If it fails, the file that it wrote must not be used. */
export async function decryptFile(way: Way, nodeKey: Uint8Array): Promise<void> {
  const key = foldMegaKey(nodeKey);
  const { chunks, filled } = await runCipher({ ...way, direction: "decrypt", key }, nodeKey.subarray(16, 24));
  // MEGA's own apps leave the empty chunk out.
  const isWhole = [chunks, filled].some((macs) => equalBytes(condense(macs, key), nodeKey.subarray(24)));
  if (!isWhole) throw new DriveError("other", "MAC verification failed");
}

async function runCipher(job: Way & Pick<FileCipher, "direction" | "key">, nonce: Uint8Array) {
  const macVector = concatBytes(nonce, nonce);
  const filled = await ciphers.ctrFile({
    ...job,
    counter: concatBytes(nonce, new Uint8Array(8)),
    macVector,
    chunkSizes: Array.from({ length: 8 }, (_, index) => chunkSize(index)),
  });
  const { size } = await files.info(job.to);
  // Counted in whole blocks, and a last chunk without any counts too: stored files have it in their MACs.
  const chunks = chunksOf(Math.ceil(size / 16) * 16).map((_, index) => filled[index] ?? macVector);
  return { chunks, filled, size };
}

/** A file's MAC, from those of its chunks. */
function condense(chunks: Uint8Array[], key: Uint8Array): Uint8Array {
  const mac = new Uint8Array(8);
  if (chunks.length === 0) return mac;
  const condensed = zeroVectorCbc(key)
    .encrypt(concatBytes(...chunks))
    .subarray(-16);
  writeWordBE(mac, 0, readWordBE(condensed, 0) ^ readWordBE(condensed, 4));
  writeWordBE(mac, 4, readWordBE(condensed, 8) ^ readWordBE(condensed, 12));
  return mac;
}
