// Scans, fixed documents and presentations: books whose pages the engine draws itself.

import { strToU8 } from "fflate";
import { afterAll, beforeAll, expect, it } from "vitest";
import { engineErrorTexts } from "../protocol";
import { addBook, isMetadata } from "./addBook";
import { Lab, type Reading } from "./browser";
import { makeOfd, makePptx, makeXps, pagedBooks, paragraph, place, shape } from "./makePaged";

let lab: Lab;
/**
 * Most tests share this one page, so they have to clear what they leave behind, such as a
 * selection or unread messages.
 */
let reading: Reading;
beforeAll(async () => {
  lab = await Lab.start();
  reading = await lab.openPage();
});
afterAll(() => lab.stop());

/** Each file gets a new name, since the engine caches a book by its URL. */
let staged = 0;
/**
 * The format is given separately because the staged name has no extension.
 */
const open = (format: string, bytes: Uint8Array) =>
  reading.open(lab.stage(`book${staged++}`, bytes), { format });
/**
 * This matches the text of the `style` attribute, which tells the frame on show from others the
 * engine may keep.
 */
const shownFrame = 'iframe[style*="visibility: visible"]';
const inPage = (selector: string) => reading.page.frameLocator(shownFrame).locator(selector);

/** Converts coordinates on a page of 600 × 800 to the screen. */
async function onScreen(x: number, y: number): Promise<[number, number]> {
  const box = await reading.page.locator(shownFrame).boundingBox();
  if (!box) throw new Error("No page is on show");
  // The point is scaled with the frame, so the tests don't depend on the window's size: (420, 480)
  // is always 0.7 across and 0.6 down.
  return [box.x + (x / 600) * box.width, box.y + (y / 800) * box.height];
}

/**
 * The colour at a point given in fractions of the picture's size. Red, green and
 * blue are reduced to values from 0 to 7.
 */
function colourIn(url: string, across = 0, down = 0): Promise<string> {
  // The canvas has a single pixel, and the picture is drawn shifted left and up until the wanted
  // point lies on it. Eight steps per colour absorb small differences in drawing and compression:
  // 32, 96 and 192 become "136". White would round to 8, so it is held at 7.
  return reading.page.evaluate(`(async () => {
    const image = await createImageBitmap(await (await fetch("${url}")).blob());
    const pen = new OffscreenCanvas(1, 1).getContext("2d");
    pen.drawImage(image, -Math.floor(${across} * image.width), -Math.floor(${down} * image.height));
    return [...pen.getImageData(0, 0, 1, 1).data.slice(0, 3)].map((level) => Math.min(7, Math.round(level / 32))).join("");
  })()`);
}

async function colourAt(x: number, y: number): Promise<string> {
  const [left, top] = await onScreen(x, y);
  // A screenshot of one pixel shows what is really on the screen, with all layers of the page
  // together.
  const dot = await reading.page.screenshot({ clip: { x: left, y: top, width: 1, height: 1 } });
  return colourIn(`data:image/png;base64,${dot.toString("base64")}`);
}

const blue = "136";
/**
 * Link text that isn't listed here is expected in black, "000".
 */
const linkColours: Record<string, string> = { DJVU: "600", DJV: "600", XPS: "444", OXPS: "444" };

it.each(Object.entries(pagedBooks))("takes in, draws and follows a %s", async (format, bytes) => {
  const [answer] = await addBook(lab, reading, `sea.${format}`, bytes);
  // Throwing the answer itself puts the engine's error message into the test's report.
  if (!isMetadata(answer)) throw new Error(JSON.stringify(answer));
  expect(answer.bookInfo).toMatchObject({
    name: "Sält & Snow",
    author: "Ann Lee",
    page: 3,
    layout: "pre-paginated",
  });
  // The same point as (420, 480) on the page below, so the cover has to be the drawn first page.
  expect(await colourIn(answer.bookInfo.cover, 0.7, 0.6)).toBe(blue);

  // The format is detected by the content.
  await open("TXT", bytes);
  // The picture may appear after the book is opened, so the colour is asked for until it fits.
  // After that the link can be checked once.
  await expect.poll(() => colourAt(420, 480)).toBe(blue);
  const link = linkColours[format] ?? "000";
  expect(await colourAt(60, 730)).toBe(link);

  await reading.page.mouse.dblclick(...(await onScreen(60, 53)));
  expect((await reading.next("select-text")).selectedText).toBe("First");
  await reading.call("clearSelection");
  // Messages from clearing the selection are used up here, before the tap on the link.
  await reading.settled();

  await reading.page.mouse.click(...(await onScreen(60, 730)));
  await reading.next("link-clicked");
  expect((await reading.next("page-changed")).bookLocation.chapterTitle).toBe("Three");
  // The third page has no such link in that place, so the change of colour shows that the new page
  // is really drawn.
  await expect.poll(() => colourAt(60, 730)).not.toBe(link);
});

it("searches a scan without painting it, also across the ends of lines and paragraphs", async () => {
  await reading.open(lab.stage("book", pagedBooks.DJVU), { format: "DJVU" }, { chapterDocIndex: "2" });
  // The link's place on the third page turns black once that page is painted. Waiting for this
  // keeps its painting out of the list of jobs recorded next.
  await expect.poll(() => colourAt(60, 730)).toBe("000");
  // Every question to a worker is noted and then passed on. This has to be in place before the
  // search starts.
  await reading.page.evaluate(`{
    window.jobs = [];
    const post = Worker.prototype.postMessage;
    Worker.prototype.postMessage = function (question) { jobs.push(question.job); post.call(this, question); };
  }`);
  expect(await reading.call("doSearch", "a9 unbroken")).toHaveLength(1);
  expect(await reading.call("doSearch", "second b0")).toHaveLength(1);
  // Repeated jobs are reduced to one each, so a single painting job among them would show up.
  expect(await reading.page.evaluate("[...new Set(jobs)]")).toEqual(["read"]);
});

it("shows a slide's lists, tables and charts, and leaves out what would do harm", async () => {
  const graphic = (top: number, content: string) =>
    `<p:graphicFrame><p:nvGraphicFramePr/><p:xfrm>${place(20, top, 260, 200)}</p:xfrm><a:graphic><a:graphicData>${content}</a:graphicData></a:graphic></p:graphicFrame>`;
  const cell = (text: string, span = "") => `<a:tc ${span}><a:txBody>${paragraph(text)}</a:txBody></a:tc>`;
  // The first row has a cell over two columns, followed by a cell merged into it. The merged one
  // must not appear, so three cells are expected, with spans of 2, 1 and 1.
  const table = `<a:tbl><a:tblPr firstRow="1"><a:tableStyleId>{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}</a:tableStyleId></a:tblPr>
    <a:tblGrid><a:gridCol w="1200000"/><a:gridCol w="1200000"/></a:tblGrid>
    <a:tr h="400000">${cell("wide", 'gridSpan="2"')}${cell("", 'hMerge="1"')}</a:tr><a:tr h="400000">${cell("left")}${cell("right")}</a:tr></a:tbl>`;
  // Counting from 4 in Roman capitals gives "IV.", and the next paragraph goes on with "V."
  // although it names the same start.
  const counted = '<a:buAutoNum type="romanUcPeriod" startAt="4"/>';
  const list = shape(
    `<a:xfrm>${place(300, 200, 260, 100)}</a:xfrm>`,
    paragraph("salt", counted) + paragraph("snow", counted),
  );
  // A red shape of absurd size. If it were drawn, the empty spot at (500, 740) would be red
  // instead of white.
  const vast = shape(
    `<a:xfrm>${place(0, 0, 1e9, 1e9)}</a:xfrm><a:solidFill><a:srgbClr val="FF0000"/></a:solidFill>`,
  );
  const point = (text: string) => `<pt idx="0"><v>${text}</v></pt>`;
  const chart = `<chartSpace xmlns="urn:chart"><chart><plotArea><barChart><ser><cat>${point("Herring")}</cat><val>${point("7")}</val></ser></barChart></plotArea></chart></chartSpace>`;
  await open(
    "PPTX",
    makePptx({ more: list + graphic(200, table) + graphic(350, '<a:chart r:id="r1"/>') + vast, chart }),
  );

  expect(await inPage(".bullet").evaluateAll((all) => all.map((each) => each.dataset.mark))).toEqual([
    "IV.",
    "V.",
  ]);
  expect(await inPage("td").evaluateAll((all) => all.map((each) => each.getAttribute("colspan")))).toEqual([
    "2",
    "1",
    "1",
  ]);
  // This point is in the table's first row, and the next one in the chart, which lies between 350
  // and 550 down.
  expect(await colourAt(240, 220)).toBe(blue);
  expect(await colourAt(165, 480)).toBe(blue);
  expect(await colourAt(500, 740)).toBe("777");
  expect(await reading.call("doSearch", "herring")).toHaveLength(1);
});

it("gives a title the ground that its own style names, though the layout's title has none", async () => {
  const title = shape(`<a:xfrm>${place(300, 200, 200, 100)}</a:xfrm>`, paragraph("Salt"), {
    role: 'type="title"',
    style: '<a:fillRef idx="1"><a:schemeClr val="accent1"/></a:fillRef>',
  });
  await open("PPTX", makePptx({ more: title }));
  // The title covers 300 to 500 across and 200 to 300 down. This point is near its lower right
  // corner, away from the letters.
  expect(await colourAt(480, 280)).toBe(blue);
});

/** The old presentation with some bytes replaced after a signature. */
function changedPpt(mark: string, bytes: Uint8Array): Buffer {
  const file = Buffer.from(pagedBooks.PPT);
  file.set(bytes, file.indexOf(mark, 0, "hex"));
  return file;
}

it("gives the text of PowerPoint 95, in its font's code page", async () => {
  const numbers = (...values: number[]) => Buffer.from(Int32Array.from(values).buffer);
  // A record is four 32-bit numbers and its content. The length counts the content only, but
  // includes the headers of records inside: the four bytes of text make a record of 20 bytes, and
  // that is the length written in the record around it.
  const record = (type: number, instance: number, ...content: Buffer[]) =>
    Buffer.concat([numbers(type, 0xffff, Buffer.concat(content).length, instance), ...content]);
  const facts = record(4003, 0, numbers(0, 0, 0, 0, 0, -2000, -2000, 2000, 0));
  const box = record(
    4002,
    0,
    facts,
    record(4064, 0, record(2030, 53, Buffer.from([0xd1, 0xee, 0xeb, 0xfc]))),
  );
  // The shift puts 204 into the highest byte of the last number. The bytes d1 ee eb fc make "Соль"
  // only in a Cyrillic code page, so the test fails if the font is ignored.
  const font = record(4023, 0, numbers(0, 0, 0, 0, 0, 204 << 24));
  const stream = record(
    3,
    0,
    record(1001, 0, numbers(5760, 4320)),
    font,
    record(2000, 10, record(1006, 0, box)),
  );
  const { book } = await open("PPT", changedPpt("0f00e803", stream));
  // The slide's text serves as its label in the contents too, so both places have to use the right
  // code page.
  expect(book.chapterList.map(({ label }) => label)).toEqual(["Соль"]);
  expect(await reading.visibleText()).toBe("Соль");
});

it.each([
  ["locked.ppt", changedPpt("5fc091e3", Buffer.from("dfc4d1f3", "hex")), engineErrorTexts.protected],
  ["locked.ofd", makeOfd({ files: { "Encryptions.xml": "<a/>" } }), engineErrorTexts.protected],
  ["cut.djvu", pagedBooks.DJVU.subarray(0, 60), engineErrorTexts.damaged],
  ["cut.ppt", pagedBooks.PPT.subarray(0, 2000), engineErrorTexts.damaged],
  ["cut.pptx", pagedBooks.PPTX.subarray(0, 600), engineErrorTexts.damaged],
  ["other.xps", strToU8("no pages"), engineErrorTexts.damaged],
])("refuses %s with one message", async (name, bytes, message) => {
  // A list of exactly one: no second error, and no book details beside it.
  expect(await addBook(lab, reading, name, bytes)).toEqual([
    expect.objectContaining({ event: "error", message }),
  ]);
});

/**
 * The brush `v` below contains this path, and the path is filled with `v`, so painting it
 * literally would never end.
 */
const selfPainted = '<Path Data="M0,0H9V9z" Fill="{StaticResource v}"/>';
/**
 * A copy, because `fill` changes its buffer in place and other tests read the original. The zeros
 * start 8 bytes after the start of "Sjbz", so the chunk's name and length stay and only its data
 * is lost.
 */
const scan = Buffer.from(pagedBooks.DJVU);

it.each([
  ["OFD", makeOfd({ more: '<CompositeObject ResourceID="6"/>' })],
  [
    "XPS",
    makeXps({
      more: `<Canvas><Canvas.Resources><ResourceDictionary><VisualBrush x:Key="v" Viewbox="0,0,9,9" Viewport="0,0,9,9">
        <VisualBrush.Visual>${selfPainted}</VisualBrush.Visual></VisualBrush></ResourceDictionary></Canvas.Resources>${selfPainted}</Canvas>`,
    }),
  ],
  ["DJVU", scan.fill(0, scan.indexOf("Sjbz") + 8, scan.indexOf("Sjbz") + 300)],
])("tells once of a %s page that has no end or no sense, and shows the others", async (format, bytes) => {
  // A page of its own, so that only this book's errors are counted.
  const own = await lab.openPage();
  const errors = () => own.messages.filter(({ event }) => event === "error");
  // The book is opened at its second page, which is intact. Going back then leads to the damaged
  // first one, so the error comes from that page and not from opening the book.
  await own.open(lab.stage("book", bytes), { format }, { chapterDocIndex: "1" });
  expect(await own.visibleText()).toContain("Second");
  await own.call("prev");
  await expect.poll(errors).toEqual([expect.objectContaining({ message: engineErrorTexts.pageDamaged })]);
  await own.page.close();
});
