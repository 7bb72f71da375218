// A large library: 10,000 books with their positions, 50,000 notes, 20,000 entries in the sync journal.

import { startHostChannel } from "@/device/host/hostChannel";
import { Database, type Parameters } from "@/device/storage/database";
import { documentDirectory, files } from "@/device/storage/files";
import type { TableName } from "@/kit/records/databaseList";
import { BookLocation } from "@/kit/records/records";
import { SqlStatement, type TableRecords } from "@/kit/records/sqlStatement";
import { ConfigService } from "@/kit/settings/configService";
import { DatabaseService } from "@/services/records/databaseService";
import { testBook, testNote } from "../test/testRecords";
import { bookKeys } from "./bookKeys";

// Fills the app's storage with a made-up library, through the app's own settings and database
// modules. `fill` stores the journal, the positions and the recent books as settings, then writes
// the notes and the books as whole table files. Other benchmarks import its helpers, and with the
// import this call starts the host channel before their steps run.
startHostChannel();

export const steps = [fill];

export const imageOf = (table: TableName) => files.join(documentDirectory, "config", `${table}.db`);
export const location = (bookKey: string) =>
  new BookLocation(bookKey, "The first words of the page", "Chapter 3", "3", "c3.xhtml", "7", "0.31", "", "");

export function turnPage(at: number): void {
  // Cycles through the first 50 books, so turn 73 writes the position of book 23.
  const key = bookKeys[at % 50] ?? "";
  ConfigService.setObjectConfig(key, location(key), "recordLocation");
}

export async function fill(): Promise<void> {
  const journal: Record<string, object> = {};
  for (let at = 0; at < 20_000; at++) {
    journal[`database.sqlite.notes.${at}`] = { operation: "save", time: 1_700_000_000_000 + at };
  }
  ConfigService.setAllSyncRecord(journal);
  const locations = bookKeys.map((key) => [key, location(key)]);
  ConfigService.setAllObjectConfig(Object.fromEntries(locations), "recordLocation");
  // The first change of an entry converts the stored item to separate entries.
  turnPage(0);
  ConfigService.setAllListConfig(bookKeys.toReversed().slice(0, 5_000), "recentBooks");

  const text = "A highlighted sentence of the usual length, with what stands around it. ";
  const notes = Array.from({ length: 50_000 }, (_, at) => {
    // Spreads the notes over 500 books, 100 for each: note 1,234 belongs to book 234.
    const bookKey = bookKeys[at % 500] ?? "";
    const cfi = JSON.stringify(location(bookKey));
    return testNote({
      bookKey,
      chapter: "Chapter 3",
      chapterIndex: 3,
      text: `No. ${at}. ${text}`,
      cfi,
      range: '{"start":12,"end":83}',
      percentage: "0.3",
      color: "wavy-#FF0000",
    });
  });
  await writeTable("notes", notes);
  // 7919 shares no factor with 10,000, so the titles get the numbers 0 to 9999 once each, in a
  // scattered order. The last book, with the greatest size, becomes Title 2081, and `library.mjs`
  // waits for such titles.
  const books = bookKeys.map((key, at) =>
    testBook({ key, name: `Title ${(at * 7919) % 10_000}`, md5: key, size: at * 31 }),
  );
  await writeTable("books", books);
}

export async function writeTable<Name extends TableName>(
  table: Name,
  records: TableRecords[Name][],
): Promise<void> {
  const database = await Database.open(table, await DatabaseService.createSerializedDatabase(table));
  // One transaction for all rows spares a commit per record.
  database.run("BEGIN");
  for (const record of records) {
    const row = Object.entries(SqlStatement.jsonToSqlite[table](record));
    const values: Parameters = Object.fromEntries(row.map(([name, value]) => [`@${name}`, value]));
    database.run(SqlStatement.sqlStatement.saveStatement[table], values);
  }
  database.run("COMMIT");
  // Writes the image after the commit, over whatever file the table had.
  await files.write(imageOf(table), database.toImage().bytes);
}
