// BZZ, DjVu's compression for text: a Burrows–Wheeler transform with move-to-front coding.

import { ZpDecoder } from "./zp";

const largestBlock = 4096 * 1024;
const largestResult = 16_000_000;
const endMark = 256;

export function unpackBzz(bytes: Uint8Array): Uint8Array {
  const zp = new ZpDecoder(bytes);
  // Shared by all blocks, so it must not be reset between them.
  const contexts = new Uint8Array(262);
  let result = new Uint8Array(0);
  for (;;) {
    let size = 0;
    for (let i = 0; i < 24; i++) size = (size << 1) | zp.plainBit();
    if (!size) return result;
    if (size > largestBlock || result.length + size > largestResult) throw new Error("A block is too large");
    const { sorted, mark } = readBlock(zp, contexts, size);
    // The block's size includes the end mark, which is not part of the text.
    const longer = new Uint8Array(result.length + size - 1);
    longer.set(result);
    unsort(sorted, mark, longer.subarray(result.length));
    result = longer;
  }
}

function readBlock(zp: ZpDecoder, contexts: Uint8Array, size: number): { sorted: Uint8Array; mark: number } {
  // The smaller this shift, the faster older weights lose influence: `gain` grows by 100, 50 or 25
  // percent per byte for 0, 1 or 2.
  const forgetting = zp.plainBit() ? 1 + zp.plainBit() : 0;
  const byRank = Uint8Array.from({ length: 256 }, (_, i) => i);
  /** Recent frequencies of the first four ranks. */
  const weights = new Uint32Array(4);
  const sorted = new Uint8Array(size);
  let gain = 4;
  let rank = 3;
  let mark = 0;
  for (let i = 0; i < size; i++) {
    rank = readRank(zp, contexts, Math.min(rank, 2));
    if (rank === endMark) {
      mark = i;
      continue;
    }
    const byte = byRank[rank] ?? 0;
    sorted[i] = byte;
    gain += gain >> forgetting;
    // Gain and weights are scaled down together, which keeps them comparable and within 32 bits.
    if (gain > 0x10000000) {
      gain >>= 24;
      weights.set(weights.map((weight) => weight >>> 24));
    }
    const weight = gain + (rank < 4 ? (weights[rank] ?? 0) : 0);
    let place = Math.min(rank, 3);
    for (; place > 0 && weight >= (weights[place - 1] ?? 0); place--)
      weights[place] = weights[place - 1] ?? 0;
    // A byte read at rank 10 rises at least to rank 3, and those at ranks 3 to 9 move down by one.
    byRank.copyWithin(place + 1, place, rank);
    byRank[place] = byte;
    weights[place] = weight;
  }
  if (!mark) throw new Error("A block has no end");
  return { sorted, mark };
}

function readRank(zp: ZpDecoder, contexts: Uint8Array, last: number): number {
  if (zp.bit(contexts, last)) return 0;
  if (zp.bit(contexts, last + 3)) return 1;
  // Ranks from 2 are in groups that double in size: 2–3, 4–7, up to 128–255. In the group from 4,
  // the bits 0 and 1 lead from 1 over 2 to rank 5. If no group is chosen, it is the end mark.
  for (let least = 2; least < endMark; least *= 2) {
    if (!zp.bit(contexts, least + 4)) continue;
    let rank = 1;
    while (rank < least) rank = rank * 2 + zp.bit(contexts, least + 4 + rank);
    return rank;
  }
  return endMark;
}

/**
 * Rebuilds the text from its last byte to its first. For "aba", `sorted` holds a, b, the mark and
 * a; the rows visited are 0, 1 and 3, and the walk ends at 2, the mark.
 */
function unsort(sorted: Uint8Array, mark: number, into: Uint8Array): void {
  const counts = new Uint32Array(256);
  const earlier = new Uint32Array(sorted.length);
  sorted.forEach((byte, i) => {
    if (i === mark) return;
    earlier[i] = counts[byte] ?? 0;
    counts[byte] = (counts[byte] ?? 0) + 1;
  });
  // Row 0 belongs to the end mark, which sorts before every byte.
  let total = 1;
  const starts = counts.map((count) => {
    total += count;
    return total - count;
  });
  let at = 0;
  for (let i = into.length - 1; i >= 0; i--) {
    const byte = sorted[at] ?? 0;
    into[i] = byte;
    at = (starts[byte] ?? 0) + (earlier[at] ?? 0);
  }
  if (at !== mark) throw new Error("A block is damaged");
}
