// Books of fixed pages: one, two and all below each other.

import { afterAll, beforeAll, expect, it } from "vitest";
import { Lab, type Reading } from "./browser";
import { makeEpub } from "./makeEpub";

let lab: Lab;
let book: string;

beforeAll(async () => {
  lab = await Lab.start();
  const head = '<meta name="viewport" content="width=600, height=900"/>';
  const body = (i: number) => `<p style="position:absolute;left:20px;top:840px;margin:0">page${i}</p>`;
  const chapters = Array.from({ length: 9 }, (_, i) => ({
    name: `p${i}.xhtml`,
    title: `P${i}`,
    head,
    body: body(i),
  }));
  book = lab.stage("fixed.epub", makeEpub({ isFixed: true, chapters }));
});
afterAll(() => lab.stop());

/** Words whose whole box lies in the window, with its left edge. */
function shown(reading: Reading): Promise<string[]> {
  return reading.page.evaluate(() =>
    [...document.querySelectorAll("iframe")]
      .filter((frame) => getComputedStyle(frame).visibility === "visible")
      .flatMap((frame) => {
        const outer = frame.getBoundingClientRect();
        const text = frame.contentDocument?.querySelector("p");
        const inner = text?.getBoundingClientRect();
        if (!text || !inner) return [];
        const top = outer.top + (inner.top * outer.height) / frame.clientHeight;
        return top > 0 && top < innerHeight ? [{ left: outer.left, top, word: text.textContent ?? "" }] : [];
      })
      .sort((a, b) => a.top - b.top || a.left - b.left)
      .map(({ word }) => word),
  );
}

it("turns single pages and pairs", async () => {
  const single = await lab.openPage();
  const { place } = await single.open(book);
  expect(place.progress).toEqual({ currentPage: 1, totalPage: 9 });
  expect(await shown(single)).toEqual(["page0"]);
  const next = await single.turn("next");
  expect(next.bookLocation).toMatchObject({ chapterDocIndex: "1", chapterTitle: "P1" });
  expect(await shown(single)).toEqual(["page1"]);

  const double = await lab.openPage({ width: 1000, height: 700 });
  await double.open(book, { readerMode: "double" });
  expect(await shown(double)).toEqual(["page0", "page1"]);
  await double.call("goToChapterDocIndex", 5);
  expect((await double.next("page-changed")).bookLocation.chapterDocIndex).toBe("4");
  expect(await shown(double)).toEqual(["page4", "page5"]);
  await double.turn("next");
  expect((await double.turn("next")).bookLocation.percentage).toBe("1");
  expect(await shown(double)).toEqual(["page8"]);
});

it("puts the first of two pages on the right in a book that is read from there", async () => {
  const reading = await lab.openPage({ width: 1000, height: 700 });
  await reading.open(book, { readerMode: "double", revertDirection: "yes" });
  expect(await shown(reading)).toEqual(["page1", "page0"]);
});

it("scrolls through all pages and reports the one on show", async () => {
  const reading = await lab.openPage();
  await reading.open(book, { readerMode: "scroll" });
  await reading.settled();
  await reading.page.mouse.move(200, 300);
  for (let i = 0; i < 4; i++) {
    await reading.page.mouse.wheel(0, 500);
    await reading.settled(50);
  }
  await reading.settled(400);
  await reading.call("record");
  const { bookLocation } = await reading.next("page-changed");
  const page = Number(bookLocation.chapterDocIndex);
  expect(page).toBeGreaterThan(1);
  expect((await shown(reading)).join()).toContain(`page${page}`);
  expect(reading.messages.some((message) => message.event === "scroll-text")).toBe(true);
});

it("keeps its pages and its place in a window of another size", async () => {
  const reading = await lab.openPage();
  const { place } = await reading.open(book, {}, { chapterDocIndex: "4" });
  await reading.page.setViewportSize({ width: 900, height: 400 });
  expect((await reading.next("content-loaded")).bookLocation).toEqual(place.bookLocation);
  expect(await shown(reading)).toEqual(["page4"]);
  const frame = await reading.page.evaluate(() => {
    const visible = [...document.querySelectorAll("iframe")].find(
      (each) => getComputedStyle(each).visibility === "visible",
    );
    return visible?.getBoundingClientRect().toJSON();
  });
  expect(frame).toMatchObject({ top: 20, height: 360, width: 240 });
});

it("stays where it is when the pages above turn out higher than thought", async () => {
  const chapters = Array.from({ length: 6 }, (_, i) => ({
    name: `p${i}.xhtml`,
    head: `<meta name="viewport" content="width=600, height=${i < 3 ? 1800 : 600}"/>`,
    body: `<p style="position:absolute;top:10px;margin:0">page${i}</p>`,
  }));
  const reading = await lab.openPage();
  const url = lab.stage("uneven.epub", makeEpub({ isFixed: true, chapters }));
  await reading.open(url, { readerMode: "scroll" }, { chapterDocIndex: "3" });
  await reading.settled(300);
  await reading.page.mouse.move(200, 300);
  await reading.page.mouse.wheel(0, -500);
  await reading.settled(500);
  const top = await reading.page.evaluate(
    () =>
      [...document.querySelectorAll("iframe")]
        .find((frame) => frame.contentDocument?.body.textContent?.includes("page3"))
        ?.getBoundingClientRect().top,
  );
  expect(top).toBeCloseTo(520, -1);
});
