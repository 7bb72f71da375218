// The file information block (FIB) of a DOC, which contains the offsets of its tables, and the types of these tables.
// Word 6 and 95 have the same tables as later versions, with other offsets and smaller numbers.

import { BookError } from "../../host";
import { engineErrorTexts } from "../../protocol";
import { isCompoundFile, openCompoundFile } from "../office/compoundFile";

/** Indices in the FIB's list of tables, with the names under which they are published. */
const tables = {
  styles: 1, // STSH
  footnoteSigns: 2, // PlcffndRef
  footnotes: 3, // PlcffndTxt
  commentSigns: 4, // PlcfandRef
  comments: 5, // PlcfandTxt
  runs: 12, // PlcBteChpx
  paragraphs: 13, // PlcBtePapx
  fonts: 15, // SttbfFfn
  bookmarkNames: 21, // SttbfBkmk
  bookmarks: 22, // PlcfBkf
  pieces: 33, // Clx
  shapes: 40, // PlcfSpa
  endnoteSigns: 46, // PlcfendRef
  endnotes: 47, // PlcfendTxt
  drawings: 50, // OfficeArtContent
  boxes: 56, // PlcftxbxTxt
  lists: 73, // PlfLst
  listUses: 74, // PlfLfo
};

/** The parts of the text in their order in the file. */
const flows = ["body", "footnotes", "margins", "macros", "comments", "endnotes", "boxes"] as const;

/** Numbers beyond the end are 0, so that the rest of a document with a truncated table can be read. */
export const u8 = (bytes: Uint8Array, at: number) => bytes[at] ?? 0;
export const u16 = (bytes: Uint8Array, at: number) => u8(bytes, at) | (u8(bytes, at + 1) << 8);
export const i16 = (bytes: Uint8Array, at: number) => (u16(bytes, at) << 16) >> 16;
export const i32 = (bytes: Uint8Array, at: number) => u16(bytes, at) | (u16(bytes, at + 2) << 16);
export const u32 = (bytes: Uint8Array, at: number) => i32(bytes, at) >>> 0;

export interface Stretch {
  start: number;
  end: number;
}

export interface WordFile {
  /** 2, 6 (also Word 95) or 8 (Word 97 and later). */
  version: 2 | 6 | 8;
  main: Uint8Array;
  /** The stream with pictures and with properties that are too long for their tables. */
  data: Uint8Array;
  /** `toEnd`: including everything that follows it in its stream. */
  table(name: keyof typeof tables, toEnd?: boolean): Uint8Array;
  /** The range of a part, in characters of the whole text. */
  flow(name: (typeof flows)[number]): Stretch;
}

export function openWordFile(bytes: Uint8Array): WordFile {
  const compound = isCompoundFile(bytes) ? openCompoundFile(bytes) : undefined;
  const main = compound?.read("WordDocument") ?? bytes;
  const [mark, release, flags] = [u16(main, 0), u16(main, 2), u16(main, 10)];
  // East Asian editions have signatures of their own.
  if (mark >> 8 !== 0xa5 && mark >> 8 !== 0xa6 && !(compound && release >= 101 && release <= 105)) {
    // Word for DOS and the early Macintosh, Write, and files that only have the same extension.
    const isOther = compound
      ? compound.names.length && main === bytes
      : [0xbe31, 0xbe32, 0x37fe].includes(mark);
    throw new BookError(isOther ? engineErrorTexts.unsupported : engineErrorTexts.damaged);
  }
  if (flags & 0x100) throw new BookError(engineErrorTexts.protected);
  const version = release > 105 ? 8 : release > 100 ? 6 : 2;
  const stream = version === 8 ? compound?.read(flags & 0x200 ? "1Table" : "0Table") : main;
  if (!stream) throw new Error("The document has no tables");
  const length = (index: number) => u32(main, (version === 8 ? 0x4c : 0x34) + index * 4);
  return {
    version,
    main,
    data: version === 8 ? (compound?.read("Data") ?? new Uint8Array()) : main,
    table(name, toEnd) {
      const index = tables[name];
      const at = version === 8 ? 0x9a + index * 8 : index < 38 ? 0x58 + index * 8 : 0x192 + (index - 38) * 8;
      const isKnown =
        version === 8 || (version === 6 && !["shapes", "drawings", "lists", "listUses"].includes(name));
      const size = isKnown ? u32(main, at + 4) : 0;
      return stream.subarray(u32(main, at), toEnd && size ? undefined : u32(main, at) + size);
    },
    flow(name) {
      const index = flows.indexOf(name);
      if (version === 2 && index > 2) return { start: 0, end: 0 };
      const start = flows.slice(0, index).reduce((sum, _, i) => sum + length(i), 0);
      return { start, end: start + length(index) };
    },
  };
}

/** The common table type (PLC): ascending offsets, then a record for each range between them. */
export function stretchesIn(table: Uint8Array, size: number): (Stretch & { record: Uint8Array })[] {
  const count = Math.max(0, Math.floor((table.length - 4) / (4 + size)));
  return Array.from({ length: count }, (_, i) => {
    const at = (count + 1) * 4 + i * size;
    return { start: u32(table, i * 4), end: u32(table, i * 4 + 4), record: table.subarray(at, at + size) };
  });
}

/** Index of the first range that ends after an offset. */
export function indexAt(stretches: Stretch[], place: number): number {
  let [low, high] = [0, stretches.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((stretches[middle]?.end ?? 0) > place) high = middle;
    else low = middle + 1;
  }
  return low;
}
