/*
 * Checks in a real browser how comic archives are imported, opened and paged through, and how
 * faults in them are reported. The archives are built in memory from generated pictures, whose
 * widths tell which page is on the screen. The tests share one server and one tab, apart from the
 * test of double pages, which opens its own. Errors reach a test either in the list that addBook
 * or settled returns, or as an exception from a wait for another message.
 */
import { gzipSync } from "node:zlib";
import { strToU8, zipSync } from "fflate";
import { afterAll, beforeAll, expect, it } from "vitest";
import { engineErrorTexts } from "../protocol";
import { addBook } from "./addBook";
import { Lab, type Reading } from "./browser";
import { avif, heic, makeArchive, makeRar, makeTiff } from "./makeComic";
import { makePng } from "./makePng";

let lab: Lab;
let reading: Reading;
beforeAll(async () => {
  lab = await Lab.start();
  reading = await lab.openPage({ page: "withdep.html" });
  // This wait comes after the one for "script-loaded" inside openPage, which consumes whatever was
  // posted before it.
  await reading.next("pdf-js-ready");
});
afterAll(() => lab.stop());

/** Each page can be identified by its width. */
const files = {
  "b/Page10.png": makePng(304, 400),
  "b/page2.png": makePng(303, 400),
  "a/-é [1]*.png": makePng(301, 400),
  "a/broken.png": strToU8("no picture"),
  "a/.hidden.png": makePng(10, 10),
  "__MACOSX/page1.png": makePng(10, 10),
  "ComicInfo.xml": strToU8(
    "<ComicInfo><Series>Moles</Series><Number>3</Number><Writer>Ann</Writer></ComicInfo>",
  ),
};
/**
 * Built while the module loads, because the tables of it.each need the bytes before beforeAll
 * runs.
 */
const tar = await makeArchive("tar", files);
const solid = await makeArchive("7z", files);

/**
 * decode() rejects for a picture that cannot be read, which gives 0 here. It also waits for a
 * picture that is still loading, so the width is not read too early.
 */
const shownWidth = () =>
  reading.page
    .frameLocator('iframe[style*="visibility: visible"]')
    .locator("img")
    .evaluate(async (image: HTMLImageElement) =>
      image.decode().then(
        () => image.naturalWidth,
        () => 0,
      ),
    );

it.each([
  ["a.cbr", makeRar(files)],
  ["solid.cb7", solid],
  ["loose.cb7", await makeArchive("7z", files, "-ms=off")],
  ["a.cbt", tar],
  ["gzip.cbt", gzipSync(tar)],
  ["xz.cbt", await makeArchive("xz", { "a.tar": tar })],
  ["zip.cbr", zipSync(files)],
])("takes in %s and shows its pages in their order, around a damaged one", async (name, bytes) => {
  // Four of the six pictures count: the hidden one and the one under __MACOSX are left out, while
  // the broken one keeps its place. The name joins series and number from ComicInfo.xml.
  const bookInfo = {
    name: "Moles 3",
    author: "Ann",
    page: 4,
    cover: expect.stringMatching(/^data:image\/png/),
  };
  // The arrays must have the same length, so a second message would fail the test.
  expect(await addBook(lab, reading, name, bytes)).toMatchObject([{ bookInfo }]);

  const { book } = await reading.open(lab.stage(name, bytes), { format: name.slice(-3).toUpperCase() });
  // Folder "a" holds pages 0 and 1, the second of them broken, so "b" begins at 2.
  expect(book.chapterList.map(({ label, index }) => [label, index])).toEqual([
    ["a", 0],
    ["b", 2],
  ]);
  const widths = [await shownWidth()];
  const said = [];
  for (let page = 1; page < 4; page++) {
    // turn() would throw at the damaged page because its wait meets the error. Calling the
    // operation and collecting messages lets the loop go on to the pages behind it.
    await reading.call("next");
    said.push(...(await reading.settled(0)));
    widths.push(await shownWidth());
  }
  // Numbers in names are compared by value and case is ignored: page2 (303) comes before Page10
  // (304). The 0 is the broken page.
  expect(widths).toEqual([301, 0, 303, 304]);
  expect(said.filter(({ event }) => event === "error")).toMatchObject([
    { message: engineErrorTexts.pageDamaged },
  ]);
});

it("shows AVIF and TIFF pages, and says that a HEIC page has another format", async () => {
  const mixed = { "1.avif": avif, "2.tif": makeTiff(), "3.heic": heic };
  await reading.open(lab.stage("mixed.cbr", makeRar(mixed)), { format: "CBR" });
  expect(await shownWidth()).toBe(306);
  await reading.turn("next");
  expect(await shownWidth()).toBe(306);
  await reading.call("next");
  // No message has this name, so the wait ends with the error that the HEIC page posts, and its
  // text is checked.
  await expect(reading.next("never")).rejects.toThrow(engineErrorTexts.pageUnsupported);
});

it("shows the cover and a scan of two pages alone in double pages, and pairs those between", async () => {
  const wide = await lab.openPage({ page: "withdep.html", width: 1000, height: 700 });
  await wide.next("pdf-js-ready");
  const shapes = [300, 301, 302, 800, 303, 304];
  const pages = Object.fromEntries(shapes.map((width, i) => [`${i}.png`, makePng(width, 400)]));
  await wide.open(lab.stage("spreads.cbr", makeRar(pages)), { format: "CBR", readerMode: "double" });
  // Gives the left and right edges of the visible frames from left to right, whatever their order
  // in the document.
  const shown = () =>
    wide.page.locator('iframe[style*="visibility: visible"]').evaluateAll((frames) =>
      frames
        .map((frame) => frame.getBoundingClientRect())
        .sort((one, other) => one.left - other.left)
        .map(({ left, right }) => [left, right].map(Math.round)),
    );
  const seen = [await shown()];
  for (const _ of [1, 2, 3]) {
    await wide.turn("next");
    seen.push(await shown());
  }
  // The cover (300) is alone, 301 and 302 are a pair, the scan (800) is alone, and 303 and 304 are
  // a pair.
  expect(seen.map((frames) => frames.length)).toEqual([1, 2, 1, 2]);
  // The scan fills the window's width, and two pages meet in its middle.
  expect(seen[2]).toEqual([[0, 1000]]);
  expect(seen[3]?.[0]?.[1]).toBe(500);
});

it("scrolls through a comic of strips, also where pages are read one by one", async () => {
  const strips = { "1.png": makePng(300, 400), "2.png": makePng(300, 2000), "3.png": makePng(300, 2000) };
  const options = { format: "CBR", readerMode: "single" } as const;
  // Opens at the second picture, the first of the two tall strips, with single pages requested.
  await reading.open(lab.stage("strips.cbr", makeRar(strips)), options, { chapterDocIndex: "1" });
  const { width } = reading.page.viewportSize() ?? {};
  const strip = reading.page.locator('iframe[style*="visibility: visible"]').nth(1);
  // Polled, since the strip may get its final size only after the page has reported its place.
  await expect.poll(async () => (await strip.boundingBox())?.width).toBe(width);
});

// The password cases differ in that -mhe also encrypts the list of names, so not even the entries
// can be listed. Cutting off 40 bytes removes the end of the 7z file, where its directory is
// stored.
it.each([
  ["without pictures", makeRar({ "a.txt": strToU8("words") }), engineErrorTexts.noPictures],
  ["with a password", await makeArchive("7z", files, "-psecret"), engineErrorTexts.protected],
  ["with hidden names", await makeArchive("7z", files, "-psecret", "-mhe"), engineErrorTexts.protected],
  ["that ends early", solid.subarray(0, -40), engineErrorTexts.damaged],
  ["that is empty", new Uint8Array(), engineErrorTexts.damaged],
  ["that is none", new Uint8Array(3000).fill(7), engineErrorTexts.damaged],
])("says once what is wrong with an archive %s", async (_, bytes, message) => {
  expect(await addBook(lab, reading, "faulty.cb7", bytes)).toMatchObject([{ event: "error", message }]);
});

it("reads of a large archive only the heads of its entries and the pages that are shown", async () => {
  // The zeros follow the end of the picture, so it still decodes while the entry's content grows
  // by a million bytes.
  const page = Buffer.concat([makePng(300, 400), Buffer.alloc(1_000_000)]);
  const bytes = makeRar(Object.fromEntries(Array.from({ length: 60 }, (_, i) => [`${i}.png`, page])));
  // Starting at page 40 shows that the pages before it are not fetched on the way.
  const bookLocation = { chapterDocIndex: "40" };
  await reading.open(lab.stage("large.cbr", bytes), { format: "CBR", bookLocation }, bookLocation);
  expect(await shownWidth()).toBe(300);
  expect(lab.served.get("/dav/large.cbr")).toBeLessThan(bytes.length / 10);
});

// Status 0 stands for no answer at all: the request is aborted instead of being answered with 404.
it.each([404, 0])("shows a page again after the server was away (%i)", async (status) => {
  const page = Buffer.concat([makePng(300, 400), Buffer.alloc(3_000_000)]);
  const bytes = makeRar(Object.fromEntries(Array.from({ length: 5 }, (_, i) => [`${i}.png`, page])));
  const address = lab.stage("away.cbr", bytes);
  await reading.open(address, { format: "CBR" });
  // Lets the work of opening finish before requests are intercepted.
  await reading.settled();
  await reading.page
    .context()
    .route(address, (route) => (status ? route.fulfill({ status }) : route.abort()));
  await reading.call("goToChapterDocIndex", 4);
  await expect(reading.next("page-changed")).rejects.toThrow(engineErrorTexts.notFound);
  await reading.page.context().unroute(address);
  // Drops messages left from the failed attempt, so that the wait below sees only what the second
  // attempt posts.
  await reading.settled();
  await reading.call("goToChapterDocIndex", 4);
  await reading.next("page-changed");
  expect(await shownWidth()).toBe(300);
});
