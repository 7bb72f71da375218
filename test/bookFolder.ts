// A data folder whose library has one book: the one that was read last, so that the address `/reader` opens it.

import { cpSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import initSqlJs from "sql.js";
import { DataStore } from "../host/dataStore";
import { Book } from "../src/kit/records";
import { SqlStatement } from "../src/kit/sqlStatement";
import { temporaryFolder } from "./testHost";

export async function makeBookFolder(
  content: Uint8Array,
  settings: Record<string, string> = {},
): Promise<string> {
  const folder = temporaryFolder();
  const book = new Book("7", "A small book", "", "", "", "", "EPUB", "", content.length, 0, "", "");
  const store = new DataStore(folder);
  store.apply({ kind: "text", name: "recentBooks", text: JSON.stringify([book.key]) });
  store.apply({ kind: "text", name: "readerConfig", text: JSON.stringify(settings) });
  store.close();
  for (const name of ["book", "config"]) mkdirSync(join(folder, "documents", name), { recursive: true });
  writeFileSync(join(folder, "documents", "book", "7.epub"), content);
  writeFileSync(join(folder, "documents", "config", "books.db"), await tableWith(book));
  // The store that was just closed still holds its own folder.
  const copy = temporaryFolder();
  cpSync(folder, copy, { recursive: true });
  return copy;
}

async function tableWith(book: Book): Promise<Uint8Array> {
  const { sqlStatement, jsonToSqlite } = SqlStatement;
  const database = new (await initSqlJs()).Database();
  database.run(sqlStatement.createTableStatement.books);
  const row = Object.entries(jsonToSqlite.books(book)).map(([name, value]) => [`@${name}`, value]);
  database.run(sqlStatement.saveStatement.books, Object.fromEntries(row));
  return database.export();
}
