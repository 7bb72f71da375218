/*
 * Runs the library through imports, restarts, the trash and scrolling, and checks the outcome on
 * the screen and often also in the folders on disk. Each test starts its own app in the shared
 * variable, which the hook closes; a test that restarts closes the first app itself and assigns
 * the second. Tests that need an earlier state build a data folder first. Lists such as recent or
 * deleted books are written through a DataStore, which is closed before a copy of its folder goes
 * to the app.
 */
import { readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { strToU8, zipSync } from "fflate";
import type { Request } from "playwright-core";
import { afterEach, expect, it } from "vitest";
import { makeEpub, numberedText } from "../../engine/test/makeEpub";
import { DataStore } from "../../host/dataStore";
import { makeBookFolder } from "../bookFolder";
import { copyOfData } from "../testHost";
import { type OpenedApp, openApp } from "./app";
import { dropFiles } from "./dropFiles";
import { turned } from "./readerPage";

let app: OpenedApp;
afterEach(() => app.close());

const drawing = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 300 400"><rect width="300" height="400" fill="teal"/></svg>`;

/**
 * The first chapter holds nothing but the drawing, so the import has a cover to make. The title
 * goes into the file, which makes books with different titles differ in their bytes too.
 */
function novel(title: string): Uint8Array {
  const cover = { name: "cover.xhtml", body: '<img src="cover.svg" alt=""/>' };
  const text = { name: "one.xhtml", title: "One", body: "<p>It was a quiet evening.</p>" };
  return makeEpub({ title, chapters: [cover, text], files: { "cover.svg": drawing } });
}

const dot = Buffer.from("R0lGODlhAQABAIAAAAAAAP///ywAAAAAAQABAAACAUwAOw==", "base64");

/**
 * The folder is read anew at each call, so polling this function notices files that arrive later.
 */
const filesIn = (folder: string) => readdirSync(join(app.host.dataFolder, "documents", folder));

it("imports dropped files, and reports those that are no books", async () => {
  app = await openApp();
  const { page } = app;
  await page.getByText("Empty book list").waitFor();
  const evening = novel("A quiet evening");
  // Three of the five files are books. The other two have to be reported without stopping the
  // import: one has a book's ending but other content, the other an unsupported ending. The
  // backslash in a name has to survive in the title.
  await dropFiles(page, {
    "evening.epub": evening,
    "notes \\ from the sea.txt": strToU8("Chapter 1\n\nThe sea was calm.\n"),
    "comic.cbz": zipSync({ "page 10.gif": strToU8("no picture"), "Page 2.gif": dot }),
    "broken.epub": strToU8("This is no book."),
    "song.mp3": strToU8("Nor is this."),
  });
  await page.getByRole("dialog").getByText("Unsupported format: song.mp3").waitFor();
  await page.getByRole("button", { name: "Confirm" }).click();
  await page.getByText("Total 3 books").waitFor();
  const names = (await page.getByRole("button", { name: /evening|sea/ }).allTextContents()).join();
  expect(names).toContain("A quiet evening");
  expect(names).toContain("notes \\ from the sea");

  const cover = page
    .getByRole("button", { name: /quiet evening/ })
    .locator("img")
    .last();
  // Decoding finishes only when the image is loaded, and fails if it is not a picture. Without it
  // the width could still be 0.
  const width = await cover.evaluate((image: HTMLImageElement) =>
    image.decode().then(() => image.naturalWidth),
  );
  expect(width).toBeGreaterThan(100);
  expect(filesIn("book").map((name) => name.split(".")[1])).toEqual(["epub", "txt", "cbz"]);
  // Three books give two covers: a PNG for the EPUB and a GIF for the comic. The plain text has
  // none.
  expect(filesIn("cover").map((name) => name.split(".")[1])).toEqual(["png", "gif"]);

  // The same bytes under another file name are recognised, and the message names the title and not
  // the file. No fourth file may be left in the folder.
  await dropFiles(page, { "again.epub": evening });
  await page.getByText("This book already exists: A quiet evening").waitFor();
  expect(filesIn("book")).toHaveLength(3);
});

it("has no incomplete books after an import was cancelled", async () => {
  app = await openApp();
  const { page } = app;
  await page.getByText("Empty book list").waitFor();
  // Enough files that even a fast machine has not finished when the key is pressed.
  const names = Array.from({ length: 150 }, (_, index) => `Volume ${index + 1}`);
  await dropFiles(page, Object.fromEntries(names.map((name) => [`${name}.epub`, novel(name)])));
  // Matches a progress from 4 to 99 of 150, so the import is cancelled when some books are done
  // and many are not.
  await page
    .getByRole("dialog")
    .getByText(/\(([4-9]|\d\d)\/150\)/)
    .waitFor();
  await page.keyboard.press("Escape");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  // Gives the file in progress at the cancellation time to be finished or removed before the
  // folders are counted.
  await page.waitForTimeout(1_000);

  const books = filesIn("book");
  expect(books.length).toBeGreaterThan(2);
  expect(books.length).toBeLessThan(150);
  // A book file without a cover, or a cover without its book, would show up as a difference
  // between the two counts.
  expect(filesIn("cover")).toHaveLength(books.length);
  const before = app;
  const folder = copyOfData(app.host);
  await before.close();
  // The second app reads only what had reached the disk. Its total must equal the number of book
  // files, so every file has a record and no record lacks a file.
  app = await openApp({}, folder);
  await app.page.getByText(`Total ${books.length} books`).waitFor();
});

it("imports the files that were passed at startup", async () => {
  app = await openApp();
  const { page, host } = app;
  await page.getByText("Empty book list").waitFor();
  const file = join(host.dataFolder, "evening.epub");
  writeFileSync(file, novel("A quiet evening"));
  // The host gets only the path, so the file has to be complete on disk before this call.
  host.open([file]);
  await page.getByText("Total 1 books").waitFor();
});

it("imports a file that is opened with the app during reading, also when its bars are shown meanwhile", async () => {
  app = await openApp({}, await makeBookFolder(novel("A quiet evening")));
  const { page, host } = app;
  await page.getByRole("button", { name: "A small book" }).last().click();
  // Text such as "12% 3/25" is the reader's progress, which shows that the book is open.
  await page.getByText(/%\s+\d+\/\d+$/).waitFor();
  // The import first completes the record of the book that is there.
  const isOfBook = (request: Request) =>
    /files\/info/.test(request.url()) && /\/book\//.test(`${request.postData()}`);
  let goOn = () => {};
  const isHeld = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  // Only the request about the existing book waits at the gate, and the rest pass. This keeps the
  // import unfinished while the bars are opened.
  await page.route("**/files/info", async (route) => {
    if (isOfBook(route.request())) await isHeld;
    await route.continue();
  });
  // The wait is set up before the file is opened, since a request that goes out earlier would be
  // missed.
  const hasBegun = page.waitForRequest(isOfBook);
  const file = join(host.dataFolder, "morning.epub");
  writeFileSync(file, novel("A loud morning"));
  host.open([file]);
  await hasBegun;
  await page.keyboard.press("Enter");
  await page.getByRole("button", { name: "Sync" }).waitFor();
  goOn();
  // The existing book and the new one: the import went on although the bars were shown in the
  // middle of it.
  await expect.poll(() => filesIn("book")).toHaveLength(2);
});

// Going back leads to the first tab of the stored order: with Shelf in front that is /shelf, and
// with an empty list the usual start page.
it.each([
  { tabs: [], start: "/" },
  { tabs: ["Shelf", "Home", "Note", "Setting"], start: "/shelf" },
])(
  "opens the last book at startup if the user has chosen this, and $start after it",
  async ({ tabs, start }) => {
    const folder = await makeBookFolder(novel("A quiet evening"), { isOpenLastBook: "yes" });
    const store = DataStore.open(folder);
    store.apply({ kind: "text", name: "sortedTabList", text: JSON.stringify(tabs) });
    store.close();
    app = await openApp({}, copyOfData({ dataFolder: folder }));
    await app.page.waitForURL("**/reader");
    await app.page.goBack();
    await app.page.waitForURL(`**${start}`);
  },
);

it("shows a book in the trash nowhere else, not even at startup", async () => {
  const folder = await makeBookFolder(novel("None"), { isOpenLastBook: "yes" }, 2);
  const store = DataStore.open(folder);
  // Key 7 is "A small book" and 8 is "Volume 1". The trashed book stands first in each list, so
  // startup would open it if the trash were not taken into account.
  for (const [name, list] of Object.entries({
    recentBooks: ["7", "8"],
    recentAdd: ["7", "8"],
    favoriteBooks: ["7", "8"],
    deletedBooks: ["7"],
  }))
    store.apply({ kind: "text", name, text: JSON.stringify(list) });
  store.close();
  app = await openApp({}, copyOfData({ dataFolder: folder }));
  const { page } = app;
  const trashed = page.getByRole("button", { name: "A small book" });
  const kept = page.getByRole("button", { name: "Volume 1" }).filter({ visible: true });
  // The title shows that startup passed over the trashed book and opened the other one.
  await page.getByTitle("Volume 1").waitFor();
  await page.goBack();
  // In the banner and in the list.
  await expect.poll(() => kept.count()).toBe(2);
  expect(await trashed.count()).toBe(0);
  // Each stored list still has two keys, but the screen may count and show only the book that is
  // not in the trash.
  for (const list of ["Favorites", "Recently added", "Recently read"]) {
    await page.getByRole("link", { name: list }).click();
    await page.getByText("Total 1 books").filter({ visible: true }).waitFor();
    expect(await trashed.count()).toBe(0);
    await page.goBack();
    await page.getByRole("heading", { name: "Home" }).waitFor();
  }

  await page.getByRole("link", { name: "Trash" }).click();
  await trashed.click({ button: "right" });
  await page.getByRole("button", { name: "Remove from trash" }).click();
  await page.getByText("Empty book list").waitFor();
  await page.goBack();
  // Taken out of the trash, the book counts again without a restart.
  await page.getByText("Total 2 books").filter({ visible: true }).waitFor();
});

it("does not open a newly imported book as the last one read", async () => {
  app = await openApp({}, await makeBookFolder(novel("None"), { isOpenLastBook: "yes" }, 0));
  const { page } = app;
  await page.getByText("Empty book list").waitFor();
  await dropFiles(page, { "evening.epub": novel("A quiet evening") });
  await page.getByText("Total 1 books").waitFor();
  // A reader that opens wrongly would do so a little later. Checking the address at once would
  // pass too early.
  await page.waitForTimeout(1_000);
  expect(new URL(page.url()).pathname).toBe("/");
});

it("keeps its scroll position when a book is closed", async () => {
  app = await openApp(
    {},
    await makeBookFolder(
      makeEpub({ chapters: [{ name: "one.xhtml", body: numberedText(3, "a") }] }),
      {},
      300,
    ),
  );
  const { page } = app;
  // The lookahead refuses a further digit, so that asking for 15 does not also match 150.
  const volume = (number: number) =>
    page.getByRole("button", { name: new RegExp(`Volume ${number}(?!\\d)`) });
  await page.getByText("Total 300 books").waitFor();
  // The wheel acts on what lies under the pointer, so the pointer has to be over the list first.
  await page.mouse.move(200, 500);
  // Each round of the poll scrolls by 400 pixels and then looks for the card, until volume 150 has
  // come into the page.
  await expect
    .poll(() => page.mouse.wheel(0, 400).then(() => volume(150).count()), { timeout: 60_000, interval: 100 })
    .toBe(1);
  await volume(150).click();
  await turned(page);
  // Nothing scrolls after this, so a neighbour of volume 150 can be there only if the list
  // returned to its former place.
  await page.goBack();
  // The book itself has moved to the top.
  await page
    .getByRole("button", { name: /Volume (149|151)/ })
    .first()
    .waitFor();
});

it("recognises a copy of a book whose record has no MD5", async () => {
  const evening = novel("A quiet evening");
  app = await openApp({}, await makeBookFolder(evening));
  await app.page.getByText("Total 1 books").waitFor();
  await dropFiles(app.page, { "evening.epub": evening });
  // The title in the message is that of the existing record, not the one inside the dropped file.
  // The match was therefore made by content.
  await app.page.getByText("This book already exists: A small book").waitFor();
});

it("does not overflow the window during an import, also in a right-to-left language", async () => {
  app = await openApp({ locale: "ar" });
  const { page } = app;
  await page.getByRole("tab").first().waitFor();
  // The report of the failed file keeps the sheet open.
  await dropFiles(page, { "evening.epub": novel("A quiet evening"), "broken.epub": strToU8("No book.") });
  await page.getByRole("dialog").getByRole("button").waitFor();
  // The window is 400 pixels wide. A larger scroll width would mean that something sticks out at
  // the side.
  expect(await page.evaluate(() => [document.dir, document.documentElement.scrollWidth])).toEqual([
    "rtl",
    400,
  ]);
});
