// The container of MOBI, AZW and AZW3 books: numbered records with headers, compressed text and pictures.

import { BookError } from "../../host";
import { engineErrorTexts } from "../../protocol";
import type { ContentsItem, Section } from "../book";
import { charsetOf } from "../office/codePages";
import { unpackDictionary, unpackPairs } from "./mobiText";

/** Numbers in these files are big-endian. */
export function viewOf(bytes: Uint8Array): DataView {
  return new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
}

export function magicOf(bytes: Uint8Array): string {
  return String.fromCharCode(...bytes.subarray(0, 4));
}

/** The value for a missing index. */
export const none = 0xffffffff;

export interface MobiHeader {
  view: DataView;
  /** The number at this offset of the header record; 0 if the header is too short. */
  number(at: number): number;
  /** 0 for the oldest files, whose header only tells the length and packing of the text. */
  version: number;
  charset: string;
  /** Metadata records (EXTH) by their type. */
  facts: Map<number, Uint8Array[]>;
  title: string;
}

export interface MobiFile extends MobiHeader {
  /** The number of records in the whole file. Damaged tables may claim more. */
  recordCount: number;
  /** A record of the selected edition; empty if it does not exist. */
  record(index: number): Uint8Array;
  /** Pictures and fonts, counted from 0. */
  resource(index: number): Uint8Array | null;
  /** The uncompressed text of the whole book, in its original encoding. */
  text: Uint8Array;
  decode(bytes: Uint8Array): string;
}

/** The common interface of the older and the newer text format. */
export interface MobiBody {
  sections: Section[];
  contents: ContentsItem[];
  /** Files other than pictures. */
  resource?(path: string): Blob | null;
}

export function openMobiFile(bytes: Uint8Array): MobiFile {
  const view = viewOf(bytes);
  const count = view.getUint16(76);
  const offsets = Array.from({ length: count }, (_, i) => view.getUint32(78 + i * 8));
  const recordAt = (index: number) => bytes.subarray(offsets[index] ?? bytes.length, offsets[index + 1]);

  const isOldest = magicOf(bytes.subarray(60)) === "TEXt";
  let header = readHeader(recordAt(0), isOldest);
  const firstResource = header.number(108);
  // Many files contain the book in both formats, of which the newer is better.
  const boundary = numberIn(header.facts.get(121)?.[0]);
  let start = 0;
  if (header.version < 8 && boundary < count && magicOf(recordAt(boundary).subarray(16)) === "MOBI") {
    start = boundary;
    header = readHeader(recordAt(boundary));
  }
  if (!isOldest && header.view.getUint16(12)) throw new BookError(engineErrorTexts.protected);
  const record = (index: number) => recordAt(start + index);
  const decoder = new TextDecoder(header.charset);
  return {
    ...header,
    record,
    resource: (index) => (firstResource + index < count ? recordAt(firstResource + index) : null),
    recordCount: count,
    text: readText(header, record, count),
    decode: (part) => decoder.decode(part),
  };
}

export function numberIn(bytes: Uint8Array | undefined): number {
  return bytes && bytes.length >= 4 ? viewOf(bytes).getUint32(0) : none;
}

function readHeader(record: Uint8Array, isOldest = false): MobiHeader {
  const view = viewOf(record);
  if (!isOldest && magicOf(record.subarray(16)) !== "MOBI") throw new BookError(engineErrorTexts.damaged);
  const length = isOldest ? -16 : view.getUint32(20);
  const number = (at: number) =>
    at + 4 <= 16 + length && at + 4 <= record.length ? view.getUint32(at) : none;
  const charset = charsetOf(number(28)) ?? "utf-8";
  const title = record.subarray(number(84), number(84) + number(88));
  return {
    view,
    number,
    version: isOldest ? 0 : number(36),
    charset,
    facts: number(128) & 0x40 ? readFacts(record.subarray(16 + length)) : new Map(),
    title: new TextDecoder(charset).decode(title),
  };
}

function readFacts(bytes: Uint8Array): Map<number, Uint8Array[]> {
  const facts = new Map<number, Uint8Array[]>();
  const view = viewOf(bytes);
  if (magicOf(bytes) !== "EXTH") return facts;
  let at = 12;
  for (let left = view.getUint32(8); left > 0 && at + 8 <= bytes.length; left--) {
    const type = view.getUint32(at);
    const length = Math.max(8, view.getUint32(at + 4));
    facts.set(type, [...(facts.get(type) ?? []), bytes.subarray(at + 8, at + length)]);
    at += length;
  }
  return facts;
}

function readText(
  header: MobiHeader,
  record: (index: number) => Uint8Array,
  recordCount: number,
): Uint8Array {
  const packing = header.view.getUint16(0);
  const unpack =
    packing === 17480
      ? unpackDictionary(
          Array.from({ length: Math.min(header.number(116), recordCount) }, (_, i) =>
            record(header.number(112) + i),
          ),
        )
      : packing === 2
        ? unpackPairs
        : (part: Uint8Array) => part;
  const extras = header.number(240) === none ? 0 : header.number(240);
  const parts: Uint8Array[] = [];
  for (let i = 1; i <= header.view.getUint16(8); i++) parts.push(unpack(withoutExtras(record(i), extras)));
  return join(parts);
}

/** Removes the trailing entries of a text record, each of which ends with its length. */
function withoutExtras(record: Uint8Array, flags: number): Uint8Array {
  let end = record.length;
  for (let kinds = flags >>> 1; kinds; kinds >>>= 1) {
    if (!(kinds & 1)) continue;
    let length = 0;
    for (const byte of record.subarray(Math.max(0, end - 4), end)) {
      length = byte & 0x80 ? byte & 0x7f : (length << 7) | byte;
    }
    end -= length;
  }
  // The rest of a multi-byte character, which the next record repeats.
  if (flags & 1) end -= ((record[end - 1] ?? 0) & 3) + 1;
  return record.subarray(0, Math.max(0, end));
}

export function join(parts: Uint8Array[]): Uint8Array<ArrayBuffer> {
  const whole = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let at = 0;
  for (const part of parts) {
    whole.set(part, at);
    at += part.length;
  }
  return whole;
}
