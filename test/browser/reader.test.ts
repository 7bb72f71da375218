// Tests reading a book: opening it, turning pages by keys, mouse and menu, and keeping the position.

import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { BrowserContextOptions } from "playwright-core";
import { afterEach, expect, it } from "vitest";
import { makeEpub, numberedText } from "../../engine/test/makeEpub";
import { makePng } from "../../engine/test/makePng";
import { makeBookFolder, putNotes } from "../bookFolder";
import { copyOfData } from "../testHost";
import { testNote } from "../testRecords";
import { type OpenedApp, openApp, sheetsGone } from "./app";
import { firstWord, styleOf, turned } from "./readerPage";

/**
 * The words are numbered from a0 in the first chapter and from b0 in the second, so the first word
 * of a page tells both the chapter and the place in it.
 */
const book = makeEpub({
  chapters: [
    { name: "one.xhtml", title: "One", body: numberedText(12, "a") },
    { name: "two.xhtml", title: "Two", body: numberedText(12, "b") },
  ],
});

const opened: OpenedApp[] = [];
afterEach(async () => {
  // Taking everything out of the list before the first close leaves it empty for the next test.
  for (const app of opened.splice(0)) await app.close();
});

/**
 * Goes straight to the reader's address instead of through the library. The app is listed before
 * the navigation, so it is closed after the test even if the page fails to load.
 */
async function openReader(folder: string, options?: BrowserContextOptions): Promise<OpenedApp> {
  const app = await openApp(options, folder);
  opened.push(app);
  await app.page.goto(`${app.host.origin}/reader`);
  return app;
}

it("turns pages by keys and mouse across chapters, and opens at the same words after being killed", async () => {
  const { page, host, errors } = await openReader(await makeBookFolder(book));
  // Without an earlier word, this waits until the page shows any word at all, which means that the
  // book is open.
  let word = await turned(page);
  expect(word).toBe("a0");
  for (const key of ["ArrowRight", "Space", "PageDown"]) {
    await page.keyboard.press(key);
    // Each turn is awaited before the next key is pressed. A key that does nothing fails here,
    // because the first word stays the same until the time is up.
    word = await turned(page, word);
  }
  // From here on, the text has the focus.
  while (word.startsWith("a")) {
    await page.mouse.click(380, 400);
    word = await turned(page, word);
  }
  // The loop ends at the first word that is not from chapter one. If it is b0, the turn across the
  // chapters skipped nothing.
  expect(word).toBe("b0");
  await page.keyboard.press("PageDown");
  word = await turned(page, word);
  expect(errors).toEqual([]);

  // The second app starts from a copy of the data while the first still has the book open, so it
  // can find only what was saved during reading, not on closing.
  const later = await openReader(copyOfData(host));
  expect(await turned(later.page)).toBe(word);
  // A click near the left edge turns back. The last key had gone one page on from b0, so one page
  // back must show b0 again.
  await later.page.mouse.click(20, 400);
  expect(await turned(later.page, word)).toBe("b0");

  // Leaves the book without closing it.
  await page.goto(`${host.origin}/setting/reading-stats`);
  // The label's parent also contains the time itself. Any digit other than zero in it shows that
  // reading time was counted, although the book was left by a plain change of address.
  const time = page.getByText("Total reading time").locator("..");
  expect(await time.innerText()).toMatch(/[1-9]/);
});

it("stays on the page if the progress slider is pressed but not moved", async () => {
  const chapter = { name: "one.xhtml", title: "One", body: numberedText(400, "a") };
  const { page } = await openReader(await makeBookFolder(makeEpub({ chapters: [chapter] })));
  // Collects the first word of each page visited. Six pages forward and one back give eight
  // entries, of which the last equals the sixth and the last but one is the page after it.
  const words = [await turned(page)];
  for (const key of ["PageDown", "PageDown", "PageDown", "PageDown", "PageDown", "PageDown", "PageUp"]) {
    await page.keyboard.press(key);
    words.push(await turned(page, words.at(-1)));
  }
  await page.keyboard.press("Enter");
  await page.getByRole("slider", { name: "Reading progress" }).click();
  await page.keyboard.press("Escape");
  await page.keyboard.press("PageDown");
  // If the press on the slider had moved the reader, one page forward would not lead to the word
  // that followed this page before.
  expect(await turned(page, words.at(-1))).toBe(words.at(-2));
});

it("scrolls a sheet by a finger on a slider, and moves the slider only sideways", async () => {
  const { page } = await openReader(await makeBookFolder(book), { hasTouch: true });
  await turned(page);
  await page.keyboard.press("Enter");
  await page.getByRole("button", { name: "Settings", exact: true }).last().click();
  const slider = page.getByRole("slider", { name: "Font size" });
  // A trial click waits until the slider is visible and no longer moving, but does not press it,
  // so its value stays as it was.
  await slider.click({ trial: true });
  // Playwright may have scrolled the sheet to its end for that.
  await slider.evaluate((element) => {
    // With every ancestor scrolled back to its top, there is room for the upward drag to scroll
    // the sheet.
    for (let above = element.parentElement; above; above = above.parentElement) above.scrollTop = 0;
  });
  // Playwright's own touchscreen can only tap, so the drag is sent as raw touch events through the
  // DevTools protocol.
  const screen = await page.context().newCDPSession(page);
  // Moves a finger from the slider's centre by the given distances in pixels. The box is measured
  // anew for each drag, because the one before may have scrolled the slider elsewhere.
  const drag = async (across: number, down: number) => {
    const { x = 0, y = 0, width = 0, height = 0 } = (await slider.boundingBox()) ?? {};
    const touch = (type: "touchStart" | "touchMove", part: number) =>
      screen.send("Input.dispatchTouchEvent", {
        type,
        touchPoints: [{ x: x + width / 2 + across * part, y: y + height / 2 + down * part }],
      });
    await touch("touchStart", 0);
    // Four steps make it a gradual movement: for 150 pixels upwards, the finger is at 37.5, 75,
    // 112.5 and then 150 pixels from its start.
    for (const part of [0.25, 0.5, 0.75, 1]) await touch("touchMove", part);
    await screen.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
  };
  const value = () => slider.getAttribute("aria-valuenow");
  const top = async () => (await slider.boundingBox())?.y;
  const [size, place = 0] = [await value(), await top()];
  // The finger goes mainly upwards but also drifts 8 pixels sideways, as a real one would. The
  // sheet must follow it by more than 50 pixels, and the slider must ignore the drift.
  await drag(8, -150);
  await expect.poll(top).toBeLessThan(place - 50);
  expect(await value()).toBe(size);
  // The opposite case: 40 pixels sideways with a drift of 8 downwards has to change the value.
  await drag(40, 8);
  await expect.poll(value).not.toBe(size);
});

it("goes back from a link by Escape and by the browser's Back, also after the book was closed", async () => {
  const link = '<p><a href="two.xhtml">Onwards</a></p>';
  const chapters = [
    { name: "one.xhtml", title: "One", body: link + numberedText(2, "a") },
    { name: "two.xhtml", title: "Two", body: numberedText(2, "b") },
  ];
  const { page, host } = await openReader(await makeBookFolder(makeEpub({ chapters })));
  const start = await turned(page);
  // Follows the link, which lies in the visible chapter's frame inside the engine's frame, and
  // returns the first word at its target. It has to be called on the starting page, since it waits
  // for a word other than the first one there.
  const follow = async () => {
    await page
      .frameLocator("#root iframe[src*='dep.html']")
      .frameLocator("iframe[style*='visibility: visible']")
      .getByRole("link", { name: "Onwards" })
      .click();
    await page.getByRole("button", { name: "Back to where you were" }).waitFor();
    return turned(page, start);
  };
  const end = await follow();
  // Selecting text brings up a button for highlighting. The first Escape must then close just that
  // and leave the page at the link's target.
  await page.keyboard.press("Shift+ArrowRight");
  const highlight = page.getByRole("button", { name: "Highlight" });
  await highlight.waitFor();
  await page.keyboard.press("Escape");
  await highlight.waitFor({ state: "hidden" });
  expect(await firstWord(page)).toBe(end);
  // Just after something has closed, an extra press does nothing.
  await page.waitForTimeout(1000);
  await page.keyboard.press("Escape");
  expect(await turned(page, end)).toBe(start);
  // Follows the link a second time, so that the way back can be tested after the book was left and
  // opened again.
  await follow();
  await page.keyboard.press("Enter");
  await page.getByRole("button", { name: "Exit" }).click();
  await page.waitForURL(`${host.origin}/`);
  await page.getByRole("button", { name: "A small book" }).last().click();
  await page.getByRole("button", { name: "Back to where you were" }).waitFor();
  const there = await turned(page);
  // The jump and the opening of the book are separate steps in the browser's history: the first
  // Back returns to the place of the link, the second to the library.
  await page.goBack();
  expect(await turned(page, there)).toBe(start);
  await page.goBack();
  await page.waitForURL(`${host.origin}/`);
});

it("bookmarks a page, and returns to the library", async () => {
  const { page, host } = await openReader(await makeBookFolder(book));
  await turned(page);
  const marker = page.getByRole("img", { name: "Bookmark" });
  const exit = page.getByRole("button", { name: "Exit" });
  expect(await exit.isVisible()).toBe(false);
  // A click in the middle opens the menu, while clicks near the sides turn the page.
  await page.mouse.click(200, 400);
  await page.getByRole("button", { name: "Bookmark" }).first().click();
  await marker.waitFor();
  await page.keyboard.press("ArrowRight");
  // The marker belongs to the page, not to the book: it has to vanish on the next page and return
  // with the bookmarked one.
  await marker.waitFor({ state: "detached" });
  await page.keyboard.press("ArrowLeft");
  await marker.waitFor();
  // With the menu open, Escape closes the menu and stays in the book, so Enter is needed to bring
  // the Exit button back.
  await page.keyboard.press("Escape");
  await exit.waitFor({ state: "hidden" });
  await page.keyboard.press("Enter");
  await exit.click();
  await page.waitForURL(`${host.origin}/`);
});

it("turns the page by a click at the window's edge, also beside the hidden buttons", async () => {
  const { page } = await openReader(await makeBookFolder(book));
  let word = await turned(page);
  for (const name of ["Exit", "Bookmark"]) {
    // Queries by role skip hidden elements unless told otherwise, and these buttons are hidden
    // while the menu is closed. They still have a box, which gives the height to click at.
    const button = page.getByRole("button", { name, exact: true, includeHidden: true }).last();
    const { y = 0, height = 0 } = (await button.boundingBox()) ?? {};
    await page.mouse.click(399, y + height / 2);
    // Had the click reached the hidden button instead, the page would not turn and this would time
    // out.
    word = await turned(page, word);
  }
});

it("opens a tapped image, and closes gallery, sheet and book one after the other", async () => {
  const body = `<p><img src="boat.png" alt="" width="200" height="200"/></p>${numberedText(2)}`;
  const files = { "boat.png": makePng(200, 200) };
  const content = makeEpub({ chapters: [{ name: "one.xhtml", title: "One", body }], files });
  const { page, host } = await openReader(await makeBookFolder(content));
  // Waits for the progress text, such as 5% 1/20, because the page starts with an image and has no
  // first word to wait for.
  await page.getByText(/%\s+\d+\/\d+$/).waitFor();
  await page.mouse.click(120, 120);
  await page.getByRole("button", { name: "Pictures" }).click();
  const arrow = page.getByRole("button", { name: "Next page" });
  await arrow.waitFor();
  await page.keyboard.press("Escape");
  await arrow.waitFor({ state: "detached" });
  // The sheet from which the gallery was opened is still there, so the first Escape closed the
  // gallery alone. The second closes the sheet, and the third leaves the book.
  await page.getByRole("button", { name: "Save to Gallery" }).waitFor();
  await page.keyboard.press("Escape");
  await sheetsGone(page);
  await page.keyboard.press("Escape");
  await page.waitForURL(`${host.origin}/`);
});

it("imports a file that is dropped onto the open book", async () => {
  const { page, host } = await openReader(await makeBookFolder(book));
  await turned(page);
  const file = join(host.dataFolder, "The sea.txt");
  writeFileSync(file, "The sea was calm.");
  // A drag of real files from outside the browser is imitated through the DevTools protocol, which
  // takes their paths on disk.
  const mouse = await page.context().newCDPSession(page);
  const data = { items: [], files: [file], dragOperationsMask: 1 };
  const drag = (type: "dragEnter" | "dragOver" | "drop") =>
    mouse.send("Input.dispatchDragEvent", { type, x: 200, y: 400, data });

  let isOverApp = false;
  // Not awaited here, as the promise is fulfilled only once the app's own document hears the drag.
  // Events inside the book's frame do not reach the listener, so hearing one means that something
  // of the app now lies under the pointer.
  const entered = page.evaluate(
    () => new Promise<void>((heard) => addEventListener("dragenter", () => heard(), { once: true })),
  );
  void entered.then(() => {
    isOverApp = true;
  });
  // Until what covers the book is painted, the book's frame would get the drop.
  const hold = () => drag("dragOver").then(() => drag("dragEnter"));
  // Each attempt repeats the drag events at the same point until the flag is set. Only then is it
  // certain that the drop will go to the app.
  await expect.poll(() => hold().then(() => isOverApp)).toBe(true);
  await page.getByText("Drop books here to add them").waitFor();
  await drag("drop");

  await page.getByText("Added successfully: The sea").waitFor();
});

it("stays readable when the system switches to dark mode", async () => {
  const note = `<p id="note" style="background:#eee;color:#111">A note in a <em style="color:navy">box</em>.</p>
    <figure><figcaption>A caption</figcaption></figure>`;
  const { page } = await openReader(
    await makeBookFolder(makeEpub({ chapters: [{ name: "one.xhtml", title: "One", body: note }] })),
  );
  await turned(page);
  const colors = () => styleOf(page, "#note", ["color", "background-color"]);
  // These are the note's own colors: #111 is 17 for each channel, and #eee is 238.
  expect(await colors()).toEqual(["rgb(17, 17, 17)", "rgb(238, 238, 238)"]);
  await page.emulateMedia({ colorScheme: "dark" });
  // In dark mode the text turns white and the note's light background becomes transparent, even
  // though both were set inline. This is polled, because the change reaches the page with a delay.
  await expect.poll(colors).toEqual(["rgb(255, 255, 255)", "rgba(0, 0, 0, 0)"]);
  // Covers an element with an inline color of its own inside the note, and one without any.
  for (const element of ["em", "figcaption"]) {
    expect(await styleOf(page, element, ["color"]), element).toEqual(["rgb(255, 255, 255)"]);
  }
});

it("explains why a book cannot be opened, and leads back", async () => {
  // An EPUB is a zip archive, whose directory is at its end. The first 300 bytes alone therefore
  // cannot be opened.
  const { page, host } = await openReader(await makeBookFolder(book.slice(0, 300)));
  await page.getByRole("alert").getByText("This book is damaged and can't be read").waitFor();
  await page.keyboard.press("Escape");
  await page.waitForURL(`${host.origin}/`);
});

/** On the first words of the second chapter. */
const noteIn = (bookKey: string) =>
  testNote({
    key: "1",
    bookKey,
    chapter: "Two",
    chapterIndex: 1,
    text: "b0 b1",
    cfi: JSON.stringify({ chapterDocIndex: "1", chapterHref: "two.xhtml", count: "0" }),
    notes: "On the tides",
    percentage: "0.5",
  });

it("writes a note over a click beside it, and only looks at its place until the reader goes on", async () => {
  const folder = await makeBookFolder(book, {}, 2);
  await putNotes(folder, [noteIn("8")]);
  // Starts in the library and not in the reader, so the app has to be listed for closing here.
  const app = await openApp({}, folder);
  opened.push(app);
  const { page } = app;
  await page.getByRole("tab", { name: "Note" }).click();
  await page.getByText("On the tides").click({ button: "right" });
  const field = page.getByPlaceholder("Enter your thoughts");
  await field.fill("On the moon");
  // A click outside the field must not discard what was typed: Confirm still has to be there and
  // save it.
  await page.mouse.click(200, 60);
  await page.getByRole("button", { name: "Confirm" }).click();
  await sheetsGone(page);

  // Opens the note's place from the library. The note is on the first words of chapter two, hence
  // b0.
  const look = async () => {
    await page.getByRole("tab", { name: "Note" }).click();
    await page.getByText("On the moon").click();
    expect(await turned(page)).toBe("b0");
  };
  // Leaves the reader through its menu, opens the same book from the home tab, and returns the
  // word at which it opens, which is the saved reading position.
  const openFromHome = async () => {
    await page.keyboard.press("Enter");
    await page.getByRole("button", { name: "Exit" }).click();
    await page.getByRole("tab", { name: "Home" }).click();
    await page.getByRole("button", { name: "Volume 1" }).last().click();
    return turned(page);
  };
  await look();
  // Looking at the note has not moved the reading position from the start of the book.
  expect(await openFromHome()).toBe("a0");
  await page.keyboard.press("PageDown");
  const word = await turned(page, "a0");
  await page.goBack();
  await look();
  // After one page was read, the way back from the note leads to that page and not to the start.
  await page.getByRole("button", { name: "Back to where you were" }).click();
  expect(await turned(page, "b0")).toBe(word);
  await page.goBack();
  await look();
  // Turning a page from the note's place counts as reading on, so from now on the book opens
  // there.
  await page.keyboard.press("PageDown");
  const next = await turned(page, "b0");
  expect(await openFromHome()).toBe(next);
});

it("shows the same book after a reload, also one that a note has opened", async () => {
  const folder = await makeBookFolder(book, {}, 2);
  await putNotes(folder, [noteIn("8")]);
  const app = await openApp({}, folder);
  opened.push(app);
  const { page } = app;
  await page.getByRole("tab", { name: "Note" }).click();
  await page.getByText("On the tides").click();
  await turned(page);
  await page.reload();
  await turned(page);
  // The frame's title tells which of the two books is shown, as their texts are the same.
  await page.locator("#root iframe[title='Volume 1']").waitFor();
});

it("opens a book at its own position after a note's book could not be opened", async () => {
  const folder = await makeBookFolder(book, {}, 2);
  // Replaces the book's file by zeros of the same length, so the book stays in the library but
  // cannot be read.
  writeFileSync(join(folder, "documents", "book", "8.epub"), new Uint8Array(book.length));
  await putNotes(folder, [noteIn("8")]);
  const app = await openApp({}, folder);
  opened.push(app);
  const { page } = app;
  await page.getByRole("tab", { name: "Note" }).click();
  await page.getByText("On the tides").click();
  await page.getByRole("alert").getByText("This book is damaged and can't be read").waitFor();
  await page.keyboard.press("Escape");
  await page.getByRole("tab", { name: "Home" }).click();
  await page
    .getByRole("button", { name: /A small book/ })
    .last()
    .click();
  // The place of the note that failed to open must not carry over to this book, which would then
  // start at b0.
  expect(await turned(page)).toBe("a0");
});
