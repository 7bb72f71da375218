// Settings for a whole book.

import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { afterAll, beforeAll, expect, it } from "vitest";
import { Lab, type Reading } from "./browser";
import { makeEpub, numberedText } from "./makeEpub";

/**
 * An ES module has no require of its own. This one is only used to resolve the path of a font
 * inside an installed package.
 */
const require = createRequire(import.meta.url);
let lab: Lab;

beforeAll(async () => {
  lab = await Lab.start();
});
afterAll(() => lab.stop());

/** A computed style of the first visible element that matches. */
function styleOf(reading: Reading, selector: string, property: string): Promise<string> {
  // The function runs in the browser and can't see variables of the test, so selector and property
  // travel as arguments.
  return reading.page.evaluate(
    ([wanted, name]) => {
      // Only the inline style is looked at. Frames without an inline visibility of "visible" are
      // passed over, even if they match the selector.
      const frame = [...document.querySelectorAll("iframe")].find(
        (each) => each.style.visibility === "visible",
      );
      const element = frame?.contentDocument?.querySelector(wanted ?? "");
      // The tests read "none" as "there is no such element". That works for the colours and
      // lengths asked for here, but would be ambiguous for a property like display, where "none"
      // is a real value.
      return element ? getComputedStyle(element).getPropertyValue(name ?? "") : "none";
    },
    [selector, property],
  );
}

// The same character has to be treated differently by word: 后 stays in 皇后 but becomes 後 in 后来, and
// 发 turns into 髮 or 發. A conversion by single characters would fail the first row. The last row
// mixes both scripts, so a conversion in either direction would change it.
it.each([
  ["Simplified To Traditional", "头发 发现 皇后 后来", "頭髮 發現 皇后 後來"],
  ["Traditional To Simplified", "頭髮 發現 皇后 後來", "头发 发现 皇后 后来"],
  ["Default", "頭髮 后来", "頭髮 后来"],
] as const)(
  "shows and finds text in the chosen Chinese script: %s",
  async (convertChinese, own, expected) => {
    const reading = await lab.openPage();
    const book = makeEpub({ chapters: [{ name: "a.xhtml", title: own, body: `<p>${own}</p>` }] });
    const opened = await reading.open(lab.stage("chinese.epub", book), { convertChinese });
    expect(await reading.visibleText()).toBe(expected);
    expect(opened.place.bookLocation.text).toBe(expected);
    expect(opened.book.chapterList[0]?.label).toBe(expected);
  },
);

it("colours program texts without changing them", async () => {
  const reading = await lab.openPage();
  // The program has a keyword, a string and a comment, but neither < nor &, so it can stand in the
  // XHTML below without escaping.
  const program = 'def add(a, b):\n    return "sum: " + str(a + b)  # both\n';
  const book = makeEpub({
    chapters: [{ name: "a.xhtml", body: `<p>return</p><pre><code>${program}</code></pre>` }],
  });
  const url = lab.stage("code.epub", book);
  const plain = await reading.open(url);
  expect(await styleOf(reading, "pre .hljs-keyword", "color")).toBe("none");
  const coloured = await reading.open(url, { codeHighlight: "python" });
  // An equal page range shows that the added colour elements didn't shift the layout.
  expect(coloured.place.pageRange).toEqual(plain.place.pageRange);
  const colour = await styleOf(reading, "pre .hljs-keyword", "color");
  // This also fails if neither element exists, since both sides would then be "none".
  expect(colour).not.toBe(await styleOf(reading, "pre .hljs-string", "color"));
  expect(await styleOf(reading, "p .hljs-keyword", "color")).toBe("none");
  // Blanks are removed before comparing, so this checks the characters of the code and their
  // order, not its indentation or line breaks.
  expect((await reading.visibleText()).replace(/\s+/g, "")).toContain('return"sum:"+str(a+b)#both');
});

it("sets a book in another layout, below what the app asks for", async () => {
  const reading = await lab.openPage();
  const head = "<style>p{text-indent:0;margin:1em 0} .x{text-indent:5px}</style>";
  const url = lab.stage(
    "layout.epub",
    makeEpub({ chapters: [{ name: "a.xhtml", head, body: '<p class="x">a</p>' }] }),
  );
  await reading.open(url);
  // The book's own class rule (5px) beats its rule for p (0), which gives the starting value for
  // the two steps below.
  expect(await styleOf(reading, "p", "text-indent")).toBe("5px");
  await reading.open(url, { bookLayout: "han" });
  // The layout wins even over the more specific class rule of the book, so 5px becomes 36px.
  expect(await styleOf(reading, "p", "text-indent")).toBe("36px");
  // The fourth argument is the app's style sheet. Its 7px has to beat the 36px of the layout,
  // which stays switched on; this fixes the order book, layout, app.
  await reading.open(url, { bookLayout: "han" }, undefined, "p{text-indent:7px !important}");
  expect(await styleOf(reading, "p", "text-indent")).toBe("7px");
});

it("has the reader's font, under its exact name, before a page is laid out", async () => {
  const reading = await lab.openPage();
  const file = require.resolve("@expo/vector-icons/build/vendor/react-native-vector-icons/Fonts/Feather.ttf");
  const font = lab.stage("My Font-1.ttf", readFileSync(file));
  // Two chapters of one word each, so that a single turn leads into the next chapter and thereby
  // into another frame.
  const chapters = ["a", "b"].map((name) => ({ name: `${name}.xhtml`, body: "<p>Words</p>" }));
  await reading.open(lab.stage("font.epub", makeEpub({ chapters })));
  await reading.call("setStyle", 'p{font-family:"My Font-1" !important}');
  await reading.call("displayFontUrl", "My Font-1", font);
  for (const name of ["first chapter", "next one, in another frame"]) {
    const faces = await reading.page.evaluate(() => {
      const frame = [...document.querySelectorAll("iframe")].find(
        (each) => each.style.visibility === "visible",
      );
      // A browser may report a family name with quotes around it if it contains blanks or digits,
      // hence their removal before the comparison.
      return [...(frame?.contentDocument?.fonts ?? [])].map(({ family, status }) => [
        family.replace(/"/g, ""),
        status,
      ]);
    });
    // The exact list is compared: a font that is registered twice, still loading or missing fails
    // as well.
    expect(faces, name).toEqual([["My Font-1", "loaded"]]);
    await reading.call("next");
    await reading.settled();
  }
});

it("numbers the pages of the whole book, and tells on which each chapter starts", async () => {
  const reading = await lab.openPage();
  const chapters = [4, 30, 12, 2].map((count, i) => ({
    name: `${i}.xhtml`,
    title: `${i}`,
    body: numberedText(count),
  }));
  const book = lab.stage("pages.epub", makeEpub({ chapters }));
  // Walks from the current chapter to the last, so the book must have just been opened at its
  // start. The result has one entry for each of the four chapters, taken on its first page.
  const beginnings = async () => {
    const seen = [await reading.call("getProgress")];
    for (let i = 1; i < chapters.length; i++) {
      await reading.call("nextChapter");
      seen.push(await reading.call("getProgress"));
    }
    return seen;
  };
  await reading.open(book);
  const totals = (await beginnings()).map(({ totalPage }) => totalPage);
  // A chapter starts one page after the sum of those before it. Totals of 2, 5, 3 and 1 would give
  // the starts 1, 3, 8 and 11.
  const starts = totals.map((_, i) => 1 + totals.slice(0, i).reduce((sum, pages) => sum + pages, 0));

  await reading.open(book, { isShowTotalPage: "yes" });
  const numbers = await beginnings();
  expect(numbers.map(({ currentPage }) => currentPage)).toEqual(starts);
  // With the option set, totalPage counts the whole book, while in the first walk it was the
  // length of one chapter.
  expect(numbers.at(-1)?.totalPage).toBe(totals.reduce((sum, pages) => sum + pages, 0));
  await reading.settled();
  // Each fitting message becomes one list of starts in chapter order. The extra brackets keep
  // flatMap from merging these lists, and a chapter without a page counts as 0.
  const told = reading.messages.flatMap((message) => {
    if (message.event !== "chapter-pages" || !("pages" in message)) return [];
    const pages = message.pages as Record<string, number>;
    return [chapters.map(({ name }) => pages[`OPS/${name}`] ?? 0)];
  });
  expect(told.at(-1)).toEqual(starts);
  // Before the other chapters were shown, their page counts had been estimated quite well.
  expect((told[0]?.[2] ?? 0) / (starts[2] ?? 1)).toBeCloseTo(1, 0);
});

it("tells the page of each contents entry within one document, once it was shown", async () => {
  const reading = await lab.openPage();
  const part = (id: string, count: number) => `<h2 id="${id}">${id}</h2>${numberedText(count)}`;
  const chapters = ["0", "1"].map((name) => ({
    name: `${name}.xhtml`,
    body: part("a", 12) + part("b", 20) + part("c", 9),
  }));
  const contents = Object.fromEntries(
    ["0.xhtml", "0.xhtml#b", "0.xhtml#c", "1.xhtml#a", "1.xhtml#b"].map((href) => [href, href]),
  );
  await reading.open(lab.stage("parts.epub", makeEpub({ chapters, contents })), { isShowTotalPage: "yes" });
  // Returns the pages from the latest message, or an empty object if none has come.
  const pages = async () => {
    await reading.settled();
    const last = reading.messages.filter((message) => message.event === "chapter-pages").at(-1);
    return last && "pages" in last ? (last.pages as Record<string, number>) : {};
  };
  const first = await pages();
  // The second document hasn't been shown yet. The page of its first heading is known, but the one
  // of #b, which lies further inside, is still missing.
  expect(Object.keys(first)).toEqual(["OPS/0.xhtml", "OPS/0.xhtml#b", "OPS/0.xhtml#c", "OPS/1.xhtml#a"]);
  for (const [href, page] of Object.entries(first)) {
    await reading.call("goToChapter", href.includes("/0.") ? 0 : 1, href, "");
    expect((await reading.call("getProgress")).currentPage, href).toBe(page);
  }
  // The last step of the loop showed the second document, so now its #b has a page too.
  expect(Object.keys(await pages())).toHaveLength(5);
});

// The widths belong to the margins 80, 0 and -10 in this order. On both windows, 80 takes 160px
// from the line, once for each side: 360 becomes 200, and 540 becomes 380. A negative margin lets
// the line fill the wide window up to 20px: 1280 gives 1260, not 560.
it.each([
  [400, [200, 360, 380]],
  [1280, [380, 540, 1260]],
])(
  "sets shorter lines for a larger page margin and longer ones for a smaller, %i px wide",
  async (width, expected) => {
    const url = lab.stage(
      "margin.epub",
      makeEpub({ chapters: [{ name: "a.xhtml", body: numberedText(5) }] }),
    );
    const widths = [];
    for (const margin of [80, 0, -10]) {
      // The margin is part of the page's address, so a new page is opened for each value.
      const reading = await lab.openPage({ width, query: `?mobileMargin=${margin}` });
      await reading.open(url);
      widths.push(Number.parseFloat(await styleOf(reading, "p", "width")));
    }
    expect(widths).toEqual(expected);
  },
);

it("tells how most paragraphs look, whatever stands between them", async () => {
  const reading = await lab.openPage();
  const head = "<style>p{font-size:20px;margin:7px 0 9px} .small{font-size:10px;margin:40px}</style>";
  // Seventy list items outnumber the paragraphs, and the first paragraph is an exception. Two of
  // three paragraphs have 20px, and their lower margin of 9px is also what remains when it
  // collapses with the upper 7px.
  const body = `<ul>${"<li>a</li>".repeat(70)}</ul><p class="small">b</p><p>c</p><p>d</p>`;
  const url = lab.stage("style.epub", makeEpub({ chapters: [{ name: "a.xhtml", head, body }] }));
  const { content } = await reading.open(url);
  expect(content.textStyle).toEqual({ fontSize: 20, letterSpacing: 0, paraSpacing: 9 });
});

it("colours the whole text if the app forces a colour on it, and else leaves it to the book", async () => {
  const reading = await lab.openPage();
  const head = "<style>p{color:#00f} em{color:#f00} td{color:#0f0}</style>";
  const body = "<p>a <em>b</em></p><table><tr><td>c</td></tr></table>";
  const url = lab.stage("colours.epub", makeEpub({ chapters: [{ name: "a.xhtml", head, body }] }));
  const colors = () => Promise.all(["p", "em", "td"].map((selector) => styleOf(reading, selector, "color")));
  await reading.open(url, {}, undefined, "p{color: black;}");
  // Without !important, the app's colour replaces the book's blue on p, while em and td keep their
  // own.
  expect(await colors()).toEqual(["rgb(0, 0, 0)", "rgb(255, 0, 0)", "rgb(0, 255, 0)"]);
  await reading.open(url, {}, undefined, "p{color: black !important;}");
  // With !important, the colour reaches even the table cell, which the selector p doesn't match.
  expect(await colors()).toEqual(Array(3).fill("rgb(0, 0, 0)"));
});
