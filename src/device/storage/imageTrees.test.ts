/*
 * Builds real databases in memory with sql.js and hands their bytes to `checkTrees`, which passes
 * a file by returning and refuses it by throwing. Sound files come from `filled`, in several page
 * sizes and row counts. `changed` overwrites one page number in such a file, so that a single
 * fault decides the case.
 */
import initSqlJs, { type Database } from "sql.js";
import { expect, it } from "vitest";
import { endlessSchema } from "../../../test/endlessTable";
import { checkTrees } from "./imageTrees";

const SQL = await initSqlJs();

/** Long and short rows, deep trees, an index and a table of statistics. */
function filled(pageSize: number, rows: number): Database {
  const database = new SQL.Database();
  database.run(`PRAGMA page_size = ${pageSize}`);
  // Adds pages that belong to no tree, which the check has to leave alone. Like the page size, it
  // must be set before the first table.
  database.run("PRAGMA auto_vacuum = FULL");
  database.run('CREATE TABLE "notes" ("key" text PRIMARY KEY, "text" text)');
  const lengths = Array.from({ length: rows }, (_, row) => (row % 10 === 0 ? row * 7 : row % 40));
  database.run(
    `INSERT INTO notes SELECT printf('%s%.*c', key, value % 1500, 'k'), printf('%.*c', value, 'x') FROM json_each(?)`,
    [JSON.stringify(lengths)],
  );
  database.run("DELETE FROM notes WHERE rowid % 3 = 0");
  // Both row numbers take nine bytes in the file, the most there is, so `afterNumber` has to stop
  // at its limit.
  database.run("INSERT INTO notes (rowid, key) VALUES (-5, 'below'), (9000000000000000000, 'above')");
  database.run("ANALYZE");
  return database;
}

it.each([512, 1024, 4096, 65_536])("lets every sound file with pages of %i bytes pass", (pageSize) => {
  for (const rows of [0, 1, 3_000]) checkTrees(filled(pageSize, rows).export());
  checkTrees(new Uint8Array());
});

/** Points the last page of the schema's row or of a table somewhere else. */
function changed(change: (view: DataView, rootOfNotes: number) => void): Uint8Array {
  const database = filled(512, 3_000);
  const [found] = database.exec("SELECT rootpage FROM sqlite_master WHERE name = 'notes'");
  const image = database.export();
  // Pages count from 1, so a root on page 5 begins at byte 2048. With 3,000 rows it is a branch,
  // whose bytes 8 to 11 name its last child.
  change(new DataView(image.buffer, image.byteOffset), (Number(found?.values[0]?.[0]) - 1) * 512);
  return image;
}

/** Four megabytes, of which each row would take a hundred times as much in the app's memory. */
function crowded(): Uint8Array {
  const database = new SQL.Database();
  database.run("CREATE TABLE notes (key)");
  database.run(
    "INSERT INTO notes WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n LIMIT 600000) SELECT NULL FROM n",
  );
  return database.export();
}

it.each<[string, () => Uint8Array]>([
  ["a schema that never ends", endlessSchema],
  [
    "a table that leads back to itself",
    () => changed((view, root) => view.setUint32(root + 8, root / 512 + 1)),
  ],
  [
    "a table with two ways to the same page",
    () => changed((view, root) => view.setUint32(root + view.getUint16(root + 12), view.getUint32(root + 8))),
  ],
  ["a table with more rows than the memory has room for", crowded],
  ["a page that does not exist", () => changed((view, root) => view.setUint32(root + 8, 1e6))],
])("refuses %s", (_, make) => {
  expect(() => checkTrees(make())).toThrow("damaged");
});
