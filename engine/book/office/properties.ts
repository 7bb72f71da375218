// The metadata of Office files, old and new: title, author and the like.

import { type BookMetadata, emptyMetadata } from "../book";
import { parseXml } from "../markup";
import type { Archive } from "../zip";
import { decodeCodePage } from "./codePages";
import type { CompoundFile } from "./compoundFile";

export async function packageMetadata(archive: Archive, path = "docProps/core.xml"): Promise<BookMetadata> {
  // When `readText` gives null or undefined, this empty root parses normally and every field below
  // comes out as "".
  const core = parseXml((await archive.readText(path)) ?? "<none/>", "application/xml");
  // Matches the local name in whatever namespace, so no prefixes need to be known.
  const field = (name: string) => core.getElementsByTagNameNS("*", name)[0]?.textContent?.trim() ?? "";
  return {
    ...emptyMetadata,
    title: field("title"),
    author: field("creator"),
    description: field("description"),
    published: field("created"),
    modified: field("modified"),
    identifier: field("identifier"),
    language: field("language"),
    subject: field("subject") || field("keywords"),
  };
}

export function compoundMetadata(file: CompoundFile): BookMetadata {
  const values = new Map<number, string>();
  try {
    // A missing stream becomes an empty array, whose first read throws. Values stored before a
    // throw stay in the map and are still used.
    readSummary(file.read("\x05SummaryInformation") ?? new Uint8Array(), values);
  } catch {
    // The document can be read without its metadata.
  }
  // Cuts the text at its first zero character.
  const field = (id: number) => values.get(id)?.split("\0")[0]?.trim() ?? "";
  return {
    ...emptyMetadata,
    title: field(2),
    subject: field(3) || field(5),
    author: field(4),
    description: field(6),
    published: field(12),
    modified: field(13),
  };
}

const types = { text: 30, wideText: 31, time: 64 };
/** Milliseconds from 1601, the start of Windows file times, to 1970. */
const epoch = 11_644_473_600_000;

function readSummary(stream: Uint8Array, values: Map<number, string>): void {
  const view = new DataView(stream.buffer, stream.byteOffset, stream.length);
  const number = (at: number) => view.getUint32(at, true);
  const set = number(44);
  const places = new Map<number, number>();
  // Entries take 8 bytes, an ID and an offset relative to `set`. With `set` at 48, entry 1 has its
  // ID at 64 and its offset at 68.
  for (let i = 0; i < number(set + 4); i++)
    places.set(number(set + 8 + i * 8), set + number(set + 12 + i * 8));
  // Looked up before the loop, because texts may precede the code page they depend on.
  const codePageAt = places.get(1);
  const codePage = codePageAt ? view.getUint16(codePageAt + 4, true) : 1252;
  for (const [id, at] of places) {
    if (id > 13) continue;
    const type = view.getUint16(at, true);
    // The stored length counts characters: 5 with a width of 2 gives 10 bytes.
    const content = (width: number) => stream.subarray(at + 8, at + 8 + number(at + 4) * width);
    if (type === types.text) values.set(id, decodeCodePage(content(1), codePage));
    else if (type === types.wideText) values.set(id, decodeCodePage(content(2), 1200));
    else if (type === types.time) {
      // From units of 100 nanoseconds to milliseconds: 132539328000000000 becomes 1609459200000,
      // the start of 2021.
      const time = Number(view.getBigUint64(at + 4, true) / BigInt(10_000)) - epoch;
      // An unset time of 0 turns negative here and is left out.
      if (time > 0) values.set(id, new Date(time).toISOString());
    }
  }
}
