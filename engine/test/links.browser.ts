// The messages after a tap on a link or a picture.

import { afterAll, beforeAll, expect, it } from "vitest";
import { Lab, type Reading } from "./browser";
import { makeEpub, numberedText } from "./makeEpub";

let lab: Lab;
/**
 * The address of one book that serves all tests here. Like the lab, it is set in beforeAll and
 * can't be used in the table of it.each.
 */
let book: string;

const svg = (width: number, height = width) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><circle r="9"/></svg>`;

/** One white pixel. */
const bmp = Buffer.from(
  "Qk06AAAAAAAAADYAAAAoAAAAAQAAAAEAAAABABgAAAAAAAQAAAAAAAAAAAAAAAAAAAAAAAAA////AA==",
  "base64",
);

beforeAll(async () => {
  lab = await Lab.start();
  const links = `<p id="text">A word<a id="ref1" href="notes.xhtml#n1"><sup>[1]</sup></a>, a typed
<a id="ref2" epub:type="noteref" href="#n2">one</a>, <a id="in" href="two.xhtml#late">a chapter</a>,
<a id="out" href="https://example.org/?a=1&amp;b">a page</a>, <a id="lost" href="lost.xhtml">nothing</a>
and <a id="year" href="two.xhtml#head">1984</a>.</p>
<p>Whales, <a id="page" href="two.xhtml#p45">45</a>, <a id="old-page" href="two.xhtml#page_46">46</a></p>
<aside epub:type="footnote" id="n2"><p>First &lt;b&gt; <i class="x" onclick="a()">line</i>.</p><p>Second.</p></aside>`;
  // The note has two links back, its number and the arrow. The number is expected in the note's
  // text and the arrow is not.
  const notes = `<p>Notes</p><p id="n1"><a id="back" href="one.xhtml#ref1">1</a> A note. <a href="one.xhtml#ref1">↩</a></p>`;
  const two = `<h1 id="head">Two</h1><p><img src="small.svg" alt=""/> <img src="sign.svg" alt=""/></p>${numberedText(9)}<p id="late">Late.</p>
<div epub:type="pagebreak" id="p45"/><p>Whales.</p><p><a id="page_46"/>Old ones.</p>`;
  // The order of the chapters matters: the tests open them by index, from 0 for one.xhtml to 4 for
  // old.xhtml, and the messages name them by the same numbers as strings.
  book = lab.stage(
    "links.epub",
    makeEpub({
      chapters: [
        { name: "one.xhtml", title: "One", body: links },
        { name: "notes.xhtml", body: notes },
        { name: "two.xhtml", title: "Two", body: two },
        { name: "full.xhtml", body: '<img src="full.svg" alt=""/>' },
        { name: "old.xhtml", body: '<p>Old: <img src="old.bmp" alt="" style="width: 99px"/></p>' },
      ],
      files: { "small.svg": svg(100), "sign.svg": svg(16), "full.svg": svg(1000, 2000), "old.bmp": bmp },
    }),
  );
});
afterAll(() => lab.stop());

const zones = { touchControlA: "left", touchControlB: "center", touchControlC: "right" } as const;

/**
 * Opens the book at the start of the given chapter and then turns on the touch zones, so a tap
 * that hits neither a link nor a picture is answered with the name of its zone.
 */
async function open(chapter: number): Promise<Reading> {
  const reading = await lab.openPage();
  await reading.open(book, {}, { chapterDocIndex: chapter, count: 0 });
  await reading.call("addTouchEvent", "yes", zones);
  return reading;
}

async function tap(reading: Reading, selector: string, part = 0.5) {
  const box = await reading.page.evaluate((wanted) => {
    const text = [...document.querySelectorAll("iframe")].find((each) => each.style.visibility === "visible");
    // An element that isn't found gives zeros, and the check of the width then fails before a
    // click can land in a wrong place.
    const {
      left = 0,
      top = 0,
      width = 0,
      height = 0,
    } = text?.contentDocument?.querySelector(wanted)?.getBoundingClientRect() ?? {};
    return { left, top, width, height };
  }, selector);
  expect(box.width).toBeTruthy();
  // The box is relative to the frame, which lies 20 pixels from the window's corner. For a box at
  // 100 that is 40 wide, the middle is at 20 + 100 + 20 = 140. The part moves the click along the
  // width, from 0 at the left to 1 at the right.
  await reading.page.mouse.click(20 + box.left + box.width * part, 20 + box.top + box.height / 2);
}

async function answers(reading: Reading, selector: string, part?: number) {
  await tap(reading, selector, part);
  return reading.settled(400);
}

/**
 * The message sent before the jump still names the chapter that holds the link, so the app can
 * offer a way back to it.
 */
const before = (chapter: string) => ({
  event: "link-clicked",
  redirectChapter: true,
  bookLocation: expect.objectContaining({ chapterDocIndex: chapter }),
});
const arrival = (chapter: string, text: string) => ({
  event: "page-changed",
  bookLocation: expect.objectContaining({ chapterDocIndex: chapter, text: expect.stringContaining(text) }),
});

// Each row gives a name, the chapter to open, the link and the messages in order. An empty object
// matches any message, but one has to be there. In the typed note, attributes are dropped, escaped
// signs stay escaped and paragraphs are joined by a line break.
it.each([
  ["a sign after a word", 0, "#ref1", [{ event: "link-clicked", isShowMenu: true, footnote: "1 A note." }]],
  [
    "a typed note",
    0,
    "#ref2",
    [{ event: "link-clicked", isShowMenu: true, footnote: "First &lt;b&gt; <i>line</i>.\nSecond." }],
  ],
  ["the way back from a note", 1, "#back", [before("1"), {}, arrival("0", "[1]")]],
  ["another chapter", 0, "#in", [before("0"), {}, arrival("2", "Late.")]],
  ["a number that is a heading's", 0, "#year", [before("0"), {}, arrival("2", "Two")]],
  ["a page of the printed edition", 0, "#page", [before("0"), {}, arrival("2", "Whales.")]],
  ["a printed page in an older book", 0, "#old-page", [before("0"), {}, arrival("2", "Old ones.")]],
  ["an address", 0, "#out", [{ event: "link-clicked", external: true, href: "https://example.org/?a=1&b" }]],
])("follows a link to %s", async (_, chapter, selector, expected) => {
  const reading = await open(chapter);
  const messages = await answers(reading, selector);
  // The number and order of the messages must match exactly, while each may carry further fields.
  expect(messages).toEqual(expected.map((fields) => expect.objectContaining(fields)));
});

it("takes a link without an end for text", async () => {
  const messages = await answers(await open(0), "#lost");
  expect(messages).toHaveLength(1);
  // The zone depends on where the word falls in its line, so any of the three will do.
  expect(["left", "center", "right"]).toContain(messages[0]?.event);
});

it("shows a tapped picture as it stands in the chapter's list", async () => {
  const reading = await open(2);
  await tap(reading, "img");
  const { imgSrc } = await reading.next("view-image");
  expect(imgSrc.slice(0, 22)).toBe("data:image/png;base64,");
  const list = await reading.call("getImageList", 2);
  // The app can find the tapped picture in the list by comparing strings. The small sign is in the
  // list too, although a tap on it doesn't open it.
  expect(list.map((source) => source === imgSrc)).toEqual([true, false]);
  expect(await reading.call("getImageList", 0)).toEqual([]);
  expect(await reading.call("getImageList", 99)).toEqual([]);
  // A small picture within a line is a symbol, and the tap turns the page.
  expect((await answers(reading, "img + img")).map(({ event }) => event)).toEqual(["left"]);
});

it("draws a tapped picture anew whose decoding would hold up the app's window", async () => {
  // The picture has a single pixel but is shown 99 pixels wide, which makes it large enough to be
  // tapped as a picture. It comes back as a JPEG, not in its own format.
  const reading = await open(4);
  await tap(reading, "img");
  expect((await reading.next("view-image")).imgSrc.slice(0, 23)).toBe("data:image/jpeg;base64,");
});

it("takes taps on a page that is a picture for its own, and shows the picture after a long press", async () => {
  const reading = await open(3);
  for (const [across, action] of [
    [0.1, "left"],
    [0.5, "center"],
    [0.9, "right"],
  ] as const) {
    expect(await answers(reading, "img", across)).toEqual([{ event: action }]);
  }
  await reading.page.mouse.move(200, 400);
  // The button stays down until the picture is reported, which makes this a long press. Letting go
  // afterwards must not count as a tap, so no message may follow.
  await reading.page.mouse.down();
  await reading.next("view-image");
  await reading.page.mouse.up();
  expect(await reading.settled()).toEqual([]);
});
