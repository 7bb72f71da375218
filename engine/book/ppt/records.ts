// The record types of PowerPoint files.

import { type ArtRecord, recordsIn, viewOf } from "../office/officeArt";

/**
 * Types from 0xf000 belong to the drawing. ppt95.ts also uses some of the lower numbers, but reads
 * the record headers in its own way.
 */
export const types = {
  documentFacts: 1001,
  slide: 1006,
  slideFacts: 1007,
  environment: 1010,
  slideEntry: 1011,
  master: 1016,
  drawing: 1036,
  colorScheme: 2032,
  placeholder: 3011,
  textReference: 3998,
  textHeader: 3999,
  wideText: 4000,
  textFormats: 4001,
  masterFormats: 4003,
  ruler: 4006,
  narrowText: 4008,
  numbering: 4012,
  laterOutline: 4014,
  font: 4023,
  string: 4026,
  linkNumber: 4051,
  link: 4055,
  slideNumberField: 4056,
  footers: 4057,
  footerFacts: 4058,
  linkRange: 4063,
  slideList: 4080,
  action: 4083,
  userEdit: 4085,
  dateField: 4087,
  footerDateField: 4088,
  headerField: 4089,
  footerField: 4090,
  laterData: 5003,
  pictureStore: 0xf001,
  shapes: 0xf002,
  group: 0xf003,
  shape: 0xf004,
  groupBox: 0xf009,
  shapeFacts: 0xf00a,
  properties: 0xf00b,
  textBox: 0xf00d,
  boxInGroup: 0xf00f,
  boxOnSlide: 0xf010,
  slideData: 0xf011,
};

export type Maybe = ArtRecord | undefined;

/**
 * One shared empty array stands in for the data of missing records, so their numbers read as 0 and
 * their lists as empty.
 */
const nothing = new Uint8Array();
export const dataOf = (record: Maybe) => record?.data ?? nothing;

/**
 * Looks at direct children only, so a deeper record is reached by one call per level, as in
 * `first(first(page, …), …)`.
 */
export function inner(parent: Maybe, type?: number): ArtRecord[] {
  return [...recordsIn(dataOf(parent))].filter((record) => type === undefined || record.type === type);
}

export function first(parent: Maybe, type: number, instance?: number): Maybe {
  return inner(parent, type).find((record) => instance === undefined || record.instance === instance);
}

/** Reads signed numbers one after the other; past the end they are 0. */
export class Fields {
  readonly #view: DataView;

  constructor(
    bytes: Uint8Array,
    public at = 0,
  ) {
    this.#view = viewOf(bytes);
  }

  get isAtEnd(): boolean {
    return this.at >= this.#view.byteLength;
  }

  short(): number {
    this.at += 2;
    // The position advances even past the end, so a loop that waits for `isAtEnd` still finishes
    // on truncated data.
    return this.at > this.#view.byteLength ? 0 : this.#view.getInt16(this.at - 2, true);
  }

  long(): number {
    // The low half is masked, since a negative one would set all the upper bits: ff ff 01 00 must
    // give 0x1ffff, not −1.
    return (this.short() & 0xffff) | (this.short() << 16);
  }
}

export const shortAt = (record: Maybe, at = 0) => new Fields(dataOf(record), at).short();
export const longAt = (record: Maybe, at = 0) => new Fields(dataOf(record), at).long();

/**
 * A byte order mark is kept as a character; dropping it would shift the positions that formats and
 * links refer to.
 */
const utf16 = new TextDecoder("utf-16le", { ignoreBOM: true });
export const wideText = (bytes: Uint8Array = nothing) => utf16.decode(bytes);
/**
 * Names are cut at the first null character, as a fixed-size field may hold leftovers after it.
 */
export const nameIn = (bytes?: Uint8Array) => wideText(bytes).split("\0")[0] ?? "";

/** Coordinates are in units of 1/576 inch. */
export const pixels = (length: number) => length / 6;
