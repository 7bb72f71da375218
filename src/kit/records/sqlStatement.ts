// The record tables: their columns, their SQL statements, and the conversion between records and rows. Database files
// are synced between devices, so columns, their order and their types must not change.

import { withShortTexts } from "../text/bookTexts";
import { parseJson } from "../util/json";
import type { TableName } from "./databaseList";
import type { Book, Bookmark, Note, PluginRecord, RecordDate, WordRecord } from "./records";

interface Records {
  books: Book;
  notes: Note;
  bookmarks: Bookmark;
  plugins: PluginRecord;
  words: WordRecord;
}

/**
 * Record types by table name. Each table also has an alias ("temp-NAME"), under which a caller can keep a second,
 * temporary database of it. An alias's statements use the real table's name.
 */
export type TableRecords = WithAliases<Records>;

export type SqlValue = string | number | null;
/** Parameters for an INSERT: a value for each column. */
export type BindableRow = Record<string, SqlValue>;
/** A row from a query. Columns may be missing if the database came from another device. */
export type StoredRow = Readonly<Record<string, unknown>>;

type Column = readonly [name: string, type: string];

const columns: Record<TableName, readonly Column[]> = {
  books: [
    ["key", "text"],
    ["name", "text"],
    ["author", "text"],
    ["description", "text"],
    ["md5", "text"],
    ["cover", "text"],
    ["format", "text"],
    ["publisher", "text"],
    ["size", "integer"],
    ["page", "integer"],
    ["path", "text"],
    ["charset", "text"],
    ["published", "text"],
    ["modified", "text"],
    ["identifier", "text"],
    ["language", "text"],
    ["subject", "text"],
    ["rights", "text"],
    ["isbn", "text"],
    ["layout", "text"],
  ],
  notes: [
    ["key", "text"],
    ["bookKey", "text"],
    ["date", "object"],
    ["chapter", "text"],
    ["chapterIndex", "integer"],
    ["text", "text"],
    ["cfi", "text"],
    ["range", "text"],
    ["notes", "text"],
    ["percentage", "text"],
    ["color", "integer"],
    ["tag", "array"],
  ],
  bookmarks: [
    ["key", "text"],
    ["bookKey", "text"],
    ["cfi", "text"],
    ["label", "text"],
    ["percentage", "text"],
    ["chapter", "text"],
  ],
  plugins: [
    ["key", "text"],
    ["type", "text"],
    ["displayName", "text"],
    ["icon", "text"],
    ["version", "text"],
    ["config", "object"],
    ["autoValue", "string"],
    ["langList", "text"],
    ["voiceList", "text"],
    ["scriptSHA256", "text"],
    ["script", "text"],
  ],
  words: [
    ["key", "text"],
    ["bookKey", "text"],
    ["date", "object"],
    ["word", "text"],
    ["sentence", "text"],
    ["chapter", "text"],
  ],
};

// Columns that were added later and are missing in older databases.
const lateColumns = {
  books: ["published", "modified", "identifier", "language", "subject", "rights", "isbn", "layout"],
  words: ["sentence"],
} as const;

function columnNames(table: TableName): string[] {
  return columns[table].map(([name]) => name);
}

function createTable(table: TableName): string {
  const definitions = columns[table].map(
    ([name, type]) => `"${name}" ${type}${name === "key" ? " PRIMARY KEY" : ""}`,
  );
  return `CREATE TABLE IF NOT EXISTS "${table}" (${definitions.join(", ")})`;
}

function migrate(table: keyof typeof lateColumns): string[] {
  return lateColumns[table].map((name) => `ALTER TABLE ${table} ADD COLUMN "${name}" text`);
}

function save(table: TableName): string {
  const names = columnNames(table);
  return `INSERT OR REPLACE INTO ${table} (${names.join(", ")}) VALUES (${names.map((name) => `@${name}`).join(", ")})`;
}

function saveMany(table: TableName): string {
  const names = columnNames(table);
  const values = names.map((name) => `json_extract(value, '$.${name}')`);
  return `INSERT OR REPLACE INTO ${table} (${names.join(", ")}) SELECT ${values.join(", ")} FROM json_each(?)`;
}

function update(table: TableName): string {
  const names = columnNames(table).filter((name) => name !== "key");
  return `UPDATE ${table} SET ${names.map((name) => `${name} = @${name}`).join(", ")} WHERE key = @key`;
}

function bookKeyColumn(table: TableName): string {
  return table === "books" ? "key" : "bookKey";
}

// A list of keys is bound as a single JSON parameter. With a placeholder for each key, SQLite takes seconds for a few
// thousand keys and fails above 16,000.
function getByKeys(table: TableName): string {
  return (
    `SELECT ${table}.* FROM json_each(?) AS wanted JOIN ${table} ON ${table}.key = wanted.value ` +
    `GROUP BY ${table}.key ORDER BY MIN(wanted.key)`
  );
}

function getByBookKey(table: TableName): string {
  return `SELECT * FROM ${table} WHERE ${bookKeyColumn(table)} = ?`;
}

function getByBookKeys(table: TableName): string {
  return `SELECT * FROM ${table} WHERE ${bookKeyColumn(table)} IN (SELECT value FROM json_each(?))`;
}

/** Returns null if the request has an unknown column or an invalid page; the caller then returns no rows. */
function getWithSortAndPage(table: TableName) {
  return (column: string, direction: string, limit: number, offset: number): string | null => {
    const isSound =
      columnNames(table).includes(column) &&
      (direction === "ASC" || direction === "DESC") &&
      Number.isSafeInteger(limit) &&
      Number.isSafeInteger(offset);
    return isSound ? `SELECT * FROM ${table} ORDER BY "${column}" ${direction} LIMIT ? OFFSET ?` : null;
  };
}

// Conversion between rows and records

function toRow(table: TableName, record: object): BindableRow {
  const fields = new Map<string, unknown>(Object.entries(record));
  const row: BindableRow = {};
  for (const name of columnNames(table)) {
    const value = fields.get(name) ?? null;
    row[name] =
      typeof value === "string" || typeof value === "number" ? value : value && JSON.stringify(value);
  }
  return row;
}

function bookToRow(book: Book): BindableRow {
  const row = toRow("books", book);
  row.page ||= 0;
  for (const name of lateColumns.books) {
    if (typeof row[name] !== "string") row[name] = "";
  }
  return row;
}

const text = (value: unknown): string => (value === null || value === undefined ? "" : String(value));
const integer = (value: unknown): number => Number(value) || 0;

/** Undefined for invalid JSON, so that one damaged value does not lose the whole result. */
const parsed = (value: unknown): unknown => (typeof value === "string" ? parseJson(value) : undefined);

function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

function parsedDate(value: unknown): RecordDate {
  const date = parsed(value);
  const fields = isObject(date) ? date : {};
  return { year: integer(fields.year), month: integer(fields.month), day: integer(fields.day) };
}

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

// Statements and conversions by table

type WithAliases<Map> = Map & { [Name in keyof Map & string as `temp-${Name}`]: Map[Name] };

/** Adds each entry a second time under its alias, "temp-NAME". */
function addTableAliases<Map extends object>(map: Map): WithAliases<Map> {
  const aliases = Object.entries(map).map(([name, entry]) => [`temp-${name}`, entry]);
  return Object.assign({}, map, Object.fromEntries(aliases));
}

function forTables<Entry>(build: (table: TableName) => Entry) {
  return addTableAliases({ plugins: build("plugins"), books: build("books"), ...forTablesOfBooks(build) });
}

function forTablesOfBooks<Entry>(build: (table: TableName) => Entry) {
  return { notes: build("notes"), bookmarks: build("bookmarks"), words: build("words") };
}

const jsonToSqlite: { [Table in TableName]: (record: Records[Table]) => BindableRow } = {
  books: bookToRow,
  notes: (note) => toRow("notes", note),
  bookmarks: (bookmark) => toRow("bookmarks", bookmark),
  plugins: (plugin) => toRow("plugins", { ...plugin, autoValue: plugin.autoValue || null }),
  words: (word) => toRow("words", { ...word, sentence: word.sentence ?? "" }),
};

const sqliteToJson: { [Table in TableName]: (row: StoredRow) => Records[Table] } = {
  books: rowToBook,
  notes: rowToNote,
  bookmarks: rowToBookmark,
  plugins: rowToPlugin,
  words: rowToWord,
};

// Mapped types, so that generic code for any table gets that table's record type.
const toRows: { [Table in keyof TableRecords]: (record: TableRecords[Table]) => BindableRow } =
  addTableAliases(jsonToSqlite);
const toRecords: { [Table in keyof TableRecords]: (row: StoredRow) => TableRecords[Table] } =
  addTableAliases(sqliteToJson);

export const SqlStatement = {
  sqlStatement: {
    createTableStatement: forTables(createTable),
    /** Fails if the column exists already, which is expected. */
    migrateStatement: addTableAliases({ books: migrate("books"), words: migrate("words") }),
    getAllStatement: forTables((table) => `SELECT * FROM ${table}`),
    getPagedStatement: forTables((table) => `SELECT * FROM ${table} LIMIT ? OFFSET ?`),
    getCountStatement: forTables((table) => `SELECT COUNT(*) as count FROM ${table}`),
    saveStatement: forTables(save),
    /** Takes one parameter: the rows as a JSON array. */
    saveManyStatement: forTables(saveMany),
    /** Takes one parameter: the keys as a JSON array. */
    deleteManyStatement: forTables(
      (table) => `DELETE FROM ${table} WHERE key IN (SELECT value FROM json_each(?))`,
    ),
    updateStatement: forTables(update),
    deleteStatement: forTables((table) => `DELETE FROM ${table} WHERE key = ?`),
    deleteAllStatement: forTables((table) => `DELETE FROM ${table}`),
    dropStatement: forTables((table) => `DROP TABLE IF EXISTS ${table}`),
    getStatement: forTables((table) => `SELECT * FROM ${table} WHERE key = ?`),
    getKeysStatement: forTables((table) => `SELECT key FROM ${table}`),
    getByBookKeyStatement: addTableAliases({
      books: getByBookKey("books"),
      ...forTablesOfBooks(getByBookKey),
    }),
    /** Takes one parameter: the book keys as a JSON array. */
    getByBookKeysStatement: addTableAliases({
      books: getByBookKeys("books"),
      ...forTablesOfBooks(getByBookKeys),
    }),
    deleteByBookKeyStatement: addTableAliases(
      forTablesOfBooks((table) => `DELETE FROM ${table} WHERE bookKey = ?`),
    ),
    /** Takes one parameter: the keys as a JSON array. The rows are returned in the order of the keys. */
    getByKeysStatement: forTables(getByKeys),
    getWithSortAndPageStatement: forTables(getWithSortAndPage),
  },

  jsonToSqlite: toRows,
  sqliteToJson: toRecords,
};
