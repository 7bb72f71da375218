/*
 * Exercises the searches for leftovers and the operations on many books against stored records,
 * settings and cover and book files, with a test drive whose content can be inspected. A test
 * fills these stores, runs one operation and then compares what is left in each. The stores are
 * shared, so the hook before each test empties the tables and folders, while some other settings
 * are reset by the test that changed them. Work on the drive goes on after an operation has
 * returned, so its result is polled for.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { files } from "@/device/storage/files";
import { collectionUtil } from "@/kit/library/collectionUtil";
import { ConfigService } from "@/kit/settings/configService";
import { connectTestDrive } from "../../../test/testDrive";
import { testBook, testBookmark, testNote } from "../../../test/testRecords";
import { DatabaseService } from "../records/databaseService";
import { expectNewDrive } from "../sync/syncLibrary";
import { BookUtil } from "./bookUtil";
import { CoverUtil } from "./coverUtil";
import { deleteOrphans, findOrphans, getDuplicateBooks, getInvalidBooks } from "./leftovers";
import { bookFolder, coverFolder } from "./libraryFolders";
import { changeCovers, deleteBooks } from "./manyBooks";

const keysOf = (books: readonly { key: string }[]) => books.map(({ key }) => key);
const addBook = (key: string, md5 = "") =>
  DatabaseService.saveRecord(testBook({ key, name: key, md5 }), "books");

async function addNote(bookKey: string, remark = ""): Promise<string> {
  const note = testNote({ bookKey, notes: remark });
  await DatabaseService.saveRecord(note, "notes");
  return note.key;
}

// Restoring comes first, as it would otherwise undo the silenced `console.error`. Without
// `defaultSyncOption` no drive is bound until a test connects one.
beforeEach(async () => {
  vi.restoreAllMocks();
  vi.spyOn(console, "error").mockImplementation(() => {});
  ConfigService.removeItem("defaultSyncOption");
  for (const folder of [bookFolder, coverFolder]) await files.remove(folder);
  for (const table of ["books", "notes", "bookmarks"] as const) await DatabaseService.deleteAllRecords(table);
});

test("a book is invalid only if its file is missing in successfully read listings", async () => {
  for (const key of ["1", "2", "3", "4"]) await addBook(key);
  await files.write(files.join(bookFolder, "1.epub"), "x");
  await expect(getInvalidBooks()).rejects.toThrow();

  // Book 2 has its original on the drive and book 3 a converted copy, which counts as well. Whole
  // file names are compared, so `44.epub` does not stand in for book 4.
  const drive = connectTestDrive({ "book/2.epub": "x", "book/cache-3.zip": "x", "book/44.epub": "x" });
  expect(keysOf(await getInvalidBooks())).toEqual(["4"]);

  vi.spyOn(drive, "listFileInfos").mockRejectedValue(new Error("offline"));
  await expect(getInvalidBooks()).rejects.toThrow("offline");
});

test("after a change of the drive, other devices may have to send all their books again", async () => {
  const added = Date.now() - 86_400_000;
  await addBook(String(added));
  connectTestDrive({});
  // The key is the time of adding, one day ago. That is far more than the 600,000 ms of overlap
  // before `filesSent`, so the other device has nothing left to send and the book counts as
  // invalid.
  const stamp = { time: Date.now(), conflictMode: "cloud", filesSent: Date.now() };
  ConfigService.setObjectConfig("other", stamp, "cloudSyncTime", false);
  expect(keysOf(await getInvalidBooks())).toEqual([String(added)]);

  expectNewDrive();
  expect(await getInvalidBooks()).toEqual([]);
  ConfigService.deleteObjectConfig("other", "cloudSyncTime", false);
});

test("the copy with the lowest key is no duplicate, and neither are books without an MD5", async () => {
  // Other devices have the books in another order.
  const md5s = Object.entries(["a", "", "b", "a", "", "a"]);
  // Keys 0, 3 and 5 share the MD5 "a". Adding them from 5 down to 0 shows that the lowest key
  // decides, not the order of adding.
  for (const [key, md5] of md5s.reverse()) await addBook(key, md5);
  expect(keysOf(await getDuplicateBooks())).toEqual(["5", "3"]);
  // A book is no duplicate if all other copies are in the trash.
  ConfigService.setAllListConfig(["0", "3"], "deletedBooks");
  expect(keysOf(await getDuplicateBooks())).toEqual([]);
  ConfigService.setAllListConfig([], "deletedBooks");
});

test("only notes and bookmarks of deleted books are removed", async () => {
  await addBook("trashed");
  ConfigService.setListConfig("trashed", "deletedBooks");
  // Three of these notes have no book row yet, but only two are expected as orphans: the one with
  // a remark is not counted and stays.
  const kept = [await addNote("trashed"), await addNote("gone", "annotation"), await addNote("late")];
  await addNote("gone");
  await DatabaseService.saveRecord(testBookmark({ bookKey: "gone" }), "bookmarks");

  const found = await findOrphans();
  expect([found.notes.length, found.bookmarks.length]).toEqual([2, 1]);
  // The book arrives between the search and the deletion. `deleteOrphans` searches again and
  // deletes only what both searches found, so this note survives.
  await addBook("late");
  await deleteOrphans(found);

  expect(await DatabaseService.getAllRecordKeys("notes")).toEqual(kept);
  expect(await DatabaseService.getAllRecordKeys("bookmarks")).toEqual([]);
});

test.each(["books", "notes"])("nothing is an orphan while the %s cannot be read", async (broken) => {
  await addNote("1");
  // Taken before the spy is set, or the replacement would call itself. A null connection has to
  // reject, since an unreadable table of books would otherwise look empty and turn every note into
  // an orphan.
  const open = DatabaseService.getConnection;
  vi.spyOn(DatabaseService, "getConnection").mockImplementation(async (table) =>
    table === broken ? null : open(table),
  );
  await expect(findOrphans()).rejects.toThrow();
});

test("if deleting many books fails half-way, no book is partly deleted", async () => {
  const keys = Array.from({ length: 250 }, (_, at) => String(1000 + at));
  await Promise.all(keys.map((key) => addBook(key)));
  for (const key of ["1000", "1249"]) await files.write(files.join(coverFolder, `${key}.png`), "x");
  await files.write(files.join(bookFolder, "1000.epub"), "x");
  const note = await addNote("1000");
  ConfigService.setAllListConfig(keys, "favoriteBooks");
  ConfigService.setOneMapConfig("Sea", keys, "shelfList");
  const collection = collectionUtil.createCollection("All", keys);
  const drive = connectTestDrive({ "cover/1000.png": "x", "cover/1249.png": "x", "book/1000.epub": "x" });
  const { deleteRecords } = DatabaseService;
  // Records go in batches of 200, so the first call really deletes 1000 to 1199 and the second
  // fails for 1200 to 1249. Each batch has one book with a cover.
  vi.spyOn(DatabaseService, "deleteRecords").mockImplementationOnce(deleteRecords).mockResolvedValue(false);

  await expect(deleteBooks(keys, () => {})).rejects.toThrow();

  // The books were saved concurrently, so the comparison must not depend on the order of rows.
  const left = (await DatabaseService.getAllRecordKeys("books")).sort();
  expect(left).toEqual(keys.slice(200));
  expect(ConfigService.getAllListConfig("favoriteBooks")).toEqual(left);
  expect(ConfigService.getMapConfig("Sea", "shelfList")).toEqual(left);
  expect(collectionUtil.getCollection(collection?.key ?? "")?.books).toEqual(left);
  expect(ConfigService.getAllSyncRecord()["database.sqlite.books.1199"]?.operation).toBe("delete");
  expect(await CoverUtil.getLocalCoverList()).toEqual(["1249.png"]);
  // `deleteBooks` starts this in its `finally` without waiting, and only for the batch that
  // succeeded. The book file stays on the drive.
  await expect.poll(() => [...drive.content.keys()]).toEqual(["cover/1249.png", "book/1000.epub"]);
  expect(await BookUtil.getLocalBookList()).toEqual(["1000.epub"]);
  expect(await DatabaseService.getAllRecordKeys("notes")).toEqual([note]);
});

test("one image replaces the covers of many books, both on the device and on the drive", async () => {
  for (const name of ["1.png", "12.png", "new.jpg"]) await files.write(files.join(coverFolder, name), name);
  for (const key of ["1", "2"]) await addBook(key);
  const drive = connectTestDrive({ "cover/1.png": "old" });

  await changeCovers(["1", "2"], files.join(coverFolder, "new.jpg"), () => {});

  // `1.png` gives way to `1.jpg`, but `12.png` belongs to book 12, because a key ends at the first
  // dot.
  expect(await CoverUtil.getLocalCoverList()).toEqual(["1.jpg", "12.png", "2.jpg", "new.jpg"]);
  await expect
    .poll(() => Object.fromEntries(drive.content))
    .toEqual({ "cover/1.jpg": "new.jpg", "cover/2.jpg": "new.jpg" });
});

test.each([
  ["set for", ["1.jpg"]],
  ["deleted with", []],
])("a cover that is picked for one book goes when covers are %s many books meanwhile", async (what, left) => {
  for (const name of ["new.jpg", "other.png"]) await files.write(files.join(coverFolder, name), name);
  await addBook("1");
  const pick = () => CoverUtil.saveCoverUri("1", files.join(coverFolder, "other.png"));
  // Progress is reported after the covers were listed and before the batch starts, so the picked
  // cover is missing from that list and is found through the book's current choice.
  if (what === "set for") await changeCovers(["1"], files.join(coverFolder, "new.jpg"), () => void pick());
  else {
    const { deleteRecords } = DatabaseService;
    // Here the pick falls between the listing and the deletion of the record, after which
    // `deleteBooks` asks for the current choice.
    vi.spyOn(DatabaseService, "deleteRecords").mockImplementationOnce(async (...way) => {
      await pick();
      return deleteRecords(...way);
    });
    await deleteBooks(["1"], () => {});
  }
  expect(await CoverUtil.getLocalCoverList()).toEqual([...left, "new.jpg", "other.png"]);
});
