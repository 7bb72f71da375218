// Converts between records and the rows of their tables.

import { withShortTexts } from "../text/bookTexts";
import { parseJson } from "../util/json";
import type { TableName } from "./databaseList";
import type { Book, Bookmark, Note, PluginRecord, RecordDate, WordRecord } from "./records";
import { columnNames, lateColumns } from "./tableColumns";

/**
 * Ties each table name to its record type. Both converter maps at the end are typed through it, so
 * a table without a converter, or with one for another record type, does not compile.
 */
export interface Records {
  books: Book;
  notes: Note;
  bookmarks: Bookmark;
  plugins: PluginRecord;
  words: WordRecord;
}

export type SqlValue = string | number | null;
/** Parameters for an INSERT: a value for each column. */
export type BindableRow = Record<string, SqlValue>;
/** A row from a query. Columns may be missing if the database came from another device. */
export type StoredRow = Readonly<Record<string, unknown>>;

/**
 * Walks the table's columns and not the record's fields, so a field without a column is dropped
 * and a column without a field becomes null. Strings and numbers pass as they are; objects and
 * lists become JSON text, so the tags ["a", "b"] are bound as '["a","b"]'.
 */
function toRow(table: TableName, record: object): BindableRow {
  const fields = new Map<string, unknown>(Object.entries(record));
  const row: BindableRow = {};
  for (const name of columnNames(table)) {
    const value = fields.get(name) ?? null;
    // The `&&` lets null through as SQL NULL. Passed to `JSON.stringify`, it would be stored as
    // the text "null".
    row[name] =
      typeof value === "string" || typeof value === "number" ? value : value && JSON.stringify(value);
  }
  return row;
}

/**
 * Corrects what `toRow` leaves open for books from elsewhere. A missing page becomes 0, and a late
 * column that holds no string becomes "", so an `isbn` given as the number 978 is stored empty and
 * not as "978". The other columns stay null if their field is missing.
 */
function bookToRow(book: Book): BindableRow {
  const row = toRow("books", book);
  row.page ||= 0;
  for (const name of lateColumns.books) {
    if (typeof row[name] !== "string") row[name] = "";
  }
  return row;
}

const text = (value: unknown): string => (value === null || value === undefined ? "" : String(value));
/**
 * Text that is no number gives NaN, which `||` turns into 0, as it does for null and undefined.
 * "12" becomes 12.
 */
const integer = (value: unknown): number => Number(value) || 0;

/** Undefined for invalid JSON, so that one damaged value does not lose the whole result. */
const parsed = (value: unknown): unknown => (typeof value === "string" ? parseJson(value) : undefined);

/**
 * `typeof` also gives "object" for null and for lists, so both have to be ruled out before fields
 * are read by name.
 */
function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/**
 * Damaged JSON, a list or a missing column gives a date of zeros. A partial date keeps what it
 * has: '{"year":2024}' becomes year 2024, month 0, day 0.
 */
function parsedDate(value: unknown): RecordDate {
  const date = parsed(value);
  const fields = isObject(date) ? date : {};
  return { year: integer(fields.year), month: integer(fields.month), day: integer(fields.day) };
}

/**
 * Converts each column on its own, so a row from an older table without the late columns still
 * gives a complete book with "" in their place.
 */
function rowToBook(row: StoredRow): Book {
  return withShortTexts({
    key: text(row.key),
    name: text(row.name),
    author: text(row.author),
    description: text(row.description),
    md5: text(row.md5),
    cover: text(row.cover),
    format: text(row.format),
    publisher: text(row.publisher),
    size: integer(row.size),
    page: integer(row.page),
    path: text(row.path),
    charset: text(row.charset),
    published: text(row.published),
    modified: text(row.modified),
    identifier: text(row.identifier),
    language: text(row.language),
    subject: text(row.subject),
    rights: text(row.rights),
    isbn: text(row.isbn),
    layout: text(row.layout),
  });
}

function rowToNote(row: StoredRow): Note {
  const tag = parsed(row.tag);
  return {
    key: text(row.key),
    bookKey: text(row.bookKey),
    date: parsedDate(row.date),
    chapter: text(row.chapter),
    chapterIndex: integer(row.chapterIndex),
    text: text(row.text),
    cfi: text(row.cfi),
    range: text(row.range),
    notes: text(row.notes),
    percentage: text(row.percentage),
    color: typeof row.color === "number" ? row.color : text(row.color),
    tag: Array.isArray(tag) ? tag.map(text) : [],
  };
}

function rowToBookmark(row: StoredRow): Bookmark {
  return {
    key: text(row.key),
    bookKey: text(row.bookKey),
    cfi: text(row.cfi),
    label: text(row.label),
    percentage: text(row.percentage),
    chapter: text(row.chapter),
  };
}

/**
 * Optional fields are left out, not set to undefined, when their column is null, empty or damaged.
 * An empty list is truthy and therefore stays: "[]" is read as [].
 */
function rowToPlugin(row: StoredRow): PluginRecord {
  const config = parsed(row.config);
  const langList = parsed(row.langList);
  const voiceList = parsed(row.voiceList);
  return {
    key: text(row.key),
    type: text(row.type),
    displayName: text(row.displayName),
    icon: text(row.icon),
    version: text(row.version),
    config: isObject(config) ? config : {},
    ...(row.autoValue ? { autoValue: text(row.autoValue) } : {}),
    ...(langList ? { langList } : {}),
    ...(voiceList ? { voiceList } : {}),
    scriptSHA256: text(row.scriptSHA256),
    script: text(row.script),
  };
}

function rowToWord(row: StoredRow): WordRecord {
  return {
    key: text(row.key),
    bookKey: text(row.bookKey),
    date: parsedDate(row.date),
    word: text(row.word),
    sentence: text(row.sentence),
    chapter: text(row.chapter),
  };
}

export const jsonToSqlite: { [Table in TableName]: (record: Records[Table]) => BindableRow } = {
  books: bookToRow,
  notes: (note) => toRow("notes", note),
  bookmarks: (bookmark) => toRow("bookmarks", bookmark),
  // An empty `autoValue` is stored as null, so after reading it cannot be told from a missing one.
  // The spread makes a copy, which leaves the caller's record unchanged.
  plugins: (plugin) => toRow("plugins", { ...plugin, autoValue: plugin.autoValue || null }),
  words: (word) => toRow("words", { ...word, sentence: word.sentence ?? "" }),
};

export const sqliteToJson: { [Table in TableName]: (row: StoredRow) => Records[Table] } = {
  books: rowToBook,
  notes: rowToNote,
  bookmarks: rowToBookmark,
  plugins: rowToPlugin,
  words: rowToWord,
};
