/*
 * Runs whole imports through ImportRun with real storage, database and local web server; the
 * reader engine is faked. A typical test writes files to the temp folder, turns them into
 * requests, waits until the run is done, and then checks its problems and counts, the stored
 * records or the toasts. The tests do not empty the library themselves, so they find their books
 * by path, format or MD5. Their order matters: the first expects exactly one book, and the trash
 * test counts all TXT books.
 */
import { strToU8, zipSync } from "fflate";
import { beforeAll, expect, it } from "vitest";
import { cacheDirectory, documentDirectory, files } from "@/device/storage/files";
import { ConfigService } from "@/kit/settings/configService";
import { bookOf, saveImportedBook } from "@/services/import/bookImport";
import { BookUtil } from "@/services/library/bookUtil";
import { deleteBooks } from "@/services/library/manyBooks";
import { startWebsiteServer } from "@/services/localServer/websiteServer";
import { DatabaseService } from "@/services/records/databaseService";
import { setToastDisplay } from "@/services/toast";
import { type AddBookConfig, useManagerStore } from "@/stores/managerStore";
import { makePng } from "../../../engine/test/makePng";
import { testNote } from "../../../test/testRecords";
import { ImportPage } from "./importPage";
import { ImportRun } from "./importRun";

/** A fake reader engine: it fetches the first byte of each file, and returns no metadata. */
function makePage(): ImportPage {
  const host = {
    async injectJavaScript(script: string) {
      // Takes the file's address from the script meant for the engine: the first quoted argument
      // of addMobileBook.
      const [, url = ""] = /addMobileBook\("([^"]+)"/.exec(script) ?? [];
      // One byte is enough to prove that the server delivers the file, even for the book of 21 MB.
      const { ok } = await fetch(url, { headers: { range: "bytes=0-0" } });
      // `page` is declared further down, but it has been assigned by the time the awaited fetch
      // returns.
      page.onMessage(JSON.stringify({ event: ok ? "metadata" : "error", bookInfo: {} }));
    },
    load() {},
  };
  const page: ImportPage = new ImportPage(host, false);
  page.onMessage('{"event":"script-loaded"}');
  return page;
}

async function runImport(requests: readonly AddBookConfig[]) {
  // With an empty shelf name, putOnShelf returns early and the shelves stay unchanged.
  const run = new ImportRun(makePage(), () => "");
  run.add(requests);
  // The run shows its toasts before it sets isDone, so tests can check messages right after this
  // wait. The book stores may still be refreshing then, which is why the tests read the database
  // instead.
  await expect.poll(() => run.state.getState().isDone, { timeout: 10_000 }).toBe(true);
  return run.state.getState();
}

/**
 * Writes the file before describing it, because MD5 and size come from the stored bytes. The same
 * content under two names therefore gives two paths with one MD5, and "comic (1).cbz" gets the
 * extension "cbz".
 */
async function requestFor(
  bookName: string,
  content: string | Uint8Array<ArrayBuffer>,
): Promise<AddBookConfig> {
  const path = files.join(cacheDirectory, "temp", bookName);
  await files.write(path, content);
  const { md5 = "", size } = await files.info(path, { md5: true });
  return { bookName, extension: bookName.split(".").at(-1) ?? "", md5, size, path, parserRegex: "" };
}

const folderSize = async (folder: string) => (await files.info(folder, { total: true })).size;

// stageFile gives the engine a URL on this server, so it has to run before the first import.
beforeAll(() => startWebsiteServer(useManagerStore.getState()));

it("imports a file that was given twice only once", async () => {
  const comic = new Uint8Array(zipSync({ "1.png": makePng(6, 8) }));
  const requests = await Promise.all(
    ["comic.cbz", "comic (1).cbz"].map((bookName) => requestFor(bookName, comic)),
  );
  // Both files are examined before either is saved, so the second is recognised by the MD5 of the
  // first request and not by a book in the library.
  const { problems } = await runImport(requests);
  expect(await BookUtil.getBookList()).toHaveLength(1);
  expect(problems).toEqual(["This book already exists: comic (1).cbz"]);
});

it("names a comic as its description does", async () => {
  const info = "<ComicInfo><Series>Moles</Series><Number>3</Number><Writer>Ann</Writer></ComicInfo>";
  // The description in the subfolder comes first in the archive and lies beside the picture, yet
  // the one at the root has to win: series "Moles" and number "3" become "Moles 3".
  const comic = zipSync({
    "a/ComicInfo.xml": strToU8("<ComicInfo><Title>One part</Title></ComicInfo>"),
    "ComicInfo.xml": strToU8(info),
    "a/1.png": makePng(8, 6),
  });
  await runImport([await requestFor("scan_0815.cbz", new Uint8Array(comic))]);
  // Searches by path, because the book's name should no longer resemble the file name.
  const newest = (await BookUtil.getBookList()).find(({ path }) => path.includes("scan_0815"));
  expect(await DatabaseService.getRecord(newest?.key ?? "", "books")).toMatchObject({
    name: "Moles 3",
    author: "Ann",
  });
});

it("refuses a comic without pictures", async () => {
  // The archive itself is valid, so only the lack of pictures can cause the refusal.
  const empty = new Uint8Array(zipSync({ "a.txt": strToU8("words") }));
  const { problems, importedCount } = await runImport([await requestFor("empty.cbz", empty)]);
  expect(importedCount).toBe(0);
  expect(problems).toEqual(["This archive has no pictures: empty.cbz"]);
});

it("restores books from the trash when their files are imported again, and shows a message", async () => {
  const requests = await Promise.all(["ebb.txt", "flood.txt"].map((name) => requestFor(name, name)));
  await runImport(requests);
  const keys = (await BookUtil.getBookList()).filter(({ format }) => format === "TXT").map(({ key }) => key);
  // Being on this list is what puts a book in the trash; its record and file stay.
  ConfigService.setAllListConfig(keys, "deletedBooks");
  let shown = "";
  setToastDisplay({
    show: ({ text }) => {
      shown = text;
    },
    hide: () => {},
  });

  // "ebb 2.txt" again contains "ebb.txt", so only the MD5 connects it with the book in the trash.
  const again = await Promise.all(
    ["ebb 2.txt", "flood 2.txt"].map((name) => requestFor(name, name.replace(" 2", ""))),
  );
  const { problems, importedCount } = await runImport(again);

  // Untrashed books are counted without entering the run's list of added names. That keeps
  // tellResult from showing a second toast, which would overwrite `shown`.
  expect([problems, importedCount, shown]).toEqual([[], 2, "Back from the trash: ebb, flood"]);
  expect(ConfigService.getAllListConfig("deletedBooks")).toEqual([]);
  // Both books must be at the front of the recent ones, but their order among themselves is left
  // open, hence the sorting.
  expect(ConfigService.getAllListConfig("recentBooks").slice(0, 2).sort()).toEqual(keys.sort());
  expect((await BookUtil.getBookList()).filter(({ format }) => format === "TXT")).toHaveLength(2);
});

it("gives a deleted book its notes back, and keeps its file if the import is cancelled", async () => {
  const request = await requestFor("tide.txt", "The tide is high.");
  await runImport([request]);
  const keyOf = async () => (await BookUtil.getBookByMd5(request.md5))?.key ?? "";
  const key = await keyOf();
  await DatabaseService.saveRecord(testNote({ bookKey: key }), "notes");
  await deleteBooks([key], () => {});
  expect(await keyOf()).toBe("");

  const file = await requestFor("tide again.txt", "The tide is high.");
  // Answers as ImportRun does once it has been closed.
  const isWanted = () => false;
  expect(await saveImportedBook(bookOf(file, {}, key), file.path, "", isWanted)).toBe(false);
  // The cancelled import used the old key, so cleaning up by key would have removed the file kept
  // for the deleted book.
  expect(await BookUtil.getLocalBookList()).toContain(`${key}.txt`);

  const before = await BookUtil.getLocalBookList();
  await runImport([file]);
  expect(await keyOf()).toBe(key);
  expect(await DatabaseService.getRecordsByBookKey(key, "notes")).toHaveLength(1);
  // The kept file is used again: the import adds no second one under a new key.
  expect(await BookUtil.getLocalBookList()).toEqual(before);
});

it("does not copy a large book for the engine", async () => {
  const before = (await folderSize(documentDirectory)) + (await folderSize(cacheDirectory));
  const size = 21_000_000;
  const { problems } = await runImport([await requestFor("large.txt", "x".repeat(size))]);
  expect(problems).toEqual([]);
  const after = (await folderSize(documentDirectory)) + (await folderSize(cacheDirectory));
  // One stored copy adds 21 MB. A second full copy left behind would make it 42 MB, above the
  // limit of 31.5 MB.
  expect(after - before).toBeGreaterThanOrEqual(size);
  expect(after - before).toBeLessThan(1.5 * size);
});

it("shows a single message with the number of imported files", async () => {
  const messages: string[] = [];
  setToastDisplay({ show: ({ text }) => messages.push(text), hide: () => {} });
  await runImport([await requestFor("one.txt", "one")]);
  // The three contents differ, since equal ones would be reported as duplicates and lower the
  // count.
  await runImport(await Promise.all(["two", "three", "four"].map((name) => requestFor(`${name}.txt`, name))));
  expect(messages).toEqual(["Added successfully: one", "Imported 3 of 3 files"]);
});
