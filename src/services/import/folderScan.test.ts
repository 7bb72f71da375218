/*
 * Scans a real temporary folder with a subfolder, a looping link, duplicates and one book that is
 * already in the library. The tests share this folder, the library, the watched folders and the
 * scan cache, and they build on each other: the second registers the folders that the later ones
 * scan.
 */
import { createHash } from "node:crypto";
import { mkdirSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { files } from "@/device/storage/files";
import { pickFolder } from "@/device/storage/folders";
import { addAutoImportFolder } from "@/kit/library/autoImportFolders";
import { temporaryFolder } from "../../../test/testHost";
import { testBook } from "../../../test/testRecords";
import { BookUtil } from "../library/bookUtil";
import { DatabaseService } from "../records/databaseService";
import { depthSearchDirSAF, scanAllAutoImportFolders } from "./folderScan";

const root = temporaryFolder();
let picked: string;

beforeAll(async () => {
  mkdirSync(join(root, "b", "deep"), { recursive: true });
  // The two texts in b/deep have equal content and so one MD5. The two PDFs have the same size but
  // differ in case, so only the MD5 tells them apart.
  const content = {
    "a#1.EPUB": "first",
    "b/deep/story.txt": "a longer text",
    "b/deep/copy.txt": "a longer text",
    "b/photo.jpg": "picture",
    "b/odd\\name.epub": "cannot be addressed",
    "c.pdf": "size of a book",
    "d.pdf": "SIZE OF A BOOK",
  };
  for (const [name, text] of Object.entries(content)) writeFileSync(join(root, name), text);
  // The link points back to the root, so following it would list the same folders again and again.
  symlinkSync(root, join(root, "b", "back"));
  picked = await pickFolder(root);
  // Has the MD5 of c.pdf, which therefore counts as known although its name differs.
  const known = testBook({
    key: "1",
    name: "Known",
    md5: createHash("md5").update("size of a book").digest("hex"),
    format: "PDF",
    size: "size of a book".length,
  });
  await DatabaseService.saveRecord(known, "books");
});
afterAll(() => rmSync(root, { recursive: true }));

/**
 * Cuts off the picked folder's address and decodes the rest, since a sign such as # is escaped in
 * it.
 */
const names = (uris: string[]) => uris.map((uri) => decodeURIComponent(uri.slice(picked.length)));

test("folders are searched recursively, and symbolic links that form a loop are not followed", async () => {
  const errors = vi.spyOn(console, "error").mockImplementation(() => {});

  const found = names(await depthSearchDirSAF(picked));

  // This search does not compare contents, so both equal texts are listed.
  expect(found).toEqual(["a#1.EPUB", "b/deep/copy.txt", "b/deep/story.txt", "c.pdf", "d.pdf"]);
  expect(errors).toHaveBeenCalledTimes(1);
});

test("known files are recognised by MD5, duplicates are offered once, and unreadable ones are reported", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  addAutoImportFolder({ id: "1", name: "All", uri: picked });
  // Lies inside the first folder, so its files are met twice in one scan.
  addAutoImportFolder({ id: "2", name: "Deep", uri: `${picked}b/deep` });
  addAutoImportFolder({ id: "3", name: "Gone", uri: `${picked}gone` });
  const unreadable = vi.fn();
  const names = async () => (await scanAllAutoImportFolders(unreadable)).map(({ bookName }) => bookName);
  // Of the equal texts only copy.txt is left, and c.pdf is missing because the library has it.
  expect(await names()).toEqual(["copy.txt", "a#1.EPUB", "d.pdf"]);
  expect(unreadable.mock.calls).toEqual([["Gone"]]);

  // The next scan reads only files that have changed.
  writeFileSync(join(root, "c.pdf"), "another book altogether");
  // The new content has 23 bytes instead of 14, so the cache has no entry for c.pdf; the other
  // files take their MD5 from the cache.
  const info = vi.spyOn(files, "info");
  expect(await names()).toContain("c.pdf");
  expect(info.mock.calls.map(([path]) => path)).toEqual([`${picked}c.pdf`]);
});

test("the file of a deleted book is not offered again", async () => {
  const isOffered = async () =>
    (await scanAllAutoImportFolders()).some(({ bookName }) => bookName === "c.pdf");
  writeFileSync(join(root, "c.pdf"), "size of a book");
  // At first the library's record hides the file; after the deletion only the list of deleted
  // files can.
  expect(await isOffered()).toBe(false);
  await BookUtil.permenentDeleteBook({ key: "1" });
  expect(await isOffered()).toBe(false);
});

test("a comic is offered by what it is packed as, whatever its name says", async () => {
  // The first four bytes decide the extension, while the book keeps its file name.
  writeFileSync(join(root, "comic.cbz"), "Rar!");
  const found = await scanAllAutoImportFolders();
  expect(found.find(({ bookName }) => bookName === "comic.cbz")?.extension).toBe("cbr");
});

test("no file is offered while the library cannot be read", async () => {
  vi.spyOn(DatabaseService, "getConnection").mockResolvedValue(null);

  await expect(scanAllAutoImportFolders()).rejects.toThrow("cannot be read");
});
