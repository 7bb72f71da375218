// The index tables of MOBI files: the table of contents, and the fragments of the documents.

import type { ContentsItem } from "../book";
import { textOfMarkup } from "../markup";
import { type MobiFile, magicOf, viewOf } from "./mobiFile";

export interface IndexEntry {
  name: string;
  /** Tag values by tag ID. */
  values: Map<number, number[]>;
}

export interface MobiIndex {
  entries: IndexEntry[];
  /** A string of the table by its offset. */
  label(address: number | undefined): string;
}

/**
 * Describes one tag: which bits of the current control byte belong to it, and how many values one
 * unit of them stands for. An entry with isEnd describes no tag but moves on to the next control
 * byte.
 */
interface Kind {
  number: number;
  valuesPerEntry: number;
  mask: number;
  isEnd: boolean;
}

export function readIndex(file: MobiFile, first: number): MobiIndex {
  const head = file.record(first);
  // A book without this index passes the number for a missing one, which leads to an empty record
  // and so to an empty index here.
  if (magicOf(head) !== "INDX") return { entries: [], label: () => "" };
  const view = viewOf(head);
  // A damaged header may claim billions of records, so the file's own count limits the loops.
  const records = Math.min(view.getUint32(24), file.recordCount);
  const { kinds, controls } = readKinds(head.subarray(view.getUint32(4)));
  const entries: IndexEntry[] = [];
  // The order of records is fixed: the head, then those with entries, then those with strings.
  // With first = 50 and two entry records, the strings begin at record 53.
  for (let i = 1; i <= records; i++) readEntries(file.record(first + i), kinds, controls, entries);
  const labels = Array.from({ length: Math.min(view.getUint32(52), file.recordCount) }, (_, i) =>
    file.record(first + records + 1 + i),
  );
  return {
    entries,
    label: (address) => {
      // The upper 16 bits select the string record and the lower 16 the offset in it: 0x10020 is
      // offset 32 of record 1. The string's length in bytes stands before it.
      const record = address === undefined ? undefined : labels[address >>> 16];
      if (!record || address === undefined) return "";
      const { value, next } = readNumber(record, address & 0xffff);
      return file.decode(record.subarray(next, next + value));
    },
  };
}

function readKinds(bytes: Uint8Array): { kinds: Kind[]; controls: number } {
  const view = viewOf(bytes);
  const kinds: Kind[] = [];
  const end = Math.min(view.getUint32(4), bytes.length);
  for (let at = 12; at + 4 <= end; at += 4) {
    const [number = 0, valuesPerEntry = 0, mask = 0, isEnd] = bytes.subarray(at, at + 4);
    kinds.push({ number, valuesPerEntry, mask, isEnd: isEnd === 1 });
  }
  return { kinds, controls: view.getUint32(8) };
}

function readEntries(record: Uint8Array, kinds: Kind[], controls: number, entries: IndexEntry[]): void {
  if (magicOf(record) !== "INDX") return;
  const view = viewOf(record);
  // The table of entry offsets begins with a four-byte mark, which is skipped. The offsets
  // themselves count from the start of the record.
  const offsets = view.getUint32(20) + 4;
  for (let i = 0; i < view.getUint32(24); i++) {
    const at = view.getUint16(offsets + i * 2);
    const nameEnd = at + 1 + view.getUint8(at);
    const name = String.fromCharCode(...record.subarray(at + 1, nameEnd));
    entries.push({ name, values: readValues(record, nameEnd, kinds, controls) });
  }
}

/** Control bytes specify which tags follow and how many values each has. The values come after them. */
function readValues(
  record: Uint8Array,
  start: number,
  kinds: Kind[],
  controls: number,
): Map<number, number[]> {
  const values = new Map<number, number[]>();
  const waiting: { kind: Kind; count: number; length: number }[] = [];
  let control = start;
  // The values begin after all control bytes. The first loop reads the control bytes and any
  // lengths, the second the values, in the same order of tags.
  let at = start + controls;
  for (const kind of kinds) {
    if (kind.isEnd) {
      control++;
      continue;
    }
    const bits = (record[control] ?? 0) & kind.mask;
    if (!bits) continue;
    // Not zero if the mask has several bits. When all of these are set, the values are measured by
    // a length in bytes, which is read from the data; a mask of one bit can only mean a count.
    const isLong = kind.mask & (kind.mask - 1);
    if (bits === kind.mask && isLong) {
      const { value, next } = readNumber(record, at);
      at = next;
      waiting.push({ kind, count: 0, length: value });
    } else {
      // Division by the lowest bit shifts the count down. With mask 0x0c and bits 0x08 this is 8 /
      // 4 = 2, so a tag with two values per entry has four values.
      const lowest = kind.mask & -kind.mask;
      waiting.push({ kind, count: (bits / lowest) * kind.valuesPerEntry, length: 0 });
    }
  }
  for (const { kind, count, length } of waiting) {
    const found: number[] = [];
    const end = at + length;
    // A length of 0 means that the count decides. The record's end stops both cases, since
    // readNumber no longer advances there.
    while (at < record.length && (length ? at < end : found.length < count)) {
      const { value, next } = readNumber(record, at);
      found.push(value);
      at = next;
    }
    values.set(kind.number, found);
  }
  return values;
}

/** Seven bits in each byte; the last byte has its highest bit set. */
function readNumber(bytes: Uint8Array, at: number): { value: number; next: number } {
  // The bytes 0x01 and 0x85 give (1 << 7) | 5 = 133. Reading stops after four bytes even if none
  // of them has the end bit.
  let value = 0;
  let next = at;
  while (next < bytes.length && next < at + 4) {
    const byte = bytes[next++] ?? 0;
    value = (value << 7) | (byte & 0x7f);
    if (byte & 0x80) break;
  }
  return { value, next };
}

/** The table of contents, for both text formats. Its entries refer to offsets in the text. */
export function readContents(
  file: MobiFile,
  positionOf: (entry: IndexEntry) => number,
  hrefAt: (position: number) => string,
): ContentsItem[] {
  const { entries, label } = readIndex(file, file.number(244));
  const children = new Map<number, number[]>();
  for (const [i, { values }] of entries.entries()) {
    const parent = values.get(21)?.[0] ?? -1;
    // A parent must come before its child; otherwise the entry moves to the top level. This also
    // rules out cycles, in which itemsBelow would never return.
    children.set(parent < i ? parent : -1, [...(children.get(parent < i ? parent : -1) ?? []), i]);
  }
  const itemsBelow = (parent: number): (ContentsItem & { position: number })[] => {
    const items = (children.get(parent) ?? []).flatMap((i) => {
      const entry = entries[i];
      if (!entry) return [];
      // The children must be built first, because the entry may need the position of the first
      // one, which is already sorted to the front.
      const subitems = itemsBelow(i);
      // An entry without a position takes that of its first child.
      const position = positionOf(entry) || (subitems[0]?.position ?? 0);
      const text = textOfMarkup(label(entry.values.get(3)?.[0]));
      return [{ label: text, href: hrefAt(position), subitems, position }];
    });
    return items.sort((a, b) => a.position - b.position);
  };
  return itemsBelow(-1);
}
