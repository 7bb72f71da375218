// Pictures that would hold up the window: at their import, at every later start, and in an open comic.

import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { strToU8, zipSync } from "fflate";
import type { Page } from "playwright-core";
import { afterEach, expect, it, onTestFinished } from "vitest";
import { makePng } from "../../engine/test/makePng";
import { imageSize } from "../../src/kit/text/pictureHeader";
import { makeBookFolder } from "../bookFolder";
import { startSmallServer } from "../servers/frame";
import { type OpenedApp, openApp } from "./app";
import { dropFiles } from "./dropFiles";

/**
 * Each test sets it, and the hook closes it even after a failure.
 */
let app: OpenedApp;
afterEach(() => app.close());

/** Each group shows the one before it ten times. */
function endlessDrawing(): Uint8Array {
  // Group a1 shows the dot 10 times, a2 100 times and a9 a billion times, although the whole text
  // stays below 2 KB.
  const groups = Array.from(
    { length: 9 },
    (_, i) => `<g id="a${i + 1}">${`<use href="#a${i}"/>`.repeat(10)}</g>`,
  );
  const dot = '<rect id="a0" width="9" height="9"/>';
  return strToU8(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9">${dot}${groups.join("")}</svg>`);
}

/** 400 million pixels, which its packed rows don't name one by one. */
function immenseBmp(): Uint8Array {
  // Headers of 14 and 40 bytes and two colours of 4 bytes each make 62, where the pixel data
  // starts.
  const picture = Buffer.alloc(149);
  picture.write("BM");
  picture.writeUInt32LE(149, 2);
  picture.writeUInt32LE(62, 10);
  picture.writeUInt32LE(40, 14);
  picture.writeInt32LE(20_000, 18);
  picture.writeInt32LE(20_000, 22);
  picture.writeUInt16LE(1, 26);
  picture.writeUInt16LE(8, 28);
  // Compression 1 is run-length encoding with 8 bits per pixel.
  picture.writeUInt32LE(1, 30);
  picture.writeUInt32LE(2, 46);
  // Stored as the bytes 0 and 1, which end the picture at once and leave its pixels unnamed.
  picture.writeUInt16LE(0x0100, 62);
  return picture;
}

/** Of the pictures that the app's own window has decoded. */
const mostPixels = (page: Page) =>
  page.evaluate(() =>
    Math.max(...[...document.images].map(({ naturalWidth, naturalHeight }) => naturalWidth * naturalHeight)),
  );

it("imports comics whose first pages would hold it up, with small covers or none", async () => {
  app = await openApp();
  const { page } = app;
  await page.getByText("Empty book list").waitFor();
  await dropFiles(page, {
    "endless.cbz": zipSync({ "1.svg": endlessDrawing() }),
    "immense.cbz": zipSync({ "1.bmp": immenseBmp() }),
    "wide.cbz": zipSync({ "1.png": makePng(6_000, 4_000) }),
  });
  await page.getByText("Total 3 books").waitFor();
  const covers = join(app.host.dataFolder, "documents", "cover");
  const sizes = readdirSync(covers).map((name) => imageSize(readFileSync(join(covers, name))));
  // Just the wide picture has a cover: 6000 by 4000 has become about 1617 by 1078, in the same
  // proportion. With -2 digits, each side may be off by less than 50.
  expect(sizes).toEqual([{ width: expect.closeTo(1617, -2), height: expect.closeTo(1078, -2) }]);
});

it("starts with covers that would hold it up, and shows those that can be drawn", async () => {
  // The four books have the keys 7 to 10, after which the cover files below are named.
  const folder = await makeBookFolder(strToU8("Text"), {}, 4, { format: "TXT" });
  // As a drive or a backup may have brought them.
  const covers = join(folder, "documents", "cover");
  mkdirSync(covers, { recursive: true });
  writeFileSync(join(covers, "7.svg"), endlessDrawing());
  writeFileSync(join(covers, "8.bmp"), immenseBmp());
  writeFileSync(join(covers, "9.png"), makePng(9_000, 10_000));
  writeFileSync(join(covers, "10.png"), makePng(7_500, 3_000));
  app = await openApp({}, folder);
  const { page } = app;
  for (const [key, aspect] of [
    [9, 0.9],
    [10, 2.5],
  ] as const) {
    const scan = page.locator(`img[src*="/cache/covers/${key}-"]`).first();
    await scan.waitFor();
    const [width = 0, height = 0] = await scan.evaluate(async (image: HTMLImageElement) => {
      // A picture has a natural size of 0 until it has loaded. This waits for it, and fails if the
      // picture can't be drawn.
      await image.decode();
      return [image.naturalWidth, image.naturalHeight];
    });
    // Shrinking rounds the sides, so the proportion may be off by less than 0.05.
    expect(width / height).toBeCloseTo(aspect, 1);
    // Lists show it 130 high, and screens have up to three pixels for each.
    expect(height).toBeGreaterThanOrEqual(390);
  }
  // The two originals have 90 and 22.5 million pixels, so the page can't have decoded either of
  // them whole.
  expect(await mostPixels(page)).toBeLessThan(10_000_000);
  // The original covers are still in their folder, with no small copies beside them. Sorted as
  // text, 10 comes before 7.
  expect(readdirSync(covers).sort()).toEqual(["10.png", "7.svg", "8.bmp", "9.png"]);
});

it("opens a comic with pages that would hold it up, and turns on to the next", async () => {
  const pages = { "1.svg": endlessDrawing(), "2.bmp": immenseBmp(), "3.png": makePng(7_000, 8_000) };
  const folder = await makeBookFolder(zipSync(pages), {}, 1, { format: "CBZ" });
  app = await openApp({}, folder);
  const { page } = app;
  await page.goto(`${app.host.origin}/comic-reader`);
  // The counter has to appear and move on even where the page itself can't be drawn.
  await page.getByText("1 / 3").waitFor();
  await page.keyboard.press("ArrowRight");
  await page.getByText("2 / 3").waitFor();
  await page.keyboard.press("ArrowRight");
  const last = page.getByRole("img", { name: "3 / 3" });
  // The original is 7000 by 8000, or 56 million pixels. Together with the limit of 51 million
  // below, this accepts a copy that is about 6000 to 6680 wide: reduced, but not to the size of a
  // cover.
  await expect
    .poll(() => last.evaluate((image: HTMLImageElement) => image.naturalWidth))
    .toBeGreaterThan(6_000);
  expect(await mostPixels(page)).toBeLessThan(51_000_000);
  await page.keyboard.press("Escape");
  const cache = join(app.host.dataFolder, "cache", "temp", "7");
  // The folder goes away some time after the comic has been closed, hence the poll.
  await expect.poll(() => existsSync(cache)).toBe(false);
});

it("shows a catalogue's pictures small that would hold it up", async () => {
  const link = (rel: string, href: string) => `<link rel="http://opds-spec.org/${rel}" href="${href}"/>`;
  const book = (picture: string) =>
    `<entry><title>${picture}</title>${link("image", picture)}${link("acquisition", "a.epub")}</entry>`;
  const pictures = new Map([
    ["/light.png", makePng(300, 400)],
    ["/wide.png", makePng(6_000, 4_000)],
    ["/immense.bmp", immenseBmp()],
  ]);
  const feed = `<feed>${[...pictures.keys()].map(book).join("")}</feed>`;
  // A path that isn't a picture's, such as the address of the catalogue itself, gets the feed.
  const server = await startSmallServer(({ url }) => ({ body: pictures.get(url.pathname) ?? feed }));
  onTestFinished(server.stop);
  app = await openApp();
  const { page } = app;
  await page.goto(`${app.host.origin}/opds-list`);
  await page.getByRole("button", { name: "Add OPDS Catalog" }).last().click();
  await page.getByPlaceholder("OPDS Catalog URL").fill(server.url);
  await page.getByPlaceholder("Catalog Name").fill("Home");
  await page.getByRole("button", { name: "Confirm" }).click();
  await page.getByRole("button", { name: /^Home/ }).last().click();
  // Leaves out widths of 0, which belong to pictures that haven't loaded or can't be drawn.
  const widths = () =>
    page.evaluate(() => [...document.images].map(({ naturalWidth }) => naturalWidth).filter(Boolean));
  // In the order of the feed: the light picture keeps its size, the wide one is shrunk, and the
  // immense one is missing.
  await expect.poll(widths).toEqual([300, expect.closeTo(1617, -2)]);
});

/**
 * The counterpart to the endless drawing: an SVG background as such is shown.
 */
const square = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><rect width="9" height="9"/></svg>';

it.each([
  ["that would hold it up", "endless-drawing.svg", endlessDrawing(), false],
  ["that is a drawing", "plain-drawing.svg", strToU8(square), true],
])("opens a book on a background %s", async (_, name, picture, isShown) => {
  const folder = await makeBookFolder(strToU8("Some text"), { backgroundImage: name }, 1, { format: "TXT" });
  // As a backup may have brought it.
  mkdirSync(join(folder, "documents", "background"), { recursive: true });
  writeFileSync(join(folder, "documents", "background", name), picture);
  app = await openApp({}, folder);
  const { page } = app;
  await page.goto(`${app.host.origin}/reader`);
  // Matches the end of a text such as "3% 1/40", so the book has to open whatever becomes of its
  // background.
  await page.getByText(/%\s+\d+\/\d+$/).waitFor();
  const pictures = page.locator(`img[src*="${name}"]`);
  // Several elements may use the picture, and one that has loaded it is enough.
  const isSeen = () =>
    pictures.evaluateAll((all) =>
      all.some((image) => image instanceof HTMLImageElement && image.naturalWidth > 0),
    );
  await expect.poll(isSeen, { timeout: 20_000 }).toBe(isShown);
});
