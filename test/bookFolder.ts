// Creates a data folder whose library contains one book. It is marked as read last, so the URL `/reader` opens it.
// Optionally the library has many copies of the book, or none.

import { cpSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import initSqlJs from "sql.js";
import { DataStore } from "../host/dataStore";
import type { Book, Note } from "../src/kit/records/records";
import { SqlStatement, type TableRecords } from "../src/kit/records/sqlStatement";
import { temporaryFolder } from "./testHost";
import { testBook } from "./testRecords";

export async function makeBookFolder(
  content: Uint8Array,
  settings: Record<string, string> = {},
  count = 1,
  record: Partial<Book> = {},
): Promise<string> {
  const folder = temporaryFolder();
  const books = Array.from({ length: count }, (_, at) => {
    const name = at === 0 ? "A small book" : `Volume ${at}`;
    return testBook({ key: String(7 + at), name, size: content.length, ...record });
  });
  const recent = books.slice(0, 1).map(({ key }) => key);
  const store = DataStore.open(folder);
  store.apply({ kind: "text", name: "recentBooks", text: JSON.stringify(recent) });
  store.apply({ kind: "text", name: "readerConfig", text: JSON.stringify(settings) });
  store.close();
  for (const name of ["book", "config"]) mkdirSync(join(folder, "documents", name), { recursive: true });
  for (const { key, format } of books) {
    writeFileSync(join(folder, "documents", "book", `${key}.${format.toLowerCase()}`), content);
  }
  writeFileSync(join(folder, "documents", "config", "books.db"), await tableWith("books", books));
  // A copy, because the closed store still holds the original folder's lock.
  const copy = temporaryFolder();
  cpSync(folder, copy, { recursive: true });
  return copy;
}

/** Adds notes to a data folder. Call this before a host starts on it. */
export async function putNotes(folder: string, notes: readonly Note[]): Promise<void> {
  writeFileSync(join(folder, "documents", "config", "notes.db"), await tableWith("notes", notes));
}

async function tableWith<Name extends "books" | "notes">(
  table: Name,
  records: readonly TableRecords[Name][],
): Promise<Uint8Array> {
  const { sqlStatement, jsonToSqlite } = SqlStatement;
  const database = new (await initSqlJs()).Database();
  database.run(sqlStatement.createTableStatement[table]);
  for (const record of records) {
    const row = Object.entries(jsonToSqlite[table](record)).map(([name, value]) => [`@${name}`, value]);
    database.run(sqlStatement.saveStatement[table], Object.fromEntries(row));
  }
  return database.export();
}
