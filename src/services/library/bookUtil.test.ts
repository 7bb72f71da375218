/*
 * Checks how books are stored, found, downloaded and deleted, using files in the book folder,
 * records in the database and a test drive. The tests often write files and records directly and
 * then ask `BookUtil`, whose cached list of file names does not notice such writes. The hook
 * before each test therefore empties the folder, the cache and the books table together. Keys such
 * as 1 and 12 appear side by side to show that an operation on one book does not reach another
 * whose key begins alike.
 */
import { createHash } from "node:crypto";
import { beforeEach, expect, test, vi } from "vitest";
import { documentDirectory, files } from "@/device/storage/files";
import { collectionUtil } from "@/kit/library/collectionUtil";
import type { Book } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import { connectTestDrive } from "../../../test/testDrive";
import { testBook, testBookmark, testNote } from "../../../test/testRecords";
import { DatabaseService } from "../records/databaseService";
import { BookUtil } from "./bookUtil";
import { getBookPartialMd5 } from "./getBookPartialMd5";

const folder = files.join(documentDirectory, "book");
const inFolder = (name: string) => files.join(folder, name);
const book = (key: string, fields: Partial<Book> = {}): Book =>
  testBook({ key, name: `Book ${key}`, ...fields });

beforeEach(async () => {
  vi.restoreAllMocks();
  ConfigService.removeItem("defaultSyncOption");
  await files.remove(folder);
  // Comes after the folder is removed, because a list cached by the previous test would still name
  // its files.
  BookUtil.clearBookNameList();
  await DatabaseService.deleteAllRecords("books");
});

test.each([
  ["was edited", 100, 130, 130],
  ["was replaced by a smaller one", 100, 50, 50],
  // Some records have no size.
  ["has a size that its record lacks", 0, 50, 50],
])("a file that %s is kept, and the record takes over its size", async (_case, size, fileSize, sizeAfter) => {
  const record = book("1", { size });
  await DatabaseService.saveRecord(record, "books");
  // Without a file the answer is false before any sizes are compared, so the record keeps its
  // size, even one of 0.
  expect(await BookUtil.isBookOffline(record)).toBe(false);
  await files.write(inFolder("1.epub"), "x".repeat(fileSize));

  expect(await BookUtil.isBookOffline(record)).toBe(true);
  expect((await files.info(inFolder("1.epub"))).size).toBe(fileSize);
  expect((await DatabaseService.getRecord("1", "books"))?.size).toBe(sizeAfter);
});

test("deleting a book's files keeps the files of other books", async () => {
  // Near misses for key 1: a match by the bare prefix "1" or "cache-1" would delete these, too.
  const others = ["12.epub", "cache-12.zip", "cache-1.epub"];
  for (const name of ["1.epub", "1.pdf", "cache-1.zip", ...others]) await files.write(inFolder(name), "x");
  await files.write(files.join(folder, "cache-1", "page"), "x");
  vi.spyOn(console, "error").mockImplementation(() => {});

  // The converted copy is still tried when the first deletion fails, but one failure is enough to
  // make the result false. The error is caught and logged, hence the silenced console.
  expect(await BookUtil.deleteOfflineBook("")).toBe(false);
  expect(await BookUtil.deleteOfflineBook("1")).toBe(true);

  expect((await BookUtil.getLocalBookList()).sort()).toEqual(others.sort());
});

test("the cached file list is updated when the app adds or deletes files", async () => {
  const source = files.join(documentDirectory, "temp", "new.epub");
  await files.write(source, "book");
  // This call fills the cache with a list that lacks the book. The next answer can be true only
  // because `saveBook` drops that list.
  expect(await BookUtil.isBookOfflineFast(book("1"))).toBe(false);

  await BookUtil.saveBook("1", source, "EPUB");
  expect(await BookUtil.isBookOfflineFast(book("1"))).toBe(true);
  await BookUtil.deleteBook("1");
  expect(await BookUtil.isBookOfflineFast(book("1"))).toBe(false);
});

test("a book is downloaded as its own file, or as the converted copy if that is missing", async () => {
  expect(await BookUtil.getCloudBookList()).toEqual([]);
  connectTestDrive({ "book/1.epub": "whole", "book/cache-2.zip": "copy" });

  expect(await Promise.all(["1", "2", "3"].map((key) => BookUtil.isBookExistInCloud(key, "EPUB")))).toEqual([
    true,
    true,
    false,
  ]);
  // Book 1 arrives under its own name. For book 2 that attempt returns false and cache-2.zip is
  // fetched instead; for book 3 both attempts fail.
  expect(await BookUtil.offlineBook("1", "EPUB")).toBe(true);
  expect(await BookUtil.offlineBook("2", "EPUB")).toBe(true);
  expect(await BookUtil.offlineBook("3", "EPUB")).toBe(false);
  expect((await BookUtil.getLocalBookList()).sort()).toEqual(["1.epub", "cache-2.zip"]);
  // The drive has only a part of what the record tells.
  expect(await BookUtil.offlineBook("1", "EPUB", 500)).toBe(false);
});

test("books are found by MD5 and name, and sorted", async () => {
  const records = [
    book("1", { name: "The Sea", md5: "aa", size: 30 }),
    book("2", { author: "Seamus", size: 10 }),
    book("3", { name: "Hills", size: 20 }),
  ];
  for (const record of records) await DatabaseService.saveRecord(record, "books");

  expect((await BookUtil.getBookByMd5("aa"))?.key).toBe("1");
  expect(await BookUtil.getBookByMd5("")).toBeNull();
  // The keyword is found in the name "The Sea" for book 1 and in the author "Seamus" for book 2,
  // regardless of case.
  expect((await BookUtil.searchBooksByKeyword("sea")).map(({ key }) => key)).toEqual(["1", "2"]);
  expect((await BookUtil.getBookKeysWithSort("size", "DESC")).map(({ key }) => key)).toEqual(["1", "3", "2"]);
  // The field and the order become part of the SQL text, so just "key" and "size" are accepted;
  // another field gives an empty list, not an error.
  expect(await BookUtil.getBookKeysWithSort("name", "DESC")).toEqual([]);
  // The maps are created without a prototype, and spreading copies them into plain objects for the
  // comparison. An unknown key has no entry.
  expect({ ...(await BookUtil.getBookNamesMapByKeys(["3", "none"])) }).toEqual({ 3: "Hills" });
  expect({ ...(await BookUtil.getBookInfosMapByKeys(["2"])) }).toEqual({
    2: { name: "Book 2", author: "Seamus", format: "EPUB" },
  });
});

// In a keyword, `_` stands for one character and `%` for any run of them: "в_й%МИР" fits "Война и
// мир", with "о" for the first and "на и " for the second. Brackets, `*`, `?` and `^` are ordinary
// characters. Case is ignored beyond ASCII, and "ü" matches whether it is one character or "u"
// with a combining mark.
test.each([
  ["война", ["1"]],
  ["ÉMILE", ["2"]],
  ["straße", ["3"]],
  ["[*]?", ["3"]],
  ["war]", []],
  ["^", []],
  ["в_й%МИР", ["1"]],
  ["%", ["1", "2", "3", "4"]],
  ["müller", ["4"]],
  ["MU\u0308LLER", ["4"]],
])("a search for %j finds %j", async (keyword, keys) => {
  await DatabaseService.saveRecord(book("1", { name: "Война и мир" }), "books");
  await DatabaseService.saveRecord(book("2", { author: "Émile Zola" }), "books");
  await DatabaseService.saveRecord(book("3", { name: "Straße [*]?" }), "books");
  await DatabaseService.saveRecord(book("4", { name: "Mu\u0308ller" }), "books");
  expect((await BookUtil.searchBooksByKeyword(keyword)).map(({ key }) => key)).toEqual(keys);
});

test("permanently deleting a book removes everything that belongs to it", async () => {
  const drive = connectTestDrive({ "book/1.epub": "x", "book/12.epub": "x", "cover/1.png": "x" });
  await files.write(inFolder("1.epub"), "x");
  await files.write(files.join(documentDirectory, "cover", "1.png"), "x");
  // Both books get the same entries everywhere, so whatever is left for 12 below shows that only
  // book 1 was removed.
  for (const key of ["1", "12"]) {
    await DatabaseService.saveRecord(book(key), "books");
    await DatabaseService.saveRecord(testNote({ bookKey: key }), "notes");
    await DatabaseService.saveRecord(testBookmark({ bookKey: key }), "bookmarks");
    for (const list of ["favoriteBooks", "recentAdd", "deletedBooks", "recentBooks"]) {
      ConfigService.setListConfig(key, list);
    }
    for (const config of ["recordLocation", "returnLocation", "ttsLocation", "pdfCrop"]) {
      ConfigService.setObjectConfig(key, { some: "thing" }, config);
    }
    ConfigService.setMapConfig("Shelf", key, "shelfList");
  }
  const collection = collectionUtil.createCollection("Both", ["1", "12"]);

  // The first attempt fails at the book's own record, which is deleted before its files and list
  // entries, so the file must still be there. The second attempt reaches the real method.
  vi.spyOn(DatabaseService, "deleteRecord").mockResolvedValueOnce(false);
  expect(await BookUtil.permenentDeleteBook(book("1"))).toBe(false);
  expect(await BookUtil.isBookOfflineFast(book("1"))).toBe(true);
  expect(await BookUtil.permenentDeleteBook(book("1"))).toBe(true);

  for (const table of ["notes", "bookmarks"] as const) {
    const records = await DatabaseService.getAllRecords(table);
    expect(records.map(({ bookKey }) => bookKey)).toEqual(["12"]);
  }
  expect(await DatabaseService.getAllRecordKeys("books")).toEqual(["12"]);
  for (const list of ["favoriteBooks", "recentAdd", "deletedBooks", "recentBooks"]) {
    expect(ConfigService.getAllListConfig(list)).toEqual(["12"]);
  }
  for (const config of ["recordLocation", "returnLocation", "ttsLocation", "pdfCrop"]) {
    expect(Object.keys(ConfigService.getAllObjectConfig(config))).toEqual(["12"]);
  }
  expect(ConfigService.getMapConfig("Shelf", "shelfList")).toEqual(["12"]);
  expect(collectionUtil.getCollection(collection?.key ?? "")?.books).toEqual(["12"]);
  // Files are deleted in the background after the call has returned, so their absence has to be
  // polled for. Book 12 has a file on the drive but none on the device, which is why the local
  // list ends up empty.
  await vi.waitFor(() => expect([...drive.content.keys()]).toEqual(["book/12.epub"]));
  await vi.waitFor(async () => expect(await BookUtil.getLocalBookList()).toEqual([]));
});

test("a missing MD5 is computed from the book's file", async () => {
  await DatabaseService.saveRecord(book("1"), "books");
  await DatabaseService.saveRecord(book("2"), "books");
  await files.write(inFolder("1.epub"), "content");

  await BookUtil.completeMd5s();

  // Book 2 has no file on this device, so it is skipped and its MD5 stays empty.
  const md5 = createHash("md5").update("content").digest("hex");
  expect((await BookUtil.getBookList()).map((row) => row.md5)).toEqual([md5, ""]);
});

// Each case lists the byte ranges that count, with the end excluded. Of 5000 bytes, those from
// 2048 to 4095 are left out, and the last range stops at the end of the file.
test.each<[number, [number, number][]]>([
  [
    5000,
    [
      [0, 2048],
      [4096, 5000],
    ],
  ],
  [1024, [[0, 1024]]],
  [0, []],
])("the id of a file of %i bytes is a digest of its slices", async (size, slices) => {
  // The pattern repeats every 251 bytes, so slices from different offsets differ: the one at 4096
  // begins with 80, while one at 2048 would begin with 40.
  const bytes = new Uint8Array(size).map((_, at) => at % 251);
  await files.write(inFolder("1.epub"), bytes);

  const digest = createHash("md5");
  for (const [from, to] of slices) digest.update(bytes.subarray(from, to));
  expect(await getBookPartialMd5(book("1"))).toBe(digest.digest("hex"));
  // A missing file gives null, unlike an empty one, which gives the digest of no bytes.
  expect(await getBookPartialMd5(book("2"))).toBeNull();
});
