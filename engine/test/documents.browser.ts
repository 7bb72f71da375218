// Word processor files and help files, which are read by parts and workers.

import { readFileSync } from "node:fs";
import { join } from "node:path";
import { strToU8 } from "fflate";
import { afterAll, beforeAll, expect, it } from "vitest";
import { engineErrorTexts } from "../protocol";
import { addBook, isMetadata } from "./addBook";
import { Lab, type Reading } from "./browser";
import { makeDocx, makeRtf, paragraph, run } from "./makeWord";

/**
 * One lab and one page serve the tests here. The test that moves the clock opens its own page,
 * because its clock and route would stay in force for the others.
 */
let lab: Lab;
let reading: Reading;
beforeAll(async () => {
  lab = await Lab.start();
  reading = await lab.openPage();
});
afterAll(() => lab.stop());

const kept = (name: string) => readFileSync(join(__dirname, "files", name));

/**
 * Adds the file first and opens it with the format that the metadata reports, not the one its
 * extension suggests: "named-wrongly.doc" holds RTF. An answer other than metadata is thrown as
 * JSON, so a failed test shows what the engine said.
 */
async function open(name: string, bytes: Uint8Array) {
  const [answer] = await addBook(lab, reading, name, bytes);
  if (!isMetadata(answer)) throw new Error(JSON.stringify(answer));
  const { book } = await reading.open(lab.stage(name, bytes), { format: answer.bookInfo.format });
  return { ...book, info: answer.bookInfo };
}

const frame = `[...document.querySelectorAll("iframe")].find((frame) => frame.style.visibility === "visible")`;

/** Evaluates an expression for each visible element that matches a selector; `each` is the element. */
function shown(selector: string, value = "each.textContent.trim()"): Promise<unknown[]> {
  // The selector is put between single quotes in the source that the page runs, so it must contain
  // none itself. `value` is source text as well.
  return reading.page.evaluate(
    `[...${frame}.contentDocument.querySelectorAll('${selector}')].map((each) => ${value})`,
  );
}

/**
 * Expects the text exactly once in the book, so the first hit is the place. The page-changed
 * message after the jump supplies the chapter index for the note. Its range is an empty object, so
 * only `text` says what to mark.
 */
async function findAndMark(text: string) {
  const hits = await reading.call("doSearch", text);
  expect(hits).toHaveLength(1);
  await reading.call("goToPosition", hits[0]?.cfi ?? "");
  const { bookLocation } = await reading.next("page-changed");
  const note = {
    key: "1",
    chapterIndex: Number(bookLocation.chapterDocIndex),
    text,
    range: "{}",
    notes: "",
    color: "background-#FEF3CD",
  };
  await reading.page.evaluate(`rendition.createOneNote(${JSON.stringify(note)}, () => {})`);
  // A mark that crosses formatting can come in several elements. Their texts are joined untrimmed,
  // so a space at the edge of a piece still counts.
  expect((await shown(".pavrik-note", "each.textContent")).join("")).toBe(text);
}

it.each([
  ["sea.docx", makeDocx()],
  ["sea.doc", kept("sea.doc")],
  ["sea.rtf", makeRtf()],
  ["named-wrongly.doc", makeRtf()],
])("reads %s", async (name, bytes) => {
  const { info, chapterList } = await open(name, bytes);
  expect(info).toMatchObject({ name: "Sält & Snow", author: "Ann Lee" });
  expect(chapterList.map(({ label }) => label)).toEqual(["One", "Two"]);
  expect(await shown("h1 + p")).toEqual(["It began1 <at> sea", "שלום"]);
  expect(await shown("b, [dir=rtl], a[href^=https]")).toEqual(["began", "sea", "שלום"]);
  expect(await shown(".item")).toEqual(["IV.\u00a0salt", "IV.a)\u00a0fine", "V.\u00a0snow"]);
  expect(await shown("td", "[each.textContent.trim(), each.colSpan, each.rowSpan].join()")).toEqual([
    "wide,2,1",
    "tall,1,2",
    "up,1,1",
    "down,1,1",
  ]);
  await expect
    .poll(() => shown("img", "[each.width, each.naturalWidth / each.naturalHeight]"))
    .toEqual([[40, 2]]);
  await shown("sup a", "each.click()");
  expect(await reading.next("link-clicked")).toMatchObject({
    footnote: expect.stringMatching(/^1\s+At dawn\.$/),
  });
  await findAndMark("It began");
});

it("reads a help file in the order of its contents, and follows its links however they are spelt", async () => {
  const { info, chapterList, documentCount } = await open("sea.chm", kept("sea.chm"));
  expect(info).toMatchObject({ name: "Соль и снег", language: "ru" });
  expect(chapterList).toMatchObject([{ label: "Часть", subitems: [{ label: "Море" }, { label: "Two" }] }]);
  expect(documentCount).toBe(3);
  expect(await shown("h1", "[each.textContent, getComputedStyle(each).color]")).toEqual([
    ["Море", "rgb(1, 2, 3)"],
  ]);
  await expect.poll(() => shown("img", "each.naturalWidth")).toEqual([8]);
  expect(await shown("a[href]")).toEqual(["On"]);
  await shown("a[href]", "each.click()");
  await reading.next("page-changed");
  // The end of this page is in the second compressed section.
  expect(await reading.visibleText()).toMatch(/It ended\.$/);
  await findAndMark("Left out of the contents");
});

it("draws a bitmap that a metafile combines with the paper, which is white", async () => {
  const [place, dot] = ["01000100 00000000 6400c800 00000000", "ffffff00"];
  const bitmap = `28000000 01000000 01000000 01001800 00000000 04000000 ${"00".repeat(16)} ${dot}`;
  const drawing = `010009000003 36000000 0000 24000000 0000 050000000c02 6400c800 24000000430f c6008800 0000 ${place} ${bitmap} 030000000000`;
  await open("bitmap.rtf", strToU8(String.raw`{\rtf1{\pict\wmetafile8\picwgoal600\pichgoal300 ${drawing}}}`));
  // drawImage is given no size, so only the upper left pixel of the picture lands on this canvas
  // of one pixel. The four numbers are red, green, blue and alpha. A picture that is not loaded
  // yet leaves them at 0, hence the poll below.
  const colour = `(() => {
    const pen = new OffscreenCanvas(1, 1).getContext("2d");
    pen.drawImage(each, 0, 0);
    return [...pen.getImageData(0, 0, 1, 1).data];
  })()`;
  await expect.poll(() => shown("img", colour)).toEqual([[255, 255, 255, 255]]);
});

it("shows the web page that a DOCX wraps, cleaned like any other", async () => {
  const page = strToU8('<h1 onclick="alert(1)">Wrapped</h1><script>alert(2)</script>');
  await open("wrapper.docx", makeDocx('<w:altChunk r:id="page.htm"/>', { "page.htm": page }));
  // One list checks both: an onclick that survived would appear in place of the heading's text,
  // and a script that survived would add a second entry.
  expect(await shown("h1, script", "each.attributes.onclick ?? each.textContent")).toEqual(["Wrapped"]);
});

/**
 * Buffer.from copies the bytes of an array, so `doc` and `docx` stay whole for the other rows.
 */
function changed(bytes: Uint8Array, change: (copy: Buffer) => void): Uint8Array {
  const copy = Buffer.from(bytes);
  change(copy);
  return copy;
}

/**
 * Read while the tests are being collected, since the table below needs its bytes before beforeAll
 * runs.
 */
const doc = kept("sea.doc");
const wide = (text: string) => Buffer.from(text, "utf16le");
const docx = makeDocx(paragraph(run("Much.")));

// Two rows write another name over the UTF-16 name "WordDocument", so the container stays intact
// and only the name tells what it holds. In the gigabyte row, the last "word/document.xml" is the
// one in the central directory of the ZIP. A name begins 46 bytes into its entry there, so 22
// bytes before it is byte 24, the uncompressed size, which then claims 1,000,000,000 bytes.
it.each([
  [
    "locked.doc",
    changed(doc, (copy) => copy.writeUInt8(0x13, copy.indexOf("eca5", 0, "hex") + 11)),
    "protected",
  ],
  [
    "locked.docx",
    changed(doc, (copy) => wide("EncryptedPackage\0").copy(copy, copy.indexOf(wide("WordDocument")))),
    "protected",
  ],
  [
    "sheet.doc",
    changed(doc, (copy) => wide("Workbook\0").copy(copy, copy.indexOf(wide("WordDocument")))),
    "unsupported",
  ],
  ["half.doc", doc.subarray(0, 3000), "damaged"],
  ["half.rtf", makeRtf().subarray(0, 100), "damaged"],
  ["half.chm", kept("sea.chm").subarray(0, 3000), "damaged"],
  [
    "gigabyte.docx",
    changed(docx, (copy) => copy.writeUInt32LE(1e9, copy.lastIndexOf("word/document.xml") - 22)),
    "damaged",
  ],
] as const)("gives one message for %s", async (name, bytes, reason) => {
  // The array has to match in length too, so the error must be the only answer.
  expect(await addBook(lab, reading, name, bytes)).toMatchObject([
    { event: "error", message: engineErrorTexts[reason] },
  ]);
});

it("ends a worker that never answers, and reads the next file", async () => {
  const own = await lab.openPage();
  // Installed before the file is added, so that the time limit runs on a clock that the test can
  // move.
  await own.page.clock.install();
  // Replaces the worker's script once, by one that loops for ever at its first message. It can
  // neither answer nor stop by itself. The second file gets the real script.
  await own.page.route(
    "**/workers/word.js",
    (route) => route.fulfill({ contentType: "text/javascript", body: "onmessage = () => { for (;;); }" }),
    { times: 1 },
  );
  // This wait and the one for "close" are set up before what triggers them, or a quick event would
  // be missed. The answers are awaited only after the clock has moved, since none comes before.
  const started = own.page.waitForEvent("worker");
  const answers = addBook(lab, own, "slow.rtf", makeRtf());
  const ended = (await started).waitForEvent("close");
  await own.page.clock.fastForward(50_000);
  expect(await answers).toMatchObject([{ event: "error", message: engineErrorTexts.timeout }]);
  await ended;
  expect(await addBook(lab, own, "sea.rtf", makeRtf())).toMatchObject([{ event: "metadata" }]);
});
