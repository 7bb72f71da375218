// Taps and swipes, by mouse and finger.

import type { CDPSession } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import type { TapZones } from "../protocol";
import { Lab, type Reading } from "./browser";
import { makeEpub, numberedText } from "./makeEpub";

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
const crossed: TapZones = {
  ...zones,
  touchControlC: "left",
  layout: {
    A: { area: [1, 2, 3, 4], default: "left" },
    B: { area: [5], default: "center" },
    C: { area: [6, 7, 8, 9], default: "right" },
  },
};

/** The middles of the left, middle and right column, a hand's breadth below the top; and the outermost edge. */
async function tapAcross(reading: Reading, y = 300): Promise<string[]> {
  await reading.settled();
  for (const x of [60, 200, 340, 398]) await reading.page.mouse.click(x, y);
  return (await reading.settled()).map((message) => message.event);
}

it.each([
  ["in columns", {}, zones, 300, ["left", "center", "right", "right"]],
  ["mirrored", { revertDirection: "yes" }, zones, 300, ["right", "center", "left", "left"]],
  ["as the user divided the page", {}, crossed, 300, ["left", "center", "left", "left"]],
  ["at the top of that page", {}, crossed, 50, ["left", "left", "left", "left"]],
] as const)("posts what a tap means, %s", async (_, options, tapZones, y, expected) => {
  const reading = await lab.openPage();
  await reading.open(book, options);
  expect(await tapAcross(reading, y)).toEqual([]);
  await reading.call("addTouchEvent", "yes", tapZones);
  await reading.call("addTouchEvent", "yes", tapZones);
  expect(await tapAcross(reading, y)).toEqual(expected);
});

it("takes a tap on a fixed page for the place where it is seen", async () => {
  const reading = await lab.openPage();
  await reading.open(fixedBook);
  await reading.call("addTouchEvent", "yes", zones);
  expect(await tapAcross(reading)).toEqual(["left", "center", "right", "right"]);
});

it("does not take the end of a selection for a tap", async () => {
  const reading = await lab.openPage();
  await reading.open(book);
  await reading.page.mouse.dblclick(100, 300);
  await reading.next("select-text");
  await reading.call("addTouchEvent", "yes", zones);
  await reading.page.mouse.click(300, 500);
  expect((await reading.settled()).map((message) => message.event)).not.toContain("right");
  await reading.page.mouse.dblclick(300, 500);
  // Quick clicks turn pages and select nothing.
  expect((await reading.settled(400)).map((message) => message.event)).toEqual(["right", "right"]);
});

async function drag(finger: CDPSession, from: [x: number, y: number], to: [x: number, y: number]) {
  const send = (type: "touchStart" | "touchMove" | "touchEnd", at?: [x: number, y: number]) =>
    finger.send("Input.dispatchTouchEvent", { type, touchPoints: at ? [{ x: at[0], y: at[1] }] : [] });
  await send("touchStart", from);
  await send("touchMove", [(from[0] + to[0]) / 2, (from[1] + to[1]) / 2]);
  await send("touchMove", to);
  await send("touchEnd");
}

it.each([
  ["no", 1],
  ["yes", -1],
] as const)("turns the page with a finger (from the right: %s)", async (revertDirection, direction) => {
  const reading = await lab.openPage();
  const finger = await reading.page.context().newCDPSession(reading.page);
  await finger.send("Emulation.setTouchEmulationEnabled", { enabled: true });
  await reading.open(book, { revertDirection });
  await reading.call("addTouchEvent", "yes", zones);
  await reading.turn("next");
  const pageAfter = async (from: [number, number], to: [number, number]) => {
    await drag(finger, from, to);
    const pages = (await reading.settled()).map((message) =>
      "progress" in message ? message.progress : null,
    );
    return pages.at(-1);
  };
  expect(await pageAfter([300, 400], [100, 420])).toMatchObject({ currentPage: 2 + direction });
  expect(await pageAfter([100, 400], [300, 380])).toMatchObject({ currentPage: 2 });
  expect(await pageAfter([200, 400], [170, 400])).toBeFalsy();
  expect(await pageAfter([200, 200], [260, 500])).toBeFalsy();
});
