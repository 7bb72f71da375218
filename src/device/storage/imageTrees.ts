// Follows the trees of a database file before SQLite gets it. In a file from a drive or a backup they can lead to the
// same pages again and again, and SQLite would go around in them without an end while the screen stands still: it reads
// the schema and its statistics before any check of its own.

/** Of the schema. The app's files have two, with less than a thousand bytes. */
const MOST_SCHEMA_ROWS = 100;
const MOST_SCHEMA_BYTES = 100_000;
/**
 * For a table from outside. A row of nothing has seven bytes in the file and almost a thousand in the app, which would end.
 * Ten times as many as very large libraries have.
 */
const MOST_ROWS = 500_000;
/** SQLite itself goes no deeper. */
const DEEPEST = 20;

const TABLE_BRANCH = 5;
const TABLE_LEAF = 13;
const INDEX_BRANCH = 2;
const INDEX_LEAF = 10;

/**
 * Throws unless each page belongs to one place of one tree, and no table has more rows. What they hold is for SQLite to
 * check.
 */
export function checkTrees(image: Uint8Array): void {
  // SQLite takes an empty file for a new database, and refuses other short ones.
  if (image.length < 512) return;
  const trees = new Trees(image);
  const schema: Uint8Array[] = [];
  trees.follow(1, schema);
  for (const row of schema) trees.follow(rootIn(row));
}

class Trees {
  private readonly view: DataView;
  private readonly pageSize: number;
  /** The bytes of a page that hold data. */
  private readonly usable: number;
  /** By a page's number, whether it was met. */
  private readonly met: Uint8Array;
  private readonly ahead: { page: number; depth: number }[] = [];
  private rows = 0;

  constructor(private readonly image: Uint8Array) {
    this.view = new DataView(image.buffer, image.byteOffset, image.byteLength);
    const size = this.view.getUint16(16);
    this.pageSize = size === 1 ? 65_536 : size;
    this.usable = this.pageSize - this.view.getUint8(20);
    if (this.usable < 480) refuse("its pages are too small");
    this.met = new Uint8Array(Math.floor(image.length / this.pageSize) + 1);
  }

  /** Puts the rows into `schema`, if it is given. */
  follow(root: number, schema?: Uint8Array[]): void {
    this.rows = 0;
    this.ahead.push({ page: root, depth: 1 });
    for (let next = this.ahead.pop(); next; next = this.ahead.pop()) {
      if (next.depth > DEEPEST) refuse("a tree is too deep");
      this.readPage(next.page, next.depth, schema);
    }
  }

  private readPage(page: number, depth: number, schema?: Uint8Array[]): void {
    const { view } = this;
    const start = this.meet(page);
    const head = page === 1 ? start + 100 : start;
    const type = view.getUint8(head);
    const isBranch = type === TABLE_BRANCH || type === INDEX_BRANCH;
    if (!isBranch && type !== TABLE_LEAF && type !== INDEX_LEAF) refuse("a page is of no kind");
    const lead = (at: number) => this.ahead.push({ page: view.getUint32(at), depth: depth + 1 });
    if (isBranch) lead(head + 8);
    const places = head + (isBranch ? 12 : 8);
    const endOfPlaces = places + 2 * view.getUint16(head + 3);
    const end = start + this.usable;
    let room = end - endOfPlaces;
    for (let place = places; place < endOfPlaces; place += 2) {
      const cell = start + view.getUint16(place);
      if (isBranch) lead(cell);
      const at = isBranch ? cell + 4 : cell;
      const after = type === TABLE_BRANCH ? afterNumber(view, at) : this.readRow(at, type, schema);
      if (after > end) refuse("a row leaves its page");
      room -= after - cell;
      // Rows that share their bytes could be far more than the file has room for.
      if (room < 0) refuse("rows overlap");
    }
  }

  /** Answers where the part ends that is on the row's page; the rest lies on pages of its own. */
  private readRow(at: number, type: number, schema?: Uint8Array[]): number {
    const { view, usable } = this;
    if (++this.rows > MOST_ROWS) refuse("a table has too many rows");
    const length = numberAt(view, at);
    if (length > view.byteLength) refuse("a row is too long");
    const afterLength = afterNumber(view, at);
    const start = type === TABLE_LEAF ? afterNumber(view, afterLength) : afterLength;
    const here = this.lengthOnPage(length, type === TABLE_LEAF);
    const row = schema && this.newRow(schema, length);
    row?.set(this.image.subarray(start, start + here));
    let link = start + here;
    for (let done = here; done < length; done += usable - 4) {
      link = this.meet(view.getUint32(link));
      row?.set(this.image.subarray(link + 4, link + 4 + Math.min(length - done, usable - 4)), done);
    }
    return here < length ? start + here + 4 : start + here;
  }

  private newRow(schema: Uint8Array[], length: number): Uint8Array {
    const row = new Uint8Array(length);
    schema.push(row);
    const bytes = schema.reduce((sum, { length }) => sum + length, 0);
    if (schema.length > MOST_SCHEMA_ROWS || bytes > MOST_SCHEMA_BYTES) refuse("its schema is too large");
    return row;
  }

  /** By the rules of the file format. */
  private lengthOnPage(length: number, isInTable: boolean): number {
    const { usable } = this;
    const share = (part: number) => Math.floor(((usable - 12) * part) / 255) - 23;
    const most = isInTable ? usable - 35 : share(64);
    if (length <= most) return length;
    const least = share(32);
    const fitting = least + ((length - least) % (usable - 4));
    return fitting <= most ? fitting : least;
  }

  /** Answers where the page begins. */
  private meet(page: number): number {
    if (page === 0 || page >= this.met.length) refuse("a page is missing");
    if (this.met[page]) refuse("a page has two places");
    this.met[page] = 1;
    return (page - 1) * this.pageSize;
  }
}

/** The first page of a table or index, from its row in the schema: the fourth value, after three texts. */
function rootIn(row: Uint8Array): number {
  const view = new DataView(row.buffer);
  let type = afterNumber(view, 0);
  let value = numberAt(view, 0);
  for (let column = 0; column < 3; column++) {
    const kind = numberAt(view, type);
    value += kind < 12 ? (sizes[kind] ?? 0) : Math.floor((kind - 12) / 2);
    type = afterNumber(view, type);
  }
  const size = sizes[numberAt(view, type)];
  // SQLite would also take a number that is written as a text.
  if (!size) refuse("a table has no first page");
  let root = 0;
  for (let at = 0; at < size; at++) root = root * 256 + view.getUint8(value + at);
  return root;
}

/** Bytes of a whole number, by its type. */
const sizes: Record<number, number> = { 1: 1, 2: 2, 3: 3, 4: 4, 5: 6, 6: 8 };

/** Seven bits in each byte, and the last one is below 128. The ninth would have eight, but no length is that large. */
function numberAt(view: DataView, at: number): number {
  let number = 0;
  for (let place = at; place < at + 8; place++) {
    const byte = view.getUint8(place);
    number = number * 128 + (byte % 128);
    if (byte < 128) return number;
  }
  return refuse("a row is too long");
}

function afterNumber(view: DataView, at: number): number {
  let place = at;
  while (place < at + 8 && view.getUint8(place) >= 128) place++;
  return place + 1;
}

function refuse(reason: string): never {
  throw new Error(`The database is damaged: ${reason}`);
}
