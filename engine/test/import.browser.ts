/*
 * Hands books, pictures and broken files to the engine and checks the messages that come back,
 * either metadata about the book or an error with a text for the user. Most tests go through
 * addBook on one shared page, so whatever a file leaves behind there meets the next one. The last
 * two tests change the page itself, by a false clock and by a hidden frame, and therefore open a
 * page of their own and close it. The books that several rows share are built once, when the
 * module loads.
 */
import { deflateSync, strFromU8, strToU8, unzipSync, zipSync } from "fflate";
import { afterAll, beforeAll, expect, it } from "vitest";
import { engineErrorTexts } from "../protocol";
import { addBook, isMetadata } from "./addBook";
import { Lab, type Reading } from "./browser";
import { makeEpub, numberedText } from "./makeEpub";
import { immensePng, makePng } from "./makePng";

let lab: Lab;
/** One page for all files, as in the app. */
let reading: Reading;
beforeAll(async () => {
  lab = await Lab.start();
  reading = await lab.openPage();
});
afterAll(() => lab.stop());

/**
 * The path must stay the only element in here, since a test below swaps it for something heavier.
 */
const drawing = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 30 40"><path d="M0 0h30v40z"/></svg>`;

it("answers a file once, with all that the book says of itself", async () => {
  const bytes = makeEpub({
    title: "Salt &amp; Snow",
    isFixed: true,
    chapters: [{ name: "one.xhtml", body: "<p>Words.</p>" }],
    files: { "cover.svg": drawing },
  });
  const answers = await addBook(lab, reading, "a.file.Epub", bytes);
  expect(answers).toHaveLength(1);
  // The whole object is compared, so a field that is added to the book's data must be added here
  // too. The cover is a PNG although the book holds an SVG, so the drawing has to be painted.
  expect(answers[0]).toEqual({
    event: "metadata",
    bookInfo: {
      key: expect.stringMatching(/^\d{13}$/),
      name: "Salt & Snow",
      author: "Some One",
      description: "",
      md5: "0a1b",
      cover: expect.stringMatching(/^data:image\/png;base64,[\w+/]{100}/),
      format: "EPUB",
      publisher: "",
      size: bytes.length,
      page: 0,
      path: "file:///books/a.file.Epub",
      charset: "",
      published: "",
      modified: "",
      identifier: "urn:uuid:test",
      language: "en",
      subject: "",
      rights: "",
      isbn: "",
      layout: "pre-paginated",
    },
  });
});

it("reads a book whose cover is a drawing that never gets ready, and the next one", async () => {
  // Each group uses the one before it ten times, starting from a single rectangle, so the twelfth
  // alone stands for 10 to the power of 12 rectangles in very few bytes.
  const groups = Array.from(
    { length: 12 },
    (_, i) => `<g id="a${i + 1}">${`<use href="#a${i}"/>`.repeat(10)}</g>`,
  );
  const endless = drawing.replace(/<path.*(?=<)/, `<rect id="a0" width="9" height="9"/>${groups.join("")}`);
  const chapters = [{ name: "one.xhtml", body: "<p>Words.</p>" }];
  // The order matters: the plain drawing comes second to show that the page can still paint after
  // it gave up the endless one, whose book is taken with an empty cover.
  for (const [cover, found] of [
    [endless, ""],
    [drawing, expect.stringMatching(/^data:image\/png/)],
  ]) {
    const [answer] = await addBook(
      lab,
      reading,
      "a.epub",
      makeEpub({ chapters, files: { "cover.svg": cover } }),
    );
    expect(answer).toMatchObject({ event: "metadata", bookInfo: { cover: found } });
  }
});

it("cuts a title that unpacks to millions of letters", async () => {
  const chapters = [{ name: "one.xhtml", body: "<p>Words.</p>" }];
  const bytes = makeEpub({ title: "long ".repeat(1_000_000), chapters });
  // Makes sure that the file itself is small, so that its size can't give the title away.
  expect(bytes.length).toBeLessThan(20_000);
  const [answer] = await addBook(lab, reading, "a.epub", bytes);
  if (!isMetadata(answer)) throw new Error(JSON.stringify(answer));
  // The name has 1000 characters: 199 times five letters make 995, then "long" and the ellipsis.
  // The blank before the ellipsis is dropped.
  expect(answer.bookInfo.name).toMatch(/^(long ){199}long…$/);
});

it.each([
  [
    "makes a cover of many pixels smaller, whatever its bytes",
    makePng(3_500, 3_500),
    /^data:image\/jpeg;base64/,
  ],
  ["takes no cover that would fill the memory", immensePng(), /^$/],
])("%s", async (_, picture, expected) => {
  const chapters = [{ name: "one.xhtml", body: `<img src="front.png"/>` }];
  const bytes = makeEpub({ chapters, files: { "front.png": picture } });
  const [answer] = await addBook(lab, reading, "a.epub", bytes);
  if (!isMetadata(answer)) throw new Error(JSON.stringify(answer));
  // Only the start is compared, which keeps a failure readable. An empty cover stays empty, so the
  // second row still matches.
  expect(answer.bookInfo.cover.slice(0, 30)).toMatch(expected);
});

it("keeps the direction of a title whose first letter says otherwise", async () => {
  const { "OPS/book.opf": opf = new Uint8Array(), ...files } = unzipSync(
    makeEpub({ title: "ABC של הים", chapters: [{ name: "one.xhtml", body: "<p>Words.</p>" }] }),
  );
  // The direction is written into the package file by hand, as an attribute of the title.
  const directed = strToU8(strFromU8(opf).replace("<dc:title>", '<dc:title dir="rtl">'));
  const [answer] = await addBook(lab, reading, "a.epub", zipSync({ ...files, "OPS/book.opf": directed }));
  // The name is plain text without attributes, so the direction has to travel as a right-to-left
  // mark at its front. Without it, the Latin "ABC" would make the whole title run from left to
  // right.
  expect(answer).toMatchObject({ bookInfo: { name: "\u200fABC של הים" } });
});

it("names a book without a title after its file, and takes the picture on its first page as the cover", async () => {
  const chapters = [{ name: "one.xhtml", body: `<div><img src="front.svg"/></div>` }];
  // A title of one blank counts as none. The file's name loses only its last ending, so
  // "a.file.epub" becomes "a.file".
  const bytes = makeEpub({ title: " ", chapters, files: { "front.svg": drawing } });
  const [answer] = await addBook(lab, reading, "a.file.epub", bytes);
  if (!isMetadata(answer)) throw new Error(JSON.stringify(answer));
  expect(answer.bookInfo.name).toBe("a.file");
  expect(answer.bookInfo.cover).toMatch(/^data:image\/png;base64,/);
});

const plain = makeEpub({ chapters: [{ name: "one.xhtml", body: "<p>Words.</p>" }] });
/**
 * The cover page comes first and is never locked, so a look at the first chapter alone would find
 * this book readable.
 */
const withCover = makeEpub({
  chapters: ["cover.xhtml", "one.xhtml"].map((name) => ({ name, body: "<p>Words.</p>" })),
  files: { "font.otf": "scrambled" },
});
/**
 * Only the list of encrypted files is added; the bytes of the named file stay as they were. The
 * engine must therefore go by the list and by the method it names.
 */
const encrypted = (book: Uint8Array, path: string, method = "http://a.example/lock") =>
  zipSync({
    ...unzipSync(book),
    "META-INF/encryption.xml": strToU8(`<encryption><EncryptedData><EncryptionMethod Algorithm="${method}"/>
<CipherData><CipherReference URI="OPS/${path}"/></CipherData></EncryptedData></encryption>`),
  });
/** In a zip archive, encryption is a flag of each entry. */
const lockedArchive = plain.map((byte, i) => {
  // Joins the four bytes that start six before this one with the four that start eight before it.
  // The flags lie 6 bytes behind the signature of a local header and 8 behind that of a directory
  // header, so a match means that this byte holds them, and its lowest bit says "encrypted".
  const mark = String.fromCharCode(...plain.subarray(i - 6, i - 2), ...plain.subarray(i - 8, i - 4));
  return mark.startsWith("PK\x03\x04") || mark.endsWith("PK\x01\x02") ? byte | 1 : byte;
});

/**
 * Bare deflate data has no signature, so nothing but its bytes tells that it isn't text.
 */
const packed = deflateSync(strToU8(numberedText(300)));

// The fourth value of a row is the file's name. Rows without one get "book.odd", whose ending
// gives no hint of the format.
it.each([
  ["a book whose chapters are locked", encrypted(plain, "one.xhtml"), engineErrorTexts.protected],
  ["a locked book with a plain cover page", encrypted(withCover, "one.xhtml"), engineErrorTexts.protected],
  ["an archive with a password", lockedArchive, engineErrorTexts.protected],
  ["a file that is not there", null, engineErrorTexts.notFound],
  ["an empty file", new Uint8Array(), engineErrorTexts.damaged],
  ["a text of blanks", strToU8(" \n"), engineErrorTexts.empty, "a.txt"],
  ["a packed file that is called a text", packed, engineErrorTexts.damaged, "a.txt"],
  ["a file of no known kind", new Uint8Array(5000).fill(7), engineErrorTexts.unsupported],
])("answers once that it can't take %s", async (_, bytes, message, name = "book.odd") => {
  const answers = await addBook(lab, reading, name, bytes);
  // Comparing the whole list also rules out a second message, such as metadata after the error.
  expect(answers).toEqual([{ event: "error", error: expect.any(String), message }]);
});

it("takes a book in which only a font is scrambled", async () => {
  // This is the method that the EPUB standard defines for fonts, which leaves the chapters
  // readable.
  const bytes = encrypted(withCover, "font.otf", "http://www.idpf.org/2008/embedding");
  expect(await addBook(lab, reading, "font.epub", bytes)).toMatchObject([{ event: "metadata" }]);
});

it("gives up a file that never comes", async () => {
  const reading = await lab.openPage();
  await reading.settled();
  // The clock must be replaced before the import starts, or the engine's time limit would run on
  // real time.
  await reading.page.clock.install();
  // The handler neither answers nor aborts, so the request stays open.
  await reading.page.route("**/dav/endless", () => undefined);
  // Without "void", evaluate would wait for the import's promise, and the clock below would never
  // be moved on.
  await reading.page.evaluate(
    `void Pavrik.BookHelper.addMobileBook("${lab.url}/dav/endless", "a.epub", "epub", "", 1, "", "")`,
  );
  await reading.page.clock.runFor(70_000);
  expect(await reading.settled()).toMatchObject([{ event: "error", message: engineErrorTexts.timeout }]);
  await reading.page.close();
});

it("finds the cover in a page that is not shown", async () => {
  const chapters = [{ name: "one.xhtml", body: "<p>Words.</p>" }];
  const url = lab.stage("hidden.epub", makeEpub({ chapters, files: { "cover.svg": drawing } }));
  const reading = await lab.openPage();
  // Simulates a hidden page, which gets no animation frames.
  await reading.page.evaluate(`new Promise((resolve) => {
    const frame = document.createElement("iframe");
    frame.style.display = "none";
    frame.src = "${lab.url}/nodep.html";
    frame.onload = () => {
      frame.contentWindow.ReactNativeWebView = { postMessage: (text) => ReactNativeWebView.postMessage(text) };
      const script = frame.contentDocument.createElement("script");
      script.src = "${lab.url}/dav/lib/pavrik/pavrik-test.min.js";
      script.onload = resolve;
      frame.contentDocument.head.append(script);
    };
    document.body.append(frame);
  })`);
  // The engine is called inside the hidden frame, not the one in the outer page.
  await reading.page.evaluate(
    `document.querySelector("iframe[src]").contentWindow.Pavrik.BookHelper.addMobileBook("${url}", "a.epub", "epub", "", 1, "", "")`,
  );
  expect((await reading.next("metadata")).bookInfo.cover).toMatch(/^data:image\/png;base64,/);
  await reading.page.close();
});
