// LZX, the compression of CHM files: Huffman-coded matches and literals in frames of 32 KB. The encoder is reset every
// few frames, so each section between two resets can be unpacked alone.

import { allocate } from "../memory";

export const frameSize = 0x8000;
const blocks = { verbatim: 1, aligned: 2, stored: 3 };
const slotsByWindow: Record<number, number> = { 15: 30, 16: 32, 17: 34, 18: 36, 19: 38, 20: 42, 21: 50 };

const extraBits = Array.from({ length: 50 }, (_, slot) => Math.min(17, Math.max(0, (slot >> 1) - 1)));
const slotBases = extraBits.map((_, slot) =>
  extraBits.slice(0, slot).reduce((sum, bits) => sum + (1 << bits), 0),
);

/** Reads bits, the highest first, from little-endian 16-bit words. */
class Bits {
  #buffer = 0;
  #count = 0;
  at = 0;

  constructor(readonly bytes: Uint8Array) {}

  bit(): number {
    if (!this.#count) {
      if (this.at > this.bytes.length) throw new Error("The packed data end early");
      this.#buffer = (this.bytes[this.at] ?? 0) | ((this.bytes[this.at + 1] ?? 0) << 8);
      this.at += 2;
      this.#count = 16;
    }
    return (this.#buffer >> --this.#count) & 1;
  }

  read(count: number): number {
    let value = 0;
    for (let i = 0; i < count; i++) value = (value << 1) | this.bit();
    return value;
  }

  /** Skips to the next word. `always`: skips a whole word if the current one is used up. */
  align(always = false): void {
    if (always && !this.#count) this.at += 2;
    this.#count = 0;
  }

  take(count: number): Uint8Array {
    if (this.at + count > this.bytes.length) throw new Error("The packed data end early");
    this.at += count;
    return this.bytes.subarray(this.at - count, this.at);
  }
}

/** A canonical Huffman code, built from the code lengths of its symbols. */
class Code {
  readonly #counts = new Uint16Array(17);
  readonly #symbols: number[];

  constructor(lengths: ArrayLike<number>) {
    const byLength = Array.from({ length: 17 }, (): number[] => []);
    for (let symbol = 0; symbol < lengths.length; symbol++) byLength[lengths[symbol] ?? 0]?.push(symbol);
    this.#counts.set(byLength.map((symbols) => symbols.length));
    this.#symbols = byLength.slice(1).flat();
  }

  read(bits: Bits): number {
    for (let length = 1, code = 0, index = 0; length <= 16; length++) {
      const count = this.#counts[length] ?? 0;
      code = (code << 1) | bits.bit();
      if (code < count) return this.#symbols[index + code] ?? 0;
      index += count;
      code -= count;
    }
    throw new Error("The packed data hold an unknown code");
  }
}

function readCode(bits: Bits, symbols: number, width: number): Code {
  return new Code(Array.from({ length: symbols }, () => bits.read(width)));
}

/** Code lengths are stored as differences to those of the previous block, with a Huffman code of their own. */
function readLengths(bits: Bits, lengths: Uint8Array): void {
  const code = readCode(bits, 20, 4);
  for (let at = 0; at < lengths.length; ) {
    const symbol = code.read(bits);
    const run =
      symbol === 17
        ? 4 + bits.read(4)
        : symbol === 18
          ? 20 + bits.read(5)
          : symbol === 19
            ? 4 + bits.read(1)
            : 1;
    const isZero = symbol === 17 || symbol === 18;
    lengths.fill(
      isZero ? 0 : ((lengths[at] ?? 0) + 17 - (symbol === 19 ? code.read(bits) : symbol)) % 17,
      at,
      at + run,
    );
    at += run;
  }
}

/** Unpacks a section of `size` bytes whose offset in the whole stream is `start`. */
export function unpackLzx(packed: Uint8Array, size: number, windowBits: number, start: number): Uint8Array {
  const slots = slotsByWindow[windowBits];
  if (!slots) throw new Error("An unknown size of window");
  const out = allocate(size);
  const bits = new Bits(packed);
  const [mainLengths, matchLengths] = [new Uint8Array(256 + slots * 8), new Uint8Array(249)];
  const programSize = bits.bit() ? bits.read(32) : 0;
  const recent = [1, 1, 1];
  let at = 0;
  let frameEnd = frameSize;
  while (at < size) {
    const type = bits.read(3);
    const length = bits.read(24);
    const end = Math.min(size, at + length);
    if (type === blocks.stored) {
      bits.align(true);
      const offsets = new DataView(bits.take(12).slice().buffer);
      for (const i of recent.keys()) recent[i] = offsets.getUint32(i * 4, true);
      out.set(bits.take(end - at), at);
      bits.at += length & 1;
      at = end;
      frameEnd = (Math.floor(at / frameSize) + 1) * frameSize;
      continue;
    }
    if (type !== blocks.verbatim && type !== blocks.aligned) throw new Error("An unknown kind of block");
    const aligned = type === blocks.aligned ? readCode(bits, 8, 3) : undefined;
    for (const lengths of [mainLengths.subarray(0, 256), mainLengths.subarray(256), matchLengths])
      readLengths(bits, lengths);
    const [main, longer] = [new Code(mainLengths), new Code(matchLengths)];
    while (at < end) {
      const symbol = main.read(bits);
      if (symbol < 256) out[at++] = symbol;
      else {
        const stop = at + 2 + (symbol & 7) + ((symbol & 7) === 7 ? longer.read(bits) : 0);
        const distance = readDistance(bits, (symbol - 256) >> 3, recent, aligned);
        if (distance > at) throw new Error("A match before the start");
        for (; at < stop; at++) out[at] = out[at - distance] ?? 0;
      }
      if (at >= frameEnd) {
        bits.align();
        frameEnd += frameSize;
      }
    }
  }
  if (programSize) restoreCalls(out, start, programSize);
  return out;
}

/** The first three position slots repeat a recent match offset. */
function readDistance(bits: Bits, slot: number, recent: number[], aligned?: Code): number {
  let distance = recent[slot];
  if (distance !== undefined) recent[slot] = recent[0] ?? 1;
  else {
    const count = extraBits[slot] ?? 0;
    const extra = aligned && count >= 3 ? (bits.read(count - 3) << 3) + aligned.read(bits) : bits.read(count);
    distance = (slotBases[slot] ?? 0) - 2 + extra;
    recent.copyWithin(1, 0);
  }
  recent[0] = distance;
  return distance;
}

/** The encoder may have made the targets of x86 call instructions absolute. */
function restoreCalls(out: Uint8Array, start: number, programSize: number): void {
  const view = new DataView(out.buffer);
  for (let frame = 0; frame < out.length; frame += frameSize) {
    for (let at = frame; at < Math.min(out.length, frame + frameSize) - 10; at++) {
      if (out[at] !== 0xe8) continue;
      const [target, place] = [view.getInt32(at + 1, true), start + at];
      if (target >= -place && target < programSize)
        view.setInt32(at + 1, target >= 0 ? target - place : target + programSize, true);
      at += 4;
    }
  }
}
