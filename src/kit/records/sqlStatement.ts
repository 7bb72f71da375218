// The SQL statements of the record tables and the conversions of their rows, each by the name of the table.

import type { TableName } from "./databaseList";
import { type BindableRow, jsonToSqlite, type Records, type StoredRow, sqliteToJson } from "./recordRows";
import { columnNames, columns, lateColumns } from "./tableColumns";

/**
 * Record types by table name. Each table also has an alias ("temp-NAME"), under which a caller can keep a second,
 * temporary database of it. An alias's statements use the real table's name.
 */
export type TableRecords = WithAliases<Records>;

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
