// The server's one SQLite file. A change is on the disk before its reply leaves, and all that belongs to an account
// goes with its row.

import { join } from "node:path";
import { SqliteFile } from "../../host/sqlite";

type Value = string | number | Uint8Array | null;

const SCHEMA = `
  CREATE TABLE IF NOT EXISTS accounts (id TEXT PRIMARY KEY, sealed_key TEXT NOT NULL, created INTEGER NOT NULL,
    is_syncing INTEGER NOT NULL DEFAULT 0, sync_option TEXT NOT NULL DEFAULT '', sync_token TEXT NOT NULL DEFAULT '');
  CREATE TABLE IF NOT EXISTS logins (provider TEXT NOT NULL, subject TEXT NOT NULL, email TEXT NOT NULL,
    account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    PRIMARY KEY (provider, subject), UNIQUE (account, provider));
  CREATE TABLE IF NOT EXISTS closed_logins (digest TEXT PRIMARY KEY);
  CREATE TABLE IF NOT EXISTS devices (id INTEGER PRIMARY KEY AUTOINCREMENT,
    account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE, uuid TEXT NOT NULL, name TEXT NOT NULL,
    os TEXT NOT NULL, os_version TEXT NOT NULL, type TEXT NOT NULL, created INTEGER NOT NULL,
    is_waiting INTEGER NOT NULL, notices_seen INTEGER NOT NULL DEFAULT 0, UNIQUE (account, uuid));
  CREATE TABLE IF NOT EXISTS grants (id INTEGER PRIMARY KEY AUTOINCREMENT,
    device INTEGER NOT NULL REFERENCES devices ON DELETE CASCADE, parent INTEGER,
    access_digest TEXT NOT NULL UNIQUE, refresh_digest TEXT UNIQUE, expires INTEGER NOT NULL);
  CREATE INDEX IF NOT EXISTS grants_by_device ON grants (device);
  CREATE TABLE IF NOT EXISTS email_codes (address_digest TEXT PRIMARY KEY, code_digest TEXT NOT NULL,
    expires INTEGER NOT NULL);
  CREATE TABLE IF NOT EXISTS counts (name TEXT PRIMARY KEY, count INTEGER NOT NULL, expires INTEGER NOT NULL);
  CREATE INDEX IF NOT EXISTS counts_by_end ON counts (expires);
  CREATE TABLE IF NOT EXISTS sync_data (account TEXT NOT NULL REFERENCES accounts ON DELETE CASCADE,
    type TEXT NOT NULL, sealed BLOB NOT NULL, PRIMARY KEY (account, type));`;

export class Database {
  private readonly file: SqliteFile;

  constructor(folder: string) {
    this.file = new SqliteFile(join(folder, "accounts.db"));
    try {
      this.file.exec(`PRAGMA busy_timeout = 5000; PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL;
        PRAGMA foreign_keys = ON; PRAGMA secure_delete = ON; ${SCHEMA}`);
    } catch (error) {
      this.file.close();
      throw error;
    }
  }

  /** Returns the number of changed rows. */
  run(sql: string, ...values: Value[]): number {
    return this.file.run(sql, values).changes;
  }

  /** `Row` is what the statement selects; the schema above vouches for it. */
  all<Row>(sql: string, ...values: Value[]): Row[] {
    return this.file.all(sql, values) as Row[];
  }

  get<Row>(sql: string, ...values: Value[]): Row | undefined {
    return this.all<Row>(sql, ...values)[0];
  }

  /** Runs `change` in a transaction. */
  inOne<Result>(change: () => Result): Result {
    this.file.exec("BEGIN IMMEDIATE");
    try {
      const result = change();
      this.file.exec("COMMIT");
      return result;
    } catch (error) {
      // A full disk may have ended the transaction already.
      if (this.file.isInTransaction()) this.file.exec("ROLLBACK");
      throw error;
    }
  }

  /** Deleted rows are overwritten in the file, but SQLite's log would still hold them. */
  forgetDeleted(): void {
    this.file.exec("PRAGMA wal_checkpoint(TRUNCATE)");
  }

  close(): void {
    this.forgetDeleted();
    this.file.close();
  }
}
