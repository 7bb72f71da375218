// Recovers the entries of a damaged zip archive. They are found by their local headers instead of the central
// directory, and a truncated entry yields its beginning.

import { Inflate } from "fflate";
import { BookError } from "../host";
import { engineErrorTexts } from "../protocol";

export interface Entry {
  /** Offset of the local header, which precedes the content. */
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
      // The sizes come after the content (as a data descriptor), so its end is found by the next signature.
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
  // The central directory begins here, so no entry is missing.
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

/** Unpacks up to the first error. An entry that expands to more than `most` bytes is rejected. */
export function salvage(packed: Uint8Array, most: number): Uint8Array | null {
  const parts: Uint8Array[] = [];
  let size = 0;
  const inflate = new Inflate((part) => {
    size += part.length;
    parts.push(part);
  });
  // Everything in the chunk with the error is lost.
  const step = packed.length > 100_000 ? 8192 : 2048;
  try {
    for (let at = 0; at < packed.length && size <= most; at += step)
      inflate.push(packed.subarray(at, at + step));
  } catch {
    // Keeps what has been unpacked before.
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
