// SQLite databases in memory.

import type { SqlJsStatic } from "sql.js";
import type { SqlValue } from "../host/hostProtocol";

export type Row = Record<string, SqlValue | Uint8Array>;
/** Values by parameter name, including its prefix such as "@", or a list for positional parameters. */
export type Parameters = Record<string, SqlValue> | SqlValue[];

export interface MemoryDatabase {
  run(sql: string, values?: Parameters): void;
  all(sql: string, values?: Parameters): Row[];
  /** As the bytes of a file. */
  toImage(): Uint8Array<ArrayBuffer>;
  close(): void;
}

let library: Promise<SqlJsStatic> | null = null;

/** Loaded separately, because it is a fifth of the app's size and the first screen does not need it. */
async function load(): Promise<SqlJsStatic> {
  try {
    const { default: initSqlJs } = await import("sql.js/dist/sql-wasm-inline.js");
    return await initSqlJs();
  } catch (error) {
    library = null;
    throw error;
  }
}

/** Opens a file's bytes; without any, an empty database. */
export async function openInMemory(image?: Uint8Array): Promise<MemoryDatabase> {
  library ??= load();
  const sql = await library;
  const db = new sql.Database(image);
  return {
    run: (text, values) => void db.run(text, values),
    all(text, values) {
      const statement = db.prepare(text);
      try {
        statement.bind(values);
        const names = statement.getColumnNames();
        const rows: Row[] = [];
        while (statement.step()) {
          const row: Row = {};
          for (const [at, value] of statement.get().entries()) row[names[at] ?? ""] = value;
          rows.push(row);
        }
        return rows;
      } finally {
        statement.free();
      }
    },
    toImage: () => new Uint8Array(db.export()),
    close: () => db.close(),
  };
}
