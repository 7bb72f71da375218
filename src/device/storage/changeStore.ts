// What the device keeps for the app in one SQLite file: the settings store's items, and the statements that changed a
// record table since its image was last written. The device host and phones both keep it by this module.

import type { Boot, SqlValue, StoreChange } from "../host/hostProtocol";

/** An open SQLite file. Each call has happened when it returns. */
export interface SqlFile {
  exec(sql: string): void;
  run(sql: string, values: readonly SqlValue[]): { lastInsertRowid: number | bigint };
  /** Rows as lists of values; blobs come as bytes. */
  rows(sql: string, values: readonly SqlValue[]): unknown[][];
  isInTransaction(): boolean;
}

export interface LoggedStatement {
  number: number;
  sql: string;
  values: SqlValue[];
}

const SCHEMA = `
  CREATE TABLE IF NOT EXISTS texts (name TEXT PRIMARY KEY, text TEXT NOT NULL) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS entries (id INTEGER PRIMARY KEY, name TEXT NOT NULL, key TEXT NOT NULL,
    json TEXT NOT NULL, UNIQUE (name, key));
  CREATE TABLE IF NOT EXISTS statements (number INTEGER PRIMARY KEY AUTOINCREMENT, tableName TEXT NOT NULL,
    sql TEXT NOT NULL, valuesJson TEXT NOT NULL);
  CREATE INDEX IF NOT EXISTS statementsByTable ON statements (tableName, number);`;

/** Drivers end a text at its first NUL; as bytes it comes whole. */
const whole = (...columns: string[]) => columns.map((name) => `CAST(${name} AS BLOB)`).join(", ");
const decoder = new TextDecoder();
const textOf = (bytes: unknown) => (bytes instanceof Uint8Array ? decoder.decode(bytes) : "");

export class ChangeStore {
  constructor(private readonly file: SqlFile) {
    file.exec("PRAGMA journal_mode = WAL");
    file.exec("PRAGMA synchronous = NORMAL");
    file.exec(SCHEMA);
  }

  readAll(): Pick<Boot, "texts" | "objects"> {
    const texts: Boot["texts"] = Object.create(null);
    for (const [name, text] of this.rows(`SELECT ${whole("name", "text")} FROM texts`))
      texts[textOf(name)] = textOf(text);
    const objects: Boot["objects"] = Object.create(null);
    // Put together by SQLite: tens of thousands of rows, one by one, would take longer than all the rest of a start.
    const members = `SELECT group_concat(json_quote(key) || char(9) || json, char(10))
      FROM (SELECT key, json FROM entries NOT INDEXED WHERE name = ? ORDER BY id)`;
    for (const [bytes] of this.rows(`SELECT ${whole("name")} FROM entries GROUP BY name`)) {
      const name = textOf(bytes);
      objects[name] = String(this.rows(members, name)[0]?.[0]);
    }
    return { texts, objects };
  }

  /** Applies one change. A statement's number in its table's log is returned. */
  apply(change: StoreChange): number | undefined {
    switch (change.kind) {
      case "text":
        this.inOne(() => {
          this.run("DELETE FROM entries WHERE name = ?", change.name);
          this.run("INSERT OR REPLACE INTO texts (name, text) VALUES (?, ?)", change.name, change.text);
        });
        return;
      case "remove":
        this.inOne(() => {
          this.run("DELETE FROM entries WHERE name = ?", change.name);
          this.run("DELETE FROM texts WHERE name = ?", change.name);
        });
        return;
      case "entry":
        this.inOne(() => this.applyEntry(change.name, change.key, change.json));
        return;
      case "statement": {
        const values = JSON.stringify(change.values);
        const sql = "INSERT INTO statements (tableName, sql, valuesJson) VALUES (?, ?, ?)";
        let number = 0;
        this.inOne(() => {
          number = Number(this.run(sql, change.table, change.sql, values).lastInsertRowid);
          for (const { name, key, json } of change.entries ?? []) this.applyEntry(name, key, json);
        });
        return number;
      }
      case "imaged": {
        const upTo = change.upTo ?? Number.MAX_SAFE_INTEGER;
        this.run("DELETE FROM statements WHERE tableName = ? AND number <= ?", change.table, upTo);
        return;
      }
      case "nothing":
        return;
    }
  }

  statements(table: string): LoggedStatement[] {
    const sql = "SELECT number, sql, valuesJson FROM statements WHERE tableName = ? ORDER BY number";
    return this.rows(sql, table).map(([number, text, values]) => ({
      number: Number(number),
      sql: String(text),
      values: JSON.parse(String(values)),
    }));
  }

  private applyEntry(name: string, key: string, json: string | null): void {
    const stored = this.rows("SELECT text FROM texts WHERE name = ?", name)[0];
    // An item that came as one text is taken apart when its first entry changes.
    if (stored) {
      for (const [oldKey, value] of Object.entries(JSON.parse(String(stored[0]) || "{}") ?? {})) {
        this.setEntry(name, oldKey, JSON.stringify(value));
      }
      this.run("DELETE FROM texts WHERE name = ?", name);
    }
    if (json === null) this.run("DELETE FROM entries WHERE name = ? AND key = ?", name, key);
    else this.setEntry(name, key, json);
  }

  private setEntry(name: string, key: string, json: string): void {
    const sql =
      "INSERT INTO entries (name, key, json) VALUES (?, ?, ?) ON CONFLICT (name, key) DO UPDATE SET json = excluded.json";
    this.run(sql, name, key, json);
  }

  private inOne(write: () => void): void {
    this.file.exec("BEGIN IMMEDIATE");
    try {
      write();
      this.file.exec("COMMIT");
    } catch (error) {
      // A full disk may have ended the transaction already.
      if (this.file.isInTransaction()) this.file.exec("ROLLBACK");
      throw error;
    }
  }

  private run(sql: string, ...values: SqlValue[]): { lastInsertRowid: number | bigint } {
    return this.file.run(sql, values);
  }

  private rows(sql: string, ...values: SqlValue[]): unknown[][] {
    return this.file.rows(sql, values);
  }
}
