// Uses the app for a whole day, starting with an empty library, only through what is visible on the screen.

import { zipSync } from "fflate";
import type { Page } from "playwright-core";
import { expect, it, onTestFinished } from "vitest";
import { makeEpub } from "../../engine/test/makeEpub";
import { makePdf } from "../../engine/test/makePdf";
import { makePng } from "../../engine/test/makePng";
import { programOf } from "../../scripts/debianPackages.mjs";
import { eventOf, startLanguageModel } from "../account/languageModel";
import { startTestServer } from "../account/testServer";
import { startApache } from "../servers/apache";
import { closeSheet, openApp, sheetsGone } from "./app";
import { bindDrive } from "./bindDrive";
import { chooseFromMenu, firstWord, markedWords, selectWords, turned } from "./readerPage";
import { chooseEmail } from "./signIn";

/** Every paragraph is a short sentence whose first word is unique. */
const story = Array.from({ length: 120 }, (_, at) => `<p>s${at} sails.</p>`).join("");
const pictures = Array.from({ length: 3 }, (_, at) => [`${at + 1}.png`, makePng(60, 80)]);
const files = {
  "story.epub": makeEpub({
    title: "A tale of the sea",
    chapters: [{ name: "a.xhtml", title: "Out", body: story }],
  }),
  "chart.pdf": makePdf({
    info: { Title: "The chart" },
    pages: ["North", "South"].map((text) => ({ texts: [{ text, x: 60, y: 90 }] })),
  }),
  "sailors.cbz": zipSync(Object.fromEntries(pictures)),
};

/**
 * A pattern ignores exact, so it can match just the beginning of a longer name.
 */
const press = (page: Page, name: string | RegExp) =>
  page.getByRole("button", { name, exact: true }).last().click();
const seen = (page: Page, text: string) => page.getByText(text).filter({ visible: true }).last().waitFor();
const tab = (page: Page, name: string) => page.getByRole("tab", { name }).click();
/**
 * A read that fails, for instance while a page is still loading, counts as null and is tried again
 * for up to a minute.
 */
const poll = <Value>(read: () => Promise<Value>) =>
  expect.poll(() => read().catch(() => null), { timeout: 60_000 });

async function leaveBook(page: Page): Promise<void> {
  // Directly after a menu has closed, Escape would still apply to the menu.
  await page.waitForTimeout(1_000);
  await page.keyboard.press("Escape");
  await seen(page, "Total 3 books");
}

it.skipIf(!programOf("apache") || !programOf("espeak"))(
  "imports a book, reads, highlights, looks up words and listens, continues on another device, and restores a backup",
  { timeout: 600_000 },
  async () => {
    const [model, apache] = await Promise.all([startLanguageModel(), startApache()]);
    model.respond = (response, asked) => {
      const entry = { meaning: [{ type: "verb", definition: "to travel by wind", examples: [] }] };
      const answers: [string, string][] = [
        ["dictionary entry", JSON.stringify(entry)],
        ["Name the language", '{"language":"English"}'],
      ];
      // The first cue found in the request decides. A request without a cue gets the plain
      // sentence, so both texts can be looked for on the screen later.
      const answer = answers.find(([cue]) => asked.includes(cue))?.[1] ?? "What ships do.";
      response.end(`${eventOf(answer)}data: [DONE]\n\n`);
    };
    const server = await startTestServer({ languageModel: model.settings });
    onTestFinished(async () => {
      model.stop();
      await Promise.all([server.stop(), apache.stop()]);
    });
    const start = async () => {
      // Without a data folder from the test, each app starts with an empty library and gets its
      // books by import, sync or restore.
      const app = await openApp({}, undefined, server.url);
      onTestFinished(app.close);
      await seen(app.page, "Empty book list");
      return app;
    };
    const signIn = async (page: Page) => {
      await tab(page, "Settings");
      await page.getByRole("link", { name: "Member login" }).click();
      await chooseEmail(page, server);
      // Both apps bind the same record, which makes this drive the place where they meet.
      await bindDrive(page, "webdav", apache.record);
    };

    const { page, errors } = await start();
    // The wait begins before the click, as the file chooser could otherwise open unnoticed.
    const chosen = page.waitForEvent("filechooser");
    await press(page, "Import local books");
    const payload = ([name, content]: [string, Uint8Array]) => ({
      name,
      mimeType: "application/octet-stream",
      buffer: Buffer.from(content),
    });
    await (await chosen).setFiles(Object.entries(files).map(payload));
    await seen(page, "Total 3 books");
    await sheetsGone(page);

    await press(page, /^sailors/);
    await page.getByRole("img", { name: "1 / 3" }).waitFor();
    await page.keyboard.press("ArrowRight");
    await seen(page, "2 / 3");
    await leaveBook(page);
    // The PDF may be listed by its file name or by its title.
    await press(page, /^(The )?chart/);
    // The viewer is a frame of its own, and the text of a page is in a further frame inside it, of
    // which only a visible one counts.
    await page
      .frameLocator("iframe[src*='withdep.html']")
      .frameLocator("iframe[style*='visibility: visible']")
      .first()
      .getByText("North")
      .waitFor();
    await leaveBook(page);

    await press(page, /^A tale of the sea/);
    let word = await turned(page);
    // Goes on until the first word has at least two digits: s7 turns another page, s12 stops. The
    // old word is passed along, so that the page before the turn isn't taken for the new one.
    while (!/^s\d\d/.test(word)) {
      await page.keyboard.press("PageDown");
      word = await turned(page, word);
    }
    await chooseFromMenu(page, "Text to speech");
    await press(page, "Play");
    await seen(page, "Please select a voice first");
    // Choosing a voice returns to the book and starts reading aloud.
    await press(page, "eSpeak English (America)");
    // Takes the number out of the words marked during reading: "s14" and "sails." give 14. Without
    // a mark the result is NaN, which is greater than nothing, so the poll goes on.
    const spoken = async () =>
      Number(/\d+/.exec(String(await markedWords(page, ".pavrik-highlight-text")))?.[0]);
    // Shows that the reading moves on: if the page starts with s12, the mark has to reach s13 or
    // later.
    await poll(spoken).toBeGreaterThan(Number(word.slice(1)));
    await press(page, "Pause");
    await closeSheet(page);
    // Reading aloud may have turned the page, so its first word is read again.
    word = await turned(page);
    // Two sentences further down: s14 on a page that starts with s12.
    const marked = `s${Number(word.slice(1)) + 2}`;
    await selectWords(page, marked);
    await press(page, "Highlight");
    await press(page, /^Highlight background/);
    await poll(() => markedWords(page)).toEqual([marked]);
    await leaveBook(page);

    await signIn(page);
    await press(page, "Sync data to the cloud");
    await seen(page, "Synchronization successful");
    await press(page, /^A tale of the sea/);
    await poll(() => firstWord(page)).toBe(word);
    // Another two sentences down, clear of the highlight: s16 if the page starts with s12.
    await selectWords(page, `s${Number(word.slice(1)) + 4} sails`);
    await press(page, "Dictionary");
    await seen(page, "to travel by wind");
    await seen(page, "What ships do.");
    await closeSheet(page);
    // Gives the next sync a new position to carry, and leaves the highlight one page behind.
    await page.keyboard.press("PageDown");
    word = await turned(page, word);
    // The wait begins before the book is left, because the message could be gone again once the
    // list is shown.
    const synced = seen(page, "Synchronization successful");
    await leaveBook(page);
    await synced;

    server.pass(120);
    const { page: other, errors: otherErrors } = await start();
    await signIn(other);
    await seen(other, "Total 3 books");
    // Books are downloaded only after the sync has finished.
    await other.locator("[aria-label='Sync data to the cloud']:not([aria-busy=true]):visible").waitFor();
    await press(other, /^A tale of the sea/);
    // The second app opens the book where the first one left it, although it has never shown it
    // before. One page back is the highlight.
    await poll(() => firstWord(other)).toBe(word);
    await other.keyboard.press("PageUp");
    await poll(() => markedWords(other)).toEqual([marked]);
    expect(otherErrors).toEqual([]);

    await tab(page, "Settings");
    await page.getByRole("link", { name: "Data management" }).click();
    const download = page.waitForEvent("download");
    await press(page, "Backup library");
    const archive = await (await download).path();
    await press(page, /^Clear all data/);
    await Promise.all([page.waitForEvent("load"), press(page, "Confirm")]);
    const archiveAsked = page.waitForEvent("filechooser");
    await press(page, "Restore library");
    await (await archiveAsked).setFiles(archive);
    await seen(page, "Restore successfully");
    await page.goBack();
    await tab(page, "Home");
    await press(page, /^A tale of the sea/);
    // The position comes from the archive, since clearing has removed all else that knew it.
    await poll(() => firstWord(page)).toBe(word);
    expect(errors).toEqual([]);
  },
);
