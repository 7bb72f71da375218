// The pictures of a DOC: inline pictures are in the data stream, floating ones among the shapes.

import { type ArtRecord, findRecords, pictureOf, recordsIn } from "../office/officeArt";
import type { Picture } from "../word/model";
import { i16, i32, stretchesIn, u8, u16, u32, type WordFile } from "./wordFile";

const types = { store: 0xf001, group: 0xf003, shape: 0xf004, identity: 0xf00a, options: 0xf00b };
const pictureOption = 0x104;

export function pictureAt({ data }: WordFile, offset: number): Picture | null {
  const all = data.subarray(offset, offset + u32(data, offset));
  const kind = u16(all, 6);
  let content = all.subarray(u16(all, 4));
  if (kind === 0x66) content = content.subarray(1 + u8(content, 0));
  // Old versions store only a metafile, newer ones a shape with its picture.
  const source =
    kind < 0x63 ? content : [...recordsIn(content)].map((record) => pictureOf(record)).find(Boolean);
  const length = (at: number) => (i16(all, at) * u16(all, at + 4)) / 1000;
  return source?.length ? { source, width: length(28), height: length(30) } : null;
}

export interface Shape {
  id: number;
  picture?: Picture;
}

/** By the offset at which they are anchored. A group yields all of its shapes. */
export function shapesOf(file: WordFile): Map<number, Shape[]> {
  const table = file.table("drawings");
  const [shared] = recordsIn(table);
  const [store] = findRecords(table.subarray(0, 8 + (shared?.data.length ?? 0)), types.store);
  const stored = store ? [...recordsIn(store.data)] : [];
  const members = new Map<number, ArtRecord[]>();
  // The byte before each drawing tells whether it belongs to the body or to headers and footers.
  for (let at = 9 + (shared?.data.length ?? 0); at < table.length; at += 9 + u32(table, at + 4)) {
    const [all] = findRecords(table.subarray(at, at + 8 + u32(table, at + 4)), types.group);
    for (const top of all ? recordsIn(all.data) : []) {
      const shapes = top.type === types.group ? [...findRecords(top.data, types.shape)] : [top];
      if (shapes[0]) members.set(idOf(shapes[0]), shapes);
    }
  }
  const files = new Map<number, Uint8Array | null>();
  const anchors = stretchesIn(file.table("shapes"), 26).map(({ start, record }) => {
    const group = members.get(i32(record, 0)) ?? [];
    const length = (at: number) => (group.length > 1 ? 0 : i32(record, at + 8) - i32(record, at));
    const shapes = group.map((shape): Shape => {
      const number = pictureNumber(shape);
      const entry = stored[number - 1];
      if (entry && !files.has(number)) files.set(number, pictureOf(entry, file.main));
      const source = files.get(number);
      return {
        id: idOf(shape),
        picture: source ? { source, width: length(4), height: length(8) } : undefined,
      };
    });
    return [start, shapes] as const;
  });
  return new Map(anchors);
}

function idOf(shape: ArtRecord): number {
  const [identity] = findRecords(shape.data, types.identity);
  return identity ? i32(identity.data, 0) : 0;
}

function pictureNumber(shape: ArtRecord): number {
  const [options] = findRecords(shape.data, types.options);
  for (let i = 0; options && i < options.instance; i++) {
    if ((u16(options.data, i * 6) & 0x3fff) === pictureOption) return u32(options.data, i * 6 + 2);
  }
  return 0;
}
