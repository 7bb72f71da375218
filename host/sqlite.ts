// Opens SQLite files. Node contains SQLite since version 22.13. On an older one, this loads the package `libsql`, which
// is not available everywhere: it needs a library that Windows does not come with, and there is none for Windows on ARM.

import { chmodSync, existsSync, writeFileSync } from "node:fs";
import type { SqlFile } from "../src/device/storage/changeStore";

type Value = string | number | Uint8Array | null;

interface Statement {
  run(...values: Value[]): { changes: number | bigint; lastInsertRowid: number | bigint };
  all(...values: Value[]): Record<string, unknown>[];
}

/** What both libraries have in common. */
type Library = new (
  path: string,
) => {
  exec(sql: string): unknown;
  prepare(sql: string): Statement;
  close(): unknown;
};

/** Only this user may read them. SQLite gives the files that it makes beside a database the same rights. */
function keepPrivate(path: string): void {
  if (!existsSync(path)) writeFileSync(path, "", { flag: "a", mode: 0o600 });
  for (const file of [path, `${path}-wal`]) if (existsSync(file)) chmodSync(file, 0o600);
}

/** Statements have plain `?` for their values: Node 22 does not know numbered ones. */
export class SqliteFile implements SqlFile {
  private readonly db: InstanceType<Library>;
  private readonly prepared = new Map<string, Statement>();

  constructor(path: string) {
    keepPrivate(path);
    const Opened = nodesOwn() ?? libsql();
    this.db = new Opened(path);
  }

  exec(sql: string): void {
    this.db.exec(sql);
  }

  run(sql: string, values: readonly Value[] = []): { changes: number; lastInsertRowid: number } {
    const { changes, lastInsertRowid } = this.statement(sql).run(...values);
    return { changes: Number(changes), lastInsertRowid: Number(lastInsertRowid) };
  }

  all(sql: string, values: readonly Value[] = []): Record<string, unknown>[] {
    const rows = this.statement(sql).all(...values);
    // `libsql` returns a blob's plain buffer.
    for (const row of rows) {
      for (const name in row) if (row[name] instanceof ArrayBuffer) row[name] = new Uint8Array(row[name]);
    }
    return rows;
  }

  rows(sql: string, values: readonly Value[] = []): unknown[][] {
    return this.all(sql, values).map((row) => Object.values(row));
  }

  isInTransaction(): boolean {
    try {
      this.db.exec("BEGIN");
    } catch {
      return true;
    }
    this.db.exec("ROLLBACK");
    return false;
  }

  close(): void {
    this.db.close();
  }

  private statement(sql: string): Statement {
    const statement = this.prepared.get(sql) ?? this.db.prepare(sql);
    this.prepared.set(sql, statement);
    return statement;
  }
}

function libsql(): Library {
  try {
    return require("libsql");
  } catch (error) {
    console.error("This computer needs Node.js 22.18 or newer.");
    throw error;
  }
}

function nodesOwn(): Library | undefined {
  const { emitWarning } = process;
  // At its first use Node prints that its SQLite is experimental, which would only worry the user.
  process.emitWarning = () => {};
  try {
    const found = process.getBuiltinModule("node:sqlite") as { DatabaseSync: Library } | undefined;
    return found?.DatabaseSync;
  } finally {
    process.emitWarning = emitWarning;
  }
}
