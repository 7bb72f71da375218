// What a damaged archive still holds. Its entries are found by their own headers, not by the list at
// its end, and an entry that breaks off gives what comes before the break.

import { Inflate } from "fflate";
import { BookError } from "../host";
import { engineErrorTexts } from "../protocol";

export interface Entry {
  /** Of the entry's own header, which its content follows. */
  at: number;
  packed: number;
  size: number;
  method: number;
}

const header = 0x04034b50;
const listed = 0x02014b50;
const afterContent = [header, 0x08074b50, listed];

export function findEntries(
  bytes: Uint8Array,
  decodeName: (name: Uint8Array) => string,
): { entries: Map<string, Entry>; isCut: boolean } {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const entries = new Map<string, Entry>();
  let lastEnd = 0;
  for (let at = nextMark(view, bytes, 0, [header]); at + 30 < bytes.length; ) {
    const flags = view.getUint16(at + 6, true);
    const nameEnd = at + 30 + view.getUint16(at + 26, true);
    const start = nameEnd + view.getUint16(at + 28, true);
    let packed = view.getUint32(at + 18, true);
    let size = view.getUint32(at + 22, true);
    if (flags & 8) {
      // The sizes follow the content, whose end is where the next mark stands.
      const end = nextMark(view, bytes, start, afterContent);
      packed = end - start;
      const isMarked = end + 16 <= bytes.length && view.getUint32(end, true) === afterContent[1];
      if (isMarked) size = view.getUint32(end + 12, true);
      else if (packed >= 12 && view.getUint32(end - 8, true) === packed - 12) {
        size = view.getUint32(end - 4, true);
        packed -= 12;
      }
    }
    const name = decodeName(bytes.subarray(at + 30, nameEnd));
    if (name && !name.endsWith("/") && !(flags & 1)) {
      entries.set(name, { at, packed, size, method: view.getUint16(at + 8, true) });
    }
    lastEnd = start + packed;
    at = nextMark(view, bytes, lastEnd, [header]);
  }
  // Where the list begins, all entries have come.
  return { entries, isCut: nextMark(view, bytes, lastEnd, [listed]) === bytes.length };
}

function nextMark(view: DataView, bytes: Uint8Array, from: number, marks: number[]): number {
  for (
    let at = bytes.indexOf(0x50, from);
    at >= 0 && at + 4 <= bytes.length;
    at = bytes.indexOf(0x50, at + 1)
  ) {
    if (marks.includes(view.getUint32(at, true))) return at;
  }
  return bytes.length;
}

/** Unpacks up to the first fault. An entry that gives more than `most` bytes is refused. */
export function salvage(packed: Uint8Array, most: number): Uint8Array | null {
  const parts: Uint8Array[] = [];
  let size = 0;
  const inflate = new Inflate((part) => {
    size += part.length;
    parts.push(part);
  });
  // The step with the fault is lost.
  const step = packed.length > 100_000 ? 8192 : 2048;
  try {
    for (let at = 0; at < packed.length && size <= most; at += step)
      inflate.push(packed.subarray(at, at + step));
  } catch {
    // What came before it stands.
  }
  if (size > most)
    throw new BookError(engineErrorTexts.damaged, new Error("An entry is larger than it says"));
  const whole = new Uint8Array(size);
  let at = 0;
  for (const part of parts) {
    whole.set(part, at);
    at += part.length;
  }
  return at ? whole : null;
}
