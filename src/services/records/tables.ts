// The databases of the record tables. Each is a SQLite database in memory, which is saved to its image file after a
// burst of changes.

import { Database, type Parameters, type SqlValue } from "@/device/storage/database";
import { documentDirectory, files } from "@/device/storage/files";
import type { TableName } from "@/kit/records/databaseList";
import { SqlStatement, type TableRecords } from "@/kit/records/sqlStatement";
import { createQueue, type SerialQueue } from "@/kit/util/serialQueue";
import { i18n } from "@/locales/i18n";
import { toast } from "../toast";

const DUMP_DELAY = 1_000;
const RETRY_DELAY = 30_000;

const { sqlStatement, jsonToSqlite } = SqlStatement;
const connections = new Map<TableName, Promise<Database | null>>();
/** The databases from `connections` that have finished opening, for synchronous reads. */
export const openTables = new Map<TableName, Database>();
const dumpTimers = new Map<TableName, ReturnType<typeof setTimeout>>();
const queues = new Map<TableName, SerialQueue>();
const reportedTables = new Set<TableName>();

export const imagePath = (table: TableName): string => files.join(documentDirectory, "config", `${table}.db`);

/** Opens the table, or returns the open connection. Null if the table cannot be opened; the next call tries again. */
export function connect(table: TableName): Promise<Database | null> {
  const known = connections.get(table);
  if (known) return known;
  const opening = inTurn(table, () => openTable(table)).catch((error) => {
    console.error(error, "execute database failed");
    reportOnce(table);
    if (connections.get(table) === opening) connections.delete(table);
    return null;
  });
  connections.set(table, opening);
  void opening.then(
    (database) => database && connections.get(table) === opening && openTables.set(table, database),
  );
  return opening;
}

/**
 * Creates a new database file with these records. Unlike the image of a used table, it contains no remains of deleted
 * rows.
 */
export async function createSerializedDatabase<Name extends TableName>(
  table: Name,
  records: readonly TableRecords[Name][] = [],
): Promise<Uint8Array<ArrayBuffer>> {
  const database = await Database.open(table);
  try {
    database.run(sqlStatement.createTableStatement[table]);
    for (const record of records)
      database.run(sqlStatement.saveStatement[table], named(jsonToSqlite[table](record)));
    return database.toImage().bytes;
  } finally {
    database.close();
  }
}

/** Writes the table to its image file: immediately, or after a second without changes. */
export async function dumpDatabase(table: TableName, immediate = false): Promise<void> {
  cancelDump(table);
  if (immediate) await writeImage(table);
  else dumpLater(table, DUMP_DELAY);
}

/** Closes the table and discards changes that are not in its image file yet, so that the file can be replaced. */
export async function closeConnection(table: TableName): Promise<void> {
  cancelDump(table);
  const opened = connections.get(table);
  connections.delete(table);
  openTables.delete(table);
  await inTurn(table, async () => {
    (await opened)?.close();
    await Database.forgetChanges(table);
  }).catch((error) => console.error(error, "close database failed"));
}

export async function dropDatabase(table: TableName): Promise<void> {
  cancelDump(table);
  const database = await connect(table);
  try {
    database?.run(sqlStatement.dropStatement[table]);
    await Database.forgetChanges(table);
  } catch (error) {
    console.error(error, "drop database failed");
  }
}

async function openTable(table: TableName): Promise<Database> {
  const path = imagePath(table);
  const { exists } = await files.info(path);
  const image = exists ? await files.readBytes(path) : await createSerializedDatabase(table);
  const database = await Database.open(table, image);
  try {
    prepareTable(database, table);
    if (await database.catchUp()) dumpLater(table, DUMP_DELAY);
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}

function prepareTable(database: Database, table: TableName): void {
  // A database without tables is new.
  const isEmpty = database.all("SELECT name FROM sqlite_master LIMIT 1").length === 0;
  if (isEmpty) database.run(sqlStatement.createTableStatement[table]);
  migrateDatabase(database, table);
  // Fails if the file is some other app's database, which must not be overwritten.
  database.all(`EXPLAIN ${sqlStatement.saveStatement[table]}`);
}

/** Returns the keys of the records in a database file. Rejects if the file could not be opened as this table. */
export async function checkImage(table: TableName, image: Uint8Array): Promise<ReadonlySet<string>> {
  const database = await Database.openForeign(table, image);
  try {
    prepareTable(database, table);
    return new Set(keysOf(database, sqlStatement.getKeysStatement[table]));
  } finally {
    database.close();
  }
}

/** Closes the tables while `work` replaces their image files. Calls for these tables wait until it is finished. */
export function withTablesClosed(tables: readonly TableName[], work: () => Promise<void>): Promise<void> {
  const [table, ...others] = tables;
  if (!table) return work();
  void closeConnection(table);
  return inTurn(table, () => withTablesClosed(others, work));
}

function migrateDatabase(database: Database, table: TableName): void {
  const statements = table === "books" || table === "words" ? sqlStatement.migrateStatement[table] : [];
  for (const statement of statements) {
    try {
      database.run(statement);
    } catch {
      // The column exists already.
    }
  }
}

/** A queue for each table, so that opening, saving and closing never overlap. */
function inTurn<Result>(table: TableName, work: () => Promise<Result>): Promise<Result> {
  const queue = queues.get(table) ?? createQueue();
  queues.set(table, queue);
  return queue(work);
}

/** Returns the keys as one JSON text, which is much faster than one row for each key. */
export function keysOf(database: Database, query: string, values?: SqlValue[]): string[] {
  const [row] = database.all(`SELECT json_group_array(key) AS keys FROM (${query})`, values);
  return JSON.parse(String(row?.keys));
}

/** The SQL statements use named parameters with an "@" prefix. */
export function named(row: Record<string, SqlValue>): Parameters {
  return Object.fromEntries(Object.entries(row).map(([name, value]) => [`@${name}`, value]));
}

function cancelDump(table: TableName): void {
  clearTimeout(dumpTimers.get(table));
  dumpTimers.delete(table);
}

function dumpLater(table: TableName, delay: number): void {
  cancelDump(table);
  const dump = () => writeImage(table).catch((error) => console.error(error, "dump database failed"));
  dumpTimers.set(table, setTimeout(dump, delay));
}

async function writeImage(table: TableName): Promise<void> {
  const opened = connections.get(table) ?? connect(table);
  const database = await opened;
  if (!database) throw new Error(`The table ${table} cannot be opened`);
  await inTurn(table, async () => {
    // The table was closed while this call was queued.
    if (connections.get(table) !== opened) return;
    const { bytes, upTo } = database.toImage();
    await files.write(imagePath(table), bytes);
    await database.imageWritten(upTo);
  }).catch((error) => {
    if (!dumpTimers.has(table)) dumpLater(table, RETRY_DELAY);
    throw error;
  });
}

function reportOnce(table: TableName): void {
  if (reportedTables.has(table)) return;
  reportedTables.add(table);
  const text =
    "{{file}} can't be opened, so its records are missing here and no new ones are saved. The file itself was not changed.";
  toast.error(i18n.t(text, { file: `config/${table}.db` }), { id: `database-${table}`, duration: 10_000 });
}
