// Cryptography that would hold the screen if a script did it, by the phone's own library.

import { createCipheriv, pbkdf2, randomBytes } from "react-native-quick-crypto";
import { readableAddress } from "./addresses.native";
import type { FileCipher } from "./ciphers";
import { piecesOf } from "./fileBytes.native";
import { writeWhole } from "./wholeFiles.native";

const BLOCK = 16;
const plain = (bytes: Iterable<number>) => Uint8Array.from(bytes);

export const ciphers = {
  randomBytes: (count: number): Uint8Array => plain(randomBytes(count)),

  pbkdf2Sha512: (password: Uint8Array, salt: Uint8Array, iterations: number, length: number) =>
    new Promise<Uint8Array<ArrayBuffer>>((done, fail) =>
      pbkdf2(password, salt, iterations, length, "sha512", (error, derived) =>
        derived ? done(plain(derived)) : fail(error ?? new Error("No key was derived")),
      ),
    ),

  /** Encrypts a block with each of the keys in turn, so many times over. */
  async repeatAes(block: Uint8Array, keys: Uint8Array[], rounds: number): Promise<Uint8Array<ArrayBuffer>> {
    const steps = keys.map((key) => createCipheriv("aes-128-ecb", key, new Uint8Array()));
    let turned = plain(block);
    for (let round = 0; round < rounds; round++) {
      for (const step of steps) turned = plain(step.update(turned));
      if (round % 4_096 === 0) await new Promise((resume) => setTimeout(resume));
    }
    return turned;
  },

  /** Writes a file through AES-CTR, and answers the MACs of its plain chunks, from the same reading of it. */
  async ctrFile({ direction, from, to, key, counter, macVector, chunkSizes }: FileCipher) {
    const source = await readableAddress(from);
    const stream = createCipheriv("aes-128-ctr", key, counter);
    const macs: Uint8Array<ArrayBuffer>[] = [];
    await writeWhole(to, async (part) => {
      part.create();
      const handle = part.open();
      try {
        let offset = 0;
        for (let at = 0; ; at++) {
          const size = chunkSizes[at] ?? chunkSizes.at(-1) ?? 0;
          const mac = createCipheriv("aes-128-cbc", key, macVector);
          let last = new Uint8Array();
          let read = 0;
          for await (const piece of piecesOf(source, offset, size)) {
            const other = plain(stream.update(piece));
            handle.writeBytes(other);
            const block = plain(mac.update(padded(direction === "encrypt" ? piece : other)));
            last = block.slice(-BLOCK);
            read += piece.length;
          }
          if (read === 0) return;
          macs.push(last);
          offset += read;
        }
      } finally {
        handle.close();
      }
    });
    return macs;
  },
};

/** A last block that is not whole is filled with zeros. */
function padded(bytes: Uint8Array): Uint8Array {
  if (bytes.length % BLOCK === 0) return bytes;
  const whole = new Uint8Array(Math.ceil(bytes.length / BLOCK) * BLOCK);
  whole.set(bytes);
  return whole;
}
