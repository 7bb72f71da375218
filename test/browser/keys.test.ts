// Tests the keyboard: an open book has the focus while nothing covers the page, Ctrl+F opens the app's search, Escape
// goes back, and the arrow keys move through the library.

import { afterEach, expect, it } from "vitest";
import { makeEpub, numberedText } from "../../engine/test/makeEpub";
import { makeBookFolder } from "../bookFolder";
import { quickClicks } from "../quickClicks";
import { type OpenedApp, openApp } from "./app";
import { firstWord, markedWords, styleOf, turned } from "./readerPage";

/**
 * Each test assigns this variable, directly or through openBook, and the hook below closes
 * whatever app it holds then.
 */
let app: OpenedApp;
afterEach(() => app.close());
/**
 * Passed to expect.poll, whose default of one second would be too short for a page that is laid
 * out anew.
 */
const patience = { timeout: 50_000 };

/**
 * Starts an app on a folder with one book, goes straight to the reader and returns the first word
 * shown. The tests pass that word back to turned to wait for another page, and compare it later to
 * prove that they are back at the start.
 */
async function openBook(settings = {}) {
  const book = makeEpub({
    chapters: [{ name: "one.xhtml", title: "One", body: numberedText(40, "a") }],
  });
  app = await openApp({}, await makeBookFolder(book, settings));
  const { page, host } = app;
  await page.goto(`${host.origin}/reader`);
  return { page, host, word: await turned(page) };
}

it("gives an open book the focus, when it opens and after the menu and the search have closed", async () => {
  const { page, host, word } = await openBook();
  // No click comes before this key. End and Home reach the book only if it took the focus by
  // itself when it opened.
  await page.keyboard.press("End");
  const last = await turned(page, word);
  await page.keyboard.press("Home");
  expect(await turned(page, last)).toBe(word);
  const size = () => styleOf(page, "p", ["font-size"]);
  // The size goes from 18px to 19px and back, so the rest of the test runs with the page breaks it
  // began with.
  await page.keyboard.press("+");
  await expect.poll(size, patience).toEqual(["19px"]);
  await page.keyboard.press("-");
  await expect.poll(size, patience).toEqual(["18px"]);

  // While the menu is visible, a click at the side only hides it and does not turn the page.
  const exit = page.getByRole("button", { name: "Exit" });
  await page.keyboard.press("Enter");
  await exit.waitFor();
  await page.mouse.click(395, 400);
  await exit.waitFor({ state: "hidden" });
  // This also checks the click above. Had that click turned the page, ArrowRight would lead to the
  // third page and ArrowLeft to the second, and the comparison with the first word would fail.
  await page.keyboard.press("ArrowRight");
  const second = await turned(page, word);
  await page.keyboard.press("ArrowLeft");
  expect(await turned(page, second)).toBe(word);

  await page.keyboard.press("Control+f");
  const field = page.getByPlaceholder("Search in book");
  // Keys go to whatever has the focus, so typing has to wait until the field has it.
  await expect.poll(() => field.evaluate((it) => it === document.activeElement), patience).toBe(true);
  // The match is at the bottom of the page, where the sheet covers it.
  const hit = `a${Number(second.slice(1)) - 1}`;
  // If the second page starts with a5, the hit is a4, the last number before the page break. The
  // space after it keeps the query from being the beginning of a longer number such as a40.
  await page.keyboard.type(`${hit} `);
  await page.keyboard.press("Enter");
  await page.getByRole("dialog").getByText(hit).first().click();
  await expect.poll(() => markedWords(page, ".pavrik-highlight-text"), patience).toEqual([hit]);
  // The marked word lies two frames deep: in the reader's frame whose address does not end in
  // #still, and there in the one chapter frame that is visible.
  const mark = page
    .frameLocator("#root iframe[src*='dep.html']:not([src$='#still'])")
    .frameLocator("iframe[style*='visibility: visible']")
    .locator(".pavrik-highlight-text");
  const sheet = page.getByRole("dialog");
  // Playwright gives both boxes relative to the main window, even for an element inside frames, so
  // they can be compared. A word at y 300 with height 20 passes if the sheet begins at 400, since
  // 320 is less than 400. While either box is missing the result is null and the poll goes on.
  await expect
    .poll(async () => {
      const [word, over] = [await mark.boundingBox(), await sheet.boundingBox()];
      return word && over ? word.y > 0 && word.y + word.height < over.y : null;
    }, patience)
    .toBe(true);

  // One more Escape than needed.
  await page.keyboard.press("Escape");
  await page.keyboard.press("Escape");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  // The surplus Escape must not have left the book. Only the Escape at the end, pressed with no
  // sheet open, may do that.
  expect(page.url()).toBe(`${host.origin}/reader`);
  await page.keyboard.press("PageDown");
  expect(await turned(page, word)).toBe(second);
  await page.keyboard.press("Escape");
  await page.waitForURL(`${host.origin}/`);
});

it("leaves an open book the keyboard when the options have opened it anew", async () => {
  const { page } = await openBook();
  // An element handle stays bound to this one frame, whereas a locator would find the new frame
  // after the reopening. Only the handle can therefore tell that the old frame has left the
  // document.
  const text = await page
    .frameLocator("#root iframe[src*='dep.html']")
    .locator("iframe[style*='visibility: visible']")
    .elementHandle();
  await page.keyboard.press("Enter");
  await page.getByRole("button", { name: "Options" }).click();
  await page.getByRole("heading", { name: "Reading options" }).waitFor();
  await page.goBack();
  // The frame of the book as it was before.
  await expect.poll(() => text?.evaluate(({ isConnected }) => isConnected), patience).toBe(false);
  await page.waitForTimeout(400);
  // Extending a selection needs the focus inside the new chapter frame. The Highlight button is
  // the visible sign that text was selected.
  await page.keyboard.press("Shift+ArrowRight");
  await page.getByRole("button", { name: "Highlight" }).waitFor();
});

it("scrolls an open book by lines, and selects with Shift, without a click before", async () => {
  const { page, word } = await openBook({ readerMode: "scroll" });
  await page.keyboard.press("PageDown");
  const second = await turned(page, word);
  await page.keyboard.press("Home");
  // The returned word is not needed. The call waits until the first word is no longer that of the
  // second screen, so that the line steps start from the top.
  await turned(page, second);
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("ArrowDown");
  const number = (it: string) => Number(it.slice(1));
  const lower = await turned(page, word);
  // Two presses of ArrowDown must move the text, but by less than a quarter of a screen. From a1
  // to a13 a screen is 12 numbers, so the two lines together may advance by at most 2.
  expect(number(lower) - number(word)).toBeLessThan((number(second) - number(word)) / 4);
  await page.keyboard.press("Shift+ArrowDown");
  await page.getByRole("button", { name: "Highlight" }).waitFor();
});

it("chooses from the menus of a sheet by keys", async () => {
  const { page } = await openBook();
  await page.keyboard.press("Enter");
  // Locator.press focuses the button and then sends the key, so the sheet is worked without a
  // mouse from here on.
  await page.getByRole("button", { name: "Settings", exact: true }).press("Enter");
  const mode = (name: string) => page.getByRole("button", { name: `Reading mode: ${name}` });
  await mode("Single page mode").press("Enter");
  // The exact name keeps the menu entry apart from the button that opens the menu, whose name also
  // contains the mode.
  const entry = (name: string) => page.getByRole("button", { name, exact: true });
  // The menu has to open with the focus on the current mode. ArrowDown then goes to the entry
  // below it, and Enter chooses that one.
  await expect
    .poll(() => entry("Single page mode").evaluate((it) => it === document.activeElement), patience)
    .toBe(true);
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await mode("Scroll mode").waitFor();
});

it("selects a word by double click, and extends the selection with Shift", async () => {
  const { page, word } = await openBook();
  await quickClicks(page, 2, 200, 93);
  await page.getByRole("button", { name: "Highlight" }).waitFor();
  // The two clicks must select a word and not turn the page, so the first word is still the same.
  expect(await firstWord(page)).toBe(word);
  await page.keyboard.press("Shift+ArrowDown");
  await page.getByRole("button", { name: "Highlight" }).click();
  await page
    .getByRole("button", { name: /^Highlight background/ })
    .first()
    .click();
  // One marked element may hold several words, so the texts are joined and split again: "a1 b" and
  // "c" give three. More than two shows that Shift+ArrowDown extended the single word. With
  // nothing marked the value is undefined, and the poll tries again.
  await expect
    .poll(async () => (await markedWords(page))?.join(" ").split(" ").length, patience)
    .toBeGreaterThan(2);
});

it("opens the library's search and goes back, also from the search field", async () => {
  // Nine zero bytes are enough as a book file here, because the test never opens the book.
  app = await openApp({}, await makeBookFolder(new Uint8Array(9)));
  const { page, host } = app;
  // The search is opened from another tab, so that going back has a screen other than the library
  // to return to.
  await page.getByRole("tab", { name: "Setting" }).click();
  await page.keyboard.press("Control+f");
  const field = page.getByPlaceholder("Search books");
  await expect.poll(() => field.evaluate((it) => it === document.activeElement), patience).toBe(true);
  await page.keyboard.type("small");
  await page.keyboard.press("Escape");
  await page.waitForURL(`${host.origin}/setting`);
});

it("moves through the library with arrow and paging keys, from the search field and back", async () => {
  const book = makeEpub({ chapters: [{ name: "one.xhtml", title: "One", body: numberedText(4, "a") }] });
  // The wide window puts several cards in a row, without which the left and right steps could not
  // be told from up and down.
  app = await openApp({ viewport: { width: 1280, height: 800 } }, await makeBookFolder(book, {}, 60));
  const { page, host } = app;
  await page.goto(`${host.origin}/book-list?mode=search`);
  const field = page.getByPlaceholder("Search books");
  await field.waitFor();
  const cards = page.getByRole("button", { name: /^(Volume|A small)/ });
  await cards.first().waitFor();
  const focused = () => page.evaluate(() => document.activeElement?.ariaLabel);
  // Sorting by top edge and then by left edge makes the index count the cards row by row, as the
  // eye reads them, whatever their order in the document.
  const names = await cards.evaluateAll((all) =>
    all
      .map((card) => ({ name: card.ariaLabel, box: card.getBoundingClientRect() }))
      .sort((a, b) => a.box.y - b.box.y || a.box.x - b.box.x)
      .map(({ name, box }) => ({ name, y: box.y })),
  );
  // The cards that share the top edge of the first one make up the first row.
  const columns = names.filter(({ y }) => y === names[0]?.y).length;
  // Each pair is a key and the index that must have the focus after it. With 5 columns the indexes
  // are 0, 1, 6, 5 and 4: the last ArrowLeft leaves the start of the second row for the end of the
  // first.
  const steps = [
    ["ArrowDown", 0],
    ["ArrowRight", 1],
    ["ArrowDown", columns + 1],
    ["ArrowLeft", columns],
    ["ArrowLeft", columns - 1],
  ] as const;
  for (const [key, at] of steps) {
    await page.keyboard.press(key);
    await expect.poll(focused, patience).toBe(names[at]?.name);
  }
  await page.keyboard.press("End");
  await expect.poll(focused, patience).toBe("Volume 2");
  await page.keyboard.press("Home");
  await expect.poll(focused, patience).toBe(names[0]?.name);
  // From the first row ArrowUp returns to the search field, and ArrowDown leads from there to a
  // card again, which Enter opens.
  await page.keyboard.press("ArrowUp");
  expect(await field.evaluate((it) => it === document.activeElement)).toBe(true);
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await page.waitForURL("**/reader");
});
