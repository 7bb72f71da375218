// What the app's modules take for their work with a large library.

import initSqlJs from "sql.js/dist/sql-wasm-inline.js";
import { files } from "@/device/storage/files";
import { ConfigService } from "@/kit/settings/configService";
import { DatabaseService } from "@/services/records/databaseService";
import { getSortedBookKeys } from "@/stores/bookStore";
import { fill, imageOf, turnPage } from "./largeLibrary";

/**
 * Times the app's storage work in a page, mostly beside a plain way to do something similar, so
 * that the ratio says more than the milliseconds. `fill` has to come first, as the other steps
 * read what it stored. They run in pages of their own, pass their work to `medians` or `time`, and
 * return rows.
 */
interface Row {
  name: string;
  figure: string;
}

export const steps = [fill, settings, notes, sorting];

async function settings(): Promise<Row[]> {
  // Must stay the first use of the settings in this page, or it would no longer show what a start
  // costs.
  const first = await time(() => turnPage(0));
  // A browser's clock is too coarse for a single one.
  const batch = () => {
    for (let at = 0; at < 50; at++) turnPage(at);
  };
  // A batch turns the page in 50 books, so a batch of 12.5 ms gives 0.250 ms for one turn.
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
    // `get` converts the row's values for JavaScript, so the baseline pays for that as well.
    while (statement.step()) count += statement.get().length;
    database.close();
    return count;
  };
  const open = () => DatabaseService.getConnection("notes");
  const close = () => DatabaseService.closeConnection("notes");
  const readAll = () => DatabaseService.getAllRecords("notes");
  // `close` runs before each work, outside its time. Without it, `open` would find the connection
  // of the round before, and `readAll` would not include the opening.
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
    // The sort codes are 1 to 5 in the order of this list, so moving a name would label the wrong
    // order.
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
      // A work that returns a promise is timed until it settles.
      times[at]?.push(await time(work));
    }
  }
  return times.map((each) => each.sort((a, b) => a - b)[rounds >> 1] ?? 0);
}

/**
 * Shows 0.25 as 0.250 ms and 12.6 as 13 ms.
 */
const milliseconds = (value: number): string => `${value < 10 ? value.toFixed(3) : Math.round(value)} ms`;

function compared(value: number, plain: number, what: string): string {
  return `${milliseconds(value)}, ${(value / plain).toFixed(2)} × ${what}`;
}
