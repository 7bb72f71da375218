// The chunks of a DjVu file: its pages, the data that they share, and the outline.

import type { ContentsItem } from "../book";
import { unpackBzz } from "./bzz";

export interface Chunk {
  /** The chunk's ID or, for a container ("FORM"), its secondary ID, such as "DJVU". */
  id: string;
  data: Uint8Array;
}

export interface PageInfo {
  width: number;
  height: number;
  dotsPerInch: number;
  /** Clockwise rotation of the displayed page in quarter turns. */
  turns: number;
}

const utf8 = new TextDecoder();
const pageKinds = ["DJVU", "BM44", "PM44"];
const turnsByFlag: Record<number, number> = { 5: 1, 2: 2, 6: 3 };

/** Reads big-endian numbers and strings one after the other. */
export class Cursor {
  at = 0;

  constructor(readonly bytes: Uint8Array) {}

  get isAtEnd(): boolean {
    return this.at >= this.bytes.length;
  }

  take(length: number): Uint8Array {
    this.at += length;
    return this.bytes.subarray(this.at - length, this.at);
  }

  number(length: number): number {
    return this.take(length).reduce((value, byte) => value * 256 + byte, 0);
  }

  text(length: number): string {
    return utf8.decode(this.take(length));
  }
}

function chunksIn(bytes: Uint8Array): Chunk[] {
  const chunks: Chunk[] = [];
  for (const cursor = new Cursor(bytes); cursor.at + 8 <= bytes.length; cursor.at += cursor.at % 2) {
    const id = cursor.text(4);
    const data = cursor.take(cursor.number(4));
    if (!/^[\w ]{4}$/.test(id)) break;
    chunks.push(
      id === "FORM" ? { id: utf8.decode(data.subarray(0, 4)), data: data.subarray(4) } : { id, data },
    );
  }
  return chunks;
}

export class DjvuFile {
  readonly pages: Chunk[];
  readonly #parts: Chunk[];
  /** By ID, file name and title. */
  readonly #named = new Map<string, Chunk>();

  constructor(bytes: Uint8Array) {
    const [root] = chunksIn(bytes.subarray(utf8.decode(bytes.subarray(0, 4)) === "AT&T" ? 4 : 0));
    this.#parts = root?.id === "DJVM" ? chunksIn(root.data) : root ? [root] : [];
    this.pages = this.#parts.filter(({ id }) => pageKinds.includes(id));
    const directory = this.#parts.find(({ id }) => id === "DIRM");
    if (directory) this.#readDirectory(new Cursor(directory.data), bytes);
  }

  #readDirectory(head: Cursor, bytes: Uint8Array): void {
    // The pages of an indirect document are separate files, which we don't have.
    if (!(head.number(1) & 0x80)) return;
    const offsets = Array.from({ length: head.number(2) }, () => head.number(4));
    const byOffset = new Map(this.#parts.map((part) => [part.data.byteOffset - bytes.byteOffset - 12, part]));
    const list = new Cursor(unpackBzz(head.bytes.subarray(head.at)));
    list.take(3 * offsets.length);
    const flags = list.take(offsets.length);
    const names = list.text(list.bytes.length).split("\0");
    for (const [i, offset] of offsets.entries()) {
      const part = byOffset.get(offset);
      const bits = flags[i] ?? 0;
      for (const name of names.splice(0, 1 + (bits >> 7) + ((bits >> 6) & 1))) {
        if (part && !this.#named.has(name)) this.#named.set(name, part);
      }
    }
  }

  /** A page's chunks, including those that it shares with others. */
  chunksOf(index: number): Chunk[] {
    const parts = new Set(this.pages.slice(index, index + 1));
    const chunks: Chunk[] = [];
    for (const part of parts) {
      for (const chunk of chunksIn(part.data)) {
        const shared = chunk.id === "INCL" && this.#named.get(utf8.decode(chunk.data).trim());
        if (shared) parts.add(shared);
        else chunks.push(chunk);
      }
    }
    return chunks;
  }

  /** The page that a link on the page `from` refers to, such as "#12", "#+1" or "#name"; -1 if there is none. */
  pageOf(link: string, from = 0): number {
    const name = link.replace(/^#/, "");
    const named = this.#named.get(name);
    if (named) return this.pages.indexOf(named);
    const page = /^[+-]\d+$/.test(name) ? from + Number(name) : Number(name) - 1;
    return this.pages[page] ? page : -1;
  }

  outline(hrefOf: (page: number) => string): ContentsItem[] {
    const packed = this.#parts.find(({ id }) => id === "NAVM");
    if (!packed) return [];
    const cursor = new Cursor(unpackBzz(packed.data));
    let left = cursor.number(2);
    const items = (count: number): ContentsItem[] => {
      const found: ContentsItem[] = [];
      for (let i = 0; i < count && left-- > 0 && !cursor.isAtEnd; i++) {
        // The first of the three length bytes is the high byte of the number of children.
        const childCount = cursor.number(1) + 256 * cursor.number(1);
        const label = cursor.text(cursor.number(2)).trim();
        const page = this.pageOf(cursor.text(cursor.number(3)));
        const subitems = items(childCount);
        const href = page < 0 ? subitems[0]?.href : hrefOf(page);
        if (href) found.push({ label, href, subitems });
      }
      return found;
    };
    return items(left);
  }
}

export function infoOf(chunks: Chunk[]): PageInfo {
  const info = chunks.find(({ id }) => id === "INFO")?.data;
  // A single photo without page information has its size in the first colour chunk.
  const cursor = new Cursor(info ?? chunks[0]?.data.subarray(4, 8) ?? new Uint8Array());
  const [width, height] = [cursor.number(2), cursor.number(2)];
  if (!width || !height) throw new Error("The page has no size");
  cursor.take(2);
  const told = cursor.number(1) + 256 * cursor.number(1);
  cursor.take(1);
  const dotsPerInch = told >= 25 && told <= 6000 ? told : 300;
  return { width, height, dotsPerInch, turns: turnsByFlag[cursor.number(1) & 7] ?? 0 };
}

/** The content of all chunks of a kind, which are either plain ("TXTa") or compressed ("TXTz"). */
export function contentsOf(chunks: Chunk[], kind: "TXT" | "ANT"): Uint8Array[] {
  return chunks
    .filter(({ id }) => id.startsWith(kind))
    .map(({ id, data }) => (id.endsWith("z") ? unpackBzz(data) : data));
}
