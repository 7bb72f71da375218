// Files read a piece at a time, so that a large one neither fills the memory nor holds the screen.

import { File, FileMode } from "expo-file-system";
import { createHash } from "react-native-quick-crypto";

const PIECE = 1024 * 1024;

/** A stretch of a file, in pieces. */
export async function* piecesOf(
  realAddress: string,
  offset = 0,
  length = Number.POSITIVE_INFINITY,
): AsyncGenerator<Uint8Array<ArrayBuffer>> {
  const handle = new File(realAddress).open(FileMode.ReadOnly);
  try {
    handle.offset = offset;
    for (let rest = length; rest > 0; ) {
      const piece = handle.readBytes(Math.min(PIECE, rest));
      if (piece.length === 0) return;
      rest -= piece.length;
      yield piece;
      await new Promise((resume) => setTimeout(resume));
    }
  } finally {
    handle.close();
  }
}

/** Copies a file, also one that another app hands over as a stream. Of that, the system's own copy may take nothing. */
export async function copyFile(source: File, target: File): Promise<void> {
  await source.copy(target);
  await fillCopy(source, target);
}

export async function fillCopy(source: File, copy: File): Promise<void> {
  if (copy.size === 0) copy.write(await source.bytes());
}

/** In lower-case hexadecimal. */
export async function digestOf(
  realAddress: string,
  algorithm: "md5" | "sha1",
  offset?: number,
  length?: number,
): Promise<string> {
  const hash = createHash(algorithm);
  for await (const piece of piecesOf(realAddress, offset, length)) hash.update(piece);
  return hash.digest("hex");
}
