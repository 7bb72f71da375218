/*
 * Runs the key-value store against a real ChangeStore on a temporary SQLite file, with the changes
 * module replaced by direct calls to that store. Each test fills the store first and then loads
 * the module, which takes its first items while loading. Synchronous reads of single items and
 * entries are logged in `reads`, fetches are not, so the tests can tell waiting from background
 * loading.
 */
import { join } from "node:path";
import { expect, it, vi } from "vitest";
import { SqliteFile } from "../../../host/sqlite";
import { temporaryFolder } from "../../../test/testHost";
import { ChangeStore } from "./changeStore";

/** As after a start on a device that keeps these changes. `reads` names what was read while the app waited. */
async function start(fill: (store: ChangeStore) => void) {
  const store = new ChangeStore(new SqliteFile(join(temporaryFolder(), "app.db")));
  fill(store);
  const reads: string[] = [];
  // The module keeps its items in module-level state, so each start needs a fresh copy, mocked
  // before the import below.
  vi.resetModules();
  vi.doMock("./changes", () => ({
    storedItems: () => store.readFirst(),
    // `push` returns the new length, which is never 0, so the store's answer always follows.
    storedItem: (name: string) => reads.push(name) && store.readItem(name),
    fetchStoredItem: async (name: string) => store.readItem(name),
    fetchStoredEntries: async (name: string, after: number) => store.readEntries(name, after),
    storedEntry: (name: string, key: string) => reads.push(`${name}.${key}`) && store.readEntry(name, key),
    sendChange: (change: Parameters<ChangeStore["apply"]>[0]) => store.apply(change),
  }));
  const { keyValue } = await import("./keyValue");
  return { keyValue, store, reads };
}

const places = Object.fromEntries(Array.from({ length: 3_000 }, (_, at) => [`k${at}`, String(at)]));
const journal = JSON.stringify({ ...places, long: "x".repeat(200_000) });

function fill(store: ChangeStore): void {
  store.apply({ kind: "text", name: "lang", text: "de" });
  store.apply({ kind: "text", name: "journal", text: journal });
  // Entries named here come with the start: k8 needs no read of its own, and "new", which places
  // lacks, answers "null".
  store.apply({ kind: "text", name: "recentBooks", text: '["k8", "new"]' });
  for (const [key, json] of Object.entries(places)) store.apply({ kind: "entry", name: "places", key, json });
}

it("reads of a large item only what is asked for, as if it were there", async () => {
  const { keyValue, reads } = await start(fill);

  expect(keyValue.names().sort()).toEqual(["journal", "lang", "places", "recentBooks"]);
  expect(keyValue.getText("lang")).toBe("de");
  expect(["k7", "k8"].map((key) => keyValue.getEntry("places", key))).toEqual(["7", "8"]);
  expect(keyValue.getEntry("places", "new")).toBe("null");
  expect(keyValue.getEntry("places", "none")).toBeUndefined();
  expect(reads).toEqual(["places.k7", "places.none"]);

  expect(keyValue.getEntries("places")).toEqual(places);
  expect(keyValue.getText("journal")).toBe(journal);
  expect(reads.slice(2)).toEqual(["places", "journal"]);
});

it("keeps what is changed before and while the large items come", async () => {
  const { keyValue, store, reads } = await start(fill);

  keyValue.setEntry("places", "k1", "[]");
  const coming = keyValue.bringAll();
  // The fetch of the journal is already under way; `setText` takes the name off `late`, so
  // `bringAll` drops the older text when it arrives.
  keyValue.setText("journal", "{}");
  await coming;

  expect(keyValue.getEntries("places")).toEqual({ ...places, k1: "[]" });
  expect(keyValue.getText("journal")).toBe("{}");
  expect(store.readEntry("places", "k1")).toBe("[]");
  expect(reads).toEqual(["places"]);
});

it("has all large items when they have come", async () => {
  const { keyValue, reads } = await start(fill);

  await keyValue.bringAll();

  expect(keyValue.getEntries("places")).toEqual(places);
  // The journal holds k7 as a JSON string, so its quotes stay, unlike the bare 7 in places.
  expect(keyValue.getEntry("journal", "k7")).toBe('"7"');
  expect(reads).toEqual([]);
});
