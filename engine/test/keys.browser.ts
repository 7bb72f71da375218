// Keys pressed in the text, which are passed to the app through the page's own window.

import { afterAll, beforeAll, expect, it } from "vitest";
import { Lab, type Reading } from "./browser";
import { makeEpub, numberedText } from "./makeEpub";

let lab: Lab;
let book: string;

beforeAll(async () => {
  lab = await Lab.start();
  book = lab.stage("keys.epub", makeEpub({ chapters: [{ name: "one.xhtml", body: numberedText(12) }] }));
});
afterAll(() => lab.stop());

async function press(reading: Reading, ...keys: string[]): Promise<unknown> {
  const { page } = reading;
  await page.evaluate(() => {
    const heard: string[] = [];
    Object.assign(window, { heard });
    window.addEventListener("keydown", (event) => heard.push((event.shiftKey ? "Shift " : "") + event.key));
  });
  await page.mouse.click(200, 300);
  for (const key of keys) {
    await page.keyboard.press(key);
    await reading.settled(200);
  }
  return page.evaluate("heard");
}

it("passes the keys of a page on", async () => {
  const reading = await lab.openPage();
  await reading.open(book);
  const heard = await press(reading, "ArrowRight", "PageUp", "Shift+Space", "Escape", "Control+ArrowLeft");
  expect(heard).toEqual(["ArrowRight", "PageUp", "Shift Shift", "Shift  ", "Escape"]);
});

it("lets a text scroll by keys until its end", async () => {
  const reading = await lab.openPage();
  await reading.open(book, { readerMode: "scroll" });
  expect(await press(reading, "PageDown", "End", "PageDown", "ArrowUp", "ArrowLeft")).toEqual([
    "End",
    "PageDown",
    "ArrowLeft",
  ]);
});
