/*
 * Runs the actions of the details sheet and its edit form through the library services and stores,
 * with single calls replaced by spies to force a failure, a delay or a download. Results are read
 * from the last toast, the open sheet, the stored records and the files on the device or the test
 * drive. The hook before each test restores the spies and saves the book with key "1" again, but
 * does not empty the other lists, so tests that fill them set the values they depend on.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { files } from "@/device/storage/files";
import { collectionUtil } from "@/kit/library/collectionUtil";
import { ConfigService } from "@/kit/settings/configService";
import { CoverUtil } from "@/services/library/coverUtil";
import { joinCopies } from "@/services/library/joinBooks";
import { bookPath } from "@/services/library/libraryFolders";
import { DatabaseService, recordAddress } from "@/services/records/databaseService";
import { setToastDisplay } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { makePng } from "../../../engine/test/makePng";
import { connectTestDrive } from "../../../test/testDrive";
import { testBook } from "../../../test/testRecords";
import {
  deleteBookForGood,
  handleEditCollection,
  removeFromCurrentShelf,
  toggleFavorite,
} from "./bookActions";
import { actionButtons } from "./bookActionTable";
import { saveBookForm } from "./bookEditing";
import { clearOfflineFiles } from "./bookFileActions";
import { applyMetadata, bookFormOf } from "./bookForm";

/**
 * The date is not in the form that an edit stores. The cover test uses this to tell an edited
 * record, which has "2021-03-07", from an untouched one.
 */
const book = testBook({ key: "1", name: "Tides", author: "Ann", published: "2021/3/7 10:00" });
let lastToast = "";
// Keeps only the newest toast, as "kind: text", so a loading toast is no longer visible here once
// its result has replaced it.
setToastDisplay({
  show: ({ kind, text }) => {
    lastToast = `${kind}: ${text}`;
  },
  hide: () => {},
});

beforeEach(async () => {
  vi.restoreAllMocks();
  vi.spyOn(console, "error").mockImplementation(() => {});
  // Leaves no drive selected, which the "no drive" case relies on. Tests that need a drive connect
  // one themselves.
  ConfigService.removeItem("defaultSyncOption");
  // The sheet counts as open at the start, so a test can tell whether an action has closed it.
  useManagerStore.setState({ currentSheet: "bookDetailSheet" });
  await DatabaseService.saveRecord(book, "books");
});

// The columns are the drive's content, the expected toast and the size of the local file, which is
// 1 unless given. In the partial case the device has 200 characters and the drive only 1, so the
// drive's file does not count as a copy. In the last case both have 1.
test.each<[string, Record<string, string> | "away" | null, string, number?]>([
  ["no drive", null, "error: Cleanup failed: Please add data source in the setting"],
  ["a drive without it", { "book/cache-1.zip": "x" }, "error: Cleanup failed: Book not exist in the cloud"],
  [
    "a drive that has only a part of it",
    { "book/1.epub": "x", "book/2.epub": "y" },
    "error: Cleanup failed: Book not exist in the cloud",
    200,
  ],
  ["a drive that is away", "away", "error: Cleanup failed: Connection failed"],
  ["a drive with it", { "book/1.epub": "x" }, "success: Cleanup successful"],
])("cleaning up a book's file with %s", async (_, content, message, size = 1) => {
  await files.write(bookPath(book), "x".repeat(size));
  // A drive is connected here too, but listing its files fails. This leads to "Connection failed"
  // and not to the message about a missing data source.
  if (content === "away") vi.spyOn(connectTestDrive(), "listFileInfos").mockRejectedValue(new Error("away"));
  else if (content) connectTestDrive(content);

  await clearOfflineFiles({ ...book, size });

  expect(lastToast).toBe(message);
  // Every error must leave the local file in place, as it may be the only copy.
  expect((await files.info(bookPath(book))).exists).toBe(message.startsWith("error"));
});

test("a failed change or deletion shows an error, and the sheet stays open", async () => {
  vi.spyOn(DatabaseService, "updateRecord").mockResolvedValue(false);
  // The name has to differ from the stored one: without a change `saveBookForm` does not call
  // `updateRecord`, and would report success.
  expect(await saveBookForm(book, { ...bookFormOf(book), name: "Ebb" })).toBe(false);
  expect(lastToast).toBe("error: Operation failed");

  vi.spyOn(DatabaseService, "deleteRecord").mockResolvedValue(false);
  await deleteBookForGood(book);
  expect([lastToast, useManagerStore.getState().currentSheet]).toEqual([
    "error: Deletion failed",
    "bookDetailSheet",
  ]);
});

test("details go to the right book when a copy was joined with it while the form was open", async () => {
  // The same `md5` makes the two records copies of one book, which `joinCopies` merges into key
  // "1". The form still holds key "2", so saving has to follow the join to find the record.
  const copy = { ...book, key: "2", md5: "c0ffee" };
  for (const each of [{ ...book, md5: "c0ffee" }, copy]) await DatabaseService.saveRecord(each, "books");
  await joinCopies();
  expect(await saveBookForm(copy, { ...bookFormOf(copy), name: "Ebb" })).toBe(true);
  const books = await DatabaseService.getAllRecords("books");
  expect(books.map(({ key, name }) => [key, name])).toEqual([["1", "Ebb"]]);
});

test("a form edits only what was changed in it, so another device's details stay", async () => {
  const address = recordAddress("books", book.key);
  // Saving an unchanged form must not touch the sync record, or this device would announce an edit
  // that nobody made.
  const known = ConfigService.getSyncRecord(address);
  expect(await saveBookForm(book, bookFormOf(book))).toBe(true);
  expect(lastToast).toBe("success: Saved successfully");
  expect(ConfigService.getSyncRecord(address)).toEqual(known);

  // Plays the part of another device: the stored name becomes "Ebb" while the form still has
  // "Tides". Since only the author differs from the book the form was opened with, the result has
  // both "Ebb" and "Bo".
  await DatabaseService.saveRecord({ ...book, name: "Ebb" }, "books");
  expect(await saveBookForm(book, { ...bookFormOf(book), author: "Bo" })).toBe(true);
  expect(ConfigService.getSyncRecord(address).operation).toBe("update");
  expect(await DatabaseService.getRecord(book.key, "books")).toMatchObject({ name: "Ebb", author: "Bo" });
});

test("a collection keeps the name that a sync has brought, unless its form was given another one", async () => {
  const collection = collectionUtil.createCollection("Sea", ["1"]);
  if (!collection) throw new Error("There is no collection");
  const { key } = collection;
  handleEditCollection(collectionUtil.getCollectionAsBook(collection));
  // Changes the stored name behind the open form, which still has "Sea" as its starting value.
  ConfigService.setObjectConfig(key, { key, name: "Seas", books: ["1"] }, "bookCollection", false);
  const { sheetInputConfig } = useManagerStore.getState();
  // "Sea" equals the starting value, so it is no edit and "Seas" stays. "Oceans" below differs and
  // replaces it.
  await sheetInputConfig?.handleConfirm({ collectionName: "Sea" });
  expect(collectionUtil.getCollection(key)?.name).toBe("Seas");
  await sheetInputConfig?.handleConfirm({ collectionName: "Oceans" });
  expect(collectionUtil.getCollection(key)?.name).toBe("Oceans");
  collectionUtil.dissolveCollection(key);
});

test("a permanent deletion reports whether the drive's files are deleted, and does not delay closing the sheet", async () => {
  const drive = connectTestDrive({ "book/1.epub": "x" });
  let answer = () => {};
  const asked = new Promise<void>((resolve) => {
    answer = resolve;
  });
  // The drive's deletion stays pending until `answer` is called, and then reports failure.
  const client = vi.spyOn(drive, "deleteListed").mockImplementation(() => asked.then(() => false));
  // Not awaited yet, because it finishes only after the drive's answer or the time limit. The
  // sheet has to close before that.
  const isDone = deleteBookForGood(book);
  await expect.poll(() => useManagerStore.getState().currentSheet).toBe("");
  expect(lastToast).toBe("loading: Clearing...");
  answer();
  await isDone;
  expect(lastToast).toContain("still has a copy");

  client.mockRestore();
  // The first deletion has removed the record, so it is saved again for the run in which the drive
  // really deletes its file.
  await DatabaseService.saveRecord(book, "books");
  await deleteBookForGood(book);
  expect([lastToast, drive.content.size]).toEqual(["success: Clear successfully", 0]);
});

const picture = new Uint8Array(makePng(3, 4));

// The last column is the stored cover's file name, or "" if saving has to fail. The query is cut
// off before the extension is read, and the dot in "v1.2" belongs to a folder, so that address
// falls back to "jpg". Data addresses are not downloaded, hence their status 0.
test.each([
  ["https://covers.example/a/cover.webp?size=large", 200, "1.webp"],
  ["https://covers.example/v1.2/cover", 200, "1.jpg"],
  [`data:image/png;base64,${Buffer.from(picture).toString("base64")}`, 0, "1.png"],
  ["https://covers.example/cover.png", 404, ""],
  ["data:image/png;base64,", 0, ""],
])("saves the cover %s from the metadata search; the server replies %i", async (cover, status, name) => {
  await CoverUtil.deleteCover("1");
  // A refused download resolves with its status instead of throwing, and writes no file.
  vi.spyOn(files, "download").mockImplementation(async (url, to) => {
    if (status === 200) await files.write(to, picture);
    return { url, status, statusText: "", headers: {} };
  });
  const form = applyMetadata(bookFormOf(book), { name: " Ebb ", author: "", language: null, cover });

  expect(await saveBookForm(book, form)).toBe(name !== "");

  expect((await CoverUtil.getLocalCoverList()).join()).toBe(name);
  expect(lastToast).toBe(name ? "success: Saved successfully" : "error: Failed to save cover from metadata");
  // The name is trimmed and the empty author replaces "Ann". If the cover fails, nothing of the
  // form is stored, because the cover is saved before the details.
  const saved = name ? { ...book, name: "Ebb", author: "", published: "2021-03-07" } : { ...book };
  expect(await DatabaseService.getRecord("1", "books")).toEqual(saved);
});

test("a cover that arrives late does not affect a book that was opened meanwhile", async () => {
  const other = { ...book, key: "2" };
  vi.spyOn(files, "download").mockImplementation(async (url, to) => {
    // Switches to the other book in the middle of the download, before `saveBookForm` looks at the
    // current one.
    useManagerStore.setState({ currentBook: other, currentSheet: "" });
    await files.write(to, picture);
    return { url, status: 200, statusText: "", headers: {} };
  });
  useManagerStore.setState({ currentBook: book });
  expect(
    await saveBookForm(book, {
      ...bookFormOf(book),
      name: "Ebb",
      pendingCover: "https://covers.example/1.png",
    }),
  ).toBe(true);
  expect(useManagerStore.getState().currentBook).toBe(other);
});

test("a collection has its own buttons, and is removed from a shelf or the favourites together with its books", () => {
  const key = collectionUtil.createCollection("Sea", ["1", "2"])?.key ?? "";
  // Only book "2" of the collection is listed, yet the collection counts as a favourite. "9"
  // belongs to neither and has to survive both removals.
  ConfigService.setAllListConfig(["2", "9"], "favoriteBooks");
  ConfigService.setOneMapConfig("Attic", [key, "1", "9"], "shelfList");
  useManagerStore.setState({ currentShelfName: "Attic" });
  const labels = () => actionButtons(key, "Attic", true).map(({ label }) => label);
  expect(labels()).toEqual([
    "Pin to top",
    "Remove from favorites",
    "Edit collection",
    "Remove from current shelf",
    "Dissolve collection",
    "Delete to trash",
  ]);

  toggleFavorite(key, true);
  removeFromCurrentShelf(key);
  expect(ConfigService.getAllListConfig("favoriteBooks")).toEqual(["9"]);
  expect(ConfigService.getMapConfig("Attic", "shelfList")).toEqual(["9"]);

  // In the trash, the same key is left with two buttons, the first in its "on" state.
  ConfigService.setListConfig(key, "deletedBooks");
  expect(labels()).toEqual(["Remove from trash", "Permanently delete"]);
});
