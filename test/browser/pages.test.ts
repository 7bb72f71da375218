// Tests books with fixed pages: a comic, a scanned PDF in the PDF view, and a PDF in the reader engine.

import { existsSync } from "node:fs";
import { join } from "node:path";
import { zipSync } from "fflate";
import type { Locator, Page } from "playwright-core";
import { afterEach, expect, it } from "vitest";
import { avif, heic, makeRar, makeTiff } from "../../engine/test/makeComic";
import { makePdf, type PdfPage } from "../../engine/test/makePdf";
import { makePng } from "../../engine/test/makePng";
import type { Book } from "../../src/kit/records/records";
import { makeBookFolder } from "../bookFolder";
import { type OpenedApp, openApp } from "./app";
import { dropFiles } from "./dropFiles";

/**
 * Set by open, or directly by the import test. The hook below closes it after a test, and the
 * tests read app.host and app.errors from it.
 */
let app: OpenedApp;
afterEach(() => app.close());
/**
 * Passed to expect.poll where pictures must be decoded or a view rebuilt, because its default
 * limit of one second is too short for that.
 */
const patience = { timeout: 50_000 };

/**
 * Puts the content in a book folder with the given record fields, starts the app on it and goes
 * straight to the route, so the list of books is skipped. The route chooses the view, so it has to
 * suit the format in the record.
 */
async function open(route: string, content: Uint8Array, record: Partial<Book>, settings = {}): Promise<Page> {
  app = await openApp({}, await makeBookFolder(content, settings, 1, record));
  await app.page.goto(app.host.origin + route);
  return app.page;
}

/**
 * Playwright refuses to click when several elements match, so this takes the last one in document
 * order. The exact name keeps "Settings" from also matching "More settings".
 */
const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).last().click();
/**
 * A frame locator is resolved again at each use, so it stays valid after the page or the frame has
 * been reloaded.
 */
const frameOf = (page: Page, name: string) => page.frameLocator(`iframe[src*="${name}.html"]`);

it("turns a comic's pages by quick swipes, keys and contents, keeps the position, and clears its cache", async () => {
  // Page 5 is nine zero bytes instead of a PNG. The pages must be in number order: sorted as plain
  // text, 10.png to 12.png would come before 2.png, and the damaged page would be page 8.
  const pages = Array.from({ length: 12 }, (_, i) => [
    `${i + 1}.png`,
    i === 4 ? new Uint8Array(9) : makePng(60, 80),
  ]);
  const page = await open("/comic-reader", zipSync(Object.fromEntries(pages)), { format: "CBZ" });
  const shown = (number: number) => page.getByRole("img", { name: `${number} / 12` });
  await shown(1).waitFor();
  // Each swipe goes 350 pixels to the left, and the list names the page it leads to. Nothing waits
  // between the swipes, so a turn that is still moving must not swallow the next one.
  for (const _ of [2, 3, 4]) {
    await page.mouse.move(380, 400);
    await page.mouse.down();
    await page.mouse.move(30, 400, { steps: 8 });
    await page.mouse.up();
  }
  // At x 0 and 400 wide, page 4 fills the window, so the turning has come to rest and did not stop
  // between two pages.
  await expect.poll(() => shown(4).boundingBox(), patience).toMatchObject({ x: 0, width: 400 });
  await page.keyboard.press("ArrowRight");
  await page.getByText("5 / 12").waitFor();
  // The message may already exist beside the window before its page is turned to. An x below 200
  // shows that it has moved into view; without a box the value is undefined, the check fails and
  // the poll tries again.
  await expect
    .poll(async () => (await page.getByText("This page is damaged").boundingBox())?.x, patience)
    .toBeLessThan(200);

  await page.mouse.click(200, 300);
  await press(page, "Content");
  await page.getByRole("dialog").getByText("9", { exact: true }).click();
  await shown(9).waitFor();
  await page.reload();
  await shown(9).waitFor();

  // The folder is checked before leaving as well, since its absence afterwards would otherwise
  // prove nothing. It is removed some time after Escape, hence the poll.
  const cache = join(app.host.dataFolder, "cache", "temp", "7");
  expect(existsSync(cache)).toBe(true);
  await page.keyboard.press("Escape");
  await expect.poll(() => existsSync(cache), patience).toBe(false);
  // The damaged page 5 is reported to the reader in words and must not show up as an error of the
  // app.
  expect(app.errors).toEqual([]);
});

it("shows a comic's AVIF and TIFF pages, and says that a HEIC page has another format", async () => {
  const content = zipSync({ "1.avif": avif, "2.tif": makeTiff(), "3.heic": heic });
  const page = await open("/comic-reader", content, { format: "CBZ" });
  for (const number of [1, 2]) {
    const picture = page.getByAltText(`${number} / 3`);
    // naturalWidth is 0 until the browser has decoded a picture, so 306 proves that the page is
    // really shown, which the size of its box would not. No page is turned, so the following pages
    // must be loaded ahead.
    await expect
      .poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth), patience)
      .toBe(306);
  }
  await page.getByText("This page has a picture format that can't be shown here").waitFor();
});

it("imports and shows a comic with a TIFF whose list of pictures never ends", async () => {
  app = await openApp();
  const { page } = app;
  await page.getByText("Empty book list").waitFor();
  // Both pages use the same endless file, so the import, which makes the cover, and the reader
  // each have to stop by themselves after finding a picture.
  const tiff = makeTiff({ isEndless: true });
  await dropFiles(page, { "scan.cbz": zipSync({ "1.tif": tiff, "2.tif": tiff }) });
  const book = page.getByRole("button", { name: "scan" }).last();
  const widthOf = (picture: Locator) => picture.evaluate((image: HTMLImageElement) => image.naturalWidth);
  // The cover's size doesn't matter here, just that it was decoded; the pages below must have the
  // full width of 306.
  await expect.poll(() => widthOf(book.locator("img").last()), patience).toBeGreaterThan(0);
  await book.click();
  for (const number of [1, 2]) {
    await expect.poll(() => widthOf(page.getByAltText(`${number} / 2`)), patience).toBe(306);
  }
  expect(app.errors).toEqual([]);
});

it("shows a long strip at full width, and scrolls it by wheel, keys and touch before turning the page", async () => {
  // At the window's width of 400, a strip of 100 by 500 is enlarged four times and becomes 2,000
  // pixels high, more than two windows of 800.
  const strips = Object.fromEntries(["1.png", "2.png"].map((name) => [name, makePng(100, 500)]));
  const page = await open("/comic-reader", zipSync(strips), { format: "CBZ" });
  // Gives x, y, width and height, so that one comparison shows both the scrolled distance as a
  // negative y and that the width stays filled.
  const top = (number: number) =>
    page
      .getByRole("img", { name: `${number} / 2` })
      .boundingBox()
      .then((box) => box && [box.x, Math.round(box.y), box.width, box.height]);
  await expect.poll(() => top(1), patience).toEqual([0, 0, 400, 2000]);
  await page.mouse.move(200, 600);
  await page.mouse.wheel(0, 300);
  await expect.poll(() => top(1)).toEqual([0, -300, 400, 2000]);
  await page.keyboard.press("PageDown");
  // PageDown moves by 720 pixels, nine tenths of the window's height: 300 + 720 = 1,020.
  await expect.poll(() => top(1)).toEqual([0, -1020, 400, 2000]);
  await page.mouse.down();
  // The finger goes up by 500, which would lead to 1,520, but the strip ends at 2,000 - 800 =
  // 1,200. The 30 pixels sideways must not turn the page.
  await page.mouse.move(230, 100, { steps: 8 });
  await page.mouse.up();
  await expect.poll(() => top(1)).toEqual([0, -1200, 400, 2000]);
  // The strip is at its end, so the same key now turns the page. Page 2 begins at its top, while
  // PageUp returns to the end of page 1.
  await page.keyboard.press("PageDown");
  await expect.poll(() => top(2)).toEqual([0, 0, 400, 2000]);
  await page.keyboard.press("PageUp");
  await expect.poll(() => top(1)).toEqual([0, -1200, 400, 2000]);

  // The same lines stay at the top, also after a restart and in a smaller window.
  await page.mouse.wheel(0, -200);
  await expect.poll(() => top(1)).toEqual([0, -1000, 400, 2000]);
  await page.waitForTimeout(600);
  await page.setViewportSize({ width: 200, height: 400 });
  // At half the width the strip is half as high, so the line that was 1,000 of 2,000 pixels down
  // is now 500 of 1,000 down.
  await expect.poll(() => top(1), patience).toEqual([0, -500, 200, 1000]);
  await page.reload();
  await expect.poll(() => top(1), patience).toEqual([0, -500, 200, 1000]);
});

it("opens a comic's page as it was left: whole again, or enlarged a moment ago", async () => {
  const page = await open("/comic-reader", zipSync({ "1.png": makePng(60, 80) }), { format: "CBZ" });
  const picture = page.getByRole("img", { name: "1 / 1" });
  const width = async () => (await picture.boundingBox())?.width;
  // Leaves the reader, by Escape unless told otherwise, and opens the book again from the list.
  // The pause at its end lets a late change of size happen first, because the callers read the
  // width once, without polling.
  const reopen = async (leave = () => page.keyboard.press("Escape")) => {
    await leave();
    await page
      .getByRole("button", { name: /A small book/ })
      .last()
      .click();
    // Only a loaded picture can be enlarged.
    await expect.poll(() => picture.evaluate(({ naturalWidth }: HTMLImageElement) => naturalWidth)).toBe(60);
    await page.waitForTimeout(600);
  };
  await picture.waitFor();
  await page.mouse.dblclick(200, 400);
  // A double click enlarges the page 2.5 times, from 400 to 1,000, and the next one makes it whole
  // again.
  await expect.poll(width).toBe(1000);
  await page.waitForTimeout(600);
  await page.mouse.dblclick(200, 400);
  await expect.poll(width).toBe(400);
  await page.waitForTimeout(600);
  await reopen();
  expect(await width()).toBe(400);
  await page.mouse.dblclick(200, 400);
  await expect.poll(width).toBe(1000);
  // Unlike before, there is no pause between enlarging and leaving, so the new size must be kept
  // even when the reader is closed at once.
  await reopen();
  expect(await width()).toBe(1000);

  // Left while it is still becoming whole.
  await reopen(async () => {
    // The watcher runs inside the page and must start before the double click. It compares the
    // width in each frame with the first one, 1,000, and goes back as soon as it is smaller, a
    // moment that a command from the test would easily miss.
    await picture.evaluate((image) => {
      const before = image.getBoundingClientRect().width;
      const look = () => {
        if (image.getBoundingClientRect().width < before) history.back();
        else requestAnimationFrame(look);
      };
      look();
    });
    await page.mouse.dblclick(200, 400);
  });
  // The final width counts, not the one in between at which the reader was left.
  expect(await width()).toBe(400);
});

it("opens the PDF view at the same lines, leads to a chapter's heading, and a bookmark to where it was set", async () => {
  const high: PdfPage = { size: [600, 1600] };
  // At a width of 400 a page is 1,067 high. The heading is 533 down the second page, so about
  // 1,600 from the start, and scrolling to 1,515 leaves some 85 pixels above it.
  const content = makePdf({ pages: [high, high, high], outline: [["Heading", 1, 800]] });
  const page = await open("/pdf-reader", content, { format: "PDF", description: "scanned" });
  // Reads how far the frame's own scrolling element has moved. While the frame is loading this
  // fails and gives -1, which can't be mistaken for the start of the book at 0.
  const scrolled = () =>
    frameOf(page, "pdfview")
      .locator("body > div")
      .evaluate(({ scrollTop }) => Math.round(scrollTop))
      .catch(() => -1);
  await expect.poll(scrolled, patience).toBe(0);
  await page.mouse.move(200, 300);
  await page.mouse.wheel(0, 400);
  await expect.poll(scrolled).toBe(400);
  await page.waitForTimeout(500);
  await page.mouse.click(200, 300);
  // Two buttons can have this name: the first sets a bookmark, and the last, which press takes
  // further down, opens the list of bookmarks.
  await page.getByRole("button", { name: "Bookmark" }).first().click();
  await press(page, "Content");
  await page.getByRole("dialog").getByText("Heading").click();
  // The heading stands in the middle of a page that is 1,067 pixels high, a little below the top of the window.
  await expect.poll(scrolled, patience).toBe(1515);
  await page.reload();
  await expect.poll(scrolled, patience).toBe(1515);
  await page.mouse.click(200, 300);
  await press(page, "Bookmark");
  await page.getByRole("dialog").getByText("p. 1").click();
  // The bookmark is listed under page 1 but leads back to 400, the place where it was set, and not
  // to the top of that page.
  await expect.poll(scrolled, patience).toBe(400);
});

/**
 * Pages in the outline count from 0, so "Middle" is the fifth page, the one with "Words e". The
 * letter tells which page is shown once the book has become text.
 */
const pdf = makePdf({
  pages: Array.from({ length: 10 }, (_, i) => ({
    picture: 20,
    texts: [{ text: `Words ${"abcdefghij"[i]}`, x: 99, y: 300 }],
  })),
  outline: [
    ["Middle", 4],
    ["End", 8],
  ],
});

it("shows a scan in the PDF view, bookmarks a page before the first chapter, and converts it to text", async () => {
  const page = await open("/pdf-reader", pdf, { format: "PDF", description: "scanned" });
  const loading = page.getByText("Book loading, please wait...");
  // The notice must be seen first: waiting just for its absence would succeed before loading has
  // begun.
  await loading.waitFor();
  await loading.waitFor({ state: "detached" });
  expect(await frameOf(page, "pdfview").locator("canvas").count()).toBeGreaterThan(0);
  // The sign on a bookmarked page is an image, while the control that sets it is a button of the
  // same name.
  const marker = page.getByRole("img", { name: "Bookmark" });
  await page.keyboard.press("ArrowRight");
  await page.mouse.click(200, 300);
  await page.getByRole("button", { name: "Bookmark" }).first().click();
  await marker.waitFor();
  await press(page, "Content");
  await page.getByRole("dialog").getByText("Middle").click();
  await marker.waitFor({ state: "detached" });

  await page.mouse.click(200, 300);
  await press(page, "Settings");
  await page.getByRole("switch", { name: "Enable horizontal mode" }).click();
  const scrolled = () =>
    frameOf(page, "pdfview")
      .locator("body > div")
      .evaluate(({ scrollLeft }) => scrollLeft);
  // Side by side, a page takes 410 pixels, its width of 400 and a gap of 10, so page index 4
  // begins at 1,640. The new layout must keep the chapter just opened.
  await expect.poll(() => scrolled().catch(() => 0), patience).toBe(4 * 410);
  // Leads from index 4 over 3 and 2 to 1, the bookmarked page, so the marker must appear again.
  for (const _ of [4, 3, 2]) await page.keyboard.press("ArrowLeft");
  await marker.waitFor();

  await page.mouse.click(200, 300);
  await press(page, "More");
  await page.getByText("Convert PDF to Text").click();
  // Text from index 1 proves that the conversion goes on at the page where the PDF view was left.
  // The style picks the inner frame that is on show.
  await frameOf(page, "withdep")
    .frameLocator('iframe[style*="visibility: visible"]')
    .getByText("Words b")
    .waitFor();
  expect(app.errors).toEqual([]);
});

it("stays on the options over a scan when one is changed, and then goes on with the same book", async () => {
  const page = await open("/pdf-reader", pdf, { format: "PDF", description: "scanned" });
  const loading = page.getByText("Book loading, please wait...");
  await loading.waitFor();
  await loading.waitFor({ state: "detached" });
  await page.mouse.click(200, 300);
  await press(page, "Options");
  await page.getByRole("switch", { name: "Hide header while reading" }).click();
  // By then, the reader knows of the change.
  await page.waitForTimeout(2_000);
  // A changed option must not send the user from the options back to the book.
  expect(new URL(page.url()).pathname).toBe("/setting/reading-option");
  await page.goBack();
  await loading.waitFor();
  await loading.waitFor({ state: "detached" });
  // A second frame would mean that the book had been opened twice, once for the change and once
  // for the return.
  expect(await page.locator("iframe[src*='pdfview']").count()).toBe(1);
  expect(app.errors).toEqual([]);
});

it("explains in the PDF view how to enter a file's password", async () => {
  const page = await open("/pdf-reader", makePdf({ pages: [{}], password: "open" }), { format: "PDF" });
  await page.getByRole("alert").getByText("protected PDF: #password#").waitFor();
});

it("opens a large CBR without copying it, in a worker that reads it from the local server", async () => {
  // The archive is tiny, but its record claims 1,000,000,000 bytes, so the app treats it as large
  // without the test having to make such a file.
  const page = await open("/reader", makeRar({ "1.png": makePng(60, 80) }), { format: "CBR", size: 1e9 });
  await frameOf(page, "withdep")
    .frameLocator('iframe[style*="visibility: visible"]')
    .locator("img[src]")
    .waitFor();
  expect(app.errors).toEqual([]);
});

it("crops the pages of a PDF in the engine", async () => {
  const page = await open("/reader", pdf, { format: "PDF" });
  const height = async () => (await frameOf(page, "withdep").locator("canvas").first().boundingBox())?.height;
  // The page is 400 wide and 533 high. One step of cropping takes about one hundredth from the
  // top, 5 pixels, which leaves 528.
  await expect.poll(height, patience).toBe(533);
  await page.keyboard.press("Enter");
  await press(page, "Settings");
  await press(page, "More settings");
  // The controls for the single edges are used after this switch, so cropping has to be on before
  // the top can be increased.
  await page.getByRole("switch", { name: "Crop PDF" }).click();
  await press(page, "Crop top: Increase");
  await expect.poll(height, patience).toBe(528);
  expect(app.errors).toEqual([]);
});
