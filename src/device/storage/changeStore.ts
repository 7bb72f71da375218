// What the device keeps for the app in one SQLite file: the settings store's items, and the statements that changed a
// record table since its image was last written. The device host and phones both keep it by this module.

import type { Boot, SomeEntries, SqlValue, StoreChange, StoredItem } from "../host/hostProtocol";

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

/** Larger items are read when somebody asks for them: no first screen needs a whole one. */
const MOST_CHARACTERS = 200_000;
const MOST_ENTRIES = 2_000;
const ENTRIES_AT_ONCE = 2_000;
/** It shows the books that were read last, with their places; "null" tells that there is none. */
const FIRST_ENTRIES = `SELECT value AS key, ifnull((SELECT json FROM entries WHERE name = ? AND key = value), 'null') AS json
  FROM texts, json_each(iif(json_valid(text), text, '[]')) WHERE name = 'recentBooks' LIMIT 50`;
const ALL_ENTRIES = "SELECT key, json FROM entries NOT INDEXED WHERE name = ? ORDER BY id";

const NEXT_ENTRIES = `SELECT id, key, json FROM entries NOT INDEXED WHERE name = ? AND id > ? ORDER BY id
  LIMIT ${ENTRIES_AT_ONCE}`;
/** Put together by SQLite: tens of thousands of rows, one by one, would hold up everything else. */
const LINES = "group_concat(json_quote(key) || char(9) || json, char(10))";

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

  /** What a start needs. */
  readFirst(): Pick<Boot, "texts" | "objects" | "late"> {
    const texts: Boot["texts"] = Object.create(null);
    const objects: Boot["objects"] = Object.create(null);
    const late: Boot["late"] = Object.create(null);
    const text = `CASE WHEN length(text) <= ${MOST_CHARACTERS} THEN CAST(text AS BLOB) END`;
    for (const [bytes, found] of this.rows(`SELECT ${whole("name")}, ${text} FROM texts`)) {
      if (found === null) late[textOf(bytes)] = "text";
      else texts[textOf(bytes)] = textOf(found);
    }
    for (const [bytes, count] of this.rows(`SELECT ${whole("name")}, count(*) FROM entries GROUP BY name`)) {
      const name = textOf(bytes);
      const isLate = Number(count) > MOST_ENTRIES;
      if (isLate) late[name] = "entries";
      objects[name] = this.entriesOf(name, isLate ? FIRST_ENTRIES : ALL_ENTRIES);
    }
    return { texts, objects, late };
  }

  readItem(name: string): StoredItem {
    const [found] = this.rows("SELECT CAST(text AS BLOB) FROM texts WHERE name = ?", name);
    if (found) return { text: textOf(found[0]) };
    const [entry] = this.rows("SELECT 1 FROM entries WHERE name = ? LIMIT 1", name);
    return entry ? { entries: this.entriesOf(name) } : {};
  }

  /** A large item's, in the order of their numbers: the next after `after`, or null. */
  readEntries(name: string, after: number): SomeEntries | null {
    const [found] = this.rows(`SELECT ${LINES}, max(id) FROM (${NEXT_ENTRIES})`, name, after);
    return found?.[1] ? { lines: String(found[0]), last: Number(found[1]) } : null;
  }

  /** The JSON text of one entry of an item that is kept entry by entry. */
  readEntry(name: string, key: string): string | null {
    const [found] = this.rows("SELECT json FROM entries WHERE name = ? AND key = ?", name, key);
    return found ? String(found[0]) : null;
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

  private entriesOf(name: string, query = ALL_ENTRIES): string {
    return String(this.rows(`SELECT ${LINES} FROM (${query})`, name)[0]?.[0] ?? "");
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
