/*
 * Packs small CBZ archives in memory, opens them with the real comic code on a test host and
 * checks which files appear in the comic's temporary folder. `open` writes the archive and lists
 * its pages; `ensureWindow` then takes out the pages near an index, and `close` clears up. All
 * tests share one host, so each uses its own book key and with it its own folder. Indexes count
 * from 0 while the file names count from 1.
 */
import { existsSync, mkdirSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { zipSync } from "fflate";
import { afterAll, beforeAll, expect, it } from "vitest";
import { endTestHost, enterHost, startTestHost, type TestHost } from "../../../test/testHost";
import { testBook } from "../../../test/testRecords";

let host: TestHost;
let comics: typeof import("./comicFile");
// The module is imported only after the host has been entered. A static import would run first,
// before the host is there; the type-only import above loads nothing.
beforeAll(async () => {
  host = await startTestHost();
  await enterHost(host);
  comics = await import("./comicFile");
});
afterAll(() => endTestHost(host));

const picture = new Uint8Array(2000).fill(9);
/**
 * Ten names, because "10.jpg" sorts before "2.jpg" as plain text and so shows whether numbers are
 * compared as numbers.
 */
const numbered = Array.from({ length: 10 }, (_, i) => `${i + 1}.jpg`);
const packed = (names: string[]) => zipSync(Object.fromEntries(names.map((name) => [name, picture])));
const folderOf = (key: string) => join(host.dataFolder, "cache", "temp", key);
/**
 * `parseInt` stops at the dot, so "10.jpg" counts as 10, and the order of the directory listing
 * doesn't matter.
 */
const extracted = (key: string) =>
  readdirSync(folderOf(key))
    .map((name) => Number.parseInt(name, 10))
    .sort((a, b) => a - b);

async function open(key: string, content: Uint8Array) {
  mkdirSync(join(host.dataFolder, "documents", "book"), { recursive: true });
  writeFileSync(join(host.dataFolder, "documents", "book", `${key}.cbz`), content);
  const comic = new comics.ComicFile(testBook({ key, format: "CBZ" }));
  await comic.list();
  return comic;
}

it("takes the pictures for pages, in the order of their names, and none that would lie outside its folder", async () => {
  const names = [
    "B/10.jpg",
    "b0.PNG",
    "B/2.jpg",
    "A/1.jpg",
    "A/.1.jpg",
    "__MACOSX/A/1.jpg",
    "../../out.jpg",
    "a.txt",
  ];
  const { pages } = await open("1", packed(names));
  // Four of the eight names are left. The hidden file, the `__MACOSX` copy, the path that climbs
  // out with `..` and the text file are dropped. Case doesn't decide the order, or "b0.PNG" could
  // not be compared with the B folder by its letters alone.
  expect(pages.map(({ entry }) => entry)).toEqual(["A/1.jpg", "B/2.jpg", "B/10.jpg", "b0.PNG"]);
  expect(comics.buildTOC(pages)).toMatchObject([
    { label: "A", index: 0, href: "dir:A", subitems: [{ label: " 1" }] },
    { label: "B", index: 1, subitems: [{ href: "title1" }, { href: "title2" }] },
  ]);
  // Without "A/1.jpg" only one folder is left, and the contents then list the pages themselves
  // instead of folders.
  expect(comics.buildTOC(pages.slice(1)).map(({ label }) => label)).toEqual([" 1", " 2", " 3"]);
});

it("takes out the pages around the one being read, once, and again when one has gone", async () => {
  const comic = await open("2", packed(numbered));
  await comic.ensureWindow(9);
  // Index 9 is the last page, and the window reaches three pages back: 7, 8 and 9 besides 10.
  expect(extracted("2")).toEqual([7, 8, 9, 10]);
  rmSync(join(folderOf("2"), "9.jpg"));
  await comic.ensureWindow(8);
  expect(extracted("2")).toEqual([6, 7, 8, 9, 10]);
  // Only page 9, which was deleted, is taken out a second time and has version 2. The others keep
  // version 1, which shows that they were not extracted again.
  expect(Object.values(comic.states.getState()).map(({ version }) => version)).toEqual([1, 1, 1, 2, 1]);
});

it("has the neighbours of a damaged picture", async () => {
  const content = Buffer.from(packed(numbered));
  // The first "2.jpg" in the archive is in that file's own header, with its compressed data right
  // behind. Overwriting eight bytes there spoils one picture and leaves the directory at the end
  // of the archive readable.
  const start = content.indexOf("2.jpg") + "2.jpg".length;
  const comic = await open("3", content.fill(0xff, start, start + 8));
  await comic.ensureWindow(0);
  expect(extracted("3")).toEqual([1, 3, 4]);
  expect(comic.states.getState()[1]?.hasFailed).toBe(true);
});

it("leaves nothing behind when it is closed at work, and nothing missing for who opens it at once", async () => {
  const first = await open("4", packed(numbered));
  void first.ensureWindow(0);
  await first.ensureWindow(1);
  const second = await open("4", packed(numbered));
  const filling = second.ensureWindow(0);
  // Both comics have the same key and so the same folder. The first one's clearing up must not
  // take away what the second is writing at that moment.
  await Promise.all([first.close(), filling]);
  expect(extracted("4")).toEqual(expect.arrayContaining([1, 2, 3, 4]));

  void second.ensureWindow(8);
  // Gives the extraction one microtask to get going, so that `close` meets work in progress.
  await Promise.resolve();
  await second.close();
  expect(existsSync(folderOf("4"))).toBe(false);
});
