// Layout errors that must not occur: overflow, jumps, and lines cut in half.

import { strFromU8, strToU8, unzipSync, zipSync } from "fflate";
import { afterAll, beforeAll, expect, it } from "vitest";
import { Lab, type Reading } from "./browser";
import { makeEpub, numberedText } from "./makeEpub";
import { makePng } from "./makePng";

/**
 * Set by beforeAll, so it can be used inside the tests but not in the tables of it.each, which are
 * read before any test runs.
 */
let lab: Lab;

beforeAll(async () => {
  lab = await Lab.start();
});
afterAll(() => lab.stop());

/**
 * One fragment of an element, not the element as a whole: a paragraph broken over two pages gives
 * two of these. Pages count from 0. Left and right are measured from the left edge of that page,
 * top and bottom from the top of the frame's view.
 */
interface Box {
  name: string;
  page: number;
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** Bounding boxes of elements in the visible frame, relative to the corner of their page. */
function boxes(reading: Reading, selector: string): Promise<Box[]> {
  // This function runs in the browser, where nothing of this module exists, so the selector is
  // handed over as an argument and the boxes come back as plain data.
  return reading.page.evaluate((wanted) => {
    const frame = [...document.querySelectorAll("iframe")].find(
      (each) => each.style.visibility === "visible",
    );
    const doc = frame?.contentDocument;
    // Without a visible frame the list is empty, and an empty list also passes a check that
    // nothing is out of place. Hence a test for misplaced boxes has to check their number too.
    if (!frame || !doc) return [];
    // Pages lie side by side with a gap of 60 pixels. In a frame 360 wide, page 1 starts at 420
    // and page 2 at 840.
    const step = frame.clientWidth + 60;
    return [...doc.querySelectorAll(wanted)].flatMap((element) =>
      [...element.getClientRects()].map((rect) => {
        // Client rectangles move when the frame is scrolled. Adding the offset gives a position
        // within the chapter that is the same whichever page is shown.
        const left = rect.left + (frame.contentWindow?.scrollX ?? 0);
        // The 5 pixels of slack keep a box that sticks out a little to the left on its own page.
        // With a step of 420, a box at 418 gives 423 / 420, so page 1 and a left of -2; without
        // the slack it would be at 418 on page 0.
        const page = Math.floor((left + 5) / step);
        const at = left - page * step;
        return {
          name: element.localName,
          page,
          left: at,
          right: at + rect.width,
          top: rect.top,
          bottom: rect.bottom,
        };
      }),
    );
  }, selector);
}

it("keeps a side bar beside the text when pages are turned", async () => {
  const reading = await lab.openPage();
  // A sticky box follows the scroll position, so its fragments could leave their pages once a page
  // is turned. That is why the test turns before it measures.
  const sticky = "position:sticky;top:0;left:0;flex:0 0 100px";
  const body = `<div style="display:flex"><div id="bar" style="${sticky}">${numberedText(3)}</div><div>${numberedText(9)}</div></div>`;
  await reading.open(lab.stage("bar.epub", makeEpub({ chapters: [{ name: "a.xhtml", body }] })));
  await reading.turn("next");
  const bar = await boxes(reading, "#bar");
  // The bar is stretched to the height of the nine paragraphs beside it and so is cut into one
  // fragment for each page. More than two must exist, and each has to begin at the left edge of
  // its page.
  expect(bar.length).toBeGreaterThan(2);
  expect(bar.filter(({ left }) => Math.abs(left) > 1)).toEqual([]);
});

it("keeps wide and tall things on their page", async () => {
  const reading = await lab.openPage();
  // 300 letters without a space offer no place for a line break, so they fit on the page only if
  // the word itself may be broken.
  const long = "x".repeat(300);
  const cells = Array.from({ length: 9 }, (_, i) => `<td>${"cell".repeat(5)}${i}</td>`).join("");
  const body = `${numberedText(3)}<p><img src="wide.png"/></p>${numberedText(2)}<div style="padding:0 40px"><img src="tall.png" width="900"/></div>
    <table><tr>${cells}</tr></table><pre>${long}\n${long}</pre><p>${long}</p>
    <p><math xmlns="http://www.w3.org/1998/Math/MathML"><mrow>${"<mi>x</mi><mo>+</mo>".repeat(60)}</mrow></math></p>
    <div style="width:1200px"><p>wide box</p></div><p>End</p>`;
  const files = { "wide.png": makePng(1500, 300), "tall.png": makePng(300, 3000) };
  // The third argument is the place to start from, left out here; the fourth is the app's own
  // style sheet, which applies on top of the book's.
  await reading.open(
    lab.stage("wide.epub", makeEpub({ chapters: [{ name: "a.xhtml", body }], files })),
    {},
    undefined,
    [
      "table{width:100% !important;table-layout:fixed !important}td{overflow-wrap:anywhere}",
      "pre{white-space:pre-wrap !important;overflow-wrap:anywhere}p{word-wrap:break-word}",
    ].join(""),
  );
  const all = await boxes(reading, "img, table, pre, p, math, td");
  expect(all.length).toBeGreaterThan(20);
  // The page's content area runs from 0 to 360 across and from 8 to 752 down. One pixel more is
  // allowed on each side for rounding.
  const outside = all.filter((box) => box.left < -1 || box.right > 361 || box.top < 7 || box.bottom > 753);
  expect(outside).toEqual([]);
});

it("leaves no page blank beside a table's row that is as high as the page", async () => {
  const reading = await lab.openPage();
  const lines = `<p>${"<i>one</i><br/>".repeat(30)}</p>`;
  // Collected over all paddings and compared once at the end, so that a failure lists every blank
  // page together with the padding that caused it.
  const blank = [];
  // The lines take 720 of the page's 744 pixels.
  for (const padding of [8, 12, 14, 16, 24]) {
    // Thirty lines of 24 pixels make 720. A padding of 8 gives a row of 736, which fits into 744;
    // 12 gives exactly 744; 14, 16 and 24 give 748, 752 and 768, which are too high. The cases
    // thus lie on both sides of the limit.
    const style = `<style>table{margin:22px 0;border-collapse:collapse}td{padding:${padding}px}p{line-height:24px;margin:0}</style>`;
    const body = `${style}<table>${`<tr><td>${lines}</td><td>x</td></tr>`.repeat(3)}</table>`;
    const book = makeEpub({ chapters: [{ name: "a.xhtml", body }] });
    await reading.open(lab.stage(`rows${padding}.epub`, book));
    // A page counts as filled if at least one of the short words stands on it. The cell with the x
    // doesn't count, nor does an empty piece of the table's border.
    const filled = new Set((await boxes(reading, "i")).map(({ page }) => page));
    // Pages are checked up to the last one that holds a piece of the table, so a blank page in
    // front of the table or between two rows is found as well.
    const last = Math.max(...(await boxes(reading, "table")).map(({ page }) => page));
    for (let page = 0; page <= last; page++)
      if (!filled.has(page)) blank.push(`padding of ${padding}, page ${page}`);
  }
  expect(blank).toEqual([]);
});

it("keeps lines that hang into their margin on the page when the app takes the margin away", async () => {
  const reading = await lab.openPage();
  // The indent cancels the margin, so the first line begins at the page's edge and the others 2em
  // further in. If the margin shrinks to 1px and the indent stays, the first words lie almost 2em
  // outside the page.
  const head = "<style>p{margin-left:2em;text-indent:-2em}</style>";
  const url = lab.stage(
    "hanging.epub",
    makeEpub({ chapters: [{ name: "a.xhtml", head, body: numberedText(1) }] }),
  );
  await reading.open(url, {}, undefined, "p{margin-left:1px !important}");
  expect(await reading.visibleText()).toContain("w0 w1 ");
});

it("wraps what its book wants in one line, however long", async () => {
  const reading = await lab.openPage();
  const words = "some words that go on and on ".repeat(5);
  const cells = Array.from({ length: 7 }, (_, i) => `<th>Previewer${i}</th>`).join("");
  const body = `<table><tr>${cells}</tr></table><table><tr><td>${words}</td></tr></table><p>${words}</p><pre>${words}</pre>`;
  // The book forbids line breaks in cells and paragraphs, and a pre element has none by default.
  // The 145 characters of the words are far too long for one line of 360 pixels.
  const head = "<style>td,p{white-space:nowrap}</style>";
  await reading.open(lab.stage("nowrap.epub", makeEpub({ chapters: [{ name: "a.xhtml", head, body }] })));
  const all = await boxes(reading, "th, td, p, pre");
  // Seven headings, one cell, one paragraph and one pre make ten elements, so at least ten boxes
  // are expected.
  expect(all.length).toBeGreaterThan(9);
  expect(all.filter((box) => box.right > 361 || box.page > 0)).toEqual([]);
  // The boxes alone don't prove that the text wraps, because text can run out of an element that
  // is itself narrow enough. The scroll width includes such text; one pixel is allowed for
  // rounding.
  const overflowing = await reading.page.evaluate(
    () =>
      [...document.querySelectorAll("iframe")].flatMap((frame) =>
        [...(frame.contentDocument?.querySelectorAll("p, td, pre") ?? [])].filter(
          (element) => element.scrollWidth > element.clientWidth + 1,
        ),
      ).length,
  );
  expect(overflowing).toBe(0);
});

it("gives a cover the whole page, one page only", async () => {
  const reading = await lab.openPage();
  const book = makeEpub({
    chapters: [
      { name: "cover.xhtml", body: '<div style="margin:3em"><p><img src="cover.png"/></p></div>' },
      { name: "one.xhtml", body: numberedText(3) },
    ],
    files: { "cover.png": makePng(600, 900) },
  });
  const { place } = await reading.open(lab.stage("cover.epub", book));
  expect(place.progress).toEqual({ currentPage: 1, totalPage: 1 });
  const [cover] = await boxes(reading, "img");
  // The picture's box covers the full 360 by 744 pixels, although its shape of 2 to 3 would give
  // only 360 by 540. What is checked is the box of the element, not the shape of what is drawn in
  // it.
  expect(cover).toMatchObject({ page: 0, left: 0, right: 360, top: 8, bottom: 752 });
});

it("does not move the text when pictures are decoded", async () => {
  const reading = await lab.openPage();
  const pictures = Array.from(
    { length: 8 },
    () => `<p><img src="p.png" style="width:60%"/></p>${numberedText(1)}`,
  ).join("");
  const book = makeEpub({
    chapters: [{ name: "a.xhtml", body: pictures }],
    files: { "p.png": makePng(1200, 800) },
  });
  await reading.open(lab.stage("pictures.epub", book));
  const before = await boxes(reading, "p");
  await reading.settled(500);
  // Equal lists mean that no paragraph has changed its page, its position or the number of its
  // fragments.
  expect(await boxes(reading, "p")).toEqual(before);
});

it("turns from the start of a chapter to the last page of the one before", async () => {
  const reading = await lab.openPage();
  const chapters = ["a", "b"].map((letter) => ({ name: `${letter}.xhtml`, body: numberedText(20, letter) }));
  await reading.open(lab.stage("back.epub", makeEpub({ chapters })));
  await reading.call("nextChapter");
  // The turn back has to start from the first page of the second chapter, so the test waits until
  // the change of chapter has been reported.
  await reading.next("page-changed");
  const { progress } = await reading.turn("prev");
  expect(progress.currentPage).toBe(progress.totalPage);
  // Twenty paragraphs of 60 words run from a0 to a1199, so this is the last word of the first
  // chapter.
  expect(await reading.visibleText()).toContain("a1199");
});

it("starts a chapter with its heading, not with the page number of a printed edition alone", async () => {
  const reading = await lab.openPage();
  const body = `<div><span epub:type="pagebreak">169</span></div><h2>Heading</h2>${numberedText(1)}<h2>Second</h2>`;
  // Taken literally, this rule leaves the 169 alone on a first page and makes three pages. The
  // break before the first heading has to go, while the one before the second must stay, which
  // gives two.
  const head = "<style>h2{page-break-before:always}</style>";
  const url = lab.stage("numbers.epub", makeEpub({ chapters: [{ name: "a.xhtml", head, body }] }));
  const { place } = await reading.open(url);
  expect(await reading.visibleText()).toContain("169 Heading w0");
  expect(place.progress.totalPage).toBe(2);
});

it("turns past chapters that show nothing", async () => {
  const reading = await lab.openPage();
  const menu = '<nav style="position:absolute;left:-1000px;width:300px">Menu</nav>';
  // The four chapters in the middle show nothing for different reasons: a hidden element, one
  // placed outside the page, a space, and an empty body. One turn has to pass all four, in both
  // directions.
  const bodies = ["<p>First</p>", '<nav hidden="">Hidden</nav>', menu, "<div> </div>", "", "<p>Last</p>"];
  const chapters = bodies.map((body, i) => ({ name: `${i}.xhtml`, body }));
  await reading.open(lab.stage("hidden.epub", makeEpub({ chapters })));
  await reading.turn("next");
  expect(await reading.visibleText()).toBe("Last");
  await reading.turn("prev");
  expect(await reading.visibleText()).toBe("First");
});

it("hides notes in a text, but not in a chapter of notes", async () => {
  const reading = await lab.openPage();
  const note = (text: string) => `<aside epub:type="footnote"><p>${text}</p></aside>`;
  const chapters = [
    { name: "a.xhtml", body: `<p>Text</p>${note("hidden")}` },
    { name: "notes.xhtml", body: `<section>${note("first")}${note("second")}</section>` },
  ];
  await reading.open(lab.stage("notes.epub", makeEpub({ chapters })));
  expect(await reading.visibleText()).toBe("Text");
  await reading.turn("next");
  expect(await reading.visibleText()).toBe("first second");
});

// Each row gives a name, the book's language, the head of its second chapter, the reader's options
// and the expected direction. Vertical text and Hebrew run from the right, and an option can
// reverse the result either way.
it.each([
  ["vertical text", "ja", "<style>html{-epub-writing-mode:vertical-rl}</style>", {}, "rtl"],
  [
    "the same, set in lines",
    "ja",
    "<style>html{writing-mode:vertical-rl}</style>",
    { textOrientation: "horizontal" },
    "ltr",
  ],
  ["Hebrew", "he", "", {}, "rtl"],
  ["Hebrew, turned the other way", "he", "", { revertDirection: "yes" }, "ltr"],
  ["English", "en", "", {}, "ltr"],
  ["English, set in columns", "en", "", { textOrientation: "vertical" }, "rtl"],
] as const)(
  "tells the side of the next page from the start: %s",
  async (_, language, head, options, direction) => {
    const reading = await lab.openPage();
    // The chapter that opens first carries no style of its own, so the direction must be known
    // before the chapter that sets the vertical text is shown.
    const chapters = [
      { name: "cover.xhtml", body: "<p>Cover</p>" },
      { name: "a.xhtml", head, body: numberedText(20) },
    ];
    const url = lab.stage("side.epub", makeEpub({ language, chapters }));
    const { book } = await reading.open(url, options);
    expect(book.direction).toBe(direction);
    await reading.call("addTouchEvent", "yes", {
      touchControlA: "left",
      touchControlB: "center",
      touchControlC: "right",
    });
    // Waiting here keeps messages about the opening out of the list that is checked after the
    // click.
    await reading.settled();
    // The click lands near the left edge. In a book that runs from the right, this side is
    // reported as "right", so the app can treat the same message alike in both kinds of book.
    await reading.page.mouse.click(20, 500);
    expect((await reading.settled()).map((message) => message.event)).toEqual([
      direction === "rtl" ? "right" : "left",
    ]);
  },
);

// The second column is the direction stated in the package, the third the element that gets a dir
// attribute. A single quotation from the right must not turn the whole book, but its body or its
// paragraphs do.
it.each([
  ["its pages", undefined, "body", "rtl"],
  ["its pages and its package", "rtl", "body", "rtl"],
  ["its paragraphs and its package", "rtl", "p", "rtl"],
  ["only one quotation", undefined, "q", "ltr"],
] as const)(
  "finds the side of a book called English where %s run from the right",
  async (_, direction, tag, side) => {
    const made = makeEpub({
      direction,
      chapters: [{ name: "a.xhtml", body: `<q>Said</q>${numberedText(20)}` }],
    });
    // The finished book is unpacked, the attribute is put into its markup, and the book is packed
    // again. Only tags without attributes match.
    const files = unzipSync(made);
    const markup = strFromU8(files["OPS/a.xhtml"] ?? new Uint8Array()).replaceAll(
      `<${tag}>`,
      `<${tag} dir="rtl">`,
    );
    const reading = await lab.openPage();
    const { book } = await reading.open(
      lab.stage("dir.epub", zipSync({ ...files, "OPS/a.xhtml": strToU8(markup) })),
    );
    expect(book.direction).toBe(side);
  },
);

it.each(["single", "double", "scroll"] as const)(
  "keeps the shape of a drawn cover: %s",
  async (readerMode) => {
    const drawn = (size: string, content: string) =>
      `<div><svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" ${size} viewBox="0 0 300 400" preserveAspectRatio="none">${content}</svg></div>`;
    const image = '<image width="300" height="400" xlink:href="a.svg"/>';
    const cover = drawn('width="100%" height="100%"', image);
    // A line drawn in the same way depends on being stretched: it should fill the width at a
    // height of 4. This guards against a rule for covers that reshapes every such drawing.
    const line = drawn('width="100%" height="4"', '<rect width="300" height="400"/>');
    const chapters = [cover, `<p>Text</p>${cover}${line}`].map((body, i) => ({ name: `${i}.xhtml`, body }));
    const files = { "a.svg": `<svg xmlns="http://www.w3.org/2000/svg" width="300" height="400"/>` };
    const reading = await lab.openPage({ width: 500, height: 600 });
    await reading.open(lab.stage("cover.epub", makeEpub({ chapters, files })), { readerMode });
    const shapeOf = async (selector: string) => {
      // If nothing matches, the zeros give 0 / 0, which is NaN and fails each of the comparisons
      // below. Only differences are used, so it doesn't matter to which page a box is assigned.
      const [{ left, right, top, bottom } = { left: 0, right: 0, top: 0, bottom: 0 }] = await boxes(
        reading,
        selector,
      );
      return (right - left) / (bottom - top);
    };
    expect(await shapeOf("image")).toBeCloseTo(3 / 4, 1);
    await reading.call("goToChapterDocIndex", 1);
    await reading.next("page-changed");
    expect(await shapeOf("image")).toBeCloseTo(3 / 4, 1);
    expect(await shapeOf("rect")).toBeGreaterThan(20);
  },
);

it("shows what stands in for players and objects, and finds the words behind it", async () => {
  // The outer object can't be shown, so the words inside the inner one stand in for it. A player
  // without controls and a closed dialog show nothing, and their words must not appear.
  const body = `<p>Before</p><object data="a.swf"><param name="a" value="b"/><object data="a.svg"><p>Chart</p></object></object>
    <video src="a.mp4">Film</video> <audio src="a.mp3" controls="">Song</audio> <audio src="b.mp3">Background</audio>
    <dialog>Closed</dialog><p>After all</p>`;
  const chapters = [
    { name: "a.xhtml", body },
    { name: "b.xhtml", body: `<object data="a.swf"><img src="a.svg"/></object>` },
  ];
  const files = { "a.svg": `<svg xmlns="http://www.w3.org/2000/svg" width="90" height="90"/>` };
  const reading = await lab.openPage();
  await reading.open(lab.stage("fallback.epub", makeEpub({ chapters, files })));
  expect(await reading.visibleText()).toBe("Before Chart Film Song After all");
  // The locator is resolved anew at each use, so after the turn it refers to the frame that is
  // visible then.
  const frame = reading.page.frameLocator("iframe[style*='visibility: visible']");
  expect(await frame.locator("object, video, audio").count()).toBe(0);
  // The search is in lower case and has to find the capitalised word that follows the replaced
  // players, and mark exactly that word.
  await reading.call("highlightSearchNode", "after", "color:red");
  expect(await frame.locator(".pavrik-highlight-text").textContent()).toBe("After");
  await reading.turn("next");
  // The picture may still be loading when the turn is reported, so its width is asked for
  // repeatedly until it is 90.
  await expect
    .poll(() => frame.locator("img").evaluate((img: HTMLImageElement) => img.naturalWidth))
    .toBe(90);
});

it("lays no words that stand in for a film over the text below them", async () => {
  // The film's box is 20 pixels high, less than its five paragraphs need. If the box kept that
  // height, they would run over the text after it.
  const head = "<style>#film{display:block;height:20px}</style>";
  const words = "<p>No films here.</p>".repeat(5);
  const body = `<video id="film" src="a.mp4">${words}</video><p class="next">After</p>`;
  const reading = await lab.openPage();
  await reading.open(lab.stage("film.epub", makeEpub({ chapters: [{ name: "a.xhtml", head, body }] })));
  const all = await boxes(reading, "#film p, .next");
  expect(all).toHaveLength(6);
  // The boxes come in the order of the document, so each must begin at or below the bottom of the
  // one before. The first has none before it.
  for (const [i, { top }] of all.entries())
    if (i) expect(top).toBeGreaterThanOrEqual(all[i - 1]?.bottom ?? 0);
});

// Fitted into 360 by 744, the picture 1600 high becomes 360 by 480 and the one 2700 high becomes
// about 331 by 744. Each fills the page in the direction in which its text advances: across for
// vertical text, down for horizontal.
it.each([
  ["vertical-rl", 1600],
  ["horizontal-tb", 2700],
])("leaves no page blank before a large picture: %s", async (mode, height) => {
  const head = `<style>html{writing-mode:${mode}}div{page-break-before:always}</style>`;
  const body = '<p>Before</p><div><p><img src="p.png" alt=""/></p></div><p>After</p>';
  const files = { "p.png": makePng(1200, height) };
  const reading = await lab.openPage();
  const book = makeEpub({ chapters: [{ name: "a.xhtml", head, body }], files });
  // The margin takes room beside a picture that is already as large as the page. If it isn't
  // allowed for, the picture moves on and leaves an extra page; the right count is one page each
  // for the text before, the picture and the text after.
  const css = "p{margin-top:18px !important}";
  const { place } = await reading.open(lab.stage(`${mode}.epub`, book), {}, undefined, css);
  expect(place.progress.totalPage).toBe(3);
});

it("keeps the side bar of a web page out of its text", async () => {
  // The bar comes second in the document and is pulled back over the left side by its negative
  // margin. The text keeps clear of it only through its own margin of 230px, so the two have to be
  // adjusted together.
  const head =
    "<style>#all,#bar{float:left}#all{width:100%}#text{margin:0 0 0 230px}#bar{width:230px;margin-left:-100%}</style>";
  const body = `<div id="all"><div id="text">${numberedText(2)}</div></div><div id="bar">Contents of the documentation</div>`;
  const reading = await lab.openPage();
  await reading.open(lab.stage("bar.epub", makeEpub({ chapters: [{ name: "a.xhtml", head, body }] })));
  // The boxes follow the document's order, not the selector's. The text is short enough for one
  // box, so the bar comes second.
  const [text, bar] = await boxes(reading, "#text, #bar");
  expect(bar?.right).toBeGreaterThan(50);
  expect(bar?.right).toBeLessThanOrEqual((text?.left ?? 0) + 1);
});

it("breaks no words of a table because the box around it is too wide", async () => {
  const cell = "<td>A long sentence that takes all the room that it can get, as they do</td>";
  // A width of 100% plus 30 pixels of padding on both sides makes the box 420 wide on a page of
  // 360.
  const body = `<div style="width:100%;padding:30px">A wide box<table><tr><td><b>Installation</b></td>${cell}${cell}</tr></table></div>`;
  const reading = await lab.openPage();
  await reading.open(lab.stage("cells.epub", makeEpub({ chapters: [{ name: "a.xhtml", body }] })));
  // An inline element has one box per line, so a single box means that the word was not broken.
  expect(await boxes(reading, "b")).toHaveLength(1);
});

it("scrolls through strips of pictures whose book asks for it, at their full width", async () => {
  const chapters = [{ name: "a.xhtml", body: '<img src="strip.png"/>' }];
  const { "OPS/book.opf": opf = new Uint8Array(), ...rest } = unzipSync(
    makeEpub({ chapters, files: { "strip.png": makePng(300, 3000) } }),
  );
  // The closing tag is replaced by the new entry followed by the same tag, which puts the request
  // for scrolling at the end of the metadata.
  const flow = '<meta property="rendition:flow">scrolled-doc</meta></metadata>';
  const asking = strToU8(strFromU8(opf).replace("</metadata>", flow));
  const reading = await lab.openPage();
  await reading.open(lab.stage("strip.epub", zipSync({ ...rest, "OPS/book.opf": asking })));
  const [strip] = await boxes(reading, "img");
  // Fitted to a page of 744, the strip would be only about 74 pixels wide. A height near 3000
  // shows that it kept its full size.
  expect((strip?.bottom ?? 0) - (strip?.top ?? 0)).toBeGreaterThan(2900);
});

it("shows all words of chapters whose style sheets put pictures into the text", async () => {
  // Turns each paragraph into a list item: `<p>` becomes `<li>` and `</p>` becomes `</li>`, so the
  // numbered words stay as they are.
  const item = (text: string) => `<ul>${text.replace(/<(\/?)p>/g, "<$1li>")}</ul>`;
  // Each case brings a tall picture into the text by another way: list signs, generated content, a
  // variable, replaced content, a style attribute and an input. A shape function changes the
  // markup where the style alone is not enough.
  const cases: [css: string, shape?: (text: string) => string][] = [
    ["ul{list-style:url(p.png) inside}", item],
    ["p::before{content:url(p.png)}"],
    [":root{--sign:url('p.svg')}p::after{content:var(--sign)}"],
    ["i{content:url(p.png)}", (text) => text.replaceAll("</p>", "<i></i></p>")],
    ["", (text) => item(text).replaceAll("<li>", '<li style="list-style:url(p.png) inside">')],
    ["", (text) => text.replaceAll("</p>", '<input type="image" src="p.svg"/></p>')],
  ];
  const chapters = cases.map(([css, shape], i) => {
    const text = numberedText(5, `${"abcdef"[i]}`, 20);
    return { name: `${i}.xhtml`, head: `<style>${css}</style>`, body: shape ? shape(text) : text };
  });
  const files = {
    "p.png": makePng(150, 300),
    "p.svg": '<svg xmlns="http://www.w3.org/2000/svg" width="150" height="300"/>',
  };
  const reading = await lab.openPage();
  const url = lab.stage("ornaments.epub", makeEpub({ language: "eo", chapters, files }));
  let { place } = await reading.open(url);
  const words = (await reading.visibleText()).split(" ");
  // Reads the book page by page to its end and gathers the words. The share read is a string, so
  // it is compared with "1" and not with a number.
  while (place.bookLocation.percentage !== "1") {
    place = await reading.turn("next");
    words.push(...(await reading.visibleText()).split(" "));
  }
  const all = cases.flatMap((_, i) => Array.from({ length: 100 }, (_, word) => `${"abcdef"[i]}${word}`));
  // A page without text adds an empty string, which is dropped. The rest must be a0 to a99, then
  // b0 to b99 and so on, so a word that is missing, repeated or out of order fails.
  expect(words.filter(Boolean)).toEqual(all);
});

it("counts the pages again when something makes the text longer later, and stays at the same word", async () => {
  const reading = await lab.openPage();
  const chapters = [{ name: "a.xhtml", body: numberedText(20) }];
  await reading.open(lab.stage("late.epub", makeEpub({ language: "eo", chapters })));
  await reading.turn("next");
  await reading.turn("next");
  const firstWord = async () => (await reading.visibleText()).split(" ")[0];
  const before = await firstWord();
  await reading.page.evaluate(() => {
    // The block is higher than two pages of 744, so the text moves on by more than two pages. It
    // goes into every frame, not just the visible one.
    for (const { contentDocument } of document.querySelectorAll("iframe"))
      contentDocument?.body?.insertAdjacentHTML("afterbegin", '<div style="height:1700px"></div>');
  });
  await reading.settled();
  const words = (await reading.visibleText()).split(" ");
  // The word may stand anywhere on the page now, since the breaks between pages have moved.
  expect(words).toContain(before);
  // If the pages had not been counted again, the last ones would be out of reach. The limit of 20
  // turns ends the loop when the last word never appears.
  for (let i = 0; i < 20 && !words.includes("w1199"); i++) {
    await reading.turn("next");
    words.push(...(await reading.visibleText()).split(" "));
  }
  // The numbers must run on without a gap from the first word shown: if that is w300, 900 words up
  // to w1199 are expected.
  const start = Number(words[0]?.slice(1));
  expect(words).toEqual(Array.from({ length: 1200 - start }, (_, i) => `w${start + i}`));
});
