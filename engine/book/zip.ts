// Zip archives. Entries are unpacked one at a time, since a large book would not fit into the memory.

import { inflateSync } from "fflate";
import { BookError } from "../host";
import { engineErrorTexts } from "../protocol";
import { decodeMarkup } from "./encoding";
import { allocate } from "./memory";
import { type Entry, findEntries, salvage } from "./mendZip";

export interface Archive {
  names: string[];
  /** Uncompressed size in bytes; 0 if there is no such entry. */
  size(name: string): number;
  /** With `length`, only that much of the beginning may be returned. */
  read(name: string, length?: number): Promise<Uint8Array | null>;
  readText(name: string): Promise<string | null>;
  /** The file is truncated. */
  isCut?: boolean;
}

export function isZip(bytes: Uint8Array): boolean {
  return bytes[0] === 0x50 && bytes[1] === 0x4b && (bytes[2] === 3 || bytes[2] === 5);
}

/** Creates the interface from a list of entry sizes and a function that reads an entry. */
export function archiveOf(sizes: Map<string, number>, readEntry: Archive["read"]): Archive {
  // Books often refer to files in other letter case or with other percent-encoding than their archives.
  let loose: Map<string, string> | undefined;
  const find = (name: string) => {
    if (sizes.has(name)) return name;
    loose ??= new Map([...sizes.keys()].map((own) => [looseName(own), own]));
    return loose.get(looseName(name));
  };
  const read = async (name: string, length?: number) => {
    const found = find(name);
    return found === undefined ? null : readEntry(found, length);
  };
  return {
    names: [...sizes.keys()],
    size: (name) => sizes.get(find(name) ?? "") ?? 0,
    read,
    readText: async (name) => {
      const bytes = await read(name);
      return bytes && decodeMarkup(bytes);
    },
  };
}

export function openZip(bytes: Uint8Array): Archive {
  const { entries, isCut } = listEntries(bytes);
  const archive = archiveOfEntries(entries, (_, entry, length) => {
    const content = contentOf(bytes, entry);
    return length ? unpackStart(content.subarray(0, length), entry) : unpackEntry(content, entry);
  });
  return { ...archive, isCut };
}

const largestEntry = 200_000_000;

/** A zip bomb: real files are never this large and compress this well at the same time. */
function isBomb({ size, packed }: Entry): boolean {
  return size > largestEntry && size > 20 * packed;
}

export function archiveOfEntries(
  entries: Map<string, Entry>,
  read: (name: string, entry: Entry, length?: number) => Promise<Uint8Array | null>,
): Archive {
  const sizes = new Map<string, number>();
  for (const [name, entry] of entries) {
    if (isBomb(entry)) throw new BookError(engineErrorTexts.damaged, new Error(`${name} is too large`));
    sizes.set(name, entry.size);
  }
  return archiveOf(sizes, async (name, length) => {
    const entry = entries.get(name);
    return entry ? read(name, entry, length) : null;
  });
}

/** Unpacks as much as the first bytes of an entry yield. */
export async function unpackStart(content: Uint8Array, { method }: Entry): Promise<Uint8Array | null> {
  if (method === 0) return content;
  const stream = method === 8 && inflater();
  if (!stream) return salvage(content, largestEntry);
  feed(stream.writable.getWriter(), content).catch(() => undefined);
  const first = await stream.readable
    .getReader()
    .read()
    .catch(() => null);
  return first?.value ?? null;
}

export async function unpackEntry(
  content: Uint8Array,
  { method, size, packed }: Entry,
): Promise<Uint8Array | null> {
  if (method === 0) return content;
  // The declared size may be missing or wrong.
  const most = Math.min(Math.max(size, 30 * content.length + 1_000_000), largestEntry);
  if (content.length < packed || !size) return salvage(content, most);
  try {
    if (method !== 8) throw new Error(`Unknown packing ${method}`);
    const stream = inflater();
    if (stream) return await inflateByBrowser(stream, content, size);
    // `inflateSync` would go on unpacking beyond the buffer, so it is only used for small entries.
    if (content.length < 100_000) return inflateSync(content, { out: allocate(size) });
  } catch (error) {
    console.warn("Damaged entry", error);
  }
  return salvage(content, most);
}

function listEntries(bytes: Uint8Array): { entries: Map<string, Entry>; isCut: boolean } {
  try {
    const entries = readDirectory(bytes);
    for (const entry of entries.values()) contentOf(bytes, entry);
    if (entries.size) return { entries, isCut: false };
  } catch {
    // The archive is truncated, or its central directory is damaged.
  }
  return findEntries(bytes, (name) => decodeName(name, false));
}

/** The position of the central directory, from the record at the end of the archive. */
export function directoryOf(bytes: Uint8Array, from = 0): { at: number; count: number } {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  let end = bytes.length - 22;
  while (end >= from && view.getUint32(end, true) !== 0x06054b50) end--;
  if (end < from) throw new Error("The archive has no list of its entries");
  let count = view.getUint16(end + 10, true);
  let at = view.getUint32(end + 16, true);
  if (at === 0xffffffff && view.getUint32(end - 20, true) === 0x07064b50) {
    const large = Number(view.getBigUint64(end - 12, true));
    count = Number(view.getBigUint64(large + 32, true));
    at = Number(view.getBigUint64(large + 48, true));
  }
  return { at, count };
}

export function readDirectory(bytes: Uint8Array): Map<string, Entry> {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  let { at, count } = directoryOf(bytes);
  const entries = new Map<string, Entry>();
  for (; count > 0 && view.getUint32(at, true) === 0x02014b50; count--) {
    const flags = view.getUint16(at + 8, true);
    const nameEnd = at + 46 + view.getUint16(at + 28, true);
    const name = decodeName(bytes.subarray(at + 46, nameEnd), Boolean(flags & 0x800));
    const isLocked = flags & 1;
    if (!name.endsWith("/") && !isLocked) {
      entries.set(name, {
        at: view.getUint32(at + 42, true),
        packed: view.getUint32(at + 20, true),
        size: view.getUint32(at + 24, true),
        method: view.getUint16(at + 10, true),
      });
    }
    at = nameEnd + view.getUint16(at + 30, true) + view.getUint16(at + 32, true);
  }
  if (count > 0) throw new Error("The list of entries breaks off");
  return entries;
}

export function contentOf(bytes: Uint8Array, { at, packed }: Entry): Uint8Array {
  const view = new DataView(bytes.buffer, bytes.byteOffset + at, 30);
  if (view.getUint32(0, true) !== 0x04034b50) throw new Error("The entry is not where it should be");
  const start = at + 30 + view.getUint16(26, true) + view.getUint16(28, true);
  return bytes.subarray(start, start + packed);
}

async function inflateByBrowser(
  { readable, writable }: DecompressionStream,
  content: Uint8Array,
  size: number,
): Promise<Uint8Array> {
  const out = allocate(size);
  // Errors are reported on the reading side.
  feed(writable.getWriter(), content).catch(() => undefined);
  const reader = readable.getReader();
  let at = 0;
  // An entry may be larger than it claims, so the output is limited.
  for (let part = await reader.read(); !part.done; part = await reader.read()) {
    out.set(part.value, at);
    at += part.value.length;
  }
  return out.subarray(0, at);
}

/** In small portions, since each is unpacked at once, however much data that gives. */
async function feed(writer: WritableStreamDefaultWriter<BufferSource>, content: Uint8Array): Promise<void> {
  for (let at = 0; at < content.length; at += 32_768) await writer.write(content.slice(at, at + 32_768));
  await writer.close();
}

let isOld = false;

/** Undefined in old web views, which do not support "deflate-raw". */
function inflater(): DecompressionStream | undefined {
  if (isOld) return undefined;
  try {
    return new DecompressionStream("deflate-raw");
  } catch {
    isOld = true;
    return undefined;
  }
}

/** Names are UTF-8 if a flag says so, and mostly without it as well. */
const strictUtf8 = new TextDecoder("utf-8", { fatal: true });
const anyUtf8 = new TextDecoder("utf-8");

function decodeName(bytes: Uint8Array, isUtf8: boolean): string {
  try {
    return (isUtf8 ? anyUtf8 : strictUtf8).decode(bytes);
  } catch {
    return new TextDecoder("gb18030").decode(bytes);
  }
}

function looseName(name: string): string {
  let plain = name;
  try {
    plain = decodeURIComponent(name);
  } catch {
    // A percent sign that is not part of an encoding: the name is used unchanged.
  }
  return plain
    .normalize()
    .toLowerCase()
    .replace(/\\/g, "/")
    .replace(/^\.?\//, "");
}
