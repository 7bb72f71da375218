// Selecting text by mouse and keyboard: words, paragraphs, and across pages.

import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { quickClicks } from "../../test/quickClicks";
import { Lab, type Reading } from "./browser";
import { makeEpub, numberedText } from "./makeEpub";

let lab: Lab;
beforeAll(async () => {
  lab = await Lab.start();
});
afterAll(() => lab.stop());

/**
 * Opens a chapter of 60 paragraphs with 60 words each, w0 to w3599, in the given style. A width
 * above 1000 gives two columns, a smaller one a single column. The touch zones are set so that a
 * plain click is reported under the name of its zone, and the messages of opening are waited out
 * before the test begins.
 */
async function open(name: string, style = "", width = 400): Promise<Reading> {
  const body = `<section>${numberedText(60)}</section>`;
  const chapter = { name: "one.xhtml", head: `<style>${style}</style>`, body };
  const reading = await lab.openPage({ width });
  const readerMode = width > 1000 ? "double" : "single";
  const url = lab.stage(`${name}.epub`, makeEpub({ language: "eo", chapters: [chapter] }));
  await reading.open(url, { readerMode });
  const zones = { touchControlA: "left", touchControlB: "center", touchControlC: "right" } as const;
  await reading.call("addTouchEvent", "yes", zones);
  await reading.settled();
  return reading;
}

/** The first and the last selected word. */
async function selected(reading: Reading): Promise<string[]> {
  // Waits for a message, so each call belongs to one selection made before it. Splits at any white
  // space, since a selection can run over paragraphs; a blank at its start would give an empty
  // first word.
  const words = (await reading.next("select-text")).selectedText.split(/\s+/);
  return [words[0] ?? "", words.at(-1) ?? ""];
}

/** The words at the corners of the page. */
async function shown(reading: Reading): Promise<string[]> {
  const words = (await reading.visibleText()).split(" ");
  return [words[0] ?? "", words.at(-1) ?? ""];
}

/**
 * Counts on from a word: w119 and 1 give w120, and a negative number counts back. A missing word
 * gives wNaN, which matches no word of the text, so a comparison fails instead of passing by
 * chance.
 */
const wordAt = (word: string | undefined, on: number) => `w${Number(word?.slice(1)) + on}`;

type At = readonly [x: number, y: number];

/** Playwright's mouse waits for scripts in the frame of the text, which must not run any. */
async function mouseOf(page: Page) {
  const session = await page.context().newCDPSession(page);
  // Every press is sent as a first click, so presses in quick succession are not taken for a
  // double click. The points are those of the page, not of the frame.
  return (type: "mousePressed" | "mouseMoved" | "mouseReleased", [x, y]: At) =>
    session.send("Input.dispatchMouseEvent", { type, x, y, button: "left", buttons: 1, clickCount: 1 });
}

/** The middle of a visible word. */
async function middleOf(reading: Reading, word: string | undefined): Promise<At> {
  const { x, y, width, height } = await boxOf(reading, word);
  return [x + width / 2, y + height / 2];
}

/**
 * Finds the box of a word in the visible frame by putting a range around it. The range's box is
 * measured from the frame's corner, so the frame's own position is added to get a point for the
 * mouse. The word has to be in the first text node of its paragraph.
 */
function boxOf(reading: Reading, word: string | undefined) {
  return reading.page.evaluate((word) => {
    const frame = [...document.querySelectorAll("iframe")].find(
      ({ style }) => style.visibility === "visible",
    );
    const text = frame?.contentDocument;
    // Compares whole words, as w5 is also the beginning of w59.
    const node = [...(text?.querySelectorAll("p") ?? [])].find((it) =>
      it.textContent?.split(" ").includes(`${word}`),
    )?.firstChild;
    const range = text?.createRange();
    // The added blanks let the first and last word of a paragraph match as whole words too. The
    // blank in front also makes the result the word's own offset: in "w0 w1 w2" w1 begins at 3,
    // and in the padded text " w1 " is found at 3.
    const start = ` ${node?.textContent} `.indexOf(` ${word} `);
    if (node) range?.setStart(node, start);
    if (node) range?.setEnd(node, start + `${word}`.length);
    const { left, top, width, height } = range?.getBoundingClientRect() ?? new DOMRect();
    const outer = frame?.getBoundingClientRect() ?? new DOMRect();
    return { x: outer.left + left, y: outer.top + top, width, height };
  }, word);
}

it("takes one click for a tap, two for the word and three for the paragraph", async () => {
  const reading = await open("clicks");
  const { page } = reading;
  const click = (count: number, y = 300) => quickClicks(page, count, 330, y);
  await click(1);
  await reading.next("right");
  await click(2);
  const [word, last] = await selected(reading);
  expect(last).toBe(word);
  // Also on the space between two words.
  const blank = await page.evaluate(() => {
    const frame = [...document.querySelectorAll("iframe")].find(
      ({ style }) => style.visibility === "visible",
    );
    const { left = 0, top = 0 } = frame?.getBoundingClientRect() ?? {};
    // The caret gives a place in the text near the middle of the page; the first blank from there
    // on is the one to be clicked.
    const range = frame?.contentDocument?.caretRangeFromPoint(200, 300);
    const at = range?.startContainer.textContent?.indexOf(" ", range.startOffset) ?? 0;
    if (range) range.setStart(range.startContainer, at);
    if (range) range.setEnd(range.startContainer, at + 1);
    const box = range?.getBoundingClientRect() ?? new DOMRect();
    return { x: left + box.left + box.width / 2, y: top + box.top + box.height / 2 };
  });
  await click(1, 600);
  await reading.next("select-text-after-touch");
  await quickClicks(page, 2, blank.x, blank.y);
  // The word must come without the blank that was clicked, or the first entry would be empty.
  expect((await selected(reading))[0]).toMatch(/^w\d+$/);
  // The press that ends a selection has no other effect.
  await click(1, 600);
  await reading.next("select-text-after-touch");
  await click(3);
  // The rest of the paragraph is on the next page and not visible.
  const [from, to] = await selected(reading);
  // A paragraph begins at a multiple of 60 and ends 59 words later, for example w120 to w179.
  expect([Number(from?.slice(1)) % 60, to]).toEqual([0, wordAt(from, 59)]);
  await click(1, 600);
  expect((await reading.settled(500)).map(({ event }) => event)).not.toContain("right");
});

it("selects no words of a paragraph that stand on the next page", async () => {
  const reading = await open("paragraph");
  const [, last] = await shown(reading);
  // Clicks low on the page, in the paragraph that goes on overleaf; the selection has to stop at
  // the last visible word.
  await quickClicks(reading.page, 3, 200, 730);
  expect((await selected(reading))[1]).toBe(last);
});

it("goes on to the next page where a selection by finger ends within a sentence, but not for a single word", async () => {
  const reading = await open("handles");
  const { page } = reading;
  const session = await page.context().newCDPSession(page);
  await session.send("Emulation.setTouchEmulationEnabled", { enabled: true });
  const [, last] = await shown(reading);
  // A touch comes first, so that the selection made by script below follows input by a finger and
  // not by a mouse.
  await session.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints: [{ x: 200, y: 300 }] });
  await session.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
  /** As the browser does for a finger that is held still, and then for one that drags a handle. */
  const select = async (words: number) => {
    await page.evaluate(
      ([from, to]) => {
        const frames = [...document.querySelectorAll("iframe")];
        const text = frames.find(({ style }) => style.visibility === "visible")?.contentDocument;
        // The blank behind the word keeps w12 from matching w123. It also means that the word must
        // not be the last of its paragraph, where no blank follows.
        const paragraph = [...(text?.querySelectorAll("p") ?? [])].find((it) =>
          it.textContent?.includes(`${to} `),
        );
        const node = paragraph?.firstChild;
        const content = node?.textContent ?? "";
        if (node)
          text
            ?.getSelection()
            ?.setBaseAndExtent(
              node,
              content.indexOf(`${from}`),
              node,
              content.indexOf(`${to} `) + `${to}`.length,
            );
      },
      [wordAt(last, 1 - words), last],
    );
    return selected(reading);
  };
  expect(await select(1)).toEqual([last, last]);
  expect((await reading.settled(1_500)).map(({ event }) => event)).not.toContain("page-changed");
  expect(await select(2)).toEqual([wordAt(last, -1), last]);
  await reading.next("page-changed");
  // After the turn the selection has grown by the first word of the new page, while its start
  // stays on the page before.
  expect(await selected(reading)).toEqual([wordAt(last, -1), wordAt(last, 1)]);
});

// The two points are where a drag rests to go back and to go on. Lines follow each other downwards
// in the first two cases, whatever their direction, so these are the top and bottom edges. In
// vertical-rl they follow from right to left, so the right edge leads back and the left one on.
it.each([
  ["to the right", "", [200, 3], [200, 797]],
  ["to the left", "body{direction:rtl}", [200, 3], [200, 797]],
  ["downwards", "html{writing-mode:vertical-rl}", [398, 400], [2, 400]],
] as const)(
  "turns the page for a drag that rests at its edge, and for Shift: %s",
  async (name, style, back, on) => {
    const reading = await open(name, style);
    const { page } = reading;
    // Starts on the second page, so that there is a page to go back to.
    await reading.turn("next");
    const [first, last] = await shown(reading);
    const mouse = await mouseOf(page);
    const drag = async (to: At) => {
      await mouse("mousePressed", [200, 400]);
      await mouse("mouseMoved", [210, 410]);
      await mouse("mouseMoved", to);
      // The button stays down until the page has turned; letting go earlier would end the drag
      // before it has rested at the edge.
      await reading.next("page-changed");
      await mouse("mouseReleased", to);
      return selected(reading);
    };
    // Ends the selection and takes its message, so that the next step starts without a selection.
    const dismiss = async () => {
      await page.mouse.click(200, 400);
      await reading.next("select-text-after-touch");
    };

    expect((await drag(on))[1]).toBe(wordAt(last, 1));
    expect((await shown(reading))[0]).toBe(wordAt(last, 1));
    await dismiss();
    // Back to the page that the first and last word were read from, as the drag has moved on by
    // one.
    await reading.turn("prev");
    expect((await drag(back))[0]).toBe(wordAt(first, -1));
    await dismiss();

    await reading.turn("next");
    // The number is the corner to look at afterwards. Going down, the first word must follow the
    // old last one; going up, the last word must precede the old first one.
    for (const [key, at] of [
      ["ArrowDown", 0],
      ["ArrowUp", 1],
    ] as const) {
      // A single click leaves the caret where the selection begins.
      await page.mouse.click(200, 400);
      const before = await shown(reading);
      // How many lines lie between the caret and the edge depends on the layout, so the key is
      // pressed until the page begins with another word.
      while ((await shown(reading))[0] === before[0]) {
        await page.keyboard.press(`Shift+${key}`);
        await reading.settled(20);
      }
      const now = await shown(reading);
      expect(now[at]).toBe(wordAt(before[1 - at], at ? -1 : 1));
      await page.keyboard.press("Escape");
      await reading.settled();
    }
  },
);

// The pair of numbers is the direction in which lines follow each other: down the page, or to the
// left for vertical text.
it.each([
  ["in lines to the right", "", 400, [0, 1]],
  ["in lines to the left", "body{direction:rtl}", 400, [0, 1]],
  ["in two columns", "", 1280, [0, 1]],
  ["downwards", "html{writing-mode:vertical-rl}", 400, [-1, 0]],
] as const)(
  "selects up to the line that is next to the pointer, not text of other pages: %s",
  async (name, style, width, [across, down]) => {
    const reading = await open(name, style, width);
    // At the end of the book the last visible word is also the last of the text, so there is
    // nothing but white beyond it.
    await reading.call("goToPercentage", 1);
    await reading.settled();
    const mouse = await mouseOf(reading.page);
    const [, last] = await shown(reading);
    const drag = async (start: At, to: At) => {
      await mouse("mousePressed", start);
      // Goes by way of the middle, so that the pointer moves as in a real drag and does not jump
      // to its goal at once.
      await mouse("mouseMoved", [(start[0] + to[0]) / 2, (start[1] + to[1]) / 2]);
      await mouse("mouseMoved", to);
      await mouse("mouseReleased", to);
      const words = await selected(reading);
      await reading.page.mouse.click(200, 400);
      await reading.next("select-text-after-touch");
      return words;
    };
    // Drags between a word 20 before the given one and a point the given distance past it, where
    // the next line would be. Both ways round the selection must end with the given word, since
    // its words come in the order of the text and not of the drag.
    const dragBeyond = async (end: string | undefined, distance: number) => {
      const [x, y] = await middleOf(reading, end);
      const beyond: At = [x + across * distance, y + down * distance];
      const inner = await middleOf(reading, wordAt(end, -20));
      expect((await drag(inner, beyond))[1]).toBe(end);
      expect((await drag(beyond, inner))[1]).toBe(end);
    };
    await dragBeyond(last, 16);
    await dragBeyond(last, 60);
    // Between two paragraphs.
    await reading.turn("prev");
    const words = (await reading.visibleText()).split(" ");
    await dragBeyond(
      words.findLast((word) => Number(word.slice(1)) % 60 === 59),
      16,
    );
  },
);

it.each([
  ["in lines to the right", "p{line-height:1.5}", [0, 1]],
  ["in lines to the left", "body{direction:rtl}p{line-height:2}", [0, 1]],
  ["downwards", "html{writing-mode:vertical-rl}p{line-height:2}", [-1, 0]],
] as const)(
  "selects up to the letters that are next to the pointer in the white between the lines: %s",
  async (name, style, [across, down]) => {
    const reading = await open(`white ${name}`, style);
    await reading.turn("next");
    const mouse = await mouseOf(reading.page);
    const words = (await reading.visibleText()).split(" ");
    // The first word of a paragraph with at least 23 words before it on the page. The first drag
    // below starts 22 words before it, which must be visible to be pressed.
    const first = words.find((word, at) => at > 22 && Number(word.slice(1)) % 60 === 0);
    // Drags to a point 2 pixels outside the word's box, level with its middle: on the side of the
    // next line for 1, of the previous line for -1. The press is 20 words away on the other side,
    // so the drag always comes towards the word from within the text.
    const draw = async (word: string, side: 1 | -1) => {
      const { x, y, width, height } = await boxOf(reading, word);
      const [aside, below] = [side * across * (width / 2 + 2), side * down * (height / 2 + 2)];
      const to: At = [x + width / 2 + aside, y + height / 2 + below];
      await mouse("mousePressed", await middleOf(reading, wordAt(word, side * -20)));
      await mouse("mouseMoved", to);
      await mouse("mouseReleased", to);
      const ends = await selected(reading);
      await reading.page.mouse.click(200, 400);
      await reading.next("select-text-after-touch");
      return ends;
    };
    // Half of each word is selected: in a paragraph's last line, and in the first line of the next one.
    const [end, start] = [wordAt(first, -2), wordAt(first, 1)];
    // The selection ends inside the word, so what is selected is its beginning with at least one
    // character missing, for example w1 of w118. For the other word below it is the end, with
    // characters missing in front.
    expect(end).toMatch(new RegExp(`^${(await draw(end, 1))[1]}.`));
    expect(start).toMatch(new RegExp(`.${(await draw(start, -1))[0]}$`));
  },
);

it("keeps a word that was double-clicked when Shift extends the selection back from it", async () => {
  const reading = await open("back");
  const { page } = reading;
  const [first] = await shown(reading);
  // Both words are counted from the first one on the page, so that they are visible and the one
  // clicked later stands 20 words earlier.
  const [word, earlier] = [wordAt(first, 40), wordAt(first, 20)];
  await quickClicks(page, 2, ...(await middleOf(reading, word)));
  expect(await selected(reading)).toEqual([word, word]);
  await page.keyboard.down("Shift");
  await page.mouse.click(...(await middleOf(reading, earlier)));
  await page.keyboard.up("Shift");
  // Both ends are whole words, though the second click was in the middle of one. If the selection
  // were only turned round at the start of the double-clicked word, that word would be lost.
  expect(await selected(reading)).toEqual([earlier, word]);
});

it("selects up to the end of the text where a finger draws the handle below it", async () => {
  const reading = await open("below");
  const { page } = reading;
  await reading.call("goToPercentage", 1);
  await reading.settled();
  const [, last] = await shown(reading);
  const [from, to] = [await middleOf(reading, wordAt(last, -20)), await middleOf(reading, wordAt(last, -3))];
  const session = await page.context().newCDPSession(page);
  await session.send("Emulation.setTouchEmulationEnabled", { enabled: true });
  await session.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints: [{ x: 200, y: 300 }] });
  await session.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
  /** Browsers look up the handle's place as this does. */
  const draw = (end: At) =>
    page.evaluate(
      (points) => {
        const frame = [...document.querySelectorAll("iframe")].find(
          ({ style }) => style.visibility === "visible",
        );
        const { left, top } = frame?.getBoundingClientRect() ?? new DOMRect();
        // The points are those of the page, while the frame's document counts from its own corner,
        // so the frame's position is taken off.
        const [start, end] = points.map(([x, y]) =>
          frame?.contentDocument?.caretRangeFromPoint(x - left, y - top),
        );
        // Where no caret is found for a point, the selection stays as it was.
        if (!start || !end) return;
        frame?.contentDocument
          ?.getSelection()
          ?.setBaseAndExtent(start.startContainer, start.startOffset, end.startContainer, end.startOffset);
      },
      [from, end],
    );
  // The handle is first put on a word within the text and then drawn 100 pixels below it, as a
  // finger would move it.
  await draw(to);
  await reading.settled(50);
  await draw([to[0], to[1] + 100]);
  // The first draw alone would end three words earlier, so this holds only for the selection made
  // by the second.
  expect((await selected(reading))[1]).toBe(last);
});
