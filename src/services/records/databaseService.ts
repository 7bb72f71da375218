// Reads and writes the library's records.
//
// Writes return whether they succeeded, and only successful ones are added to the sync journal. Reads return an empty
// result if a table cannot be opened, so check `getConnection` before you delete or upload anything because a record is
// missing.

import type { Parameters, Row, SqlValue } from "@/device/storage/database";
import type { TableName } from "@/kit/records/databaseList";
import { keysApart } from "@/kit/records/recordKey";
import { SqlStatement, type TableRecords } from "@/kit/records/sqlStatement";
import { ConfigService, type SyncRecord, type SyncRecordKey } from "@/kit/settings/configService";
import { yieldToScreen } from "@/kit/util/inSlices";
import {
  closeConnection,
  connect,
  createSerializedDatabase,
  dropDatabase,
  dumpDatabase,
  keysOf,
  named,
  openTables,
} from "./tables";

type BookTable = "notes" | "bookmarks" | "words";
type Operation = "save" | "update" | "delete";

const KEY_BATCH_SIZE = 5_000;

const { sqlStatement, jsonToSqlite, sqliteToJson } = SqlStatement;
const pendingWrites = new Set<Promise<boolean>>();

export const DatabaseService = {
  getConnection: connect,
  createSerializedDatabase,
  dumpDatabase,
  closeConnection,
  dropDatabase,

  /** Inserts a record, or replaces the one with the same key. */
  saveRecord<Name extends TableName>(record: TableRecords[Name], table: Name, journal = true) {
    const row = jsonToSqlite[table](record);
    const keys = journal ? [String(row.key)] : [];
    return write(table, sqlStatement.saveStatement[table], named(row), "save", keys);
  },

  updateRecord<Name extends TableName>(record: TableRecords[Name], table: Name, journal = true) {
    const row = jsonToSqlite[table](record);
    const keys = journal ? [String(row.key)] : [];
    return write(table, sqlStatement.updateStatement[table], named(row), "update", keys);
  },

  deleteRecord(key: string, table: TableName, journal = true): Promise<boolean> {
    return write(table, sqlStatement.deleteStatement[table], [key], "delete", journal ? [key] : []);
  },

  /** Deletes all of these records, or none if one of them fails. `mark` is added to their journal entries. */
  deleteRecords(
    keys: readonly string[],
    table: TableName,
    mark?: Pick<SyncRecord, "keepsFile">,
  ): Promise<boolean> {
    const sql = sqlStatement.deleteManyStatement[table];
    return write(table, sql, [JSON.stringify(keys)], "delete", keys, mark);
  },

  async deleteRecordsByBookKey(bookKey: string, table: BookTable): Promise<boolean> {
    const records = await DatabaseService.getRecordsByBookKey(bookKey, table);
    const keys = records.map((record) => record.key);
    return write(table, sqlStatement.deleteByBookKeyStatement[table], [bookKey], "delete", keys);
  },

  deleteAllRecords(table: TableName): Promise<boolean> {
    return write(table, sqlStatement.deleteAllStatement[table], [], "delete", []);
  },

  getAllRecords<Name extends TableName>(table: Name): Promise<TableRecords[Name][]> {
    return readRecords(table, sqlStatement.getAllStatement[table]);
  },

  async getRecord<Name extends TableName>(key: string, table: Name): Promise<TableRecords[Name] | null> {
    const [record] = await readRecords(table, sqlStatement.getStatement[table], [key]);
    return record ?? null;
  },

  /** The records in the order of the keys; keys without a record are skipped. */
  async getRecordsByKeys<Name extends TableName>(
    keys: readonly string[],
    table: Name,
  ): Promise<TableRecords[Name][]> {
    if (keys.length === 0) return [];
    return readRecords(table, sqlStatement.getByKeysStatement[table], [JSON.stringify(keys)]);
  },

  getRecordsByBookKey<Name extends BookTable | "books">(
    bookKey: string,
    table: Name,
  ): Promise<TableRecords[Name][]> {
    return readRecords(table, sqlStatement.getByBookKeyStatement[table], [bookKey]);
  },

  async getAllRecordKeys(table: TableName): Promise<string[]> {
    return [...((await readKeys(table)) ?? [])];
  },

  async getRecordCount(table: TableName): Promise<number> {
    const [row] = await readRows(table, sqlStatement.getCountStatement[table]);
    return Number(row?.count ?? 0);
  },

  getPagedRecords<Name extends TableName>(
    table: Name,
    offset: number,
    limit: number,
  ): Promise<TableRecords[Name][]> {
    return readRecords(table, sqlStatement.getPagedStatement[table], [limit, offset]);
  },

  async getRecordsWithSortAndPage<Name extends TableName>(
    table: Name,
    column: string,
    direction: string,
    limit: number,
    offset: number,
  ): Promise<TableRecords[Name][]> {
    const sql = sqlStatement.getWithSortAndPageStatement[table](column, direction, limit, offset);
    return sql ? readRecords(table, sql, [limit, offset]) : [];
  },
};

export const recordAddress = (table: TableName, key: string): SyncRecordKey => ({
  type: "database",
  catergory: "sqlite",
  name: table,
  key,
});

function write(
  table: TableName,
  sql: string,
  values: Parameters,
  operation: Operation,
  journaledKeys: readonly string[],
  mark?: Partial<SyncRecord>,
): Promise<boolean> {
  // Another device may have another book with the same key, which is not deleted.
  const isDeletion = table === "books" && operation === "delete";
  const books = isDeletion ? peekRecords(journaledKeys, table) : [];
  const apart = keysApart(books);
  const md5s = new Map(mark?.keepsFile ? books.map(({ key, md5 }) => [key, md5]) : []);
  const entries = journaledKeys.map((key) => {
    const address = recordAddress(table, key);
    const { apart: known, ...entry } = ConfigService.nextSyncRecord(address, operation);
    const md5 = md5s.get(key) || undefined;
    // A book that is added again comes with the details of its file.
    const isAnew = table === "books" && operation === "save" && entry.operation === "update";
    const edited = isAnew ? 0 : undefined;
    return { address, entry: { ...entry, ...mark, md5, edited, apart: apart.get(key) ?? known } };
  });
  return writeWithJournal(table, sql, values, entries);
}

/**
 * Changes records without an edit by the user. The journal entries become only half a millisecond later: other devices
 * take the change over, but any edit that is not known here yet wins.
 */
export function adjustRecords(
  table: TableName,
  sql: string,
  values: Parameters,
  keys: readonly string[],
): Promise<boolean> {
  // What the user is just writing would otherwise count as older than it is.
  return afterWrites(() => {
    const entries = keys.flatMap((key) => {
      const address = recordAddress(table, key);
      const known = ConfigService.getSyncRecord(address);
      if (known.operation === "delete") return [];
      const time = (known.time || 0) + 0.5;
      const edited = table === "books" && known.operation !== "update" ? 0 : known.edited;
      return { address, entry: { ...known, operation: "update", time, edited, apart: undefined } };
    });
    return writeWithJournal(table, sql, values, entries);
  });
}

/** Runs a statement and saves its journal entries in one transaction. */
export function writeWithJournal(
  table: TableName,
  sql: string,
  values: Parameters,
  entries: readonly { address: SyncRecordKey; entry: SyncRecord }[],
): Promise<boolean> {
  const run = async () => {
    const database = await DatabaseService.getConnection(table);
    if (!database) return false;
    try {
      const stored = entries.map(({ address, entry }) => ConfigService.storedSyncRecord(address, entry));
      await database.runSafely(sql, values, stored);
    } catch (error) {
      console.error(error, "execute database failed");
      return false;
    }
    for (const { address, entry } of entries) ConfigService.setSyncRecord(address, entry);
    void DatabaseService.dumpDatabase(table);
    return true;
  };
  const writing = run().finally(() => pendingWrites.delete(writing));
  pendingWrites.add(writing);
  return writing;
}

/** Runs `work` when all pending writes are finished and in the journal. */
export async function afterWrites<Result>(work: () => Promise<Result>): Promise<Result> {
  while (pendingWrites.size > 0) await Promise.all(pendingWrites);
  return work();
}

/** Runs a query that returns raw rows. Returns no rows if the table cannot be opened or read. */
export async function readRows(table: TableName, sql: string, values?: SqlValue[]): Promise<Row[]> {
  const database = await DatabaseService.getConnection(table);
  try {
    return database?.all(sql, values) ?? [];
  } catch (error) {
    console.error(error, "execute database failed");
    return [];
  }
}

/**
 * Runs a query and returns some of its columns as strings. The database returns all rows as a single JSON text, which
 * is several times faster than value by value, so use this for whole tables.
 */
export async function readColumns<Column extends string>(
  table: TableName,
  columns: readonly Column[],
  query: string,
  values?: SqlValue[],
): Promise<Record<Column, string>[]> {
  const members = columns.map((name) => `'${name}', ifnull(CAST(${name} AS TEXT), '')`).join(", ");
  const [row] = await readRows(
    table,
    `SELECT json_group_array(json_object(${members})) AS found FROM (${query})`,
    values,
  );
  return JSON.parse(String(row?.found ?? "[]"));
}

/**
 * The keys of all records. Null, not empty, if the table cannot be read, so that callers can safely delete or upload
 * what is missing.
 */
export async function readKeys(table: TableName): Promise<ReadonlySet<string> | null> {
  const database = await DatabaseService.getConnection(table);
  try {
    return database && new Set(keysOf(database, sqlStatement.getKeysStatement[table]));
  } catch (error) {
    console.error(error, "execute database failed");
    return null;
  }
}

/** Like `readKeys`, but in slices that keep the app responsive. Records added meanwhile may be missing. */
export async function readKeysInSlices(table: TableName): Promise<ReadonlySet<string> | null> {
  const database = await DatabaseService.getConnection(table);
  if (!database) return null;
  const some = `SELECT key FROM ${table} WHERE key > ? ORDER BY key LIMIT ${KEY_BATCH_SIZE}`;
  const keys = new Set<string>();
  try {
    for (
      let next = keysOf(database, some, [""]);
      next.length > 0;
      next = keysOf(database, some, next.slice(-1))
    ) {
      for (const key of next) keys.add(key);
      await yieldToScreen();
    }
    return keys;
  } catch (error) {
    console.error(error, "execute database failed");
    return null;
  }
}

async function readRecords<Name extends TableName>(
  table: Name,
  sql: string,
  values?: SqlValue[],
): Promise<TableRecords[Name][]> {
  const rows = await readRows(table, sql, values);
  return rows.map((row) => sqliteToJson[table](row));
}

/** Reads records synchronously, for rendering a row without waiting. Returns none while the table is not open. */
export function peekRecords<Name extends TableName>(
  keys: readonly string[],
  table: Name,
): TableRecords[Name][] {
  try {
    const rows = openTables.get(table)?.all(sqlStatement.getByKeysStatement[table], [JSON.stringify(keys)]);
    return rows?.map((row) => sqliteToJson[table](row)) ?? [];
  } catch (error) {
    console.error(error, "execute database failed");
    return [];
  }
}
