// Fixed-layout books: single pages, double pages, and pages in a scrolled strip.

import { afterAll, beforeAll, expect, it } from "vitest";
import type { EngineMessage } from "../protocol";
import { Lab, type Reading } from "./browser";
import { makeEpub, numberedText } from "./makeEpub";

let lab: Lab;
let book: string;

beforeAll(async () => {
  lab = await Lab.start();
  // The pages are 600 by 900 and their word is at 840, so it is in sight only if the page is shown
  // almost to its lower edge.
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

/** Words that are completely inside the window, with their left edge. */
function shown(reading: Reading): Promise<string[]> {
  return reading.page.evaluate(() =>
    [...document.querySelectorAll("iframe")]
      .filter((frame) => getComputedStyle(frame).visibility === "visible")
      .flatMap((frame) => {
        // `left` is that of the frame, not of the word, so words at the same height are sorted in
        // the order of their pages from left to right.
        const outer = frame.getBoundingClientRect();
        return [...(frame.contentDocument?.querySelectorAll("p") ?? [])].flatMap((text) => {
          // Positions inside a frame are in the page's own pixels, while the frame may be drawn at
          // another size. They are scaled by drawn height over layout height: in a frame of 900
          // that is drawn 600 high, a word at 840 lies 560 below the top of the frame. The top
          // edge alone decides whether a word counts.
          const top = outer.top + (text.getBoundingClientRect().top * outer.height) / frame.clientHeight;
          return top > 0 && top < innerHeight
            ? [{ left: outer.left, top, word: text.textContent ?? "" }]
            : [];
        });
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
  // Page 5 is the right one of its pair. Pages 4 and 5 appear together, but the message names the
  // page that was asked for.
  await double.call("goToChapterDocIndex", 5);
  expect((await double.next("page-changed")).bookLocation.chapterDocIndex).toBe("5");
  expect(await shown(double)).toEqual(["page4", "page5"]);
  // Two turns go by way of 6 and 7 to page 8, which has no partner and ends the book.
  await double.turn("next");
  expect((await double.turn("next")).bookLocation.percentage).toBe("1");
  expect(await shown(double)).toEqual(["page8"]);
});

it("reads, speaks and marks the second page of a pair", async () => {
  const reading = await lab.openPage({ width: 1000, height: 700 });
  // Looks into hidden frames too, so a mark left behind in one of them would show. The parent's
  // text is taken because a search for "page" marks only that part of "page2". Sorting makes the
  // order of the frames irrelevant.
  const marked = () =>
    reading.page.evaluate(() =>
      [...document.querySelectorAll("iframe")]
        .flatMap((frame) => [...(frame.contentDocument?.querySelectorAll(".pavrik-highlight-text") ?? [])])
        .map((mark) => mark.parentElement?.textContent)
        .sort(),
    );
  const { content, place } = await reading.open(book, { readerMode: "double" }, { chapterDocIndex: "3" });
  expect(place.bookLocation.chapterDocIndex).toBe("3");
  // The app loads the notes of this page and the next one.
  expect(content.bookLocation.chapterDocIndex).toBe("2");
  expect(await reading.call("visibleText")).toEqual(["page2", "page3"]);
  await reading.call("highlightSearchNode", "page", "color:red");
  await expect.poll(marked).toEqual(["page2", "page3"]);

  // Read-aloud requests one page after the other.
  for (const page of [4, 5, 6]) {
    // Page 4 is on the left and 5 on the right of the same pair, while 6 begins the next. Only the
    // page asked for may be spoken and marked, and the mark before it has to be gone.
    await reading.call("goToChapterDocIndex", page);
    expect(await reading.call("audioText")).toEqual([`page${page}`]);
    await reading.call("highlightAudioNode", `page${page}`, "color:red");
    await expect.poll(marked).toEqual([`page${page}`]);
  }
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
  // The wheel acts on what is under the pointer, so the pointer has to be over the strip first.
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

/** Pages of the same height, as wide as the window, with a word every hundred pixels. */
async function openStrip(count: number, height: number) {
  // A height of 200 gives the words page0.0 and page0.1, and one of 2,000 gives twenty words a
  // page. The number after the dot, times 100, is the word's distance from the top of its page.
  const chapters = Array.from({ length: count }, (_, page) => ({
    name: `p${page}.xhtml`,
    head: `<meta name="viewport" content="width=400, height=${height}"/>`,
    body: Array.from(
      { length: height / 100 },
      (_, i) => `<p style="position:absolute;top:${i * 100}px;margin:0">page${page}.${i}</p>`,
    ).join(""),
  }));
  const reading = await lab.openPage();
  await reading.open(lab.stage("strip.epub", makeEpub({ isFixed: true, chapters })), {
    readerMode: "scroll",
  });
  return reading;
}

it.each([
  ["a page", 50],
  ["the gap between two", 250],
])("is finished at the end of low pages, and at its start again, when scrolled over %s", async (_, y) => {
  const reading = await openStrip(9, 200);
  await reading.settled();
  // Over the gap no page's document lies under the pointer, so scrolling has to work from both
  // places.
  await reading.page.mouse.move(200, y);
  // Nine pages of 200 are far less than 5,000 pixels, so the strip stops at its end. Several pages
  // are in sight there, and the progress has to be "1" although the last page is not at the top.
  await reading.page.mouse.wheel(0, 5000);
  expect((await reading.next("scroll-text")).bookLocation.percentage).toBe("1");
  expect(await shown(reading)).toEqual(expect.arrayContaining(["page6.0", "page7.0", "page8.1"]));
  await reading.page.mouse.wheel(0, -5000);
  expect((await reading.next("scroll-text")).bookLocation.percentage).toBe("0");
});

it("stays on a low page that it was sent to, whichever others are in sight", async () => {
  const reading = await openStrip(40, 100);
  for (const page of [20, 2, 38]) {
    // Only one page of 100 pixels follows page 38, so the strip ends before 38 can reach the top.
    // Which page was asked for can't be told there from what is topmost.
    await reading.call("goToChapterDocIndex", page);
    await reading.settled();
    expect(await reading.call("audioText")).toContain(`page${page}.0`);
    expect(await shown(reading)).toEqual(expect.arrayContaining([`page${page}.0`, `page${page + 1}.0`]));
  }
  expect((await reading.turn("next")).bookLocation.percentage).toBe("1");
});

it("goes through high pages screen by screen, and from page to page as through chapters", async () => {
  const reading = await openStrip(3, 2000);
  for (const operation of ["next", "prev"] as const) {
    const seen = new Set(await shown(reading));
    // The strip is 6,120 pixels high, and a key scrolls by 730.
    for (let i = 0; i < 8; i++) {
      await reading.turn(operation);
      for (const word of await shown(reading)) seen.add(word);
    }
    // Three pages of twenty words make 60. Eight steps of 730 are 5,840 pixels, which together
    // with the screen on show at the start cover the 6,120. A step longer than the screen would
    // leave words out.
    expect(seen.size).toBe(60);
    // At either end there is nowhere left to go, so a further call must send no message.
    await reading.call(operation);
    expect(await reading.settled()).toEqual([]);
  }
  await reading.call("nextChapter");
  expect((await reading.next("page-changed")).bookLocation.chapterDocIndex).toBe("1");
  expect((await shown(reading))[0]).toBe("page1.0");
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
  // A margin of 20 above and below leaves 360 of the 400 pixels, and the page's shape of 600 to
  // 900 makes that 240 wide.
  expect(frame).toMatchObject({ top: 20, height: 360, width: 240 });
});

it("comes back to the same lines of a high page, in a window of any size", async () => {
  const reading = await openStrip(5, 2000);
  await reading.settled();
  await reading.page.mouse.move(200, 300);
  // The first page takes a little over 2,000 of these pixels, so about 700 go into page 1, and its
  // word 7 becomes the first in sight.
  await reading.page.mouse.wheel(0, 2730);
  const { bookLocation } = await reading.next("scroll-text");
  expect(bookLocation.chapterDocIndex).toBe("1");
  const [first = ""] = await shown(reading);
  expect(first).toBe("page1.7");
  const url = `${lab.url}/dav/strip.epub`;
  // The place is stored in one window and opened in others, where the same page is drawn at
  // another size. A plain distance in pixels would lead to other lines.
  for (const [width, height] of [
    [400, 800],
    [1000, 700],
    [300, 400],
  ] as const) {
    const other = await lab.openPage({ width, height });
    const { place } = await other.open(url, { readerMode: "scroll" }, bookLocation);
    expect(place.bookLocation).toEqual(bookLocation);
    expect((await shown(other))[0]).toBe(first);
    await other.page.setViewportSize({ width: 500, height: 600 });
    await other.next("content-loaded");
    expect((await shown(other))[0]).toBe(first);
  }
  // As stored before positions had a height on the page.
  const { pagePart: _, ...old } = bookLocation;
  // Without `pagePart` the page is still known but not the lines on it, so it opens at page1.0 and
  // not at page1.7.
  const last = await lab.openPage();
  await last.open(url, { readerMode: "scroll" }, old);
  expect((await shown(last))[0]).toBe("page1.0");
});

it("keeps a page enlarged where it was, unless a narrower window would cut off its lines", async () => {
  const reading = await lab.openPage({ width: 900, height: 600 });
  // The locator has to match exactly one frame, so this also fails if two are visible. Rounding
  // evens out fractions of a pixel between windows.
  const frame = (of: Reading) =>
    of.page.locator("iframe[style*='visibility: visible']").evaluate((element) => {
      const { left, top, width } = element.getBoundingClientRect();
      return [left, top, width].map(Math.round);
    });
  await reading.open(book, {}, { chapterDocIndex: "4" });
  await reading.page.keyboard.press("+");
  await reading.page.keyboard.press("+");
  await reading.page.mouse.move(450, 300);
  await reading.page.mouse.wheel(0, 100);
  await expect.poll(async () => (await frame(reading))[1]).toBeLessThan(-150);
  await reading.settled(500);
  // Scrolling can send several messages, and the last one tells where the page came to rest.
  const told = reading.messages.findLast(({ event }) => event === "scroll-text");
  const { bookLocation } = told as Extract<EngineMessage, { event: "scroll-text" }>;
  const same = await lab.openPage({ width: 900, height: 600 });
  await same.open(book, {}, bookLocation);
  expect(await frame(same)).toEqual(await frame(reading));
  const narrow = await lab.openPage({ width: 300, height: 600 });
  await narrow.open(book, {}, bookLocation);
  expect((await frame(narrow))[2]).toBe(300);
});

it("stays where it is when the pages above turn out higher than thought", async () => {
  // In a window 400 wide the first three pages are 1,200 high and the others 400. The reader
  // starts below the high ones, so a change of their height would push page 3 away unless the
  // scroll position follows.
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
  // Page 3 starts 20 below the top and moves down by the 500 scrolled. A precision of -1 allows a
  // difference of less than 5 pixels.
  expect(top).toBeCloseTo(520, -1);
});

it.each([
  ["a fixed book", true, "single"],
  ["a fixed book", true, "scroll"],
  ["a book of text", false, "double"],
  ["a book of text", false, "scroll"],
] as const)("gives each document of %s its own layout (%s, %s)", async (_, isFixed, readerMode) => {
  // The properties of a document go before the layout of the book: in a fixed book the text is the
  // exception, in a book of text these pages are.
  const page = (name: string) => ({
    name: `${name}.xhtml`,
    properties: "rendition:layout-pre-paginated",
    head: '<meta name="viewport" content="width=600, height=900"/>',
    body: `<p style="position:absolute;left:20px;top:840px;margin:0">${name}</p>`,
  });
  const text = {
    name: "t.xhtml",
    properties: "rendition:layout-reflowable",
    body: numberedText(40, "w", 10),
  };
  const chapters = [page("one"), text, page("two"), page("three"), page("four")];
  const reading = await lab.openPage();
  await reading.open(lab.stage("mixed.epub", makeEpub({ isFixed, chapters })), { readerMode });
  for (const [operation, end] of [
    ["next", "1"],
    ["prev", "0"],
  ] as const) {
    const seen = new Set<string>();
    // `share` starts empty, so at least one turn is made in each direction. Words are collected
    // before the check, so those of the last page count too. Thirty rounds are the limit if the
    // end is never reported.
    for (let i = 0, share = ""; i < 30; i++) {
      const words = [...(await shown(reading)), await reading.visibleText()].join(" ");
      for (const word of words.split(" ")) seen.add(word);
      if (share === end) break;
      share = (await reading.turn(operation)).bookLocation.percentage;
    }
    expect([...seen]).toEqual(expect.arrayContaining(["one", "two", "three", "four", "w0", "w200", "w399"]));
  }
  expect(await shown(reading)).toEqual(["one"]);
});

it("keeps a page on the side that it asks for, and alone where it wants no neighbour", async () => {
  const chapters = ["page-spread-right", "rendition:spread-none", ""].map((properties, i) => ({
    name: `p${i}.xhtml`,
    properties,
    head: '<meta name="viewport" content="width=400, height=660"/>',
    body: `<p>page${i}</p>`,
  }));
  const reading = await lab.openPage({ width: 1000, height: 700 });
  const frame = reading.page.locator("iframe[style*='visibility: visible']");
  await reading.open(lab.stage("sides.epub", makeEpub({ isFixed: true, chapters })), {
    readerMode: "double",
  });
  // 660 is the window's 700 less 20 above and below, so the page is shown at its full size. It
  // asks for the right side and therefore starts at the middle, 500.
  expect(await frame.boundingBox()).toMatchObject({ x: 500, width: 400 });
  await reading.turn("next");
  // Alone, the page is centred: (1000 - 400) / 2 = 300. The locator accepts only one visible
  // frame, so a neighbour would make this fail.
  expect(await frame.boundingBox()).toMatchObject({ x: 300, width: 400 });
});

it("shows a scrolled page whole in a wide window, and leads from page to page", async () => {
  const reading = await lab.openPage({ width: 1280, height: 800 });
  await reading.open(book, { readerMode: "scroll" });
  // The window's 800 less two margins of 20 makes 760. Filling the width of 1,280 would make the
  // page 1,920 high.
  expect(
    await reading.page.locator("iframe[style*='visibility: visible']").first().boundingBox(),
  ).toMatchObject({
    height: 760,
  });
  for (const page of ["page1", "page2"]) {
    await reading.turn("next");
    expect(await shown(reading)).toEqual([page]);
  }
});

it.each(["single", "scroll"] as const)(
  "makes a page smaller by the page margin in a wide window: %s",
  async (readerMode) => {
    const reading = await lab.openPage({ width: 1280, height: 800, query: "?mobileMargin=30" });
    await reading.open(book, { readerMode });
    const frame = reading.page.locator("iframe[style*='visibility: visible']").first();
    // The margin of 30 comes off above and below the 760 pixels that the page has without it.
    expect(await frame.boundingBox()).toMatchObject({ height: 700 });
  },
);

it("shows all of a fixed page that is made for the width of any screen", async () => {
  // This viewport gives no size in pixels, so nothing here says how high the page is. "last"
  // follows thirty paragraphs and is found only if it lies inside the window.
  const head = '<meta name="viewport" content="width=device-width, initial-scale=1"/>';
  const chapters = [{ name: "a.xhtml", head, body: `${numberedText(30)}<p>last</p>` }];
  const reading = await lab.openPage();
  await reading.open(lab.stage("screen.epub", makeEpub({ isFixed: true, chapters })));
  expect(await shown(reading)).toContain("last");
});
