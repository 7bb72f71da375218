// OLE compound files, the container of the old Office formats: a small file system of sectors. A stream is assembled
// when it is read. If its chain of sectors is broken or circular, the stream ends there.

export interface CompoundFile {
  /** Paths of all streams, such as "WordDocument" or "ObjectPool/_1234/Contents". */
  names: string[];
  /** The path is not case-sensitive; null if there is no such stream. */
  read(path: string): Uint8Array | null;
}

interface Entry {
  name: string;
  isStream: boolean;
  siblings: number[];
  child: number;
  start: number;
  size: number;
}

const signature = [0xd0, 0xcf, 0x11, 0xe0, 0xa1, 0xb1, 0x1a, 0xe1];
const entrySize = 128;
const smallSector = 64;

export function isCompoundFile(bytes: Uint8Array): boolean {
  return bytes.length > 512 && signature.every((byte, i) => bytes[i] === byte);
}

export function openCompoundFile(bytes: Uint8Array): CompoundFile {
  const header = new DataView(bytes.buffer, bytes.byteOffset, 512);
  const sectorSize = header.getUint16(30, true) === 12 ? 4096 : 512;
  const sectors = bytes.subarray(sectorSize);
  const table = numbersIn(join(sectors, sectorSize, tableSectors(bytes, sectorSize)));
  const large = (start: number) => join(sectors, sectorSize, chain(table, start));
  const entries = entriesIn(large(header.getUint32(48, true)));
  const streams = streamsOf(entries);
  const byLowerCase = new Map([...streams].map(([path, entry]) => [path.toLowerCase(), entry]));
  let small: { sectors: Uint8Array; table: Uint32Array } | undefined;
  return {
    names: [...streams.keys()],
    read(path) {
      const entry = byLowerCase.get(path.toLowerCase());
      if (!entry) return null;
      if (entry.size >= header.getUint32(56, true)) return large(entry.start).subarray(0, entry.size);
      small ??= {
        sectors: large(entries[0]?.start ?? -1),
        table: numbersIn(large(header.getUint32(60, true))),
      };
      return join(small.sectors, smallSector, chain(small.table, entry.start)).subarray(0, entry.size);
    },
  };
}

/** Whether the file is an encrypted newer Office document, protected by a password or by rights management. */
export function isEncryptedPackage(file: CompoundFile): boolean {
  return file.names.some((name) => /^(EncryptedPackage|\tDRMContent)$/i.test(name));
}

/** The sectors of the allocation table (FAT): the header lists the first 109, and a chain of sectors the rest. */
function tableSectors(bytes: Uint8Array, sectorSize: number): number[] {
  const inFile = Math.ceil(bytes.length / sectorSize);
  const needed = Math.ceil(inFile / (sectorSize / 4));
  const header = numbersIn(bytes.subarray(0, 512));
  const found = [...header.subarray(19)];
  for (let next = header[17] ?? inFile; next < inFile && found.length < needed; ) {
    const list = [...numbersIn(bytes.subarray((next + 1) * sectorSize, (next + 2) * sectorSize))];
    next = list.pop() ?? inFile;
    if (!list.length) break;
    found.push(...list);
  }
  return found.slice(0, needed);
}

function chain(table: Uint32Array, start: number): Set<number> {
  const found = new Set<number>();
  for (let at = start; at >= 0 && at < table.length && !found.has(at); at = table[at] ?? -1) found.add(at);
  return found;
}

/** Sectors past the end of the file are read as zeros. */
function join(sectors: Uint8Array, size: number, numbers: Iterable<number>): Uint8Array {
  const list = [...numbers];
  const joined = new Uint8Array(list.length * size);
  for (const [i, at] of list.entries()) joined.set(sectors.subarray(at * size, (at + 1) * size), i * size);
  return joined;
}

function numbersIn(bytes: Uint8Array): Uint32Array {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  return Uint32Array.from({ length: bytes.length >> 2 }, (_, i) => view.getUint32(i * 4, true));
}

function entriesIn(directory: Uint8Array): Entry[] {
  const names = new TextDecoder("utf-16le");
  return Array.from({ length: directory.length / entrySize }, (_, i) => {
    const view = new DataView(directory.buffer, i * entrySize, entrySize);
    return {
      name: names.decode(directory.subarray(i * entrySize, i * entrySize + 64)).split("\0")[0] ?? "",
      isStream: view.getUint8(66) === 2,
      siblings: [view.getInt32(68, true), view.getInt32(72, true)],
      child: view.getInt32(76, true),
      start: view.getInt32(116, true),
      size: view.getUint32(120, true),
    };
  });
}

function streamsOf(entries: Entry[]): Map<string, Entry> {
  const streams = new Map<string, Entry>();
  const seen = new Set([0]);
  const waiting = [{ at: entries[0]?.child ?? -1, folder: "" }];
  for (const { at, folder } of waiting) {
    const entry = entries[at];
    if (!entry || seen.has(at) || folder.length > 1000) continue;
    seen.add(at);
    for (const sibling of entry.siblings) waiting.push({ at: sibling, folder });
    if (entry.isStream) streams.set(folder + entry.name, entry);
    else waiting.push({ at: entry.child, folder: `${folder}${entry.name}/` });
  }
  return streams;
}
