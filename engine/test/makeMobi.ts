// Creates small MOBI files: the older format with a single HTML text, and the newer one with fragments.

type Bytes = Uint8Array;

export interface MadeMobi {
  /** Metadata by record type: 100 author, 503 title, 201 cover picture. */
  facts?: Record<number, string | number>;
  text: string;
  pictures?: Bytes[];
  /**
   * Only sets the field in the header; the text itself stays readable.
   */
  isLocked?: boolean;
  later?: {
    /** Documents in the text: a skeleton, and a fragment after it that is inserted at an offset. */
    documents: { start: number; skeleton: number; insert: number; fragment: number }[];
    /** Start of the style sheet. */
    sheet: number;
    /**
     * A label gets a slot of 32 bytes that starts with its length, so it may take at most 31 bytes
     * in UTF-8.
     */
    contents: { label: string; document: number; offset: number }[];
  };
}

export function makeMobi(book: MadeMobi): Bytes {
  const { pictures = [], later } = book;
  const text = bytesOf(book.text);
  const texts: Bytes[] = [];
  // The cut is made by bytes, so a character of several bytes may be split between two records.
  // 10000 bytes give records of 4096, 4096 and 1808.
  for (let at = 0; at < text.length; at += 4096) texts.push(text.subarray(at, at + 4096));
  // The empty record holds the place of the header, which can only be made once the numbers of the
  // other records are known. The text thus starts at record 1.
  const records = [new Uint8Array(), ...texts];
  // Returns the number of the first record added: with 3 records before, adding two makes `push`
  // return 5, and 5 - 2 is 3.
  const add = (...more: Bytes[]) => records.push(...more) - more.length;
  const none = 0xffffffff;
  let tables = { skeletons: none, fragments: none, flows: none, contents: none };
  if (later) {
    const { documents, contents, sheet } = later;
    // A fragment is named by the place in the whole text where it is inserted, in ten digits:
    // start 0 and insert 120 give `0000000120`.
    const places = documents.map(({ start, insert }) => String(start + insert).padStart(10, "0"));
    tables = {
      skeletons: add(
        ...index(
          documents.map(({ start, skeleton }, i) => ({ name: `SKEL${i}`, 1: [1], 6: [start, skeleton] })),
        ),
      ),
      fragments: add(...index(documents.map(({ fragment }, i) => ({ name: places[i], 6: [0, fragment] })))),
      flows: add(concat("FDST", u32(12, 2, 0, sheet, sheet, text.length))),
      contents: add(
        ...index(
          contents.map(({ document, offset }, i) => ({ name: `${i}`, 3: [i * 32], 6: [document, offset] })),
          concat(...contents.map(({ label }) => padded(concat([bytesOf(label).length | 0x80], label), 32))),
        ),
      ),
    };
  }
  // Without pictures this is the number after the last record.
  const firstPicture = add(...pictures);

  const facts = Object.entries(book.facts ?? {}).map(([type, value]) => {
    // A number takes four bytes. The length written before the content includes the eight bytes of
    // type and length, so a name of three letters is stored with 11.
    const content = typeof value === "number" ? u32(value) : bytesOf(value);
    return concat(u32(Number(type), content.length + 8), content);
  });
  const head = new Uint8Array(16 + 264);
  const view = new DataView(head.buffer);
  view.setUint16(0, 1);
  view.setUint16(8, texts.length);
  view.setUint16(12, book.isLocked ? 2 : 0);
  head.set(bytesOf("MOBI"), 16);
  // Offsets count from the start of the record, including the 16 bytes before `MOBI`. 65001 is the
  // code page of UTF-8, which `bytesOf` writes. In the older format the four table numbers stay at
  // `none`.
  const numbers: [number, number][] = [
    [20, 264],
    [28, 65001],
    [36, later ? 8 : 6],
    [108, firstPicture],
    [128, 0x40],
    [192, tables.flows],
    [244, tables.contents],
    [248, tables.fragments],
    [252, tables.skeletons],
  ];
  for (const [at, value] of numbers) view.setUint32(at, value);
  // `concat` copies the head, so its fields must be set before this.
  records[0] = concat(head, "EXTH", u32(12, facts.length), ...facts);
  return container(records);
}

function container(records: Bytes[]): Bytes {
  const head = padded(new Uint8Array(60), 78);
  head.set(bytesOf("BOOKMOBI"), 60);
  new DataView(head.buffer).setUint16(76, records.length);
  // The records follow 78 bytes of head and eight bytes for each record: with three records the
  // first one is at 102.
  let at = 78 + records.length * 8;
  const offsets = records.map((record) => {
    const offset = u32(at, 0);
    at += record.length;
    return offset;
  });
  return concat(head, ...offsets, ...records);
}

type Entry = { name?: string } & Record<number, number[]>;

/** An index table: its header, its entries, and their strings. */
function index(entries: Entry[], labels?: Bytes): Bytes[] {
  const kinds = [1, 3, 6];
  // Four bytes describe a kind: its number, how many values an entry has of it, its bit in the
  // entry's presence byte, and an end mark that only the closing group sets.
  const tags = kinds.flatMap((kind, i) => [kind, kind === 6 ? 2 : 1, 1 << i, 0]);
  const head = padded(concat("INDX", u32(64)), 64);
  new DataView(head.buffer).setUint32(24, 1);
  new DataView(head.buffer).setUint32(52, labels ? 1 : 0);
  const made = entries.map((entry) => {
    // An entry with kinds 3 and 6 gets 2 | 4 = 6.
    const present = kinds.map((kind, i) => (entry[kind] ? 1 << i : 0)).reduce((a, b) => a | b);
    // The values carry no kind of their own, so they must follow in the order of `kinds`.
    const values = kinds.flatMap((kind) => entry[kind] ?? []).flatMap(variable);
    return concat([entry.name?.length ?? 0], entry.name ?? "", [present], values);
  });
  const content = concat(...made);
  const list = padded(concat("INDX", u32(64)), 64);
  new DataView(list.buffer).setUint32(20, 64 + content.length);
  new DataView(list.buffer).setUint32(24, entries.length);
  // Entries start after the 64 bytes of the header. Their offsets have two bytes, so they must
  // stay below 65536.
  let at = 64;
  const offsets = made.flatMap((entry) => {
    const offset = [at >> 8, at & 0xff];
    at += entry.length;
    return offset;
  });
  const kindTable = concat("TAGX", u32(12 + tags.length + 4, 1), tags, [0, 0, 0, 1]);
  return [concat(head, kindTable), concat(list, content, "IDXT", offsets), ...(labels ? [labels] : [])];
}

function variable(value: number): number[] {
  // Seven bits a byte, the highest first, and the top bit marks the last byte: 200 becomes 0x01
  // 0xC8. A negative value would never shift down to 0, and the loop would not end.
  const bytes = [(value & 0x7f) | 0x80];
  for (let rest = value >> 7; rest; rest >>= 7) bytes.unshift(rest & 0x7f);
  return bytes;
}

export function u32(...values: number[]): Bytes {
  const bytes = new Uint8Array(values.length * 4);
  for (const [i, value] of values.entries()) new DataView(bytes.buffer).setUint32(i * 4, value);
  return bytes;
}

export function concat(...parts: (Bytes | string | number[])[]): Bytes {
  return Uint8Array.from(parts.flatMap((part) => [...(typeof part === "string" ? bytesOf(part) : part)]));
}

function padded(bytes: Bytes, length: number): Bytes {
  // The rest stays zero. Bytes longer than `length` make `set` throw.
  const whole = new Uint8Array(length);
  whole.set(bytes);
  return whole;
}

export function bytesOf(text: string): Bytes {
  return new TextEncoder().encode(text);
}
