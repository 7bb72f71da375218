// Keys pressed in the book, which are passed to the app through the page's own window.

import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { Lab, type Reading } from "./browser";
import { makeEpub, numberedText } from "./makeEpub";

let lab: Lab;
/**
 * Both books are staged once and opened afresh, each time on a new page, by the tests below.
 */
let book: string;
let slides: string;

beforeAll(async () => {
  lab = await Lab.start();
  book = lab.stage("keys.epub", makeEpub({ chapters: [{ name: "one.xhtml", body: numberedText(12) }] }));
  const head = '<meta name="viewport" content="width=600, height=900"/>';
  const chapters = ["one", "two", "three"].map((name) => ({ name: `${name}.xhtml`, head, body: name }));
  slides = lab.stage("slides.epub", makeEpub({ isFixed: true, chapters }));
});
afterAll(() => lab.stop());

/**
 * The names serve as titles of the test groups and as the values that press accepts.
 */
const places = ["in the text", "beside the text"] as const;

/**
 * Presses the keys one by one and returns those that reached the page's own window, in order. A
 * key that the engine used itself is missing from the list.
 */
async function press(reading: Reading, place: (typeof places)[number], ...keys: string[]): Promise<unknown> {
  const { page } = reading;
  await page.evaluate(() => {
    // The list hangs on the window because the last line reads it in a separate call.
    const heard: string[] = [];
    Object.assign(window, { heard });
    window.addEventListener("keydown", (event) => heard.push((event.shiftKey ? "Shift " : "") + event.key));
  });
  await page.mouse.click(200, 300);
  for (const key of keys) {
    // As it is for a moment after the app has given the page the focus.
    if (place === "beside the text")
      await page.evaluate(
        () => document.activeElement instanceof HTMLElement && document.activeElement.blur(),
      );
    await page.keyboard.press(key);
    // Waits after each key, so that the next one meets the position that this one led to.
    await reading.settled(200);
  }
  return page.evaluate("heard");
}

describe.each(places)("with the focus %s", (place) => {
  it("passes the keys of a page on, but not those of the browser", async () => {
    const reading = await lab.openPage();
    await reading.open(book);
    const own = ["ArrowRight", "PageUp", "Shift+Space", "Escape"];
    const heard = await press(reading, place, ...own, "Control+ArrowLeft", "Control++", "Alt+ArrowRight");
    // Shift+Space is two presses, Shift and then a blank, each heard with Shift held. Control and
    // Alt themselves must not be heard either.
    expect(heard).toEqual(["ArrowRight", "PageUp", "Shift Shift", "Shift  ", "Escape"]);
  });

  it("lets a text scroll by keys until its end", async () => {
    const reading = await lab.openPage();
    await reading.open(book, { readerMode: "scroll" });
    const keys = ["ArrowDown", "End", "PageDown", "ArrowUp", "ArrowLeft"];
    // ArrowDown, End and ArrowUp move the text and are kept. PageDown comes when the end is
    // reached, so it goes to the app.
    expect(await press(reading, place, ...keys)).toEqual(["PageDown", "ArrowLeft"]);
  });

  it("scrolls fixed pages by the arrow keys alone, and leaves whole steps to the app", async () => {
    const reading = await lab.openPage();
    await reading.open(slides, { readerMode: "scroll" });
    // Takes the largest offset of all boxes, so the test needn't know which one scrolls.
    const top = () =>
      reading.page.evaluate(() =>
        Math.max(...[...document.querySelectorAll("div")].map((it) => it.scrollTop)),
      );
    expect(await press(reading, place, "ArrowDown", "ArrowDown", "ArrowUp")).toEqual([]);
    // Two steps down and one up leave one step, 40 pixels.
    expect(await top()).toBe(40);
    expect(await press(reading, place, "PageDown", "Space")).toEqual(["PageDown", " "]);
    expect(await top()).toBe(40);
  });

  it("goes through an enlarged page before it leaves it", async () => {
    const reading = await lab.openPage();
    await reading.open(slides);
    const keys = ["+", "+", "+", "+", "PageUp", "Space", "PageDown"];
    const heard = (await press(reading, place, ...keys)) as string[];
    // PageUp and Space still find room within the enlarged page; only the last key leaves it. The
    // plus keys are left out, since this test doesn't ask who handles them.
    expect(heard.filter((key) => key !== "+")).toEqual(["PageDown"]);
  });
});
