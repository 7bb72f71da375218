// Finds the text of a DOC. It is stored in pieces anywhere in the file, with one or two bytes for each character. The
// formatting of runs and paragraphs is listed by file offset, in pages of 512 bytes.

import { claim } from "../memory";
import { type Change, changesIn, oldCodes } from "./changes";
import { indexAt, type Stretch, stretchesIn, u8, u16, u32, type WordFile } from "./wordFile";

interface Piece extends Stretch {
  offset: number;
  width: 1 | 2;
  /** Changes made since the file was last fully saved. */
  changes: Change[];
}

interface Formatted extends Stretch {
  properties: Uint8Array;
}

/** Text with uniform formatting. */
export interface Run {
  start: number;
  /** Offset in the file. */
  offset: number;
  bytes: Uint8Array;
  width: 1 | 2;
  changes: Change[];
  pieceChanges: Change[];
}

export class DocText {
  readonly #pieces: Piece[];
  readonly #runs: Formatted[];
  readonly #paragraphs: Formatted[];

  constructor(readonly file: WordFile) {
    this.#pieces = piecesOf(file);
    this.#runs = formattedIn(file, "runs");
    this.#paragraphs = formattedIn(file, "paragraphs");
  }

  *runs({ start, end }: Stretch): Generator<Run> {
    for (let i = indexAt(this.#pieces, start); ; i++) {
      const piece = this.#pieces[i];
      if (!piece || piece.start >= end) return;
      const { width } = piece;
      for (let at = Math.max(start, piece.start); at < Math.min(end, piece.end); ) {
        const offset = piece.offset + (at - piece.start) * width;
        const next = this.#runs[indexAt(this.#runs, offset)];
        const own = next && next.start <= offset ? next : undefined;
        const limit = own?.end ?? next?.start ?? Number.POSITIVE_INFINITY;
        const length = Math.min(
          Math.min(end, piece.end) - at,
          Math.max(1, Math.ceil((limit - offset) / width)),
        );
        const bytes = this.file.main.subarray(offset, offset + length * width);
        if (!bytes.length) break;
        claim(bytes.length);
        const changes = [...(own ? changesIn(own.properties, this.file.version) : []), ...piece.changes];
        yield { start: at, offset, bytes, width, changes, pieceChanges: piece.changes };
        at += length;
      }
    }
  }

  /** The paragraph whose end mark is at this offset in the file. */
  paragraphAt(offset: number): { style: number; changes: Change[] } {
    const found = this.#paragraphs[indexAt(this.#paragraphs, offset)];
    if (!found || found.start > offset) return { style: 0, changes: [] };
    return {
      style: u16(found.properties, 0),
      changes: changesIn(found.properties.subarray(2), this.file.version),
    };
  }
}

function piecesOf(file: WordFile): Piece[] {
  const { main, version } = file;
  // The piece table of Word 2 is at another offset.
  const table =
    version === 2 ? main.subarray(u32(main, 0x11e)).subarray(0, u16(main, 0x122)) : file.table("pieces");
  const isWide = version === 6 && u16(main, 10) & 0x1000;
  // Before Word 97, there is a piece table only after a fast save.
  if (version < 8 && table[0] !== 1 && table[0] !== 2) {
    return [
      {
        start: 0,
        end: u32(main, 0x1c) - u32(main, 0x18),
        offset: u32(main, 0x18),
        width: isWide ? 2 : 1,
        changes: [],
      },
    ];
  }
  const shared: Change[][] = [];
  let at = 0;
  for (; table[at] === 1; at += 3 + u16(table, at + 1)) {
    shared.push(version === 2 ? [] : changesIn(table.subarray(at + 3, at + 3 + u16(table, at + 1)), version));
  }
  if (table[at] !== 2) throw new Error("The document has no list of its text");
  const list = version === 2 ? table.subarray(at + 3) : table.subarray(at + 5, at + 5 + u32(table, at + 1));
  return stretchesIn(list, 8).map(({ start, end, record }) => {
    const [place, change] = [u32(record, 2), u16(record, 6)];
    const isPacked = version === 8 && place & 0x40000000;
    const single: Change = [version === 2 ? 0 : (oldCodes[(change >> 1) & 127] ?? 0), record.subarray(7)];
    return {
      start,
      end,
      offset: isPacked ? (place & 0x3fffffff) >> 1 : place,
      width: isPacked || (version < 8 && !isWide) ? 1 : 2,
      changes: change & 1 ? (shared[change >> 1] ?? []) : [single],
    };
  });
}

function formattedIn(file: WordFile, kind: "runs" | "paragraphs"): Formatted[] {
  const { main, version } = file;
  const pages = stretchesIn(file.table(kind), version === 8 ? 4 : 2).map(
    ({ record }) => u32(record, 0) & 0x3fffff,
  );
  // Word 6 may omit the last pages from the list, since they follow each other.
  const all = version === 6 ? u16(main, kind === "runs" ? 0x18e : 0x190) : 0;
  while (pages.length < all) pages.push((pages.at(-1) ?? u16(main, kind === "runs" ? 0x18a : 0x18c) - 1) + 1);
  const entrySize = kind === "runs" ? 1 : version === 8 ? 13 : 7;
  return [...new Set(pages)].flatMap((number) => {
    const page = main.subarray(number * 512, number * 512 + 512);
    const entries = stretchesIn(page.subarray(0, 4 + u8(page, 511) * (4 + entrySize)), entrySize);
    return entries.map(({ start, end, record }) => {
      let at = u8(record, 0) * 2;
      if (!at) return { start, end, properties: new Uint8Array() };
      let size = u8(page, at++);
      if (kind === "paragraphs") size = version < 8 ? size * 2 : size ? size * 2 - 1 : u8(page, at++) * 2;
      return { start, end, properties: page.subarray(at, at + size) };
    });
  });
}
