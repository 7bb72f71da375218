// What the device keeps for the app: how it was at the start, and the way of every change to it. A change that is sent
// is repeated until it is on the disk; one that is saved has happened when the answer comes, or is given up.

import { callHost, callHostNow, host } from "../host/host";
import type { Boot, SomeEntries, StoredItem } from "../host/hostProtocol";
import type { LoggedStatement } from "./changeStore";

export { saveChange, sendChange } from "../host/hostChannel";

export const storedItems = (): Pick<Boot, "texts" | "objects" | "late"> => host().boot;

/** What `storedItems` left out. */
export const storedItem = (name: string): StoredItem => callHostNow("store/item", { name });
export const fetchStoredItem = (name: string): Promise<StoredItem> => callHost("store/item", { name });
/** The next of an item's entries after the one with the number `after`; null after the last. */
export const fetchStoredEntries = (name: string, after: number): Promise<SomeEntries | null> =>
  callHost("store/entries", { name, after });
export const storedEntry = (name: string, key: string): string | null =>
  callHostNow("store/entry", { name, key });

/** The statements that a table's image lacks. */
export const storedStatements = (table: string): Promise<LoggedStatement[]> =>
  callHost("store/statements", { table });
