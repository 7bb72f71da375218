// Creates comic archives of different types. The files are stored in the given order.

import { crc32, deflateSync } from "node:zlib";
import SevenZip from "7z-wasm";

export type Files = Record<string, Uint8Array>;

/** 306 × 200 dots in one channel, dark above and light below. */
const greyPhoto = Buffer.from(
  "/9j/4AAQSkZJRgABAQAAAQABAAD/2wBDABsSFBcUERsXFhceHBsgKEIrKCUlKFE6PTBCYFVlZF9VXVtqeJmBanGQc1tdhbWGkJ6jq62rZ4C8ybqmx5moq6T/wAALCADIATIBAREA/8QAFQABAQAAAAAAAAAAAAAAAAAAAAX/xAAYEAEAAwEAAAAAAAAAAAAAAAAAFWSi4f/aAAgBAQAAPwCWAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAACrDWMdIaxjpDWMdIaxjpDWMdIaxjpDWMdIaxjpDWMdIaxjpDWMdIaxjpDWMdIaxjpDWMdIaxjpDWMdIaxjpDWMdIaxjpDWMdIaxjpDWMdIaxjpDWMdIaxjpDWMdIaxjpDWMdIaxjpDWMdIaxjpDWMdIaxjpDWMdIaxjpDWMdIaxjpDWMdVAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAf/Z",
  "base64",
);

/**
 * 306 dots wide, in two strips: red above, blue below; or a grey photo in each. After an endless one, its
 * list of pictures begins anew.
 */
export function makeTiff({ isDeflated = false, isEndless = false, isPhoto = false } = {}): Uint8Array {
  const plain = ["ff0000", "0000ff"].map((colour) => Buffer.alloc(306 * 200 * 3, colour, "hex"));
  const strips = isPhoto
    ? [greyPhoto, greyPhoto]
    : plain.map((strip) => (isDeflated ? deflateSync(strip) : strip));
  const [start, second] = [200, 200 + (strips[0]?.length ?? 0)];
  const lengths = strips.map(({ length }) => length);
  // Size, depth, packing, colours, places, channels, lines of a strip, lengths.
  const tags = [
    [256, 306],
    [257, 400],
    [258, 8],
    [259, isPhoto ? 7 : isDeflated ? 8 : 1],
    [262, isPhoto ? 1 : 2],
    [273, start, second],
    [277, isPhoto ? 1 : 3],
    [278, 200],
    [279, ...lengths],
  ];
  const head = Buffer.alloc(start);
  head.write("II*\0\x08", "latin1");
  head.writeUInt16LE(tags.length, 8);
  for (const [at, [tag = 0, ...values]] of tags.entries()) {
    const entry = 10 + 12 * at;
    // Where there is no room for the values, their place stands.
    const place = values.length > 1 ? 130 + 8 * (at % 2) : entry + 8;
    head.writeUInt16LE(tag, entry);
    head.writeUInt16LE(4, entry + 2);
    head.writeUInt32LE(values.length, entry + 4);
    if (values.length > 1) head.writeUInt32LE(place, entry + 8);
    for (const [i, value] of values.entries()) head.writeUInt32LE(value, place + 4 * i);
  }
  head.writeUInt32LE(isEndless ? 8 : 0, 10 + 12 * tags.length);
  return Buffer.concat([head, ...strips]);
}

/** 306 dots wide, too. */
export const avif = Buffer.from(
  "AAAAHGZ0eXBhdmlmAAAAAGF2aWZtaWYxbWlhZgAAAPBtZXRhAAAAAAAAAChoZGxyAAAAAAAAAABwaWN0AAAAAAAAAAAAAAAAbGliYXZpZgAAAAAOcGl0bQAAAAAAAQAAAB5pbG9jAAAAAEQAAAEAAQAAAAEAAAEUAAAAPQAAAChpaW5mAAAAAAABAAAAGmluZmUCAAAAAAEAAGF2MDFDb2xvcgAAAABoaXBycAAAAElpcGNvAAAAFGlzcGUAAAAAAAABMgAAAZAAAAAOcGl4aQAAAAABCAAAAAxhdjFDgQAcAAAAABNjb2xybmNseAABAA0ABoAAAAAXaXBtYQAAAAAAAAABAAEEAQKDBAAAAEVtZGF0EgAKCRgiJjj2GAhoNTIuE3A99EC2GNUVdRfn7YlobSOya49WBYAcz3tptF6jQ6IinhgBSdTCOjuUICR+Yw==",
  "base64",
);

/** Only its head, since no browser for computers reads further. */
export const heic = Buffer.concat([
  Buffer.from("\0\0\0\x18ftypheic\0\0\0\0mif1heic", "latin1"),
  Buffer.alloc(400),
]);

/** Created by the same program that the engine uses for unpacking; `switches` are its command line options. */
export async function makeArchive(
  type: "7z" | "tar" | "xz",
  files: Files,
  ...switches: string[]
): Promise<Uint8Array> {
  const { FS, callMain } = await SevenZip({ print: () => undefined });
  FS.mkdir("/files");
  FS.chdir("/files");
  for (const folder of new Set(Object.keys(files).flatMap((name) => name.match(/.*(?=\/)/) ?? [])))
    FS.mkdir(folder);
  for (const [name, bytes] of Object.entries(files)) FS.writeFile(name, bytes);
  callMain(["a", `-t${type}`, ...switches, "/made.archive", "*"]);
  FS.chmod("/made.archive", 0o644);
  return FS.readFile("/made.archive");
}

/** RAR 4, without compression. */
export function makeRar(files: Files): Uint8Array {
  const block = (type: number, flags: number, fields: Buffer) => {
    const head = Buffer.concat([Buffer.from([0, 0, type, flags, flags >> 8, 0, 0]), fields]);
    head.writeUInt16LE(head.length, 5);
    head.writeUInt16LE(crc32(head.subarray(2)) & 0xffff);
    return head;
  };
  const entries = Object.entries(files).flatMap(([path, bytes]) => {
    const name = Buffer.from(path.replaceAll("/", "\\"));
    const fields = Buffer.alloc(25);
    fields.writeUInt32LE(bytes.length);
    fields.writeUInt32LE(bytes.length, 4);
    fields.writeUInt32LE(crc32(bytes), 9);
    fields.set([20, 0x30, name.length], 17);
    return [block(0x74, 0x8000, Buffer.concat([fields, name])), bytes];
  });
  return Buffer.concat([Buffer.from("Rar!\x1a\x07\0"), block(0x73, 0, Buffer.alloc(6)), ...entries]);
}
