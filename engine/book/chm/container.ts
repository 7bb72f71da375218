// The container of a CHM: a directory of files, which are stored either uncompressed
// or in one common compressed stream.

import { allocate } from "../memory";
import { viewOf } from "../office/officeArt";
import { frameSize, unpackLzx } from "./lzx";

interface Entry {
  isPacked: boolean;
  offset: number;
  size: number;
}

const storage = "::DataSpace/Storage/MSCompressed/";
const resetTable = `${storage}Transform/{7FC28940-9D31-11D0-9B27-00A0C91E9C7C}/InstanceData/ResetTable`;
/** The number of unpacked bytes to cache, since successive pages are often in the same part of the stream. */
const kept = 8_000_000;

export class Container {
  /** By path, without the leading slash. */
  readonly entries = new Map<string, Entry>();
  /** Language ID of the system on which the file was made. */
  readonly language: number;
  readonly #content: Uint8Array;
  readonly #stretches = new Map<number, Uint8Array>();

  constructor(bytes: Uint8Array) {
    const view = viewOf(bytes);
    const number = (at: number) => view.getUint32(at, true);
    const [list, listSize] = [number(0x48), number(0x50)];
    if (list + listSize > bytes.length) throw new Error("The list of files breaks off");
    this.language = number(0x14);
    this.#content = bytes.subarray(number(4) >= 3 ? number(0x58) : list + listSize);
    const pageSize = Math.max(32, number(list + 16));
    for (let at = list + number(list + 8); at + pageSize <= list + listSize; at += pageSize) {
      // "PMGL" marks a page of the listing; the others are its index.
      if (view.getUint32(at) === 0x504d474c)
        this.#readEntries(bytes.subarray(at + 20, at + pageSize - number(at + 4)));
    }
  }

  #readEntries(page: Uint8Array): void {
    let at = 0;
    const number = () => {
      let [value, byte] = [0, 128];
      while (byte & 128) {
        byte = page[at++] ?? 0;
        value = value * 128 + (byte & 127);
      }
      return value;
    };
    const names = new TextDecoder();
    while (at < page.length) {
      const length = number();
      const name = names.decode(page.subarray(at, at + length));
      at += length;
      const entry = { isPacked: number() > 0, offset: number(), size: number() };
      if (entry.size && at <= page.length) this.entries.set(name.replace(/^\//, ""), entry);
    }
  }

  read(path: string): Uint8Array | null {
    const entry = this.entries.get(path);
    if (!entry) return null;
    if (!entry.isPacked) return this.#stored(path).slice();
    const { offset, size } = entry;
    const control = viewOf(this.#stored(`${storage}ControlData`));
    // Version 2 gives the size in frames, version 1 in bytes.
    const unit = control.getUint32(8, true) === 2 ? frameSize : 1;
    const [stretchSize, window] = [control.getUint32(12, true) * unit, control.getUint32(16, true) * unit];
    if (!stretchSize || stretchSize % frameSize) throw new Error("The packing can't be read");
    const file = allocate(size);
    for (let done = 0; done < size; ) {
      const within = (offset + done) % stretchSize;
      const part = this.#stretch(offset + done - within, stretchSize, Math.log2(window)).subarray(
        within,
        within + size - done,
      );
      if (!part.length) throw new Error("The file lies past the end");
      file.set(part, done);
      done += part.length;
    }
    return file;
  }

  #stored(path: string): Uint8Array {
    const { offset = 0, size = 0 } = this.entries.get(path) ?? {};
    return this.#content.subarray(offset, offset + size);
  }

  #stretch(start: number, size: number, windowBits: number): Uint8Array {
    let stretch = this.#stretches.get(start);
    if (!stretch) {
      const table = viewOf(this.#stored(resetTable));
      const packedAt = table.getUint32(table.getUint32(12, true) + (start / frameSize) * 8, true);
      const length = Math.min(size, table.getUint32(16, true) - start);
      stretch = unpackLzx(this.#stored(`${storage}Content`).subarray(packedAt), length, windowBits, start);
      if (this.#stretches.size * size > kept) this.#stretches.clear();
      this.#stretches.set(start, stretch);
    }
    return stretch;
  }
}
