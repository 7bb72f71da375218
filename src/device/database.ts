// SQLite databases in memory, loaded from an image and written back as one. Between two images every changing
// statement lies with the host, and counts as done only when it does: an app that ends without warning finds it there.

import type { Database as SqlDatabase, SqlJsStatic } from "sql.js";
import initSqlJs from "sql.js/dist/sql-wasm-inline.js";
import { callHost } from "./host";
import { saveChange } from "./hostChannel";
import type { SqlValue } from "./hostProtocol";

export type { SqlValue };
export type Row = Record<string, SqlValue | Uint8Array>;
/** Values by parameter name, with the sign that the statement writes before it, or in order. */
export type Parameters = Record<string, SqlValue> | SqlValue[];

let library: Promise<SqlJsStatic> | null = null;

export class Database {
  private lastStatement = 0;

  private constructor(
    private readonly name: string,
    private readonly db: SqlDatabase,
  ) {}

  /** Opens an image (none: an empty database) and repeats the statements that it lacks. */
  static async open(name: string, image?: Uint8Array): Promise<Database> {
    library ??= initSqlJs();
    const sql = await library;
    const database = new Database(name, new sql.Database(image && withoutWal(image)));
    // Reads the file's head: a foreign file fails here and not at the first query.
    database.all("SELECT count(*) FROM sqlite_master");
    return database;
  }

  /** Repeats what was confirmed after the image was written. */
  async catchUp(): Promise<void> {
    const missing: { number: number; sql: string; values: SqlValue[] }[] = await callHost(
      "store/statements",
      {
        table: this.name,
      },
    );
    for (const { number, sql, values } of missing) {
      this.lastStatement = number;
      try {
        this.db.run(sql, values);
      } catch (error) {
        console.error(error, "a stored change could not be repeated");
      }
    }
  }

  /** Runs a statement that is not kept by the host: schema changes and the like. */
  run(sql: string, values?: Parameters): void {
    this.db.run(sql, values);
  }

  /** Runs a changing statement once the host has it. Rejects, and changes nothing, when it cannot be kept. */
  async runSafely(sql: string, values: Parameters = []): Promise<void> {
    const [plainSql, list] = inOrder(sql, values);
    // A statement that SQLite refuses must not reach the log.
    this.db.prepare(plainSql).free();
    const number = await saveChange({ kind: "statement", table: this.name, sql: plainSql, values: list });
    this.lastStatement = number ?? this.lastStatement;
    this.db.run(plainSql, list);
  }

  all(sql: string, values?: Parameters): Row[] {
    const statement = this.db.prepare(sql);
    try {
      statement.bind(values);
      const rows: Row[] = [];
      while (statement.step()) rows.push(statement.getAsObject() as Row);
      return rows;
    } finally {
      statement.free();
    }
  }

  /** The whole database as the bytes of a file, and the mark to call `imageWritten` with. */
  toImage(): { bytes: Uint8Array<ArrayBuffer>; upTo: number } {
    return { bytes: new Uint8Array(this.db.export()), upTo: this.lastStatement };
  }

  /** The image with this mark stands under its name: the host need not keep its statements any more. */
  async imageWritten(upTo: number): Promise<void> {
    await saveChange({ kind: "imaged", table: this.name, upTo });
  }

  /** Closes it on purpose: changes that no image holds are dropped. */
  async close(): Promise<void> {
    this.db.close();
    await saveChange({ kind: "imaged", table: this.name, upTo: null });
  }
}

/** Named parameters become positional ones, so that a kept statement is a text and a list. */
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

/** An image of a database in WAL mode names a mode that a database in memory cannot have. */
function withoutWal(image: Uint8Array): Uint8Array {
  if (image.length < 20 || (image[18] !== 2 && image[19] !== 2)) return image;
  const changed = image.slice();
  changed[18] = 1;
  changed[19] = 1;
  return changed;
}
