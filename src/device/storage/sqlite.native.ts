// SQLite databases in memory, by the phone's own SQLite.

import { deserializeDatabaseSync, openDatabaseSync, type SQLiteDatabase } from "expo-sqlite";
import type { MemoryDatabase, Row } from "./sqlite";

// Without this, two databases in memory would be one.
const options = { useNewConnection: true };

export async function openInMemory(image?: Uint8Array): Promise<MemoryDatabase> {
  const db: SQLiteDatabase = image
    ? deserializeDatabaseSync(image, options)
    : openDatabaseSync(":memory:", options);
  return {
    // Without values it may be several statements.
    run: (sql, values) => (values ? void db.runSync(sql, values) : db.execSync(sql)),
    all: (sql, values = []) => db.getAllSync<Row>(sql, values),
    toImage: () => new Uint8Array(db.serializeSync()),
    close: () => db.closeSync(),
  };
}
