// Produces a zip archive as a stream. Uses the zip64 fields where sizes, offsets or the number of files need them.

import { createReadStream } from "node:fs";
import { pipeline } from "node:stream";
import { crc32, createDeflateRaw } from "node:zlib";

export interface ZipSource {
  /** With its folders inside the archive. */
  name: string;
  path: string;
  size: number;
  mtime: Date;
  compress: boolean;
}

/** What the directory at the archive's end needs to know of an entry. */
interface Written {
  checksum: number;
  size: number;
  packedSize: number;
  offset: number;
}

const CHUNK = 1 << 20;
/** As the value of a 4-byte field: see the zip64 extra field. Also the limit from which that field is needed. */
const IN_ZIP64 = 0xffffffff;
const VERSION = 45;
const MADE_ON_UNIX = 3 << 8;
/** Flags: a data descriptor follows the content, and the name is UTF-8. */
const FLAGS = 0x808;
const PLAIN_FILE = 0o100644 * 0x10000;

/** `onRead` is called with the length of each chunk read from the files. */
export async function* zipped(
  sources: readonly ZipSource[],
  onRead: (length: number) => void,
): AsyncGenerator<Buffer> {
  const directory: Buffer[] = [];
  let position = 0;
  const next = (bytes: Buffer) => {
    position += bytes.length;
    return bytes;
  };

  for (const source of sources) {
    const written: Written = { checksum: 0, size: 0, packedSize: 0, offset: position };
    async function* content() {
      for await (const chunk of createReadStream(source.path, { highWaterMark: CHUNK })) {
        written.checksum = crc32(chunk, written.checksum);
        written.size += chunk.length;
        onRead(chunk.length);
        yield chunk;
      }
    }
    yield next(localHeader(source));
    // The callback can ignore errors: reading from the last stream throws them, too.
    for await (const chunk of source.compress ? pipeline(content, createDeflateRaw(), () => {}) : content()) {
      written.packedSize += chunk.length;
      yield next(chunk);
    }
    if (written.size !== source.size) throw new Error(`${source.name} has changed meanwhile`);
    yield next(dataDescriptor(source, written));
    directory.push(directoryEntry(source, written));
  }

  const start = position;
  for (const entry of directory) yield next(entry);
  yield endOfArchive(directory.length, start, position);
}

/** Leaves a margin, because deflate can make incompressible data slightly larger. */
const isLarge = ({ size }: ZipSource): boolean => size > IN_ZIP64 - CHUNK;

function localHeader(source: ZipSource): Buffer {
  const unknown = { checksum: 0, size: 0, packedSize: 0 };
  return header([[4, 0x04034b50]], source, unknown, isLarge(source) ? [0, 0] : []);
}

function dataDescriptor(source: ZipSource, { checksum, packedSize, size }: Written): Buffer {
  const width = isLarge(source) ? 8 : 4;
  return numbers([4, 0x08074b50], [4, checksum], [width, packedSize], [width, size]);
}

function directoryEntry(source: ZipSource, written: Written): Buffer {
  const { size, packedSize, offset } = written;
  const isFar = offset >= IN_ZIP64;
  const start: Field[] = [
    [4, 0x02014b50],
    [2, MADE_ON_UNIX + VERSION],
  ];
  const end: Field[] = [
    // Length of the comment, disk number and internal attributes.
    [6, 0],
    [4, PLAIN_FILE],
    [4, isFar ? IN_ZIP64 : offset],
  ];
  return header(
    start,
    source,
    written,
    [...(isLarge(source) ? [size, packedSize] : []), ...(isFar ? [offset] : [])],
    end,
  );
}

/** A local header or a directory entry. `zip64` are the values of the zip64 extra field, if it is needed. */
function header(
  start: Field[],
  source: ZipSource,
  { checksum, size, packedSize }: Omit<Written, "offset">,
  zip64: number[],
  end: Field[] = [],
): Buffer {
  const name = Buffer.from(source.name);
  const wide = zip64.map((value): Field => [8, value]);
  const extra = zip64.length > 0 ? numbers([2, 1], [2, 8 * zip64.length], ...wide) : Buffer.alloc(0);
  const fields = numbers(
    ...start,
    [2, VERSION],
    [2, FLAGS],
    [2, source.compress ? 8 : 0],
    [4, dosTime(source.mtime)],
    [4, checksum],
    [4, isLarge(source) ? IN_ZIP64 : packedSize],
    [4, isLarge(source) ? IN_ZIP64 : size],
    [2, name.length],
    [2, extra.length],
    ...end,
  );
  return Buffer.concat([fields, name, extra]);
}

function endOfArchive(count: number, start: number, end: number): Buffer {
  const place: Field[] = [
    [8, count],
    [8, count],
    [8, end - start],
    [8, start],
  ];
  const isWide = count >= 0xffff || end >= IN_ZIP64;
  const zip64 = numbers([4, 0x06064b50], [8, 44], [2, VERSION], [2, VERSION], [8, 0], ...place);
  const locator = numbers([4, 0x07064b50], [4, 0], [8, end], [4, 1]);
  const usual = numbers(
    [4, 0x06054b50],
    [4, 0],
    [2, isWide ? 0xffff : count],
    [2, isWide ? 0xffff : count],
    [4, isWide ? IN_ZIP64 : end - start],
    [4, isWide ? IN_ZIP64 : start],
    [2, 0],
  );
  return Buffer.concat(isWide ? [zip64, locator, usual] : [usual]);
}

/** MS-DOS date and time: starts in 1980 and has a resolution of two seconds. */
function dosTime(time: Date): number {
  const days =
    ((Math.max(time.getFullYear(), 1980) - 1980) << 9) | ((time.getMonth() + 1) << 5) | time.getDate();
  return days * 0x10000 + ((time.getHours() << 11) | (time.getMinutes() << 5) | (time.getSeconds() >> 1));
}

/** A little-endian number and its width in bytes. */
type Field = readonly [bytes: number, value: number];

function numbers(...fields: Field[]): Buffer {
  const buffer = Buffer.alloc(fields.reduce((sum, [bytes]) => sum + bytes, 0));
  let at = 0;
  for (const [bytes, value] of fields) {
    // Buffer writes at most 6 bytes, which is enough for any file size.
    buffer.writeUIntLE(value, at, Math.min(bytes, 6));
    at += bytes;
  }
  return buffer;
}
