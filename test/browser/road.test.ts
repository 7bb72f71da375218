// Tests a book's whole way in the program as users start it: dropped onto the window, shown in the library, opened, and
// reopened at the same words after the program was killed.

import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { rmSync } from "node:fs";
import { join } from "node:path";
import { strToU8 } from "fflate";
import type { Browser, Page } from "playwright-core";
import { afterEach, expect, it } from "vitest";
import { makeEpub, numberedText } from "../../engine/test/makeEpub";
import { makeMobi } from "../../engine/test/makeMobi";
import { makePng } from "../../engine/test/makePng";
import { nodes } from "../../scripts/secondNode.mjs";
import { launchChromium } from "../chromium";
import { temporaryFolder } from "../testHost";
import { dropFiles } from "./dropFiles";
import { firstWord, turned } from "./readerPage";

let browser: Browser;
let program: ChildProcess;
/**
 * All starts share this folder, so the books and positions are still there after the kill.
 */
const folder = temporaryFolder();

afterEach(async () => {
  await browser.close();
  program.kill("SIGKILL");
  await once(program, "exit").catch(() => {});
  rmSync(folder, { recursive: true, force: true });
});

let starts = 0;

/** Starts the program with the test's data folder, and opens its page. */
async function start(): Promise<Page> {
  const host = join(import.meta.dirname, "../../build/host.js");
  // Each start takes the next entry of the list and begins again after the last. With two entries,
  // the restart after the kill runs on the other one.
  program = spawn(nodes[starts++ % nodes.length] ?? "", [host, "--port", "0", "--data", folder, "--no-open"]);
  const [line] = await once(program.stdout ?? process.stdin, "data");
  // A new context has no stored data from the earlier page, so the positions must come from the
  // program's folder.
  const page = await (await browser.newContext({ viewport: { width: 400, height: 800 } })).newPage();
  await page.goto(/http\S+/.exec(String(line))?.[0] ?? "");
  return page;
}

async function openBook(page: Page, title: string): Promise<void> {
  await page.getByRole("button", { name: title }).last().click();
}

const chapters = ["a", "b"].map((name) => numberedText(8, name));
/**
 * Turns the same chapters into plain text: each paragraph's end becomes a blank line, and a
 * numbered heading marks each chapter.
 */
const plain = chapters.map(
  (text, at) => `Chapter ${at + 1}\n\n${text.replace(/<\/p>/g, "\n\n").replace(/<p>/g, "")}`,
);

it("imports and opens a dropped book, and returns to the same words after being killed", async () => {
  browser = await launchChromium();
  let page = await start();
  await page.getByText("Empty book list").waitFor();
  // A chapter with nothing but the cover, so this book's first page has no words.
  const picture = { name: "cover.xhtml", body: '<img src="cover.png" alt=""/>' };
  // The broken file is dropped together with the good ones. It has to be named in a dialog, while
  // the other three are still added.
  await dropFiles(page, {
    "one.epub": makeEpub({
      title: "An electronic book",
      chapters: [
        picture,
        ...chapters.map((body, at) => ({ name: `${at}.xhtml`, title: `Part ${at}`, body })),
      ],
      files: { "cover.png": makePng(300, 400) },
    }),
    "two.mobi": makeMobi({ facts: { 503: "A pocket book" }, text: chapters.join("<mbp:pagebreak/>") }),
    "A plain book.txt": strToU8(plain.join("\n\n")),
    "broken.epub": strToU8("PK, but no archive"),
  });
  await page
    .getByRole("dialog")
    .getByText(/broken\.epub/)
    .waitFor();
  await page.getByRole("button", { name: "Confirm" }).click();
  await page.getByText("Total 3 books").waitFor();

  const places: Record<string, string> = {};
  for (const title of ["An electronic book", "A pocket book", "A plain book"]) {
    await openBook(page, title);
    // The progress text shows that a book is open, even on a page without words, where waiting for
    // a first word would time out.
    await page.getByText(/%\s+\d+\/\d+$/).waitFor();
    // One book starts with an image.
    let word = await firstWord(page);
    // Reads on to a page inside the second chapter: b37 ends the loop, but a12 and b0 do not. A
    // book that reopened merely at the start of the chapter would thus be noticed.
    while (!/^b[1-9]/.test(word ?? "")) {
      await page.keyboard.press("PageDown");
      word = await turned(page, word);
    }
    places[title] = word ?? "";
    // The last position is saved within a second. After that, the program is killed without notice.
    if (title !== "A plain book") {
      // The first two books are closed properly, but the last stays open and is hit by the kill.
      await page.keyboard.press("Escape");
      await page.getByText("Total 3 books").waitFor();
    }
  }
  await page.waitForTimeout(1_000);
  program.kill("SIGKILL");
  // The old program must be gone before the next one starts on the same folder.
  await once(program, "exit");

  page = await start();
  const cover = page.getByRole("button", { name: "An electronic book" }).last().locator("img");
  // The width is 0 until the image has loaded, and 300 is that of the picture in the EPUB. The
  // cover was therefore kept over the restart.
  await expect.poll(() => cover.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(300);
  for (const [title, word] of Object.entries(places)) {
    await openBook(page, title);
    expect(await turned(page), title).toBe(word);
    await page.keyboard.press("Escape");
    await page.getByText("Total 3 books").waitFor();
  }
});
