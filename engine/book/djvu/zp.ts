// The binary arithmetic decoder (ZP) for all of DjVu's data. A context is one byte with the index of a state.

import { afterLikely, afterUnlikely, steps, thresholds } from "./zpStates";

/** The number of bytes that may be read past the end. Valid data needs a few, but damaged data would never end. */
const mostMissing = 64;

export class ZpDecoder {
  // Not private (`#`), since old web views implement private fields by weak maps, which
  // are too slow for a loop over pixels.
  private interval = 0;
  private code = 0;
  private at = 0;
  private byte = 0;
  private bitsLeft = 0;

  constructor(private readonly bytes: Uint8Array) {
    this.code = (this.nextByte() << 8) | this.nextByte();
  }

  bit(contexts: Uint8Array, index: number): number {
    const state = contexts[index] ?? 0;
    const likely = state & 1;
    let split = this.interval + (steps[state] ?? 0);
    if (split < 0x8000 && split <= this.code) {
      this.interval = split;
      return likely;
    }
    split = Math.min(split, 0x6000 + ((split + this.interval) >> 2));
    if (split > this.code) contexts[index] = afterUnlikely[state] ?? 0;
    else if (this.interval >= (thresholds[state] ?? 0)) contexts[index] = afterLikely[state] ?? 0;
    return likely ^ this.choose(split);
  }

  /** Decodes a bit without a context. */
  plainBit(): number {
    return this.choose(0x8000 + (this.interval >> 1));
  }

  /** The same for wavelet data, where the interval is split differently. */
  waveletBit(): number {
    return this.choose(0x8000 + ((3 * this.interval) >> 3));
  }

  private choose(split: number): number {
    if (split <= this.code) {
      this.interval = split;
      this.shift();
      return 0;
    }
    this.interval += 0x10000 - split;
    this.code += 0x10000 - split;
    while (this.interval >= 0x8000) this.shift();
    return 1;
  }

  private shift(): void {
    if (!this.bitsLeft) {
      this.byte = this.nextByte();
      this.bitsLeft = 8;
    }
    this.interval = (this.interval << 1) & 0xffff;
    this.code = ((this.code << 1) & 0xffff) | ((this.byte >> --this.bitsLeft) & 1);
  }

  private nextByte(): number {
    if (this.at < this.bytes.length) return this.bytes[this.at++] ?? 0;
    if (this.at++ > this.bytes.length + mostMissing) throw new Error("The coded data ends early");
    return 0xff;
  }
}
