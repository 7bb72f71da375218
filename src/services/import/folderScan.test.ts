import { mkdirSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { pickFolder } from "@/device/folders";
import { addAutoImportFolder } from "@/kit/library/autoImportFolders";
import { Book } from "@/kit/records/records";
import { temporaryFolder } from "../../../test/testHost";
import { DatabaseService } from "../records/databaseService";
import { depthSearchDirSAF, scanAllAutoImportFolders, scanFolderForNewBooksMobile } from "./folderScan";

const root = temporaryFolder();
let picked: string;

beforeAll(async () => {
  mkdirSync(join(root, "b", "deep"), { recursive: true });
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
  symlinkSync(root, join(root, "b", "back"));
  picked = await pickFolder(root);
  const known = new Book("1", "Known", "", "", "", "", "PDF", "", "size of a book".length, 0, "", "");
  await DatabaseService.saveRecord(known, "books");
});
afterAll(() => rmSync(root, { recursive: true }));

const names = (uris: string[]) => uris.map((uri) => decodeURIComponent(uri.slice(picked.length)));

test("a folder is searched to its depth, and a link back ends nowhere", async () => {
  const errors = vi.spyOn(console, "error").mockImplementation(() => {});

  const found = names(await depthSearchDirSAF(picked));

  expect(found).toEqual(["a#1.EPUB", "b/deep/copy.txt", "b/deep/story.txt", "c.pdf", "d.pdf"]);
  expect(errors).toHaveBeenCalledTimes(1);
});

test("what the library knows by its size is not offered, and a content only once for all folders", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});

  const found = await scanFolderForNewBooksMobile(picked);
  expect(found.map(({ bookName, extension }) => [bookName, extension])).toEqual([
    ["a#1.EPUB", "epub"],
    ["copy.txt", "txt"],
    ["story.txt", "txt"],
  ]);

  addAutoImportFolder({ id: "1", name: "All", uri: picked });
  addAutoImportFolder({ id: "2", name: "Deep", uri: `${picked}b/deep` });
  addAutoImportFolder({ id: "3", name: "Gone", uri: `${picked}gone` });
  const all = await scanAllAutoImportFolders();
  expect(all.map(({ bookName }) => bookName)).toEqual(["copy.txt", "a#1.EPUB"]);
});

test("nothing is offered while the library cannot be read", async () => {
  vi.spyOn(DatabaseService, "getConnection").mockResolvedValue(null);

  expect(await scanFolderForNewBooksMobile(picked)).toEqual([]);
});
