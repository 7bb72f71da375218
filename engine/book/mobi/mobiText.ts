// The two compression methods for the text records of MOBI files.

/** A valid record has about 4,000 bytes. */
const mostInRecord = 10_000_000;

/** A buffer that grows, since the uncompressed size of a record is unknown. */
class Output {
  #bytes = new Uint8Array(8192);
  length = 0;

  push(byte: number): void {
    if (this.length === this.#bytes.length) this.#grow(this.length + 1);
    this.#bytes[this.length++] = byte;
  }

  append(bytes: Uint8Array): void {
    if (this.length + bytes.length > this.#bytes.length) this.#grow(this.length + bytes.length);
    this.#bytes.set(bytes, this.length);
    this.length += bytes.length;
  }

  at(index: number): number {
    return this.#bytes[index] ?? 0;
  }

  take(): Uint8Array {
    return this.#bytes.slice(0, this.length);
  }

  #grow(wanted: number): void {
    if (wanted > mostInRecord) throw new Error("A record of the text has no end");
    const larger = new Uint8Array(Math.max(wanted, this.#bytes.length * 2));
    larger.set(this.#bytes);
    this.#bytes = larger;
  }
}

/** PalmDOC compression: repeated text is stored as a distance and a length. */
export function unpackPairs(packed: Uint8Array): Uint8Array {
  const output = new Output();
  for (let i = 0; i < packed.length; ) {
    const byte = packed[i++] ?? 0;
    if (byte >= 1 && byte <= 8) {
      output.append(packed.subarray(i, i + byte));
      i += byte;
    } else if (byte < 0x80) {
      output.push(byte);
    } else if (byte >= 0xc0) {
      output.push(0x20);
      output.push(byte ^ 0x80);
    } else {
      const pair = (byte << 8) | (packed[i++] ?? 0);
      const distance = (pair >> 3) & 0x7ff;
      if (!distance || distance > output.length) continue;
      for (let left = (pair & 7) + 3; left > 0; left--) output.push(output.at(output.length - distance));
    }
  }
  return output.take();
}

interface Phrase {
  bytes: Uint8Array;
  isPlain: boolean;
}

/** Huffman-coded phrases of a dictionary (HUFF/CDIC). The phrases are compressed in the same way. */
export function unpackDictionary([codes, ...lists]: Uint8Array[]): (packed: Uint8Array) => Uint8Array {
  if (!codes) throw new Error("The text's dictionary is missing");
  const view = new DataView(codes.buffer, codes.byteOffset, codes.byteLength);
  const starts = view.getUint32(8);
  const ranges = view.getUint32(12);
  const phrases: Phrase[] = [];
  for (const list of lists) readPhrases(list, phrases);

  const unpack = (packed: Uint8Array, depth: number): Uint8Array => {
    const output = new Output();
    const size = packed.length * 8;
    for (let at = 0; at < size; ) {
      const bits = bitsAt(packed, at);
      const entry = view.getUint32(starts + (bits >>> 24) * 4);
      let length = entry & 0x1f;
      let last = entry >>> 8;
      if (!(entry & 0x80)) {
        while (length < 32 && bits >>> (32 - length) < view.getUint32(ranges + (length - 1) * 8)) length++;
        last = view.getUint32(ranges + (length - 1) * 8 + 4);
      }
      at += length;
      if (!length || at > size) break;
      const phrase = phrases[last - (bits >>> (32 - length))];
      if (!phrase) continue;
      if (!phrase.isPlain && depth < 32) {
        const packed = phrase.bytes;
        // A phrase may contain itself, which then counts as empty.
        [phrase.bytes, phrase.isPlain] = [new Uint8Array(), true];
        phrase.bytes = unpack(packed, depth + 1);
      }
      output.append(phrase.bytes);
    }
    return output.take();
  };
  return (packed) => unpack(packed, 0);
}

function readPhrases(list: Uint8Array, phrases: Phrase[]): void {
  const view = new DataView(list.buffer, list.byteOffset, list.byteLength);
  const start = view.getUint32(4);
  // This is the total number for all dictionaries, of which only the last one is not full.
  const count = Math.min(view.getUint32(8) - phrases.length, 1 << view.getUint32(12));
  for (let i = 0; i < count; i++) {
    const at = start + view.getUint16(start + i * 2);
    const length = view.getUint16(at);
    const bytes = list.subarray(at + 2, at + 2 + (length & 0x7fff));
    phrases.push({ bytes, isPlain: Boolean(length & 0x8000) });
  }
}

/** The 32 bits from this bit offset on; zeros after the end. */
function bitsAt(bytes: Uint8Array, at: number): number {
  const i = at >>> 3;
  const shift = at & 7;
  const high =
    ((bytes[i] ?? 0) * 0x1000000 +
      ((bytes[i + 1] ?? 0) << 16) +
      ((bytes[i + 2] ?? 0) << 8) +
      (bytes[i + 3] ?? 0)) >>>
    0;
  return shift ? ((high << shift) | ((bytes[i + 4] ?? 0) >>> (8 - shift))) >>> 0 : high;
}
