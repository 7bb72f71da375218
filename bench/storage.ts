// A large library: 10,000 books with their positions, 50,000 notes, 20,000 entries in the sync journal.

import initSqlJs from "sql.js/dist/sql-wasm-inline.js";
import { Database, type Parameters } from "@/device/database";
import { documentDirectory, files } from "@/device/files";
import { startHostChannel } from "@/device/hostChannel";
import { ConfigService } from "@/kit/configService";
import type { TableName } from "@/kit/databaseList";
import { Book, BookLocation, Note } from "@/kit/records";
import { SqlStatement, type TableRecords } from "@/kit/sqlStatement";
import { DatabaseService } from "@/services/databaseService";
import { getSortedBookKeys } from "@/stores/bookStore";

interface Row {
  name: string;
  figure: string;
}

const imageOf = (table: TableName) => files.join(documentDirectory, "config", `${table}.db`);
const bookKeys = Array.from({ length: 10_000 }, (_, at) => String(1_600_000_000_000 + at * 977));
const location = (bookKey: string) =>
  new BookLocation(bookKey, "The first words of the page", "Chapter 3", "3", "c3.xhtml", "7", "0.31", "", "");

function turnPage(at: number): void {
  const key = bookKeys[at % 50] ?? "";
  ConfigService.setObjectConfig(key, location(key), "recordLocation");
}

startHostChannel();

export const steps = [fill, settings, notes, sorting];

async function fill(): Promise<void> {
  const journal: Record<string, object> = {};
  for (let at = 0; at < 20_000; at++) {
    journal[`database.sqlite.notes.${at}`] = { operation: "save", time: 1_700_000_000_000 + at };
  }
  ConfigService.setAllSyncRecord(journal);
  const locations = bookKeys.map((key) => [key, location(key)]);
  ConfigService.setAllObjectConfig(Object.fromEntries(locations), "recordLocation");
  // From its first change on, an item is kept entry by entry.
  turnPage(0);
  ConfigService.setAllListConfig(bookKeys.toReversed().slice(0, 5_000), "recentBooks");

  const text = "A highlighted sentence of the usual length, with what stands around it. ";
  const notes = Array.from({ length: 50_000 }, (_, at) => {
    const bookKey = bookKeys[at % 500] ?? "";
    const cfi = JSON.stringify(location(bookKey));
    return new Note(
      bookKey,
      "Chapter 3",
      3,
      text,
      cfi,
      '{"start":12,"end":83}',
      "",
      "0.3",
      "wavy-#FF0000",
      [],
    );
  });
  await writeTable("notes", notes);
  const books = bookKeys.map(
    (key, at) =>
      new Book(key, `Title ${(at * 7919) % 10_000}`, "", "", key, "", "EPUB", "", at * 31, 0, "", ""),
  );
  await writeTable("books", books);
}

async function writeTable<Name extends TableName>(table: Name, records: TableRecords[Name][]): Promise<void> {
  const database = await Database.open(table, await DatabaseService.createSerializedDatabase(table));
  database.run("BEGIN");
  for (const record of records) {
    const row = Object.entries(SqlStatement.jsonToSqlite[table](record));
    const values: Parameters = Object.fromEntries(row.map(([name, value]) => [`@${name}`, value]));
    database.run(SqlStatement.sqlStatement.saveStatement[table], values);
  }
  database.run("COMMIT");
  await files.write(imageOf(table), database.toImage().bytes);
}

async function settings(): Promise<Row[]> {
  const first = await time(() => turnPage(0));
  // A browser's clock is too coarse for a single one.
  const batch = () => {
    for (let at = 0; at < 50; at++) turnPage(at);
  };
  const [batchTime = 0] = await medians(21, [batch]);
  return [
    { name: "a page turn's settings write, 20,000 journal entries", figure: milliseconds(batchTime / 50) },
    { name: "the first one after a start", figure: milliseconds(first) },
  ];
}

async function notes(): Promise<Row[]> {
  const sql = await initSqlJs();
  const readPlainly = async () => {
    const database = new sql.Database(await files.readBytes(imageOf("notes")));
    const statement = database.prepare("SELECT * FROM notes");
    let count = 0;
    while (statement.step()) count += statement.get().length;
    database.close();
    return count;
  };
  const open = () => DatabaseService.getConnection("notes");
  const close = () => DatabaseService.closeConnection("notes");
  const readAll = () => DatabaseService.getAllRecords("notes");
  const [plain = 0, opening = 0, reading = 0] = await medians(7, [readPlainly, open, readAll], close);
  return [
    { name: "opening a table of 50,000 notes", figure: compared(opening, plain, "a raw SQLite read") },
    { name: "opening it and taking all records", figure: compared(reading, plain, "a raw SQLite read") },
  ];
}

async function sorting(): Promise<Row[]> {
  const database = await DatabaseService.getConnection("books");
  const sortPlainly = () => {
    const keys: string[] = [];
    for (const row of database?.all("SELECT key FROM books") ?? []) keys.push(String(row.key));
    return keys.sort();
  };
  const rows: Row[] = [];
  for (const [at, order] of ["reading time", "name", "time of adding", "size", "progress"].entries()) {
    ConfigService.setReaderConfig("bookSortCode", JSON.stringify({ sort: at + 1, order: 2 }));
    const [plain = 0, sorting = 0] = await medians(15, [sortPlainly, () => getSortedBookKeys()]);
    rows.push({ name: `10,000 book keys by ${order}`, figure: compared(sorting, plain, "a plain loop") });
  }
  return rows;
}

async function time(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** The median of each work's times. The works take turns, so that a busy computer slows all of them. */
async function medians(
  rounds: number,
  works: readonly (() => unknown)[],
  before: () => unknown = () => {},
): Promise<number[]> {
  const times = works.map((): number[] => []);
  for (let round = 0; round < rounds; round++) {
    for (const [at, work] of works.entries()) {
      await before();
      times[at]?.push(await time(work));
    }
  }
  return times.map((each) => each.sort((a, b) => a - b)[rounds >> 1] ?? 0);
}

const milliseconds = (value: number): string => `${value < 10 ? value.toFixed(3) : Math.round(value)} ms`;

function compared(value: number, plain: number, what: string): string {
  return `${milliseconds(value)}, ${(value / plain).toFixed(2)} × ${what}`;
}
