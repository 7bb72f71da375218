// What the device keeps for the app, in one SQLite file of its own. A change has reached it when the call returns.

import { openDatabaseSync } from "expo-sqlite";
import type { StoreChange } from "../host/hostProtocol";
import { ChangeStore, type LoggedStatement } from "./changeStore";
import { tellStorageTrouble } from "./libraryAccess";

const RETRY_TIME = 1_000;

const db = openDatabaseSync("app.db", { useNewConnection: true });
const store = new ChangeStore({
  exec: (sql) => db.execSync(sql),
  run(sql, values) {
    const { lastInsertRowId } = db.runSync(sql, [...values]);
    return { lastInsertRowid: lastInsertRowId };
  },
  rows: (sql, values) => db.getAllSync<object>(sql, [...values]).map((row) => Object.values(row)),
  isInTransaction: () => db.isInTransactionSync(),
});

/** Could not be written yet. Nothing that comes after them is written before them. */
const waiting: StoreChange[] = [];

export function sendChange(change: StoreChange): void {
  waiting.push(change);
  if (waiting.length === 1) writeWaiting();
}

export async function saveChange(change: StoreChange): Promise<number | undefined> {
  flush();
  return store.apply(change);
}

export const storedItems = () => store.readFirst();
export const storedItem = (name: string) => store.readItem(name);
export const fetchStoredItem = async (name: string) => store.readItem(name);
export const fetchStoredEntries = async (name: string, after: number) => store.readEntries(name, after);
export const storedEntry = (name: string, key: string) => store.readEntry(name, key);

export const storedStatements = async (table: string): Promise<LoggedStatement[]> => store.statements(table);

function flush(): void {
  for (let first = waiting[0]; first; first = waiting[0]) {
    store.apply(first);
    waiting.shift();
  }
}

function writeWaiting(): void {
  try {
    flush();
  } catch (error) {
    tellStorageTrouble(error instanceof Error ? error.message : String(error));
    setTimeout(writeWaiting, RETRY_TIME);
  }
}
