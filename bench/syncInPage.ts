// What a sync takes with 20,000 journal entries: 1,000 books with their positions, and 18,000 notes.

import { documentDirectory, files } from "@/device/storage/files";
import { SyncUtil } from "@/kit/drives/syncUtil";
import { ConfigService } from "@/kit/settings/configService";
import { DatabaseService } from "@/services/records/databaseService";
import { generateSyncRecord } from "@/services/sync/resetJournal";
import { syncLibrary } from "@/services/sync/syncLibrary";
import { testBook, testNote } from "../test/testRecords";
import { bookKeys } from "./bookKeys";
import { location, writeTable } from "./largeLibrary";

/**
 * Measures syncs of one library with a WebDAV server, from the first upload to a device that
 * starts empty. The steps depend on their order: each has a new page, but the stored data and the
 * server's files carry over from the step before. `measure` wraps a single `syncOnce` and counts
 * its requests and the longest hold of the screen.
 */
export const steps = [
  fill,
  () => measure("the first sync, with 2,000 files"),
  () => measure("nothing to do, after a start"),
  async () => {
    // This sync is not measured. It leaves the page in the state of an app that has already synced
    // since its start.
    await syncOnce();
    return measure("nothing to do, later");
  },
  forget,
  () => measure("a new device takes all records and covers"),
];

async function fill(): Promise<void> {
  const keys = bookKeys.slice(0, 1_000);
  const text = "A highlighted sentence of the usual length, with what stands around it. ";
  const noteOf = (key: string) =>
    testNote({
      bookKey: key,
      chapter: "Chapter 3",
      chapterIndex: 3,
      text,
      cfi: JSON.stringify(location(key)),
      percentage: "0.3",
    });
  await writeTable(
    "books",
    keys.map((key) => testBook({ key, name: "Title", md5: key })),
  );
  await writeTable(
    "notes",
    keys.flatMap((key) => Array.from({ length: 18 }, () => noteOf(key))),
  );
  for (const key of keys) {
    ConfigService.setObjectConfig(key, location(key), "recordLocation");
    await files.write(files.join(documentDirectory, "book", `${key}.epub`), text);
    await files.write(files.join(documentDirectory, "cover", `${key}.png`), text);
  }
  // Comes last, when the records and positions for the journal are stored.
  await generateSyncRecord();
}

async function forget(): Promise<void> {
  // Clears the device but keeps `drive.json`, so that the next step still finds the server and its
  // files.
  for (const name of ["syncRecord", "recordLocation"]) ConfigService.removeItem(name);
  // Closes the tables before their files in `config` go, so that no open connection keeps the old
  // records.
  for (const table of ["books", "notes"] as const) await DatabaseService.closeConnection(table);
  for (const folder of ["book", "cover", "config"]) await files.remove(files.join(documentDirectory, folder));
}

async function syncOnce(): Promise<void> {
  const record = JSON.parse(await files.readText(files.join(documentDirectory, "drive.json")));
  await syncLibrary({ drive: new SyncUtil("webdav", record, { patience: 10 }) });
}

async function measure(name: string) {
  // In the app, the library's screens have opened these tables before.
  for (const table of ["books", "notes"] as const) await DatabaseService.getConnection(table);
  const requests: string[] = [];
  const { fetch } = window;
  // Counts the requests to the host and passes them on unchanged. The address and the body are
  // kept together, as the count of tables below looks for both.
  window.fetch = (address, options) => {
    if (String(address).includes("/api/http/")) requests.push(`${address} ${options?.body}`);
    return fetch(address, options);
  };
  let [last, longest] = [performance.now(), 0];
  const watch = setInterval(() => {
    // A timer of 0 ms fires late while the page is busy, so the longest gap between two calls
    // shows how long the screen was held. Calls at 100 and 340 ms give 240.
    longest = Math.max(longest, performance.now() - last);
    last = performance.now();
  }, 0);
  const start = performance.now();
  await syncOnce().finally(() => clearInterval(watch));
  const tables = requests.filter((request) => /http\/upload.*\.db"/.test(request)).length;
  const time = Math.round(performance.now() - start);
  const figure = `${time} ms, ${requests.length} requests, ${tables} tables up, screen held ${Math.round(longest)} ms at most`;
  return [{ name, figure }];
}
