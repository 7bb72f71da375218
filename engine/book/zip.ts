// Zip archives, read entry by entry: a large book is never unpacked as a whole.

import { type UnzipFileInfo, unzipSync } from "fflate";

export interface Archive {
  names: string[];
  /** Unpacked size in bytes, 0 when there is no such entry. */
  size(name: string): number;
  read(name: string): Uint8Array | null;
  readText(name: string): string | null;
}

export function isZip(bytes: Uint8Array): boolean {
  return bytes[0] === 0x50 && bytes[1] === 0x4b && (bytes[2] === 3 || bytes[2] === 5);
}

/** Makes an archive of whatever can name, measure and read its entries. */
export function archiveOf(
  sizes: Map<string, number>,
  readEntry: (name: string) => Uint8Array | null,
): Archive {
  // Books name their files in other letter cases and encodings than their archives do.
  const loose = new Map<string, string>();
  for (const name of sizes.keys()) loose.set(looseName(name), name);
  const find = (name: string) => (sizes.has(name) ? name : loose.get(looseName(name)));
  const read = (name: string) => {
    const found = find(name);
    return found === undefined ? null : readEntry(found);
  };
  return {
    names: [...sizes.keys()],
    size: (name) => sizes.get(find(name) ?? "") ?? 0,
    read,
    readText: (name) => {
      const bytes = read(name);
      return bytes && decodeMarkup(bytes);
    },
  };
}

export function openZip(bytes: Uint8Array): Archive {
  const sizes = new Map<string, number>();
  const keep = (info: UnzipFileInfo) => {
    if (!info.name.endsWith("/")) sizes.set(info.name, info.originalSize);
    return false;
  };
  unzipSync(bytes, { filter: keep });
  return archiveOf(sizes, (name) => {
    try {
      return unzipSync(bytes, { filter: (info) => info.name === name })[name] ?? null;
    } catch (error) {
      console.warn("Unreadable entry", name, error);
      return null;
    }
  });
}

function looseName(name: string): string {
  let plain = name;
  try {
    plain = decodeURIComponent(name);
  } catch {
    // A bare per cent sign: the name stands as it is.
  }
  return plain
    .normalize()
    .toLowerCase()
    .replace(/^\.?\//, "");
}

/** Text of a markup or style file, by its byte-order mark or the encoding that it declares. */
export function decodeMarkup(bytes: Uint8Array): string {
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return new TextDecoder("utf-16be").decode(bytes);
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder("utf-16le").decode(bytes);
  const head = new TextDecoder("latin1").decode(bytes.subarray(0, 1024));
  const declared =
    head.match(/^\s*<\?xml[^>]*encoding\s*=\s*["']([^"']+)/i) ?? head.match(/charset\s*=\s*["']?([\w-]+)/i);
  try {
    return new TextDecoder(declared?.[1] ?? "utf-8", { fatal: true }).decode(bytes);
  } catch {
    // An unknown label, or one that the bytes contradict.
    return new TextDecoder("utf-8").decode(bytes);
  }
}
