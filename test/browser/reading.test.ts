// Tests a longer reading session in the program as users start it, and the page turns that the app animates under a
// finger.

import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { rmSync } from "node:fs";
import { join } from "node:path";
import type { Browser, Page } from "playwright-core";
import { afterEach, beforeEach, expect, it } from "vitest";
import { makeEpub, numberedText } from "../../engine/test/makeEpub";
import { makeBookFolder } from "../bookFolder";
import { launchChromium } from "../chromium";
import { closeSheet, sheetsGone } from "./app";
import { firstWord, markedWords, selectWords, styleOf, turned } from "./readerPage";

const book = makeEpub({
  chapters: [
    { name: "one.xhtml", title: "One", body: numberedText(4, "a") },
    { name: "two.xhtml", title: "Two", body: numberedText(12, "b") },
  ],
});

let browser: Browser;
let program: ChildProcess;
/**
 * Each test creates its folder before starting the program. It outlives a kill, so a second start
 * finds the same data.
 */
let folder: string;
const errors: string[] = [];

beforeEach(async () => {
  browser = await launchChromium();
});
// The folder is deleted after the program has ended and can no longer write to it. The page errors
// are checked last, so that a failure there does not prevent the cleanup, and are taken out of the
// list for the next test.
afterEach(async () => {
  await browser.close();
  await kill();
  rmSync(folder, { recursive: true, force: true });
  expect(errors.splice(0)).toEqual([]);
});

async function kill(): Promise<void> {
  // For a process that has already ended, kill returns false. Waiting for its exit would then take
  // forever, as the event has passed.
  if (program.kill("SIGKILL")) await once(program, "exit");
}

/**
 * Starts the built program on the test's folder, reads the page's address from its first output,
 * and opens the book from the library. Each call uses a new browser context without stored data,
 * so whatever is still there after a restart comes from the folder.
 */
async function startAndOpenBook(): Promise<Page> {
  const host = join(import.meta.dirname, "../../build/host.js");
  program = spawn(process.execPath, [host, "--port", "0", "--data", folder, "--no-open"]);
  const [line] = await once(program.stdout ?? process.stdin, "data");
  const context = await browser.newContext({ viewport: { width: 400, height: 800 }, hasTouch: true });
  context.setDefaultTimeout(60_000);
  const page = await context.newPage();
  page.on("pageerror", (error) => errors.push(error.message));
  await page.goto(/http\S+/.exec(String(line))?.[0] ?? "");
  await page.getByRole("button", { name: "A small book" }).last().click();
  return page;
}

/**
 * A failed read counts as null and is tried again, because the book's frames may be replaced while
 * they are being read.
 */
const poll = <Value>(read: () => Promise<Value>) =>
  expect.poll(() => read().catch(() => null), { timeout: 50_000 });

it("reads, styles, highlights and searches a book, and keeps everything after being killed", {
  timeout: 300_000,
}, async () => {
  folder = await makeBookFolder(book);
  let page = await startAndOpenBook();
  const press = (name: string | RegExp) => page.getByRole("button", { name, exact: true }).last().click();
  const openMenu = async (name: string) => {
    await page.mouse.click(200, 10);
    await press(name);
  };

  let word = await turned(page);
  // Turns to the start of chapter two. Each step waits for a new first word, so the loop cannot
  // run on unnoticed at a page that does not turn.
  while (word !== "b0") {
    await page.keyboard.press("ArrowRight");
    word = await turned(page, word);
  }

  await openMenu("Settings");
  await press("Font size: Increase");
  await press("Font size: Increase");
  await press("Theme");
  await press("Theme: #2C2F31");
  await poll(() => styleOf(page, "p", ["font-size", "color"])).toEqual(["20px", "rgb(255, 255, 255)"]);
  await closeSheet(page);
  // Larger text moves the page breaks, but the page must still start with the same word.
  await poll(() => firstWord(page)).toBe("b0");

  await page.keyboard.press("ArrowRight");
  word = await turned(page, "b0");
  // Picks two words further down the same page by their numbers: if the page starts with b40, they
  // are b45 and b60.
  const [lit, noted] = [5, 20].map((on) => `b${Number(word.slice(1)) + on}`);
  await selectWords(page, `${lit}`);
  await press("Highlight");
  await press("Highlight background: #CEFACD");
  await poll(() => markedWords(page)).toEqual([lit]);
  await selectWords(page, `${noted}`);
  await press("Note");
  await page.getByPlaceholder("Enter your thoughts").fill("Look this up");
  await press("Confirm");
  // The words are compared in the order of the text, and marks outside the visible page are not
  // counted.
  await poll(() => markedWords(page)).toEqual([lit, noted]);
  await sheetsGone(page);

  await page.mouse.click(200, 10);
  await page.getByRole("button", { name: "Bookmark" }).first().click();
  await page.getByText("Bookmark added").waitFor();
  await press("Search");
  // Capitals and the space at the end must not keep the search from finding the lower-case words
  // at the start of the book.
  await page.getByPlaceholder("Search in book").fill("A0 A1 ");
  await page.keyboard.press("Enter");
  await press(/^a0 a1 a2/);
  await poll(() => firstWord(page)).toBe("a0");
  await page.keyboard.press("Escape");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  // The search hit was a jump, so the reader offers the way back to the page with the bookmark.
  await press("Back to where you were");
  await poll(() => firstWord(page)).toBe(word);

  await openMenu("Content");
  await press("One");
  await poll(() => firstWord(page)).toBe("a0");
  await openMenu("Note");
  await press(/Look this up/);
  await poll(() => firstWord(page)).toBe(word);
  await openMenu("Back");
  // Waits until the library is there before killing the program, so that the book has been left by
  // then.
  await page.getByText("Total 1 books").waitFor({ state: "attached" });
  await kill();
  await page.close();

  page = await startAndOpenBook();
  // The position, both marks, the bookmark and the font size must all have survived the kill.
  expect(await turned(page)).toBe(word);
  await poll(() => markedWords(page)).toEqual([lit, noted]);
  await page.getByRole("img", { name: "Bookmark" }).waitFor();
  expect(await styleOf(page, "p", ["font-size"])).toEqual(["20px"]);
});

// Runs once for each of the two animations. The chapters are so short that each fills a single
// page, so every turn also crosses into another chapter.
it.each(["overlay", "mimical"])(
  "%s: dragging moves a static image of the page, also at the end of a chapter",
  async (animation) => {
    folder = await makeBookFolder(
      makeEpub({
        chapters: ["a", "b"].map((name) => ({
          name: `${name}.xhtml`,
          title: name,
          body: numberedText(2, name),
        })),
      }),
      { animation },
    );
    const page = await startAndOpenBook();
    await turned(page);
    const screen = await page.context().newCDPSession(page);
    // Without a position, the list of touch points is empty, as the protocol requires for the end
    // of a touch.
    const touch = (type: "touchStart" | "touchMove" | "touchEnd", x?: number) =>
      screen.send("Input.dispatchTouchEvent", { type, touchPoints: x ? [{ x, y: 600 }] : [] });
    const overlay = page.getByTestId("turn-overlay");
    const opacity = () => overlay.evaluate(({ style }) => style.opacity);
    const picture = overlay.frameLocator("iframe").frameLocator("iframe").locator("body");
    /** Drags the page until the next one is visible beneath it, stops, and releases it. */
    const drag = async (to: number, held: RegExp, beneath: string) => {
      // The picture of the current page has to be ready before the finger goes down, since it is
      // what the drag moves.
      await poll(() => picture.innerText()).toMatch(held);
      await touch("touchStart", 380);
      for (const x of [350, 330, to]) await touch("touchMove", x);
      await poll(opacity).toBe("1");
      // While the finger rests, the book beneath has already turned, but the picture above it
      // still shows the old page.
      await poll(() => firstWord(page)).toBe(beneath);
      expect(await picture.innerText()).toMatch(held);
      await touch("touchEnd");
      await poll(opacity).toBe("0");
    };

    // Released after 60 pixels, from 380 to 320, the page falls back. Released after 320 pixels,
    // it stays turned.
    await drag(320, /^a0 /, "b0");
    expect(await firstWord(page)).toBe("a0");
    await drag(60, /^a0 /, "b0");
    expect(await firstWord(page)).toBe("b0");
    // No page was turned at the end of the book, so none is turned back.
    await drag(320, /^b0 /, "b0");
    expect(await firstWord(page)).toBe("b0");

    // With the menu open, the mouse wheel still turns the page.
    await page.mouse.click(200, 400);
    const bar = page.getByRole("button", { name: "Content", exact: true }).last();
    await bar.waitFor();
    // Scrolling upwards turns back one page, and the menu must stay open meanwhile.
    await page.mouse.wheel(0, -100);
    await poll(() => firstWord(page)).toBe("a0");
    expect(await bar.isVisible()).toBe(true);
  },
);
