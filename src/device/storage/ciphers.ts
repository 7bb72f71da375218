// Cryptography that would hold the screen if a script did it: key stretching, and AES-128 over whole files.

import { callHost } from "../host/host";

export interface FileCipher {
  direction: "encrypt" | "decrypt";
  from: string;
  to: string;
  key: Uint8Array;
  /** The first counter block. */
  counter: Uint8Array;
  /** Each chunk's CBC-MAC starts from it. */
  macVector: Uint8Array;
  /** Multiples of 16; the last one is repeated to the end of the file. */
  chunkSizes: readonly number[];
}

const ask = async (name: string, data: object) => Uint8Array.from(await callHost<number[]>(name, data));

export const ciphers = {
  randomBytes: (count: number): Uint8Array => crypto.getRandomValues(new Uint8Array(count)),

  pbkdf2Sha512: (password: Uint8Array, salt: Uint8Array, iterations: number, length: number) =>
    ask("ciphers/pbkdf2", { password: [...password], salt: [...salt], iterations, length }),

  /** Encrypts a block with each of the keys in turn, so many times over. */
  repeatAes: (block: Uint8Array, keys: Uint8Array[], rounds: number) =>
    ask("ciphers/repeat", { block: [...block], keys: keys.map((key) => [...key]), rounds }),

  /** Writes a file through AES-CTR, and answers the MACs of its plain chunks, from the same reading of it. */
  async ctrFile({ key, counter, macVector, ...rest }: FileCipher): Promise<Uint8Array[]> {
    const data = { ...rest, key: [...key], counter: [...counter], macVector: [...macVector] };
    return (await callHost<number[][]>("ciphers/ctrFile", data)).map((mac) => Uint8Array.from(mac));
  },
};
