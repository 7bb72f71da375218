// SQLite databases in memory, loaded from an image and written back as one. Between two images every changing
// statement lies in the device's store, and counts as done only when it does: an app that ends without warning finds it there.

import type { SqlValue, StoredEntry } from "../host/hostProtocol";
import { saveChange, storedStatements } from "./changes";
import { checkTrees } from "./imageTrees";
import { type MemoryDatabase, openInMemory, type Parameters, type Row } from "./sqlite";

export type { Parameters, Row, SqlValue };

/** The app's own tables have at most 20. */
const MOST_COLUMNS = 40;

export class Database {
  private lastStatement = 0;

  private constructor(
    private readonly name: string,
    private readonly db: MemoryDatabase,
  ) {}

  /** For images from a drive or a backup. Those of the app itself hold only what this has let in. */
  static async openForeign(name: string, image: Uint8Array): Promise<Database> {
    checkTrees(image);
    return Database.open(name, image);
  }

  /** Opens an image (none: an empty database). Rejects when its bytes are not a sound database. */
  static async open(name: string, image?: Uint8Array): Promise<Database> {
    const database = new Database(name, await openInMemory(image && withoutWal(image)));
    try {
      database.refuseProgram();
      // Checks every page now: damage that is found later may already have been written over the good file.
      const [found] = database.all("PRAGMA quick_check(1)");
      if (found?.quick_check !== "ok") throw new Error(`The database is damaged: ${found?.quick_check}`);
      return database;
    } catch (error) {
      database.close();
      throw error;
    }
  }

  /**
   * Images come from drives and backups, too. A schema can hold expressions that SQLite computes at a read or a write,
   * and a view that never ends would stop the app at every start. Tables of the app have none. Thousands of columns
   * would make hours of work of a few megabytes.
   */
  private refuseProgram(): void {
    const program = /\b(as|check|default|virtual)\b/i;
    for (const { type, sql } of this.all("SELECT type, sql FROM sqlite_master")) {
      // The indexes that SQLite makes itself have no statement. It also obeys one that is kept as bytes.
      const isPlain =
        type === "table"
          ? typeof sql === "string" && !program.test(sql) && sql.split(",").length <= MOST_COLUMNS
          : type === "index" && sql === null;
      if (!isPlain) throw new Error(`The database holds more than tables: ${String(sql).slice(0, 100)}`);
    }
  }

  /** Discards this table's stored statements that are not in its image. */
  static async forgetChanges(name: string): Promise<void> {
    await saveChange({ kind: "imaged", table: name, upTo: null });
  }

  /** Replays the statements stored since the image was written. Returns false if there were none. */
  async catchUp(): Promise<boolean> {
    const missing = await storedStatements(this.name);
    for (const { number, sql, values } of missing) {
      this.lastStatement = number;
      try {
        this.db.run(sql, values);
      } catch (error) {
        console.error(error, "a stored change could not be repeated");
      }
    }
    return missing.length > 0;
  }

  /** Runs a statement without storing it, such as a schema change. */
  run(sql: string, values?: Parameters): void {
    this.db.run(sql, values);
  }

  /**
   * Runs a changing statement once the device has it, together with entries of the settings store. Rejects, and changes
   * nothing, when SQLite refuses it or the device cannot keep it.
   */
  async runSafely(sql: string, values: Parameters = [], entries: StoredEntry[] = []): Promise<void> {
    const [plainSql, list] = inOrder(sql, values);
    this.tryOut(plainSql, list);
    const number = await saveChange({
      kind: "statement",
      table: this.name,
      sql: plainSql,
      values: list,
      entries,
    });
    this.lastStatement = number ?? this.lastStatement;
    this.db.run(plainSql, list);
  }

  all(sql: string, values?: Parameters): Row[] {
    return this.db.all(sql, values);
  }

  /** The whole database as the bytes of a file, and the mark to call `imageWritten` with. */
  toImage(): { bytes: Uint8Array<ArrayBuffer>; upTo: number } {
    return { bytes: this.db.toImage(), upTo: this.lastStatement };
  }

  /** Call this when the image with this mark is saved: its stored statements are not needed any more. */
  async imageWritten(upTo: number): Promise<void> {
    await saveChange({ kind: "imaged", table: this.name, upTo });
  }

  close(): void {
    this.db.close();
  }

  /** Runs the statement and rolls it back, because a stored statement that fails would fail again at each start. */
  private tryOut(sql: string, values: SqlValue[]): void {
    this.db.run("SAVEPOINT trial");
    try {
      this.db.run(sql, values);
    } finally {
      this.db.run("ROLLBACK TO trial");
      this.db.run("RELEASE trial");
    }
  }
}

/** Replaces named parameters by positional ones, so that a statement can be stored as a text and a list. */
function inOrder(sql: string, values: Parameters): [string, SqlValue[]] {
  if (Array.isArray(values)) return [sql, values];
  const list: SqlValue[] = [];
  const plain = sql.replace(/'(?:[^']|'')*'|"(?:[^"]|"")*"|[@:$]\w+/g, (part) => {
    if (!/^[@:$]/.test(part)) return part;
    list.push(values[part] ?? null);
    return "?";
  });
  return [plain, list];
}

/** Clears the WAL mode in the file header, which an in-memory database does not support. */
function withoutWal(image: Uint8Array): Uint8Array {
  if (image.length < 20 || (image[18] !== 2 && image[19] !== 2)) return image;
  const changed = image.slice();
  changed[18] = 1;
  changed[19] = 1;
  return changed;
}
