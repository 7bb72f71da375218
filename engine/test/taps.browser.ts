// Taps and swipes, by mouse and finger.

import { afterAll, beforeAll, expect, it } from "vitest";
import { quickClicks } from "../../test/quickClicks";
import type { BookOpenOptions, TapZones } from "../protocol";
import { Lab, type Reading } from "./browser";
import { makeEpub, numberedText } from "./makeEpub";
import { makePng } from "./makePng";

type Point = [x: number, y: number];

/**
 * One lab and two staged books serve all tests of the file. Each test opens a page of its own, so
 * zones and places don't carry over.
 */
let lab: Lab;
let book: string;
let fixedBook: string;

beforeAll(async () => {
  lab = await Lab.start();
  book = lab.stage("taps.epub", makeEpub({ chapters: [{ name: "one.xhtml", body: numberedText(30) }] }));
  // Three times as large as the window.
  const head = '<meta name="viewport" content="width=1200, height=2280"/>';
  const chapters = [1, 2, 3, 4].map((page) => ({ name: `${page}.xhtml`, head, body: `<p>page${page}</p>` }));
  fixedBook = lab.stage("fixed.epub", makeEpub({ isFixed: true, chapters }));
});
afterAll(() => lab.stop());

const zones: TapZones = { touchControlA: "left", touchControlB: "center", touchControlC: "right" };
/**
 * The areas are numbered by rows of three. In the middle row, 4, 5 and 6 belong to A, B and C; in
 * the top row, 1, 2 and 3 all belong to A. C has the action "left" but the default "right", so the
 * expected results also show that the action chosen by the user wins over the default.
 */
const crossed: TapZones = {
  ...zones,
  touchControlC: "left",
  layout: {
    A: { area: [1, 2, 3, 4], default: "left" },
    B: { area: [5], default: "center" },
    C: { area: [6, 7, 8, 9], default: "right" },
  },
};

/** Taps the left, middle and right column and the outermost edge. Returns the resulting actions. */
async function tapAcross(reading: Reading, y = 300): Promise<string[]> {
  // Messages from before the taps are taken away here, so that the result holds only what the four
  // taps caused.
  await reading.settled();
  for (const x of [60, 200, 340, 398]) await reading.page.mouse.click(x, y);
  return (await reading.settled()).map((message) => message.event);
}

// The columns are thirds of a window 400px wide. Mirroring swaps left and right, and leaves the
// middle as it is.
it.each([
  ["in columns", {}, zones, 300, ["left", "center", "right", "right"]],
  ["mirrored", { revertDirection: "yes" }, zones, 300, ["right", "center", "left", "left"]],
  ["as the user divided the page", {}, crossed, 300, ["left", "center", "left", "left"]],
  ["at the top of that page", {}, crossed, 50, ["left", "left", "left", "left"]],
] as const)("posts what a tap means, %s", async (_, options, tapZones, y, expected) => {
  const reading = await lab.openPage();
  await reading.open(book, options);
  // Until the app has sent its zones, taps post nothing.
  expect(await tapAcross(reading, y)).toEqual([]);
  await reading.call("addTouchEvent", "yes", tapZones);
  // The second call is deliberate: if it added another set of listeners, there would be eight
  // actions instead of four.
  await reading.call("addTouchEvent", "yes", tapZones);
  expect(await tapAcross(reading, y)).toEqual(expected);
});

it("takes taps on a book that opens anew before the app has spoken again", async () => {
  const reading = await lab.openPage();
  await reading.open(book);
  await reading.call("addTouchEvent", "yes", zones);
  // The zones aren't sent again after this, so those from the first opening must still apply.
  await reading.open(book);
  expect(await tapAcross(reading)).toEqual(["left", "center", "right", "right"]);
});

it("takes a tap on a fixed page for the place where it is seen", async () => {
  const reading = await lab.openPage();
  await reading.open(fixedBook);
  await reading.call("addTouchEvent", "yes", zones);
  // In the middle, an immediate second tap would zoom the page.
  for (const [x, action] of [
    [60, "left"],
    [200, "center"],
    [340, "right"],
    [398, "right"],
  ] as const) {
    // The mouse works in window pixels, while the page is 1200px wide in its own. At a third of
    // its size, a tap at 60 lies at 180 on the page, which would fall in the middle column if it
    // were measured against the window's 400.
    await reading.page.mouse.click(x, 300);
    // Waiting for the action before the next click keeps the clicks apart.
    await reading.next(action);
  }
});

it("does not take the end of a selection for a tap", async () => {
  const reading = await lab.openPage();
  await reading.open(book);
  // Two quick clicks select a word, and the selection must have been reported before the zones are
  // set.
  await quickClicks(reading.page, 2, 100, 300);
  await reading.next("select-text");
  await reading.call("addTouchEvent", "yes", zones);
  // This click lies in the right column, but with a selection open it must not turn the page.
  await reading.page.mouse.click(300, 500);
  expect((await reading.settled()).map((message) => message.event)).not.toContain("right");
  // Outside the text, rapid clicks turn pages.
  await reading.page.mouse.dblclick(390, 500);
  expect((await reading.settled(400)).map((message) => message.event)).toEqual(["right", "right"]);
});

it("does not take the end of a drag that began on a link or a picture for a tap", async () => {
  const reading = await lab.openPage();
  // The link has a real target, so that a drag mistaken for a click could also be noticed by the
  // jump it causes.
  const link = '<h1><a href="#end">A link over the whole line</a></h1>';
  const picture = '<p><img src="boat.png" alt="" width="200" height="200"/></p>';
  const chapters = [{ name: "one.xhtml", body: `${link}${picture}${numberedText(3)}<p id="end">End</p>` }];
  const files = { "boat.png": makePng(200, 200) };
  await reading.open(lab.stage("drags.epub", makeEpub({ chapters, files })));
  await reading.call("addTouchEvent", "yes", zones);
  // Through the DevTools protocol, press, moves and release are sent one by one at exact points.
  const session = await reading.page.context().newCDPSession(reading.page);
  const page = reading.page.frameLocator("iframe[style*='visibility: visible']");
  for (const selector of ["a", "img"]) {
    // The box is given in coordinates of the window, not of the frame, which is what the mouse
    // events need.
    const { x = 0, y = 0 } = (await page.locator(selector).boundingBox()) ?? {};
    // The drag begins on the element and ends in the right column, where a plain tap would post
    // "right".
    for (const [type, toX, toY] of [
      ["mousePressed", x + 20, y + 10],
      ["mouseMoved", 200, 400],
      ["mouseMoved", 340, 500],
      ["mouseReleased", 340, 500],
    ] as const) {
      const event = { type, x: toX, y: toY, button: "left", buttons: 1, clickCount: 1 } as const;
      await session.send("Input.dispatchMouseEvent", event);
    }
    // Neither a tap, nor a selection, nor a change of page may be reported.
    expect((await reading.settled(400)).map((message) => message.event)).toEqual([]);
  }
  // An ordinary tap still works afterwards, so the two drags have left no state behind that
  // swallows it.
  await reading.page.mouse.click(395, 500);
  expect((await reading.settled()).map((message) => message.event)).toEqual(["right"]);
});

async function openForFinger(url: string, options: Partial<BookOpenOptions>) {
  const reading = await lab.openPage();
  const session = await reading.page.context().newCDPSession(reading.page);
  await session.send("Emulation.setTouchEmulationEnabled", { enabled: true });
  await reading.open(url, options);
  await reading.call("addTouchEvent", "yes", zones);
  // The protocol wants at least one point for a start or a move, and an empty list for an end or a
  // cancel.
  const send = (type: "touchStart" | "touchMove" | "touchEnd" | "touchCancel", at?: Point) =>
    session.send("Input.dispatchTouchEvent", { type, touchPoints: at ? [{ x: at[0], y: at[1] }] : [] });
  return {
    reading,
    /** Touches the page and moves the finger. */
    pull: async (from: Point, ...way: Point[]) => {
      // The finger stays down afterwards, so that a test can look at the page in the middle of a
      // swipe. A call of lift has to follow before the next pull.
      await send("touchStart", from);
      for (const point of way) await send("touchMove", point);
    },
    /** Returns the new page, if the app is told of one. */
    lift: async (how: "touchEnd" | "touchCancel" = "touchEnd") => {
      await send(how);
      // Only the last message counts. If there is none, or it carries no progress, the result is
      // undefined, which the tests read as "no page was turned".
      const told = (await reading.settled()).at(-1);
      return told && "progress" in told ? told.progress : undefined;
    },
  };
}

it.each([
  ["no", 1],
  ["yes", -1],
] as const)("turns the page with a finger (from the right: %s)", async (revertDirection, direction) => {
  const { reading, pull, lift } = await openForFinger(book, { revertDirection });
  // From page 2 there is a page on either side, so both directions can be tried.
  await reading.turn("next");
  const pageAfter = async (from: Point, ...way: Point[]) => {
    await pull(from, ...way);
    return lift();
  };
  // A pull to the left leads to page 3, or to page 1 if the direction is reversed.
  expect(await pageAfter([300, 400], [100, 420])).toMatchObject({ currentPage: 2 + direction });
  // From the margin.
  expect(await pageAfter([8, 400], [300, 380])).toMatchObject({ currentPage: 2 });
  // Three pulls that must not turn: one of only 30px, one that goes 60px sideways but 300px down,
  // and one that comes back by 100px before the finger is lifted, though it still ends left of its
  // start.
  expect(await pageAfter([200, 400], [170, 400])).toBeFalsy();
  expect(await pageAfter([200, 200], [260, 500])).toBeFalsy();
  expect(await pageAfter([300, 400], [100, 400], [200, 400])).toBeFalsy();
});

/** The horizontal displacement of the visible page. */
function shiftOf(reading: Reading): Promise<number> {
  return reading.page.evaluate(() => {
    const frame = [...document.querySelectorAll("iframe")].find(
      ({ style }) => style.visibility === "visible",
    );
    // Either the frame or its outermost box may be moved, so the shifts of both are added. Without
    // a transform, the matrix is the identity and adds 0.
    const movers = [frame, frame?.closest("body > div")];
    return movers.reduce(
      (sum, each) => sum + (each ? new DOMMatrix(getComputedStyle(each).transform).e : 0),
      0,
    );
  });
}

it.each(["text", "fixed pages"])(
  "lets a sliding page follow the finger, and come to rest: %s",
  async (kind) => {
    const url = kind === "text" ? book : fixedBook;
    const { reading, pull, lift } = await openForFinger(url, { animation: "sliding" });
    // The cases build on each other in one reading. The first three leave it on page 1, the fourth
    // goes to page 2, and the last returns to page 1.
    const cases: [from: number, to: number, end: "touchEnd" | "touchCancel", page: number | undefined][] = [
      // There is nothing before the first page.
      [100, 250, "touchEnd", undefined],
      [300, 150, "touchCancel", undefined],
      [300, 270, "touchEnd", undefined],
      [300, 150, "touchEnd", 2],
      [100, 300, "touchEnd", 1],
    ];
    for (const [from, to, end, currentPage] of cases) {
      const seen = await reading.call("visibleText");
      await pull([from, 400], [to, 400]);
      await expect.poll(() => shiftOf(reading)).toBe(to - from);
      // While the finger is down, the neighbouring page may be partly in view, but the text
      // reported as visible must still be that of the old page.
      expect(await reading.call("visibleText")).toEqual(seen);
      // For a case without a page, the expected value is undefined itself, as lift returns it.
      expect(await lift(end)).toEqual(currentPage && expect.objectContaining({ currentPage }));
      await expect.poll(() => shiftOf(reading)).toBe(0);
    }
  },
);

// In a book written from right to left the next page lies on the left, so the pull is mirrored.
it.each([
  ["ltr", 300, 100],
  ["rtl", 100, 300],
])("leaves a chapter's last page as it was when it is pulled and let go (%s)", async (dir, from, to) => {
  const head = `<style>body{direction:${dir}}</style>`;
  const chapters = ["a", "b"].map((name) => ({ name: `${name}.xhtml`, head, body: numberedText(8, name) }));
  const url = lab.stage(`${dir}.epub`, makeEpub({ language: "eo", chapters }));
  const { reading, pull, lift } = await openForFinger(url, { animation: "sliding" });
  // Going to the second chapter and one page back leads to the last page of the first, whatever
  // its number of pages.
  await reading.call("goToChapterDocIndex", 1);
  await reading.next("page-changed");
  await reading.turn("prev");
  await reading.settled(400);
  const seen = await reading.visibleText();

  await pull([from, 400], [to, 400]);
  await expect.poll(() => shiftOf(reading)).toBe(to - from);
  await lift("touchCancel");
  await expect.poll(() => shiftOf(reading)).toBe(0);
  expect(await reading.visibleText()).toBe(seen);
  // The same pull, this time completed, shows that the cancelled one hasn't blocked the way into
  // the next chapter.
  await pull([from, 400], [to, 400]);
  expect(await lift()).toMatchObject({ currentPage: 1 });
  await expect.poll(() => reading.visibleText()).toMatch(/^b0 /);
});

// Such styles give another layout if a frame's size differs in shape from the window, and the
// reported place would then no longer fit the page that is seen.
it.each([
  ["a style sheet", "<style>@media (orientation: landscape) { p { font-size: 2em } }</style>", ""],
  ["an element", "", 'style="padding-right: 9vmin"'],
])("tells the right place after swipes if %s depends on the shape of the window", async (_, head, style) => {
  const body = `<div ${style}>${numberedText(60)}</div>`;
  const url = lab.stage("window.epub", makeEpub({ chapters: [{ name: "a.xhtml", head, body }] }));
  const { reading, pull, lift } = await openForFinger(url, { animation: "sliding" });
  for (let swipe = 0; swipe < 3; swipe++) {
    await pull([340, 400], [200, 400], [90, 400]);
    await lift();
  }
  const told = reading.messages.findLast(({ event }) => event === "page-changed");
  const [word] = (await reading.visibleText()).split(" ");
  // Three swipes from page 1 end on page 4, and the text of the reported place has to begin with
  // the first word that is really on show.
  expect(told).toMatchObject({
    progress: { currentPage: 4 },
    bookLocation: { text: expect.stringMatching(`^${word} `) },
  });
});

it("stays in a scrolled book that is swiped sideways", async () => {
  const { reading, pull, lift } = await openForFinger(book, { readerMode: "scroll" });
  // A browser can take a wide sideways swipe as "back" in its history. The address checked below
  // shows that the reader is still there after half a second.
  await pull([60, 400], [200, 400], [380, 400]);
  await lift();
  await reading.page.waitForTimeout(500);
  expect(reading.page.url()).toContain("nodep.html");
});
