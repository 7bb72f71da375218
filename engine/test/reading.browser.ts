// Turning pages, jumping to places, and the messages to the app.

import { randomBytes } from "node:crypto";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { engineErrorTexts } from "../protocol";
import { defaultOptions, Lab, type Reading } from "./browser";
import { makeEpub, numberedText } from "./makeEpub";

/**
 * The two books are staged once and shared. Tests open them in pages of their own, so no reading
 * state passes from one test to the next.
 */
let lab: Lab;
let book: string;
let longBook: string;

beforeAll(async () => {
  lab = await Lab.start();
  // The document in the middle is an aside: it takes up index 1 but is passed over when pages are
  // turned. That is why the second chapter has index "2" in the tests below. Twelve paragraphs of
  // 60 words number the words of a chapter from 0 to 719.
  book = lab.stage(
    "small.epub",
    makeEpub({
      chapters: [
        { name: "one.xhtml", title: "One", body: `<h1>One</h1>${numberedText(12, "a")}` },
        { name: "notes.xhtml", body: "<p>aside</p>", isAside: true },
        {
          name: "two.xhtml",
          title: "Two",
          body: `<h1 id="top">Two</h1>${numberedText(12, "b")}<h2 id="late">Late</h2><p>End.</p>`,
        },
      ],
    }),
  );
  // 500 paragraphs of 60 words in a single section, w0 to w29999, so the chapter offers no break
  // between larger parts.
  longBook = lab.stage(
    "long.epub",
    makeEpub({
      chapters: [{ name: "all.xhtml", title: "All", body: `<section>${numberedText(500)}</section>` }],
    }),
  );
});

afterAll(() => lab.stop());

/**
 * Gives NaN for a text without digits, which fails any comparison of closeness.
 */
const firstNumber = (text: string) => Number(text.match(/\d+/)?.[0]);

/**
 * Collects the text of the pages up to and including the first that meets the condition. The limit
 * of 200 ends a run that gets nowhere; the list then lacks its end and the caller's check fails.
 */
async function pagesTo(reading: Reading, end: (text: string) => boolean): Promise<string[]> {
  const pages = [await reading.visibleText()];
  while (!end(pages.at(-1) ?? "") && pages.length < 200) {
    await reading.turn("next");
    pages.push(await reading.visibleText());
  }
  return pages;
}

it.each(["horizontal", "vertical"] as const)(
  "names the page that it turned to while the turn still slides (%s)",
  async (textOrientation) => {
    const reading = await lab.openPage();
    await reading.open(book, { textOrientation, animation: "sliding" });
    // The second turn is asked for without waiting for the first. The message of the second is
    // compared with the page that stands there once the slide has ended.
    await reading.call("next");
    await reading.call("next");
    await reading.next("page-changed");
    const { bookLocation } = await reading.next("page-changed");
    await reading.settled(400);
    const [first] = (await reading.visibleText()).split(" ");
    expect(bookLocation.text.split(" ")[0]).toBe(first);
  },
);

describe.each([
  { name: "single page", options: { readerMode: "single" }, width: 400 },
  { name: "double page", options: { readerMode: "double" }, width: 1000 },
  { name: "vertical", options: { textOrientation: "vertical" }, width: 400 },
] as const)("$name", ({ options, width }) => {
  it("shows every word once, in order, through both chapters and back", async () => {
    const reading = await lab.openPage({ width });
    await reading.open(book, options);
    const pages = await pagesTo(reading, (text) => text.includes("End."));
    const words = pages.join(" ").split(/\s+/);
    // a0 to a719 and then b0 to b719. Equality with this list rules out lost, doubled and swapped
    // words at the page breaks.
    const expected = ["a", "b"].flatMap((letter) => Array.from({ length: 720 }, (_, i) => `${letter}${i}`));
    expect(words.filter((word) => /^[ab]\d+$/.test(word))).toEqual(expected);
    expect(words).not.toContain("aside");

    // Starts with the last page and puts each earlier one in front, so the list is in reading
    // order again. Equal lists mean that going back breaks the pages at the same words.
    const back = [pages.at(-1)];
    for (let i = 1; i < pages.length; i++) {
      await reading.turn("prev");
      back.unshift(await reading.visibleText());
    }
    expect(back).toEqual(pages);
  });
});

it("posts nothing before the first position, then one message of each kind a move", async () => {
  const reading = await lab.openPage();
  await reading.open(book);
  const events = () => reading.messages.map((message) => message.event);
  // The complete list in its order: the chapter is announced before the position in it.
  expect(events()).toEqual(["user-agent", "script-loaded", "book-inited", "content-loaded", "page-changed"]);

  await reading.call("next");
  expect((await reading.settled()).map((message) => message.event)).toEqual(["page-changed"]);
  await reading.call("nextChapter");
  expect((await reading.settled()).map((message) => message.event)).toEqual([
    "content-loaded",
    "page-changed",
  ]);
  // A new style lays the text out again but is no move, so the app must hear nothing.
  await reading.call("setStyle", "p{font-size:30px}");
  expect(await reading.settled()).toEqual([]);
});

it("keeps the chosen place through changes of size and gives the old page back", async () => {
  const reading = await lab.openPage();
  await reading.open(book);
  for (let i = 0; i < 3; i++) await reading.turn("next");
  const { bookLocation } = await reading.turn("next");
  const before = await reading.visibleText();
  const word = before.split(" ")[0] ?? "";

  // The same stored place is used for all three sizes and has to come back unchanged. If it were
  // replaced by the first word of the new page, it would drift with every change.
  for (const size of [31, 13, 24]) {
    await reading.call("setStyle", `p{font-size:${size}px}`);
    await reading.call("goToPosition", JSON.stringify(bookLocation));
    expect((await reading.next("page-changed")).bookLocation).toEqual(bookLocation);
    expect((await reading.visibleText()).split(" ")).toContain(word);
  }
  // With the first style back, the page has to break where it did before, not start at the chosen
  // word of another size.
  await reading.call("setStyle", "");
  expect(await reading.visibleText()).toBe(before);
});

it("keeps a place that comes back as the other reader's notation, and dates a jump", async () => {
  const reading = await lab.openPage();
  const saved = { ...(await reading.open(book)).place.bookLocation };
  await reading.turn("next");
  const { bookLocation } = await reading.turn("next");
  // The early timestamp serves as a mark: if it comes back, the place was kept as it was, and if
  // it is larger, the place was dated anew.
  const old = { ...bookLocation, timestamp: 1_000 };
  await reading.open(book, { bookLocation: old }, old);
  await reading.call("setStyle", "p{font-size:25px}");
  // The path alone says less than the stored place, yet the whole of it must come back, cfi and
  // timestamp included, although the larger letters have moved the page breaks.
  await reading.call("goToXpath", old.xpath ?? "");
  expect((await reading.next("page-changed")).bookLocation).toEqual(old);
  await reading.call("goToPosition", JSON.stringify({ ...saved, timestamp: 1_000 }));
  expect((await reading.next("page-changed")).bookLocation.timestamp).toBeGreaterThan(1_000_000);
});

it("finds a saved place by its identifier, its text or its share of the book", async () => {
  const reading = await lab.openPage();
  await reading.open(book);
  await reading.call("goToPercentage", 0.7);
  const { bookLocation } = await reading.next("page-changed");
  const page = await reading.visibleText();
  const { cfi, xpath = "", chapterDocIndex, count, text, percentage } = bookLocation;
  expect(Number(percentage)).toBeCloseTo(0.7, 2);
  // Each row leaves out what the rows before it relied on, down to the bare percentage. The third
  // also gives the index as a number and not as a string.
  for (const named of [
    { cfi },
    { chapterDocIndex, count, text },
    { chapterDocIndex: Number(chapterDocIndex), text },
    { percentage },
  ]) {
    // Leaves the page first, so that a jump that did nothing would be noticed.
    await reading.call("prevChapter");
    await reading.call("goToPosition", JSON.stringify(named));
    await reading.settled();
    expect(await reading.visibleText()).toBe(page);
  }
  await reading.call("goToChapterDocIndex", 0);
  await reading.call("goToXpath", xpath);
  await reading.settled();
  expect(await reading.visibleText()).toBe(page);
});

it.each([
  ["/body/section[3]/p", {}, "0"],
  ["/body/DocFragment[0]/body", { xpath: "/body/DocFragment[0]/body" }, "0"],
  ["/body/DocFragment[99]/body", { xpath: "/body/DocFragment[99]/body", percentage: "0.99" }, "2"],
  ["", { chapterDocIndex: "1" }, "1"],
])("shows the best place it knows when the path '%s' leads nowhere", async (xpath, bookLocation, index) => {
  const reading = await lab.openPage();
  const options = JSON.stringify({ ...defaultOptions, bookLocation });
  // Starts the book without choosing a place, so the path below makes the first jump and has to
  // fall back on the location in the options.
  await reading.page.evaluate(`Pavrik.BookHelper.initMobileBook("${book}", ${options})`);
  await reading.next("book-inited");
  await reading.call("goToXpath", xpath);
  expect((await reading.next("page-changed")).bookLocation.chapterDocIndex).toBe(index);
  expect(await reading.visibleText()).not.toBe("");

  await reading.call("goToPercentage", 0.3);
  const here = (await reading.next("page-changed")).bookLocation;
  // Once a place is shown, a path that leads nowhere keeps that place and no longer goes by the
  // options.
  await reading.call("goToXpath", "nowhere");
  expect((await reading.next("page-changed")).bookLocation.cfi).toBe(here.cfi);
});

it("tells what the page holds in a lower window, and leaves the place as it was", async () => {
  const reading = await lab.openPage();
  await reading.open(book);
  await reading.turn("next");
  const before = await reading.turn("next");
  // Less fits into the lower window, so the range must end earlier, but it still has to hold the
  // start of the old page.
  await reading.page.setViewportSize({ width: 400, height: 450 });
  const { bookLocation, pageRange } = await reading.next("page-changed");
  expect(bookLocation).toEqual(before.bookLocation);
  expect(pageRange.start).toBeLessThanOrEqual(before.pageRange.start);
  expect(pageRange.end).toBeGreaterThan(before.pageRange.start);
  expect(pageRange.end).toBeLessThan(before.pageRange.end);
});

it("goes to contents entries with their anchors and ignores documents that are not there", async () => {
  const reading = await lab.openPage();
  await reading.open(book);
  await reading.call("goToChapter", 2, "OPS/two.xhtml#late", "Late");
  const { bookLocation } = await reading.next("page-changed");
  // The anchor has no entry in the contents, so the title is that of the chapter, while the text
  // starts at the anchor's heading.
  expect(bookLocation).toMatchObject({
    chapterDocIndex: "2",
    chapterTitle: "Two",
    percentage: "1",
    text: "Late End.",
  });
  // Neither an index beyond the book nor a turn on its last page may post anything.
  await reading.call("goToChapterDocIndex", 99);
  await reading.call("next");
  expect(await reading.settled()).toEqual([]);
});

it("lays a long chapter out in pieces without losing words or pages", async () => {
  const reading = await lab.openPage({ width: 600, height: 900 });
  const { place } = await reading.open(longBook);
  expect(place.progress.currentPage).toBe(1);
  let last = -1;
  let page = 0;
  // The first round uses the place from opening, each later one the message of its turn. As last
  // starts at -1, the first page has to begin with w0; if a page ends with w150, the next must
  // begin with w151.
  for (let message = place; ; message = await reading.turn("next")) {
    const numbers = [...(await reading.visibleText()).matchAll(/w(\d+)/g)].map((match) => Number(match[1]));
    expect(numbers[0]).toBe(last + 1);
    last = numbers.at(-1) ?? 0;
    expect(message.progress.currentPage).toBe(++page);
    if (message.bookLocation.percentage === "1") {
      // The total may still be an estimate on the way, but on the last page it has to equal the
      // pages counted.
      expect(message.progress.totalPage).toBe(page);
      break;
    }
  }
  expect(last).toBe(500 * 60 - 1);

  await reading.call("goToPercentage", 0.5);
  const middle = await reading.next("page-changed");
  // One digit of closeness allows less than 0.05 either way, so the word has to lie between 13500
  // and 16500.
  expect(firstNumber(middle.bookLocation.text) / 30_000).toBeCloseTo(0.5, 1);
  expect(middle.progress.currentPage / middle.progress.totalPage).toBeCloseTo(0.5, 1);
});

it("turns into a chapter that could not be fetched at first", async () => {
  // Random bytes hardly shrink in the archive, so the chapter stays too large to be fetched along
  // with the ends of the file.
  const far = `<p>Far</p><!--${randomBytes(400_000).toString("base64")}-->`;
  const chapters = [
    { name: "one.xhtml", body: "<p>One</p>" },
    { name: "far.xhtml", body: far },
  ];
  const address = lab.stage("far.epub", makeEpub({ chapters }));
  const reading = await lab.openPage();
  let isServed = false;
  await reading.page.route(address, (route) => {
    // Matches ranges such as "bytes=0-99" and "bytes=-99", the start and the end of the file. They
    // are let through so that the book can open, and other reads fail until the flag is set.
    const isEnd = /=(0|)-/.test(route.request().headers().range ?? "");
    return isServed || isEnd ? route.continue() : route.abort();
  });
  await reading.open(address);
  await expect(reading.turn("next")).rejects.toThrow(engineErrorTexts.notFound);
  isServed = true;
  // The failed fetch must not be remembered: the same turn is tried again and now succeeds.
  expect((await reading.turn("next")).bookLocation.text).toBe("Far");
});

it("names a place for the other reader also in a chapter with crossed tags", async () => {
  const chapters = [{ name: "one.xhtml", body: "<p>One <b>bold</p><p>Two</b> three</p>" }];
  const reading = await lab.openPage();
  const { place } = await reading.open(lab.stage("crossed.epub", makeEpub({ chapters })));
  // DocFragment counts from 1, unlike chapterDocIndex, which counts from 0.
  expect(place.bookLocation.xpath).toBe("/body/DocFragment[1]/body/p[1]/text().0");
});

it("takes a heading of the contents that leads nowhere for the first entry below it", async () => {
  const reading = await lab.openPage();
  const entry = (inner: string) => `<ol><li>${inner}</li></ol>`;
  // "Part" is a plain label without a link, and its list holds the one entry that leads somewhere.
  const list = entry(`<span>Part</span>${entry('<a href="a.xhtml#late">Late</a>')}`);
  const nav = `<html xmlns="http://www.w3.org/1999/xhtml" xmlns:epub="http://www.idpf.org/2007/ops"><body><nav epub:type="toc">${list}</nav></body></html>`;
  const chapters = [{ name: "a.xhtml", body: `${numberedText(30)}<h2 id="late">Late</h2>` }];
  const { book } = await reading.open(
    lab.stage("parts.epub", makeEpub({ chapters, files: { "nav.xhtml": nav } })),
  );
  const [part] = book.chapterList;
  // The entry for "Part" has to carry the target of "Late", so going to it ends at the heading
  // behind the 30 paragraphs.
  await reading.call("goToChapter", part?.index ?? -1, part?.href ?? "", part?.label ?? "");
  expect((await reading.next("page-changed")).bookLocation.chapterTitle).toBe("Late");
});
