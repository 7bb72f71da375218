// Scroll mode: a chapter as a single column, scrolled by finger, wheel and commands.

import { afterAll, beforeAll, expect, it } from "vitest";
import { Lab, type Reading } from "./browser";
import { makeEpub, numberedText } from "./makeEpub";

let lab: Lab;
let book: string;

beforeAll(async () => {
  lab = await Lab.start();
  // Each paragraph has 60 words, numbered from 0 through the chapter: the first chapter runs from
  // a0 to a29999 (500 × 60 − 1), long enough for many screens. The letter tells the chapters apart
  // in the text.
  book = lab.stage(
    "scroll.epub",
    makeEpub({
      chapters: [
        { name: "one.xhtml", title: "One", body: numberedText(500, "a") },
        { name: "two.xhtml", title: "Two", body: numberedText(12, "b") },
      ],
    }),
  );
});
afterAll(() => lab.stop());

/**
 * Gives the numbers of the visible words in the order of the text, so the first and the last entry
 * stand for the edges of the screen. The letter is dropped: a0 and b0 both give 0. Without a match
 * the list is empty.
 */
const numbers = async (reading: Reading) =>
  [...(await reading.visibleText()).matchAll(/[ab](\d+)/g)].map((match) => Number(match[1]));

it("goes through a long chapter screen by screen, keeping a line in sight, and on to the next", async () => {
  const reading = await lab.openPage({ width: 700, height: 900 });
  await reading.open(book, { readerMode: "scroll" });
  let shown = await numbers(reading);
  expect(shown[0]).toBe(0);
  let message = await reading.turn("next");
  let page = 1;
  // The message is the answer to the latest turn, so inside the loop the screen read next is the
  // one that turn led to. The index is a string in these messages.
  while (message.bookLocation.chapterDocIndex === "0") {
    const next = await numbers(reading);
    // No word may be skipped: if the last screen ended at 400, this one may begin at 401 at the
    // latest, or earlier where a line is repeated.
    expect(next[0]).toBeLessThanOrEqual((shown.at(-1) ?? 0) + 1);
    // Each turn has to bring new words; this also keeps the loop from going round for ever on one
    // screen.
    expect(next.at(-1)).toBeGreaterThan(shown.at(-1) ?? 0);
    // Two turns may report the same page number, but it must not go down.
    expect(message.progress.currentPage).toBeGreaterThanOrEqual(page);
    page = message.progress.currentPage;
    shown = next;
    message = await reading.turn("next");
  }
  // The loop ends before it stores the new screen, so this is still the last one of the first
  // chapter.
  expect(shown.at(-1)).toBe(29_999);
  // This is b0, the start of the second chapter; the turn back then has to land at the end of the
  // first one, not at its start.
  expect((await numbers(reading))[0]).toBe(0);
  await reading.turn("prev");
  expect((await numbers(reading)).at(-1)).toBe(29_999);
});

it("shows the end of a book that ends in blanks", async () => {
  const reading = await lab.openPage();
  // The line breaks and spaces after the last paragraph are text of their own, so the chapter's
  // last characters are blanks that show nothing.
  const body = `<div>${numberedText(40)}\n\n  </div>`;
  const url = lab.stage("blanks.epub", makeEpub({ chapters: [{ name: "a.xhtml", body }] }));
  await reading.open(url, { readerMode: "scroll" });
  await reading.call("goToPercentage", 1);
  expect((await reading.next("page-changed")).bookLocation.percentage).toBe("1");
  // The last of 40 × 60 words, counted from 0.
  expect(await reading.visibleText()).toContain("w2399");
});

it("reports a scroll by the reader when it rests, and a pull past the end", async () => {
  const reading = await lab.openPage({ width: 700, height: 900 });
  await reading.open(book, { readerMode: "scroll" });
  await reading.settled();
  await reading.page.mouse.move(300, 300);
  await reading.page.mouse.wheel(0, 700);
  const { bookLocation } = await reading.next("scroll-text");
  await reading.next("swipe");
  expect(Number(bookLocation.count)).toBeGreaterThan(500);
  // One scroll gives no messages beyond the two awaited above.
  expect(await reading.settled()).toEqual([]);
  await reading.call("record");
  // The place that is asked for must agree with the one reported for the scroll.
  expect((await reading.next("page-changed")).bookLocation.count).toBe(bookLocation.count);

  await reading.call("goToPercentage", 1);
  await reading.settled(300);
  // This takes up whatever distance is left to the end, so that the next turn of the wheel pulls
  // at a text that cannot move any further.
  await reading.page.mouse.wheel(0, 2000);
  await reading.settled(300);
  await reading.page.mouse.wheel(0, 200);
  await reading.next("scroll-bottom");
});

it("reports places on the way while the text still glides", async () => {
  const reading = await lab.openPage({ width: 700, height: 900 });
  await reading.open(book, { readerMode: "scroll" });
  await reading.settled();
  await reading.page.clock.install({ time: 0 });
  // From here on the page's timers run only as far as runFor lets them, which makes the pauses
  // between the scrolls exact.
  await reading.page.clock.pauseAt(60_000);
  for (let i = 0; i < 3; i++) {
    await reading.page.evaluate(() => {
      const frames = [...document.querySelectorAll("iframe")];
      const text = frames.find(({ style }) => style.visibility === "visible")?.contentDocument;
      text?.dispatchEvent(new WheelEvent("wheel", { deltaY: 300 }));
      text?.defaultView?.scrollBy(0, 300);
      // Sent by hand, so that it arrives before the clock runs on and does not depend on when the
      // browser draws its next frame.
      text?.dispatchEvent(new Event("scroll"));
    });
    await reading.page.clock.runFor(100);
  }
  expect(Number((await reading.next("scroll-text", 10_000)).bookLocation.count)).toBeGreaterThan(0);
  // In the wheel test above a swipe follows once the text rests. Here the clock never runs more
  // than 100 ms past a scroll, so none may have come yet.
  expect(reading.messages.some(({ event }) => event === "swipe")).toBe(false);
  await reading.page.close();
});

it("reports a scroll by a finger, but not a tap", async () => {
  const reading = await lab.openPage({ width: 700, height: 900 });
  await reading.open(book, { readerMode: "scroll" });
  await reading.settled();
  const fingers = await reading.page.context().newCDPSession(reading.page);
  // Leaving out y sends an empty list of points, as the end of a touch requires. A y of 0 would do
  // the same, so moves need a y above 0.
  const touch = (type: "touchStart" | "touchMove" | "touchEnd", y?: number) =>
    fingers.send("Input.dispatchTouchEvent", { type, touchPoints: y ? [{ x: 300, y }] : [] });
  await touch("touchStart", 500);
  await touch("touchEnd");
  expect((await reading.settled(400)).map(({ event }) => event)).not.toContain("scroll-text");
  await touch("touchStart", 500);
  // Awaited one by one to keep their order; the finger goes up by 200 pixels in all, which moves
  // the text forward.
  for (const y of [450, 400, 300]) await touch("touchMove", y);
  await touch("touchEnd");
  expect(Number((await reading.next("scroll-text")).bookLocation.count)).toBeGreaterThan(0);
});

it("scrolls back over places where the layout began", async () => {
  const reading = await lab.openPage({ width: 700, height: 900 });
  await reading.open(book, { readerMode: "scroll" });
  // Shortly after the first piece of the chapter.
  await reading.call("goToPosition", JSON.stringify({ chapterDocIndex: "0", count: "60600" }));
  await reading.next("page-changed");
  await reading.settled(300);
  await reading.page.mouse.move(300, 300);
  let first = (await numbers(reading))[0] ?? 0;
  for (let i = 0; i < 6; i++) {
    await reading.page.mouse.wheel(0, -600);
    // Six steps of 600 pixels have to stay inside the chapter: its top must not be reported.
    expect((await reading.settled(300)).map((message) => message.event)).not.toContain("scroll-top");
    const shown = await numbers(reading);
    expect(shown[0]).toBeLessThan(first);
    // The new screen must still reach past the old first word. A step is shorter than the 900
    // pixels of the window, so a screen without this overlap would mean that the text had jumped.
    expect(shown.at(-1)).toBeGreaterThan(first);
    first = shown[0] ?? 0;
  }
});

it("scrolls by itself until it is told to stop", async () => {
  const reading = await lab.openPage({ width: 700, height: 900 });
  await reading.open(book, { readerMode: "scroll" });
  await reading.call("autoScroll", 1, "yes");
  await reading.settled(700);
  await reading.call("autoScroll", 1, "no");
  const { bookLocation } = await reading.next("page-changed");
  expect(Number(bookLocation.count)).toBeGreaterThan(0);
  // The same text after a further wait shows that the movement has really ended, not only been
  // reported.
  const shown = await reading.visibleText();
  await reading.settled(300);
  expect(await reading.visibleText()).toBe(shown);
});

it("reports its place each second while it scrolls by itself", async () => {
  const reading = await lab.openPage({ width: 700, height: 900 });
  await reading.open(book, { readerMode: "scroll" });
  await reading.page.clock.install({ time: 0 });
  await reading.page.clock.pauseAt(60_000);
  await reading.call("autoScroll", 1, "yes");
  let count = 0;
  for (let second = 0; second < 3; second++) {
    // Slightly more than a second, so that in each round a report falls due, and each must be
    // further on than the one before.
    await reading.page.clock.runFor(1100);
    const { bookLocation } = await reading.next("scroll-text");
    expect(Number(bookLocation.count)).toBeGreaterThan(count);
    count = Number(bookLocation.count);
  }
  await reading.page.close();
});
