// No text of a book may be lost between its pages, and its styles must be kept.

import { strToU8 } from "fflate";
import { afterAll, beforeAll, expect, it } from "vitest";
import type { BookOpenOptions } from "../protocol";
import { Lab, type Reading } from "./browser";
import { type MadeBook, makeEpub, numberedText } from "./makeEpub";
import { makePng } from "./makePng";

let lab: Lab;
/** One page for all books, as when the user opens one after the other. */
let reading: Reading;
/**
 * Gives the staged books names that differ, so that no book is taken for an earlier one on the
 * shared page.
 */
let count = 0;

beforeAll(async () => {
  lab = await Lab.start();
  reading = await lab.openPage();
});
afterAll(() => lab.stop());

function open(book: MadeBook, css = "", options: Partial<BookOpenOptions> = {}) {
  return reading.open(lab.stage(`${count++}.epub`, makeEpub(book)), options, undefined, css);
}

const chapter = (body: string, css = "", name = "a.xhtml") => ({ name, body, head: `<style>${css}</style>` });
/**
 * More than one frame may exist, so the inline visibility picks the one on show. The locator is
 * made anew by each call, which keeps it right after another book or chapter is opened.
 */
const frame = () => reading.page.frameLocator("iframe[style*='visibility: visible']");
const styleOf = (selector: string, property: string) =>
  frame()
    .locator(selector)
    .evaluate((element, name) => getComputedStyle(element).getPropertyValue(name), property);

/** The text of all pages from the current one to the end of the book. */
async function readOn(): Promise<string[]> {
  // Reads before it turns, so the current page is included. The end is known by a turn that brings
  // no page-changed event, and the book is left on its last page.
  const pages: string[] = [];
  for (;;) {
    pages.push(await reading.visibleText());
    await reading.call("next");
    if (!(await reading.settled(0)).some(({ event }) => event === "page-changed")) return pages;
  }
}

const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="300" height="500"/>`;

it.each(["p.png", "p.svg"])(
  "counts the pages of pictures (%s) whose size the book's sheet leaves open",
  async (name) => {
    // The sheet leaves both sides to the picture, so the layout depends on a size that is known
    // only from the picture file itself.
    const css = "img{width:auto;height:auto;display:block}";
    const picture = `<img src="${name}"/>`;
    const { place } = await open({
      chapters: [
        chapter(`${picture.repeat(3)}<p>End</p>`, css),
        chapter(picture, css, "b.xhtml"),
        chapter("Last", "", "c.xhtml"),
      ],
      files: { "p.png": makePng(300, 500), "p.svg": drawing },
    });
    // The total covers the first chapter only: two pages with a picture alone and a third that
    // also holds "End". Reading on crosses into the next chapters, which add "" for the lone
    // picture and "Last".
    expect(place.progress.totalPage).toBe(3);
    expect((await readOn()).slice(0, 5)).toEqual(["", "", "End", "", "Last"]);
  },
);

it("leaves no blank page before a high picture", async () => {
  const body = '<figure><img src="p.png" style="height:2000px"/><figcaption>End</figcaption></figure>';
  const { place } = await open({ chapters: [chapter(body)], files: { "p.png": makePng(300, 900) } });
  // A picture pushed whole to the next page would leave an empty one in front and make the total
  // three.
  expect(place.progress.totalPage).toBe(2);
});

/**
 * The words are numbered w and a number, so a lost one shows up in a count of distinct words. The
 * 400 are for boxes that must run over several pages, the 30 for boxes that are merely too wide or
 * hidden.
 */
const words = numberedText(1, "w", 400);
const few = numberedText(1, "w", 30);
const appSheet =
  "table{width:100% !important;table-layout:fixed !important}td{word-break:break-word;overflow-wrap:anywhere;padding:12px 14px}";

// The last value of a case is its number of distinct words, for example 12 paragraphs of 20 words
// make 240. Where a paragraph may not stand inside the tested element, slice(3, -4) takes the <p>
// and </p> off the text.
it.each([
  ["a box that insists on its width", `<div style="min-width:900px">${few}</div>`, 30],
  ["a wide box in a line", `<span style="display:inline-block;width:700px">${few}</span>`, 30],
  ["words that may not wrap", `<p><span style="white-space:nowrap">${few.slice(3, -4)}</span></p>`, 30],
  ["a box that starts before the page", `<section style="margin-left:-90px">${few}</section>`, 30],
  ["a box to scroll in", `<section style="height:200px;overflow:auto">${words}</section>`, 400],
  ["a box higher than the page that does not break", `<div style="display:inline-block">${words}</div>`, 400],
  ["a long cell beside a short one", `<table><tr><td>${words}</td><td valign="top">x</td></tr></table>`, 400],
  [
    "a paragraph that is cut after some lines",
    `<p style="display:-webkit-box;-webkit-box-orient:vertical;-webkit-line-clamp:3;overflow:hidden">${words}</p>`,
    400,
  ],
  [
    "what is laid out only when it is near",
    numberedText(12).replaceAll("<p>", '<p style="content-visibility:auto">'),
    720,
  ],
  [
    "more boxes than fit beside each other",
    `<div style="display:flex">${numberedText(12, "w", 20)}</div>`,
    240,
  ],
  ["a list within many others", `${"<ul><li>".repeat(20)}${few}${"</li></ul>".repeat(20)}`, 30],
  ["what runs through the page", `<marquee>${few}</marquee>`, 30],
  [
    "lines that hang out of a vertical page",
    `<style>html{writing-mode:vertical-rl}</style><p style="text-indent:-9em">${few.slice(3, -4)}</p>`,
    30,
  ],
  ["what is folded away", `<details><summary>More</summary>${few}</details>`, 30],
  ["what is for readers without scripts", `<noscript>${few}</noscript>`, 30],
])("shows every word of %s", async (_, body, length) => {
  await open({ chapters: [chapter(`<p>Start</p>${body}`)] }, appSheet);
  // The pages are joined by a space so that the last word of one doesn't run into the first of the
  // next. "Start" doesn't match the pattern and isn't counted.
  const seen = (await readOn()).join(" ").match(/w\d+/g);
  // A set is used because a word may be seen on two pages, which is allowed; only a missing one
  // fails.
  expect(new Set(seen).size).toBe(length);
});

it("keeps numbers whole in the narrow cells of a table", async () => {
  // Six cells share the width equally under the fixed layout of appSheet and lose 28 pixels each
  // to padding, while its wrapping rules would let a number break anywhere.
  const cells = "<td>1,234,567</td>".repeat(6);
  await open({ chapters: [chapter(`<table><tr>${cells}</tr></table>`)] }, appSheet);
  const lines = await frame()
    .locator("td")
    .evaluateAll((all) =>
      all.map((cell) => {
        // A range around the text gives a rectangle per line of it, where the cell itself would
        // give just one box. A number broken in two would yield two entries, so [true] stands for
        // one line that ends in time.
        const range = cell.ownerDocument.createRange();
        range.selectNodeContents(cell);
        return [...range.getClientRects()].map(({ right }) => right <= 361);
      }),
    );
  expect(lines).toEqual(Array(6).fill([true]));
});

it("draws the brackets of a formula, and finds the words behind it", async () => {
  // The first mfenced relies on the defaults, which are round brackets and a comma. The second
  // names its own opening bracket and empties the rest, so neither a closing bracket nor a comma
  // may appear after "[ a b".
  const formula = `<mi>T</mi><mfenced><mi>x</mi><mi>y</mi></mfenced><mfenced open="[" close="" separators=""><mi>a</mi><mi>b</mi></mfenced>`;
  await open({
    chapters: [chapter(`<p><math xmlns="http://www.w3.org/1998/Math/MathML">${formula}</math> after</p>`)],
  });
  expect(await reading.visibleText()).toBe("T ( x , y ) [ a b after");
  // The brackets and commas are not in the text of the markup. If they shifted the positions of
  // what follows, the highlight would cover something other than exactly "after".
  await reading.call("highlightSearchNode", "after", "color:red");
  expect(await frame().locator(".pavrik-highlight-text").textContent()).toBe("after");
});

it("shows a drawn page whole, whichever size it names beside its box", async () => {
  // The named size is twice the view box. The rectangle ends at 500 + 100 = 600 and 700 + 100 =
  // 800 in box units, so drawing at the named size would put its corner at 1200 and 1600.
  const page = `<svg xmlns="http://www.w3.org/2000/svg" width="1200" height="1600" viewBox="0 0 600 800"><rect x="500" y="700" width="100" height="100"/></svg>`;
  await open({ isFixed: true, chapters: [{ name: "a.svg", body: "" }], files: { "a.svg": page } });
  const corner = await frame()
    .locator("rect")
    .evaluate((rect) => rect.getBoundingClientRect().toJSON());
  expect(corner).toMatchObject({ right: 600, bottom: 800 });
});

it("turns back and forth over the cuts of a long chapter without a blank page or a number out of order", async () => {
  // The empty paragraph and the line breaks behind the text add places where a page without any
  // text could arise.
  const part = (name: string, paragraphs: number, length: number) =>
    `<section><h2>${name}</h2>${numberedText(paragraphs, name, length)}<p/>\n</section>\n`;
  const body = part("a", 900, 12) + part("b", 20, 500) + part("c", 20, 500);
  await open({ chapters: [chapter(body, "h2{page-break-before:always}")] });
  // Starts at the very end, so that the cuts are crossed backwards, where the pages before the
  // current one have not been shown yet.
  await reading.call("goToPercentage", 1);
  let { progress } = await reading.next("page-changed");
  // The 1 only lets the loop begin. It ends on the page whose range starts at 0, the beginning of
  // the chapter.
  for (let start = 1; start > 0; ) {
    const turned = await reading.turn("prev");
    expect(turned.pageRange.end).toBeGreaterThan(turned.pageRange.start);
    // Equal numbers are accepted, but turning back must never raise the number.
    expect(turned.progress.currentPage).toBeLessThanOrEqual(progress.currentPage);
    ({ progress } = turned);
    ({ start } = turned.pageRange);
  }
  expect(progress.currentPage).toBe(1);
});

const arabic = "كان يا ما كان في قديم الزمان";

// The last two values are the side from which the book turns and the direction of its lines. They
// are independent: a direction in the package settles the side, while the letters settle the
// lines, so English stays ltr even in a book that turns from the right.
it.each([
  ["English in a package that turns from the right", { direction: "rtl" }, "Once upon a time", "rtl", "ltr"],
  ["English in a package called Hebrew", { language: "he" }, "Once upon a time", "rtl", "ltr"],
  ["Arabic in a package called English", {}, arabic, "rtl", "rtl"],
  ["Arabic in a package that turns from the left", { direction: "ltr" }, arabic, "ltr", "rtl"],
] as const)("turns and sets %s", async (_, facts, text, side, lines) => {
  const { book } = await open({ ...facts, chapters: [chapter(`<p>${text}</p>`)] });
  expect([book.direction, await styleOf("p", "direction")]).toEqual([side, lines]);
});

it("turns and sets an Arabic text file from the right, but not its English lines", async () => {
  // By the rule of directionOfLetters, the 44 Arabic letters count double against 6 Latin ones, so
  // the whole is rtl. The last line has no Arabic letter and is ltr by itself.
  const url = lab.stage("arabic.txt", strToU8(`${arabic}\n${arabic}\nThe end.`));
  const { book } = await reading.open(url, { format: "TXT" });
  const lines = [await styleOf("p:first-child", "direction"), await styleOf("p:last-child", "direction")];
  expect([book.direction, ...lines]).toEqual(["rtl", "rtl", "ltr"]);
});

it("keeps what a sheet says of drawings and of upright numbers, also where sheets import each other", async () => {
  const head = '<link rel="stylesheet" href="a.css"/><link rel="stylesheet" href="b%20b.css"/>';
  const body = `<b>12</b><i style="background:url(p.png)">x</i><svg xmlns="http://www.w3.org/2000/svg"><linearGradient id="g"/><rect/></svg>`;
  // The two sheets import each other, so following imports without remembering the visited files
  // would never end. The link writes the space in the name as %20, the import writes it plainly,
  // and both must find "b b.css".
  const files = {
    "a.css": '@import "b b.css"; rect{fill:url(#g)}',
    "b b.css": "@import url(a.css); b{-epub-text-combine:horizontal}",
    "p.png": makePng(2, 2),
  };
  await open({ chapters: [{ name: "a.xhtml", head, body }], files });
  // A reference to a gradient within the document must stay as it is, unlike the address of a
  // file, which becomes a blob address below.
  expect(await styleOf("rect", "fill")).toContain("#g");
  expect(await styleOf("b", "text-combine-upright")).toBe("all");
  expect(await styleOf("i", "background-image")).toContain("blob:");
});

it("shows what stands in for files and forms that it can't show, and labels that are pictures", async () => {
  const choice = `<epub:switch><epub:case required-namespace="http://a.example/chemistry">Formula</epub:case><epub:default>Water</epub:default></epub:switch>`;
  // Two fallbacks are chained here: the JSON chapter gives way to plain.xhtml, and the picture in
  // that page to p.png. The chapter's label has no text, so it comes from the alt of its picture.
  const { book } = await open({
    chapters: [{ name: "data.json", title: '<img src="p.png" alt="The data"/>', body: "" }],
    files: {
      "data.json": "{}",
      "plain.xhtml": `<html xmlns="http://www.w3.org/1999/xhtml" xmlns:epub="http://www.idpf.org/2007/ops"><body>${choice}<img src="p.psd"/></body></html>`,
      "p.psd": "8BPS",
      "p.png": makePng(20, 20),
    },
    fallbacks: { "data.json": "plain.xhtml", "p.psd": "p.png" },
  });
  expect(book.chapterList).toMatchObject([{ label: "The data", index: 0 }]);
  expect(await reading.visibleText()).toBe("Water");
  // The text can be on show before the picture has loaded, and naturalWidth is 0 until then, hence
  // the polling. A width of 20 proves that p.png took the place of the PSD.
  await expect
    .poll(() =>
      frame()
        .locator("img")
        .evaluate((img: HTMLImageElement) => img.naturalWidth),
    )
    .toBe(20);
});

it("shows a picture that is embedded as an object", async () => {
  await open({
    chapters: [chapter('<object data="p.svg" type="image/svg+xml"/>')],
    files: { "p.svg": drawing },
  });
  expect(
    await frame()
      .locator("img")
      .evaluate((img: HTMLImageElement) => img.naturalWidth),
  ).toBe(300);
});

it("sets lines of a readable length in a wide window, and turns its pages by the wheel", async () => {
  // The size stays with the shared page, which matters to a test added below this one.
  await reading.page.setViewportSize({ width: 1280, height: 800 });
  await open({ chapters: [chapter(numberedText(30))] });
  const box = await frame().locator("p").first().boundingBox();
  // The limit is 576 pixels, less than half of the window.
  expect(box?.width).toBeLessThan(32 * 18);
  expect(box?.y).toBeGreaterThan(40);
  // The wheel acts on what lies under the pointer, so the pointer must be over the page first.
  await reading.page.mouse.move(600, 400);
  for (const [distance, page] of [
    [100, 2],
    [-100, 1],
  ] as const) {
    await reading.page.mouse.wheel(0, distance);
    // Waiting for the event before the next wheel step keeps the two turns apart: down leads to
    // page 2, up back to page 1.
    expect((await reading.next("page-changed")).progress.currentPage).toBe(page);
  }
});
