/*
 * Works through the book list as a user would, and checks after a restart that the changes have
 * lasted. Small helpers find things by their visible names, and the tests chain them into long
 * stories whose later steps build on the earlier ones. The helpers look up the shared variable app
 * when they are called, so they still work after restart has replaced it, whereas a page that a
 * test took from the first app is closed by then. One story covers shelves, a collection, the
 * trash, search and notes, the other a list of 260 books.
 */
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, it } from "vitest";
import { makeEpub, numberedText } from "../../engine/test/makeEpub";
import { makePng } from "../../engine/test/makePng";
import { makeBookFolder, putNotes } from "../bookFolder";
import { copyOfData } from "../testHost";
import { testNote } from "../testRecords";
import { type OpenedApp, openApp, sheetsGone } from "./app";
import { firstWord, turned } from "./readerPage";

let app: OpenedApp;
afterEach(() => app.close());

const chapters = ["a", "b"].map((prefix) => ({ name: `${prefix}.xhtml`, body: numberedText(3, prefix) }));
const epub = makeEpub({ chapters });
const byName = { isHideRecentBanner: "yes", bookSortCode: '{"sort":2,"order":1}' };

const button = (name: string | RegExp) => app.page.getByRole("button", { name, exact: true }).last();
const tab = (name: string) => app.page.getByRole("tab", { name }).click();
const seen = (text: string) =>
  app.page.getByText(text, { exact: true }).filter({ visible: true }).last().waitFor();
const tick = (name: string) => app.page.getByRole("checkbox", { name, exact: true }).click();
const filesIn = (folder: string) => readdirSync(join(app.host.dataFolder, "documents", folder));

/**
 * Each click waits for its button, so the names can lead through several sheets in turn.
 */
async function press(...names: string[]): Promise<void> {
  for (const name of names) await button(name).click();
}

/**
 * Several sheets can be open at once, but sheetsGone waits on a locator that accepts a single
 * match, so the count has to reach zero first.
 */
async function allSheetsGone(): Promise<void> {
  await expect.poll(() => app.page.getByRole("dialog").count()).toBe(0);
  await sheetsGone(app.page);
}

async function act(book: string, ...buttons: string[]): Promise<void> {
  await button(book).click({ button: "right" });
  await press(...buttons);
}

async function menu(entry: string): Promise<void> {
  await press("More");
  await app.page.getByText(entry, { exact: true }).click();
}

/** The names of the visible books in the list. */
const listed = () =>
  app.page
    .locator("[data-row]")
    .getByRole("button")
    .evaluateAll((books) =>
      books
        .sort((a, b) => a.getBoundingClientRect().top - b.getBoundingClientRect().top)
        .map((book) => book.ariaLabel),
    );

async function restart(): Promise<void> {
  // If a reloaded page has the changes, they were saved to the disk.
  await app.page.reload();
  await app.page.getByRole("button").first().waitFor();
  // The copy and the check of the errors come before the closing, because both belong to the old
  // app, which the last line replaces.
  const folder = copyOfData(app.host);
  expect(app.errors).toEqual([]);
  await app.close();
  app = await openApp({}, folder);
}

it("organises books in shelves, a collection and the trash, finds books and notes, and keeps all changes", async () => {
  // The books have the keys 7 to 12: A small book is 7, and Volume 1 to Volume 5 follow.
  const folder = await makeBookFolder(epub, byName, 6);
  const note = (bookKey: string, text: string, remark: string) =>
    testNote({
      bookKey,
      chapter: "Two",
      chapterIndex: 1,
      text,
      cfi: JSON.stringify({ chapterDocIndex: "1", count: "0" }),
      notes: remark,
      percentage: "0.5",
    });
  await putNotes(folder, [
    note("7", "b0 b1", "On the tides"),
    note("7", "b2 b3", ""),
    note("12", "b4", "Goes with its book"),
  ]);
  app = await openApp({}, folder);
  const { page } = app;
  await seen("Total 6 books");

  await tab("Shelf");
  await press("Create shelf");
  await page.getByPlaceholder("Please enter shelf name").fill("Total books");
  await press("Confirm");
  await allSheetsGone();
  await press("Add existing books");
  await tick("Volume 1");
  await press("Confirm");
  await allSheetsGone();
  await expect.poll(listed).toEqual(["Volume 1"]);

  await tab("Home");
  await act("Volume 4", "Add to shelf", "Total books");
  await allSheetsGone();
  await menu("Multi-select");
  await tick("Volume 1");
  await tick("Volume 2");
  await press("Add to collection", "Create collection");
  await page.getByPlaceholder("Collection name").fill(" Sea ");
  await press("Confirm", "Sea");
  await allSheetsGone();
  await act("Volume 3", "Pin to top");
  await allSheetsGone();

  await act("Volume 4", "Edit book");
  await page.getByPlaceholder("Please enter book name").fill("The lighthouse ");
  // The second round proves that a cover can be replaced. The widths tell the two files apart.
  for (const width of [30, 50]) {
    const chooser = page.waitForEvent("filechooser");
    await press("Change cover");
    await (await chooser).setFiles({
      name: "c.png",
      mimeType: "image/png",
      buffer: Buffer.from(makePng(width, 80)),
    });
    // The cover changes in the list and in both sheets, although the new file has the same path as the first one.
    const pictures = page.locator("img[src*='/cover/']");
    const shown = () => pictures.evaluateAll((all: HTMLImageElement[]) => all.map((one) => one.naturalWidth));
    await expect.poll(shown).toEqual([width, width, width]);
  }
  await press("Confirm");
  await page.getByRole("heading", { name: "The lighthouse" }).waitFor();
  await press("Clear offline files");
  await seen("Cleanup failed: Please add data source in the setting");
  const download = page.waitForEvent("download");
  await press("Share books");
  // The name was entered with a space at its end, which the file name no longer has.
  expect((await download).suggestedFilename()).toBe("The lighthouse.epub");
  await press("Delete to trash");
  await allSheetsGone();
  await act("Volume 5", "Delete to trash");
  await allSheetsGone();

  await page.getByRole("link", { name: "Trash" }).click();
  // Volume 5 was deleted last and comes first, although it would be second by name.
  await expect.poll(listed).toEqual(["Volume 5", "The lighthouse"]);
  await act("The lighthouse", "Remove from trash");
  await allSheetsGone();
  await act("Volume 5", "Permanently delete");
  await allSheetsGone();
  await seen("Empty book list");
  await press("Exit", "Search");
  // The search takes no notice of capitals.
  await page.getByRole("searchbox").fill("LIGHT");
  await expect.poll(listed).toEqual(["The lighthouse"]);
  await press("Exit");

  await tab("Note");
  await button(/On the tides/).click({ button: "right" });
  await page.getByRole("dialog").getByRole("textbox").fill("On ebb and flood");
  await press("Confirm");
  await allSheetsGone();
  await seen("On ebb and flood");
  await press("Search");
  await page.getByRole("searchbox").fill("b3");
  await expect.poll(async () => (await listed()).length).toBe(1);
  await button(/b2 b3/).click();
  // Reading the first word may fail until the book is open, which counts as an empty text. The
  // note leads to the second chapter, which starts with b0.
  await expect.poll(() => firstWord(page).catch(() => "")).toBe("b0");

  await restart();
  // Volume 3 is pinned, and the rest follows by name. Volume 1 and Volume 2 appear as their
  // collection, and The lighthouse is the renamed Volume 4. The spaces entered around Sea are
  // gone.
  await expect.poll(listed).toEqual(["Volume 3", "A small book", "Sea, Total 2 books", "The lighthouse"]);
  await press("Sea, Total 2 books", "Remove from collection: Volume 2");
  await button("Sea, Total 1 books").waitFor();
  await app.page.keyboard.press("Escape");
  await allSheetsGone();
  await tab("Shelf");
  // Sea is on the shelf because it holds Volume 1, which was put there before the collection
  // existed.
  await expect.poll(listed).toEqual(["Sea, Total 1 books", "The lighthouse"]);
  await tab("Note");
  await seen("On ebb and flood");
  // One of three notes is listed: the one on b2 b3 has no remark, and the one of book 12 went with
  // Volume 5.
  expect(await listed()).toHaveLength(1);
  // Six books less Volume 5, which was deleted permanently.
  expect(filesIn("book")).toHaveLength(5);
  // Volume 4 has the key 7 + 4 = 11, and its second cover took the place of the first.
  expect(filesIn("cover")).toEqual(["11.png"]);
});

it("makes a long list usable by keyboard, and deletes all of its books", async () => {
  app = await openApp({}, await makeBookFolder(epub, byName, 260));
  const { page } = app;
  const focused = () => page.evaluate(() => document.activeElement?.ariaLabel);
  const isInSight = async (name: string) => {
    // The count comes first, because boundingBox would wait for a button that isn't in the page.
    // The window is 800 high, of which the lowest 100 don't count as in sight.
    const box = (await button(name).count()) > 0 && (await button(name).boundingBox());
    return !!box && box.y > 0 && box.y < 700;
  };
  await seen("Total 260 books");
  for (const key of ["PageDown", " "]) {
    await page.keyboard.press(key);
    await expect.poll(() => isInSight("A small book")).toBe(false);
    await page.keyboard.press("Home");
    await expect.poll(() => isInSight("A small book")).toBe(true);
  }

  await button("A small book").focus();
  for (let volume = 1; volume <= 130; volume++) {
    // The next book has to be rendered before Tab is pressed, or the focus would go elsewhere.
    await button(`Volume ${volume}`).waitFor();
    await page.keyboard.press("Tab");
    expect(await focused()).toBe(`Volume ${volume}`);
  }
  // Opens Volume 130, which has the focus. After going back, the second Enter opens a book again
  // only if the focus has returned to the list.
  await page.keyboard.press("Enter");
  await turned(page);
  await page.goBack();
  await page.getByRole("heading", { name: "Home" }).waitFor();
  // The list may not have been rendered again yet.
  await page.keyboard.press("Enter");
  await turned(page);
  await page.goBack();
  await expect.poll(focused).toBe("Volume 130");
  await page.keyboard.press("End");
  await expect.poll(() => isInSight("Volume 259")).toBe(true);

  await menu("Multi-select");
  // Selecting has to wait until the list has changed over to checkboxes.
  await page.getByRole("checkbox").first().waitFor();
  // Applies to all 260 books, also those out of sight, as the empty list after the restart shows.
  await press("Select all", "Delete", "Confirm");
  await seen("Clear successfully");
  await restart();
  await seen("Empty book list");
});
