// Fake of expo-sqlite's native module, using SQLite compiled to JavaScript. Files survive a restart of the app.

import type { Database, SqlJsStatic, Statement } from "sql.js";

type Values = Record<string, string | number | null | Uint8Array>;

/**
 * Lives at module level, so a later `NativeDatabase` for the same path gets the same `Database`
 * object back, with its rows.
 */
const filesByPath = new Map<string, Database>();

export function sqliteModule(sql: SqlJsStatic) {
  class NativeDatabase {
    readonly db: Database;
    private readonly isFile: boolean;

    constructor(path: string, _options?: object, image?: Uint8Array) {
      // In-memory databases and those built from an image stay private to their instance and never
      // enter the map.
      this.isFile = !path.endsWith(":memory:") && !image;
      const kept = this.isFile ? filesByPath.get(path) : undefined;
      this.db = kept ?? new sql.Database(image);
      if (this.isFile) filesByPath.set(path, this.db);
    }
    initSync() {}
    isInTransactionSync() {
      // SQLite refuses a `BEGIN` inside a transaction, so an error means that one is open. A
      // `BEGIN` that succeeds must be rolled back, or the question itself would leave a
      // transaction open.
      try {
        this.db.run("BEGIN");
      } catch {
        return true;
      }
      this.db.run("ROLLBACK");
      return false;
    }
    closeSync() {
      // A file's `Database` stays open, since the map hands the same object to the next opener.
      if (!this.isFile) this.db.close();
    }
    execSync(source: string) {
      this.db.exec(source);
    }
    serializeSync() {
      return this.db.export();
    }
    prepareSync(statement: NativeStatement, source: string) {
      statement.prepared = this.db.prepare(source);
    }
  }

  class NativeStatement {
    prepared: Statement | null = null;
    private first: unknown[] | null = null;

    runSync({ db }: NativeDatabase, plain: Values, blobs: Values, isList: boolean) {
      const { prepared } = this;
      if (!prepared) throw new Error("Not prepared");
      const values = { ...plain, ...blobs };
      prepared.reset();
      // Integer-like keys are enumerated in ascending order, so a list keeps its positions after
      // the merge: `{0: "a", 2: 5}` with the blob `{1: bytes}` binds as "a", bytes, 5.
      prepared.bind(isList ? Object.values(values) : values);
      // This step executes the statement and takes its first row, so `stepSync` and `getAllSync`
      // continue from the second.
      this.first = prepared.step() ? prepared.get() : null;
      const [row] = db.exec("SELECT last_insert_rowid(), changes()");
      const [lastInsertRowId, changes] = row?.values[0] ?? [];
      return { lastInsertRowId, changes, firstRowValues: this.first ?? [] };
    }
    stepSync() {
      return this.prepared?.step() ? this.prepared.get() : null;
    }
    getAllSync() {
      const rows: unknown[][] = [];
      while (this.prepared?.step()) rows.push(this.prepared.get());
      return rows;
    }
    getColumnNamesSync() {
      return this.prepared?.getColumnNames() ?? [];
    }
    resetSync() {
      this.prepared?.reset();
    }
    finalizeSync() {
      this.prepared?.free();
    }
  }

  return {
    NativeDatabase,
    NativeStatement,
    NativeSession: class {},
    ensureDatabasePathExistsSync() {},
    defaultDatabaseDirectory: "/data/SQLite",
  };
}
