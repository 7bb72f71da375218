// The host's side of `src/device/storage/ciphers.ts`. Bytes travel as lists of numbers.

import { createCipheriv, pbkdf2 } from "node:crypto";
import { open } from "node:fs/promises";
import { pipeline } from "node:stream/promises";
import { promisify } from "node:util";
import type { Service } from "./appServer";
import { pourAside } from "./files";
import type { Paths } from "./paths";

const BLOCK = 16;

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
/**
 * Anything but a list gives an empty buffer. Numbers beyond a byte wrap, so 257 becomes 1.
 */
const bytesOf = (value: unknown) => Buffer.from(listOf(value).map(Number));

export function cipherServices(paths: Paths): Record<string, Service> {
  return {
    "ciphers/pbkdf2": async ({ data: { password, salt, iterations, length } }) => {
      const derive = promisify(pbkdf2);
      return [
        ...(await derive(bytesOf(password), bytesOf(salt), Number(iterations), Number(length), "sha512")),
      ];
    },

    "ciphers/repeat": ({ data }) => {
      // ECB carries nothing from block to block, so one cipher per key serves all rounds. Two keys
      // and three rounds make six encryptions, with the keys alternating. `final` isn't called, so
      // no padding is added.
      const steps = listOf(data.keys).map((key) => createCipheriv("aes-128-ecb", bytesOf(key), null));
      let block: Buffer = bytesOf(data.block);
      for (let round = 0; round < Number(data.rounds); round++) {
        for (const step of steps) block = step.update(block);
      }
      return [...block];
    },

    "ciphers/ctrFile": async ({ data }) => {
      const key = bytesOf(data.key);
      // One stream for the whole file: its counter runs on from chunk to chunk, so they must pass
      // in file order.
      const stream = createCipheriv("aes-128-ctr", key, bytesOf(data.counter));
      const macs: number[][] = [];
      async function* turned() {
        const sizes = listOf(data.chunkSizes).map(Number);
        for await (const chunk of chunksOf(paths.forRead(String(data.from)), sizes)) {
          const other = stream.update(chunk);
          // The MAC covers the plain bytes, which are the input when encrypting and otherwise the
          // output. Each chunk starts again from the same vector.
          macs.push([...cbcMac(key, bytesOf(data.macVector), data.direction === "encrypt" ? chunk : other)]);
          yield other;
        }
      }
      // `macs` fills while the pipeline pulls chunks, so it is complete only after this.
      await pourAside(paths.forChange(String(data.to)), (file) => pipeline(turned, file));
      return macs;
    },
  };
}

async function* chunksOf(path: string, sizes: number[]): AsyncGenerator<Buffer> {
  const file = await open(path, "r");
  try {
    for (let at = 0; ; at++) {
      // The last size repeats until the file ends: sizes 16 and 32 read 16, 32, 32 and so on.
      const { buffer, bytesRead } = await file.read(Buffer.alloc(sizes[at] ?? sizes.at(-1) ?? 0));
      if (bytesRead === 0) return;
      yield buffer.subarray(0, bytesRead);
    }
  } finally {
    await file.close();
  }
}

/** A last block that is not whole is filled with zeros. */
function cbcMac(key: Buffer, vector: Buffer, plain: Buffer): Buffer {
  // 20 bytes round up to 32, so 12 zeros follow them.
  const blocks = Buffer.concat([plain], Math.ceil(plain.length / BLOCK) * BLOCK);
  // In CBC the last block depends on all before it, so it alone is the MAC.
  return createCipheriv("aes-128-cbc", key, vector).update(blocks).subarray(-BLOCK);
}
