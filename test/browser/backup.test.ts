/*
 * Takes a library of two books through a backup and back, by pressing the app's own buttons and
 * then looking at the screen and at the host's data folder. First it gives the library something
 * to lose: a reading position, a shelf and a note. After the backup it clears everything, breaks
 * off one restore halfway, and runs a second one with the same archive. What was noted before the
 * backup, such as the word at the reading position, is compared at the end, so the order of the
 * steps matters.
 */
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { makeEpub, numberedText } from "../../engine/test/makeEpub";
import { makeBookFolder, putNotes } from "../bookFolder";
import { testNote } from "../testRecords";
import { openApp, sheetsGone } from "./app";
import { turned } from "./readerPage";

const epub = makeEpub({ chapters: [{ name: "a.xhtml", body: numberedText(12, "a") }] });

it("backs up a library, clears all data, survives an interrupted restore, and restores everything", async () => {
  const folder = await makeBookFolder(epub, { isHideRecentBanner: "yes" }, 2);
  await putNotes(folder, [
    testNote({ bookKey: "8", chapter: "One", text: "a1 a2", notes: "On the tides", percentage: "0.5" }),
  ]);
  const { page, host, errors, close } = await openApp({}, folder);
  onTestFinished(close);
  const press = (name: string | RegExp) => page.getByRole("button", { name }).last().click();
  const seen = (text: string) => page.getByText(text).filter({ visible: true }).last().waitFor();
  const tab = (name: string) => page.getByRole("tab", { name }).click();
  const openPage = async () => {
    await tab("Setting");
    await page.getByRole("link", { name: "Data management" }).click();
  };
  const bookFile = join(host.dataFolder, "documents", "book", "7.epub");

  await press("A small book");
  const start = await turned(page);
  await page.keyboard.press("PageDown");
  const word = await turned(page, start);
  await page.keyboard.press("Escape");
  await tab("Shelf");
  await press("Create shelf");
  await page.getByPlaceholder("Please enter shelf name").fill("海の本");
  await press("Confirm");
  await sheetsGone(page);
  await press("Add existing books");
  await page.getByRole("checkbox", { name: "Volume 1" }).click();
  await press("Confirm");
  await sheetsGone(page);

  await openPage();
  // Both promises start together, because a download that began before the wait would be missed.
  const [download] = await Promise.all([page.waitForEvent("download"), press("Backup library")]);
  // Month and day have no leading zero: 2031-4-9 fits, 2031-04-09 doesn't.
  expect(download.suggestedFilename()).toMatch(/^VeldoReader-Backup-\d{4}-[1-9]\d?-[1-9]\d?-\d{13}\.zip$/);
  const archive = await download.path();
  await seen("Backup successfully");
  const restore = async () => {
    const [chooser] = await Promise.all([page.waitForEvent("filechooser"), press("Restore library")]);
    await chooser.setFiles(archive);
  };

  await press("Clear all data");
  await Promise.all([page.waitForEvent("load"), press("Confirm")]);
  await page.getByRole("button", { name: "Restore library" }).waitFor();
  expect(existsSync(bookFile)).toBe(false);

  // The files have been moved, but the page does not get the reply.
  await page.route("**/files/moveAll", async (route) => {
    if (!route.request().postData()?.includes("unpacked")) return route.continue();
    // The host does its work, but as the route is never fulfilled, the page waits for the answer
    // until it is left.
    await route.fetch();
  });
  await restore();
  await expect.poll(() => existsSync(bookFile)).toBe(true);
  await page.goto(host.origin);
  await page.unrouteAll({ behavior: "ignoreErrors" });
  await seen("Empty book list");
  // The new start has removed the book file that the interrupted restore had left on the disk.
  expect(existsSync(bookFile)).toBe(false);

  await openPage();
  await restore();
  await seen("Restore successfully");
  expect(readFileSync(bookFile).equals(epub)).toBe(true);
  await page.goBack();
  await tab("Note");
  await seen("On the tides");
  await tab("Shelf");
  await seen("海の本");
  await seen("Volume 1");
  await tab("Home");
  await seen("Total 2 books");
  await press("A small book");
  expect(await turned(page)).toBe(word);
  expect(errors).toEqual([]);
});
