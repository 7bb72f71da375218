/*
 * Runs the generated SQL against a real SQLite database in memory, and passes rows through the
 * converters in both directions. Each test starts with a fresh database that has all tables.
 * Records go in through `save`, which binds a converted row by parameter names, and come out
 * through `rows`, which collects a query's results as objects. Some tests skip the database and
 * hand a made-up row straight to a converter, to show how damaged or oversized values are read.
 */
import initSqlJs, { type Database } from "sql.js";
import { beforeEach, expect, test } from "vitest";
import { testBook, testBookmark, testNote, testPlugin } from "../../../test/testRecords";
import type { TableName } from "./databaseList";
import type { BindableRow, StoredRow } from "./recordRows";
import { SqlStatement } from "./sqlStatement";

const { sqlStatement, jsonToSqlite, sqliteToJson } = SqlStatement;
/**
 * sql.js loads its WebAssembly asynchronously, so the `Database` class exists only after this
 * wait.
 */
const SQL = await initSqlJs();
let db: Database;

beforeEach(() => {
  db = new SQL.Database();
  // The values include the aliases' statements, so each table's statement runs twice. The second
  // run does nothing because of IF NOT EXISTS.
  for (const statement of Object.values(sqlStatement.createTableStatement)) db.run(statement);
});

function save(table: TableName, row: BindableRow): void {
  db.run(
    sqlStatement.saveStatement[table],
    Object.fromEntries(Object.entries(row).map(([name, value]) => [`@${name}`, value])),
  );
}

/**
 * `step` has to come before `getAsObject`, as it moves to the next row and returns false after the
 * last one. `free` releases the statement's memory, which the garbage collector does not reach.
 */
function rows(statement: string, parameters: (string | number)[] = []): StoredRow[] {
  const prepared = db.prepare(statement, parameters);
  const found = [];
  while (prepared.step()) found.push(prepared.getAsObject());
  prepared.free();
  return found;
}

const book = (key: string) => testBook({ key, name: "Name", size: 1 });

test("a note is read as it was saved", () => {
  const note = testNote({
    bookKey: "1",
    chapter: "One",
    chapterIndex: 3,
    text: "text",
    percentage: "0.5",
    color: "background-#FEF3CD",
    tag: ["a", "b"],
  });
  save("notes", jsonToSqlite.notes(note));

  expect(rows(sqlStatement.getAllStatement.notes).map(sqliteToJson.notes)).toEqual([{ ...note }]);
});

test("a plugin's missing optional fields stay missing, and empty ones empty", () => {
  const plugin = testPlugin({ key: "deepl", config: { keyType: "free" }, autoValue: "", voiceList: [] });
  save("plugins", jsonToSqlite.plugins(plugin));

  const [row] = rows(sqlStatement.getStatement.plugins, ["deepl"]);
  // Three cases meet here: the empty `autoValue` and the absent `langList` both become null, while
  // the empty `voiceList` is kept as JSON.
  expect(row).toMatchObject({ autoValue: null, langList: null, voiceList: "[]" });
  const { autoValue: _, ...expected } = plugin;
  expect(sqliteToJson.plugins(row ?? {})).toEqual(expected);
});

test("a book with invalid values is stored with valid ones", () => {
  // The type `object` hides the wrong field types from the compiler, so that they reach the
  // converter as they would from a foreign source.
  const foreign: object = { page: undefined, isbn: 978, rights: undefined, unknown: "x" };
  save("books", jsonToSqlite.books(Object.assign(book("1"), foreign)));

  expect(rows(sqlStatement.getAllStatement.books)).toMatchObject([{ page: 0, isbn: "", rights: "" }]);
});

test("old databases open: missing columns are added once, and their rows get defaults", () => {
  db.run("DROP TABLE books");
  db.run('CREATE TABLE books ("key" text PRIMARY KEY, "name" text)');
  db.run("INSERT INTO books VALUES ('1', 'Old')");
  // Before the migration the late columns are absent from the row, and the converter alone
  // supplies their "".
  const [old] = rows(sqlStatement.getAllStatement.books);
  expect(sqliteToJson.books(old ?? {})).toMatchObject({ name: "Old", published: "", layout: "" });

  for (const statement of sqlStatement.migrateStatement.books) db.run(statement);
  // ADD COLUMN fills existing rows with null. SQLite has no IF NOT EXISTS for it, so each
  // statement throws when it is run again.
  expect(rows(sqlStatement.getAllStatement.books)).toMatchObject([{ name: "Old", layout: null }]);
  for (const statement of sqlStatement.migrateStatement.books) expect(() => db.run(statement)).toThrow();
});

test("a title of any length from a drive is read cut, without half a character", () => {
  // The leading "a" makes each two-unit sign start at an odd offset, so a plain cut at 1,000 would
  // split one. The expected name has 1 + 499 × 2 units and the ellipsis, 1,000 in all. The path is
  // not shortened, as a cut one would point elsewhere.
  const { name, path } = sqliteToJson.books({ name: `a${"📖".repeat(1_000_000)}`, path: "/".repeat(5_000) });

  expect(name).toBe(`a${"📖".repeat(499)}…`);
  expect(path).toHaveLength(5_000);
});

test("a row with invalid JSON in one column is still read", () => {
  const note = sqliteToJson.notes({ key: "1", text: "kept", date: "{", tag: "no list" });

  expect(note).toMatchObject({ text: "kept", date: { year: 0, month: 0, day: 0 }, tag: [] });
});

test("records are read by their keys, in that order and each once, also for a large library", () => {
  // A single transaction spares a commit for each of the 20,000 inserts.
  db.run("BEGIN");
  for (let key = 0; key < 20_000; key++) save("books", jsonToSqlite.books(book(String(key))));
  db.run("COMMIT");
  const byKeys = (keys: string[]) =>
    rows(sqlStatement.getByKeysStatement.books, [JSON.stringify(keys)]).map((row) => row.key);

  // The keys have the positions 0 to 4. "none" finds no row, and "1" at 1 and 4 is grouped and
  // sorted by the smaller position, which gives "3", "1", "2".
  expect(byKeys(["3", "1", "none", "2", "1"])).toEqual(["3", "1", "2"]);
  expect(byKeys([])).toEqual([]);
  // 7919 shares no factor with 20,000, so the products' remainders hit each key exactly once in a
  // scattered order: 0, 7919, 15838, 3757 and so on. Neither the insertion order nor a sorted one
  // would pass.
  const all = Array.from({ length: 20_000 }, (_, index) => String((index * 7919) % 20_000));
  expect(byKeys(all)).toEqual(all);
});

test("notes are found by several book keys, and books by their own keys", () => {
  for (const bookKey of ["1", "2", "3"]) {
    save("bookmarks", jsonToSqlite.bookmarks(testBookmark({ bookKey })));
    save("books", jsonToSqlite.books(book(bookKey)));
  }
  const keys = [JSON.stringify(["1", "3"])];

  expect(rows(sqlStatement.getByBookKeysStatement.bookmarks, keys).map((row) => row.bookKey)).toEqual([
    "1",
    "3",
  ]);
  // The books table has no `bookKey` column, so for books the same list is compared with `key`.
  expect(rows(sqlStatement.getByBookKeysStatement.books, keys).map((row) => row.key)).toEqual(["1", "3"]);
});

test("a sorted page accepts only known columns and directions, and whole numbers", () => {
  for (const key of ["1", "2", "3"]) save("books", jsonToSqlite.books(book(key)));
  const page = sqlStatement.getWithSortAndPageStatement.books;

  const statement = page("key", "DESC", 2, 1);
  // Limit and offset are only checked when the statement is built; its text holds placeholders, so
  // they are bound again here. Descending order is 3, 2, 1, and skipping one leaves 2 and 1.
  expect(rows(statement ?? "", [2, 1]).map((row) => row.key)).toEqual(["2", "1"]);
  // Column and direction cannot be bound as parameters and become part of the SQL text, which is
  // why just exact known values are accepted.
  expect(page('key"; DROP TABLE books; --', "ASC", 1, 0)).toBeNull();
  expect(page("key", "ASC, name", 1, 0)).toBeNull();
  expect(page("key", "ASC", 1.5, 0)).toBeNull();
});

test("an alias's statements use the real table's name", () => {
  expect(sqlStatement.saveStatement["temp-notes"]).toBe(sqlStatement.saveStatement.notes);
  expect(sqliteToJson["temp-words"]).toBe(sqliteToJson.words);
});
