/*
 * Runs the record tables against a real host with a data folder on disk, and checks what is left
 * after failed writes, damaged image files and kills. Two stores are in play: the data store,
 * which takes a write at once, and the image file of each table, which `dumpDatabase` writes
 * later. A test usually writes through `DatabaseService`, moves the fake clock or calls
 * `killAndStart`, then compares records, sync journal and image. `host` and `app` hold what was
 * started last, so helpers that read `host` follow a restart.
 */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { DataStore } from "../../../host/dataStore";
import { SqliteFile } from "../../../host/sqlite";
import { startApp } from "../../../test/startApp";
import {
  copyOfData,
  endTestHost,
  startTestHost,
  type TestHost,
  temporaryFolder,
} from "../../../test/testHost";
import { testNote } from "../../../test/testRecords";

/**
 * Imported on call and not at the top, so that `startApp` decides when the modules load. Open
 * connections, dump timers and the tables already reported all live in module variables.
 */
const load = async () => ({
  ...(await import("./databaseService")),
  ...(await import("../toast")),
  ...(await import("@/kit/settings/configService")),
  ...(await import("@/device/storage/files")),
});
type App = Awaited<ReturnType<typeof load>>;

/**
 * Holds the hosts that a test has started, including those it "killed", because `killAndStart`
 * starts a new one beside the old one without ending it.
 */
const hosts: TestHost[] = [];
let host: TestHost;
let app: App;

/**
 * Replaces `host` but leaves `app` alone. A test that goes on with the restarted app has to assign
 * the result itself.
 */
async function start(folder?: string): Promise<App> {
  host = await startTestHost(folder);
  hosts.push(host);
  return startApp(host, load);
}

/** Simulates killing the host and starting again, with the data that is on the disk at this moment. */
const killAndStart = () => start(copyOfData(host));

// With just these two functions faked, file access and promises still run in real time. That is
// why tests await the result of a write after advancing the clock.
beforeEach(async () => {
  // Images are only written when a test advances the time, not by a timer left over from an earlier test.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  vi.spyOn(console, "error").mockImplementation(() => {});
  app = await start();
});
afterEach(async () => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  // `splice(0)` empties the list while handing over its hosts, so the next test does not end them
  // a second time.
  for (const each of hosts.splice(0)) await endTestHost(each);
});

const bookmark = (key: string, bookKey = "book", label = key) => ({
  key,
  bookKey,
  cfi: "",
  label,
  percentage: "0.5",
  chapter: "",
});
/**
 * Reads `host` when called, so the same call names a different file after a restart.
 */
const imageFile = (table: string) => join(host.dataFolder, "documents", "config", `${table}.db`);
/**
 * Leaves out the times, which differ from run to run, and keeps the address and the last
 * operation.
 */
const journaled = ({ ConfigService }: App) =>
  Object.entries(ConfigService.getAllSyncRecord()).map(([address, { operation }]) => [address, operation]);

test("successful writes survive killing the host", async () => {
  const { DatabaseService } = app;
  const saved = ["1", "2", "3", "4"].map((key) => DatabaseService.saveRecord(bookmark(key), "bookmarks"));
  expect(await Promise.all(saved)).toEqual([true, true, true, true]);
  // Puts the first four records into the image. The changes below are newer than it, so the
  // restarted app has to catch up on them from the data store.
  await DatabaseService.dumpDatabase("bookmarks", true);
  await DatabaseService.updateRecord(bookmark("1", "book", "renamed"), "bookmarks");
  await DatabaseService.deleteRecord("2", "bookmarks");
  // Saved without a journal entry: record 5 is expected among the records but not in the journal.
  await DatabaseService.saveRecord(bookmark("5", "other"), "bookmarks", false);
  await DatabaseService.saveRecord(bookmark("6", "third"), "bookmarks");
  await DatabaseService.deleteRecordsByBookKey("third", "bookmarks");

  const next = await killAndStart();

  const found = await next.DatabaseService.getAllRecords("bookmarks");
  expect(found.map(({ key, label }) => [key, label]).sort()).toEqual([
    ["1", "renamed"],
    ["3", "3"],
    ["4", "4"],
    ["5", "5"],
  ]);
  // One entry per key, with its last operation: 6 was saved and then deleted, so "delete" remains
  // although the record is gone.
  expect(journaled(next)).toEqual([
    ["database.sqlite.bookmarks.1", "update"],
    ["database.sqlite.bookmarks.2", "delete"],
    ["database.sqlite.bookmarks.3", "save"],
    ["database.sqlite.bookmarks.4", "save"],
    ["database.sqlite.bookmarks.6", "delete"],
  ]);
});

test("a write that cannot be persisted returns false and has no effect", async () => {
  const { DatabaseService } = app;
  await DatabaseService.saveRecord(bookmark("1"), "bookmarks");
  // Taken before the spy is in place. Looked up later, it would be the mock, which would call
  // itself without end.
  const { apply } = DataStore.prototype;
  // Fails the given kinds of change and passes others on to the real store, with `this` kept.
  const diskIsFullFor = (...kinds: string[]) =>
    vi.spyOn(DataStore.prototype, "apply").mockImplementation(function (this: DataStore, change) {
      if (kinds.includes(change.kind)) throw new Error("database or disk is full");
      return apply.call(this, change);
    });

  let full = diskIsFullFor("statement");
  expect(await DatabaseService.saveRecord(bookmark("2"), "bookmarks")).toBe(false);
  expect(await DatabaseService.deleteRecordsByBookKey("book", "bookmarks")).toBe(false);
  full.mockRestore();
  // A setting that cannot be written yet must not block the records.
  full = diskIsFullFor("statement", "text");
  app.ConfigService.setItem("appVersion", "1.0.0");
  expect(await DatabaseService.saveRecord(bookmark("2"), "bookmarks")).toBe(false);
  full.mockRestore();
  // The disk works again, and a second passes for delayed work before the setting is expected to
  // survive the kill.
  await vi.advanceTimersByTimeAsync(1_000);

  expect(await DatabaseService.getAllRecordKeys("bookmarks")).toEqual(["1"]);
  expect(await DatabaseService.saveRecord(bookmark("3"), "bookmarks")).toBe(true);
  // The running app shows that memory was left unchanged by the failed writes, the restarted one
  // that the disk was too.
  for (const each of [app, await killAndStart()]) {
    expect(await each.DatabaseService.getAllRecordKeys("bookmarks")).toEqual(["1", "3"]);
    expect(each.ConfigService.getItem("appVersion")).toBe("1.0.0");
    expect(journaled(each)).toEqual([
      ["database.sqlite.bookmarks.1", "save"],
      ["database.sqlite.bookmarks.3", "save"],
    ]);
  }
});

function sqliteFile(...statements: string[]): Buffer {
  const path = join(temporaryFolder(), "made.db");
  const database = new SqliteFile(path);
  for (const statement of statements) database.exec(statement);
  // Closing first brings everything into the one file, also in WAL mode, so its bytes are the
  // whole database.
  database.close();
  return readFileSync(path);
}

const noteColumns =
  "key, bookKey, date, chapter, chapterIndex, text, cfi, range, notes, percentage, color, tag";

// Each case turns the sound image into its replacement. The zeros cover bytes 8192 to 12287, which
// is the third page at SQLite's default page size of 4096.
test.each<[string, (sound: Buffer) => Buffer]>([
  ["a text", () => Buffer.from("Not a database at all. ".repeat(100))],
  ["a cut-off image", (sound) => sound.subarray(0, sound.length / 2)],
  ["an image with a page of zeros", (sound) => Buffer.from(sound).fill(0, 8192, 12288)],
  ["another app's database", () => sqliteFile("CREATE TABLE recipes (name text)")],
  ["a table of the same name with other columns", () => sqliteFile("CREATE TABLE notes (body text)")],
  // Views and generated columns are computed whenever somebody looks, and may never end.
  [
    "a view that takes records",
    () =>
      sqliteFile(
        `CREATE VIEW notes (${noteColumns}) AS VALUES (1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12)`,
        "CREATE TRIGGER saved INSTEAD OF INSERT ON notes BEGIN SELECT 1; END",
      ),
  ],
  ["a table that computes", () => sqliteFile(`CREATE TABLE notes (${noteColumns}, more AS (hex(key)))`)],
  [
    "a table that computes, written as bytes",
    () =>
      sqliteFile(
        `CREATE TABLE notes (${noteColumns})`,
        "PRAGMA writable_schema = ON",
        `UPDATE sqlite_master SET sql = CAST('CREATE TABLE notes (${noteColumns}, more AS (hex(key)))' AS BLOB)`,
      ),
  ],
])("%s instead of a database file is reported once and not overwritten", async (_, damage) => {
  const note = (key: string) => {
    const fields = testNote({ bookKey: "book", text: "words ".repeat(100) });
    return { ...fields, key };
  };
  // Forty texts of 600 characters make about 24,000 bytes, so the image reaches well past the
  // range that is zeroed.
  for (let key = 0; key < 40; key++) await app.DatabaseService.saveRecord(note(String(key)), "notes");
  await app.DatabaseService.dumpDatabase("notes", true);
  const damaged = damage(readFileSync(imageFile("notes")));
  app = await killAndStart();
  // Must happen before the table is first used, because that is when the image is read.
  writeFileSync(imageFile("notes"), damaged);
  const messages: string[] = [];
  app.setToastDisplay({ show: ({ text }) => messages.push(text), hide: () => {} });
  const before = journaled(app);

  // A failed opening is not remembered, so this call and the next two each try the file again. The
  // single message expected below shows that they report it once.
  expect(await app.DatabaseService.getAllRecords("notes")).toEqual([]);
  expect(await app.DatabaseService.saveRecord(note("new"), "notes")).toBe(false);
  await expect(app.DatabaseService.dumpDatabase("notes", true)).rejects.toThrow("cannot be opened");

  expect(readFileSync(imageFile("notes")).equals(damaged)).toBe(true);
  expect(messages).toEqual([expect.stringContaining("config/notes.db")]);
  expect(journaled(app)).toEqual(before);
  expect(await app.DatabaseService.saveRecord(bookmark("1"), "bookmarks")).toBe(true);
});

test("database files in WAL mode and empty files can be opened", async () => {
  const { DatabaseService } = app;
  const create =
    "CREATE TABLE words (key text PRIMARY KEY, bookKey text, date object, word text, chapter text)";
  const image = sqliteFile(
    "PRAGMA journal_mode = WAL",
    create,
    "INSERT INTO words (key, word) VALUES ('1', 'a')",
  );
  // Byte 18 of a SQLite header is the write version, and 2 stands for WAL. This makes sure that
  // the sample really is such a file.
  expect(image[18]).toBe(2);
  mkdirSync(join(host.dataFolder, "documents", "config"), { recursive: true });
  writeFileSync(imageFile("words"), image);
  // An empty file opens as a database without tables, which counts as new and gets its table
  // created.
  writeFileSync(imageFile("plugins"), "");

  expect(await DatabaseService.getAllRecords("words")).toMatchObject([{ key: "1", word: "a", sentence: "" }]);
  expect(await DatabaseService.getRecordCount("plugins")).toBe(0);
});

test("concurrent callers share one connection", async () => {
  const { DatabaseService } = app;

  // The second call comes while the first is still opening. `connect` stores the promise before it
  // resolves, so both get the same one.
  const [first, second] = await Promise.all([
    DatabaseService.getConnection("books"),
    DatabaseService.getConnection("books"),
  ]);

  expect(first).not.toBeNull();
  expect(second).toBe(first);
});

test("a burst of writes causes one image file, a second after the last write", async () => {
  const { DatabaseService, files } = app;
  await DatabaseService.getConnection("bookmarks");
  const write = vi.spyOn(files, "write");

  for (const key of ["1", "2", "3"]) {
    await DatabaseService.saveRecord(bookmark(key), "bookmarks");
    // The writes fall at 0, 900 and 1800 ms, and each restarts the one-second delay. The clock
    // stands at 2700 afterwards, and the image is due at 2800.
    vi.advanceTimersByTime(900);
  }
  expect(write).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(100);
  await write.mock.results[0]?.value;

  expect(write).toHaveBeenCalledTimes(1);
  const image = new SqliteFile(imageFile("bookmarks"));
  expect(image.all("SELECT key FROM bookmarks")).toHaveLength(3);
  image.close();
});

test("changes missing in the image after a kill are written to it without another change", async () => {
  await app.DatabaseService.saveRecord(bookmark("1"), "bookmarks");
  // Drops the image write that the save has scheduled, so that it cannot run when the clock
  // advances below.
  vi.clearAllTimers();
  const { DatabaseService, files } = await killAndStart();
  const write = vi.spyOn(files, "write");

  // Opening is enough: `catchUp` finds the change that the image lacks, and a dump is scheduled.
  await DatabaseService.getConnection("bookmarks");
  await vi.advanceTimersByTimeAsync(1_000);
  await write.mock.results[0]?.value;

  const image = new SqliteFile(imageFile("bookmarks"));
  expect(image.all("SELECT key FROM bookmarks")).toHaveLength(1);
  image.close();
});

test("writing the image is retried after a failure", async () => {
  const { DatabaseService, files } = app;
  await DatabaseService.saveRecord(bookmark("1"), "bookmarks");
  const write = vi.spyOn(files, "write").mockRejectedValueOnce(new Error("The disk is full"));

  await expect(DatabaseService.dumpDatabase("bookmarks", true)).rejects.toThrow("full");
  // The retry is due after 30 seconds. Waiting 60 also shows that no further write follows a
  // successful one.
  await vi.advanceTimersByTimeAsync(60_000);
  await write.mock.results[1]?.value;

  expect(write).toHaveBeenCalledTimes(2);
  expect(readFileSync(imageFile("bookmarks")).length).toBeGreaterThan(0);
});

test("a closed table opens from a replaced image file, also after a kill", async () => {
  const { DatabaseService } = app;
  await DatabaseService.saveRecord(bookmark("restored"), "bookmarks");
  await DatabaseService.dumpDatabase("bookmarks", true);
  const backup = readFileSync(imageFile("bookmarks"));
  // Stays out of the image, as the clock does not move, and exists just as a change in the data
  // store.
  await DatabaseService.saveRecord(bookmark("later"), "bookmarks");

  // The table may not be open when a backup is restored.
  app = await killAndStart();
  // Also forgets the stored changes of a table that is not open. Otherwise "later" would be
  // applied on top of the backup.
  await app.DatabaseService.closeConnection("bookmarks");
  writeFileSync(imageFile("bookmarks"), backup);

  expect(await app.DatabaseService.getAllRecordKeys("bookmarks")).toEqual(["restored"]);
  app = await killAndStart();
  expect(await app.DatabaseService.getAllRecordKeys("bookmarks")).toEqual(["restored"]);
});

test("records come in the order of the keys, and pages are sorted by known columns only", async () => {
  const { DatabaseService } = app;
  for (const key of ["1", "2", "3"]) await DatabaseService.saveRecord(bookmark(key), "bookmarks");
  const keysOf = (records: { key: string }[]) => records.map(({ key }) => key);

  // The unknown key is skipped, and the key asked for twice comes once, at its first place.
  expect(keysOf(await DatabaseService.getRecordsByKeys(["3", "none", "1", "3"], "bookmarks"))).toEqual([
    "3",
    "1",
  ]);
  expect(keysOf(await DatabaseService.getPagedRecords("bookmarks", 1, 5))).toEqual(["2", "3"]);
  const sorted = (column: string) =>
    DatabaseService.getRecordsWithSortAndPage("bookmarks", column, "DESC", 2, 0);
  expect(keysOf(await sorted("key"))).toEqual(["3", "2"]);
  // A column that is not known yields no SQL, so the result is empty without a query.
  expect(await sorted("key; DROP TABLE bookmarks")).toEqual([]);
  expect(await DatabaseService.getRecord("none", "bookmarks")).toBeNull();
});

test("an adjustment beside an edit or a deletion that is being written does not make it older", async () => {
  const { DatabaseService, ConfigService, adjustRecords, recordAddress } = app;
  const entryOf = (key: string) => ConfigService.getSyncRecord(recordAddress("notes", key));
  const notes = ["edited", "deleted"].map((key) => testNote({ key, bookKey: "1" }));
  for (const note of notes) await DatabaseService.saveRecord(note, "notes");
  const { time } = entryOf("edited");
  // The edit and the deletion count as pending as soon as they are called, so the adjustment waits
  // for both and then builds on their journal entries.
  await Promise.all([
    DatabaseService.updateRecord(testNote({ key: "edited", bookKey: "1" }), "notes"),
    DatabaseService.deleteRecord("deleted", "notes"),
    adjustRecords("notes", "UPDATE notes SET bookKey = ?", ["2"], ["edited", "deleted"]),
  ]);
  expect(entryOf("deleted").operation).toBe("delete");
  // With a first time of 100, an adjustment based on the old entry would leave 100.5. Based on the
  // edit, it is at least 101.
  expect(entryOf("edited").time).toBeGreaterThanOrEqual(time + 1);
});
