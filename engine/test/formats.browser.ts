/*
 * Feeds the engine small books of many formats, some of them faulty on purpose, and checks the
 * metadata, chapters, text and links that come out. `open` does the common work: it stages the
 * bytes, has the metadata read, then opens the book with the charset found there and returns what
 * is visible first. The tests share one page, so each replaces the book that the one before has
 * left open. Functions given to `inText` run in the browser from their source text and see nothing
 * of the test around them.
 */
import { unzipSync, zipSync } from "fflate";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { engineErrorTexts } from "../protocol";
import { addBook } from "./addBook";
import { Lab, type Reading } from "./browser";
import { makeEpub, numberedText } from "./makeEpub";
import { makeMobi } from "./makeMobi";

let lab: Lab;
/** One page for all files, as in the app. */
let reading: Reading;
beforeAll(async () => {
  lab = await Lab.start();
  reading = await lab.openPage();
});
afterAll(() => lab.stop());

/** Opens a file whose name has the extension of its format. Returns what is visible first. */
async function open(name: string, content: string | Uint8Array, parserRegex = "") {
  const bytes = typeof content === "string" ? new TextEncoder().encode(content) : content;
  // The format is taken from the last extension alone, so "sea.azw3" becomes AZW3, and a name
  // given to `open` needs a dot.
  const format = name.slice(name.lastIndexOf(".") + 1).toUpperCase();
  const url = lab.stage(name, bytes);
  // As JSON the arguments can be spread inside the evaluated source, with the quotes and
  // backslashes of a pattern escaped.
  const values = JSON.stringify([url, name, format, "", bytes.length, "", parserRegex]);
  await reading.page.evaluate(`Pavrik.BookHelper.addMobileBook(...${values})`);
  const { bookInfo } = await reading.next("metadata");
  const { book, place } = await reading.open(url, { format, parserRegex, charset: bookInfo.charset });
  return {
    reading,
    bookInfo,
    place: place.bookLocation,
    chapters: book.chapterList.map(({ label }) => label),
  };
}

/** Runs a function on the visible document. */
const inText = <Result>(run: (doc: Document) => Result): Promise<Result> =>
  reading.page.evaluate(
    `(${run})([...document.querySelectorAll("iframe")].find((frame) => frame.style.visibility === "visible").contentDocument)`,
  );

it("cuts a long HTML file into chapters, and loses nothing around them", async () => {
  const chapters = [1, 2, 3].map(
    (n) => `<section><h2 id="c${n}">Part ${n}</h2>${numberedText(40, `p${n}-`)}</section>`,
  );
  // The link stands before the first section and "Last words." after the last one, outside of what
  // is cut into chapters. Both have to end up in a document: the link in the first, the words in
  // the third.
  const html = `<body><p><a href="#c3">To the end</a></p><main>${chapters.join("")}</main><p>Last words.</p></body>`;
  const { place } = await open("long.html", html);
  expect(place.text).toMatch(/^To the end Part 1 p1-0 /);
  // "#c3" pointed to a place in the same file. After the cut that place is in another document, so
  // the link has to name it: index 2, then the id. All frames are searched, since the link may be
  // in any of them.
  expect(
    await reading.page.evaluate(`[...document.querySelectorAll("iframe")]
    .map((frame) => frame.contentDocument.querySelector("a")?.getAttribute("href")).find(Boolean)`),
  ).toBe("/2#c3");
  await reading.call("goToPercentage", 1);
  const { bookLocation } = await reading.next("page-changed");
  expect(bookLocation).toMatchObject({ chapterDocIndex: "2", chapterTitle: "Part 3" });
  expect(await reading.visibleText()).toMatch(/Last words\.$/);
});

/**
 * In base64. Rows that contain this text are also checked for their picture, which is one pixel
 * wide.
 */
const png =
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

// The FB2 has a bare "&" and an emphasis that is never closed, and the XHTML a bare "&" and an
// empty title. In the first MHTML, "=C3=A4" in the subject is "ä" in UTF-8, and "=" at the end of
// a line means that the line goes on, so the address of the picture is in two pieces. That address
// is relative and has to be resolved against the location of its page. The "---" that opens
// rule.md is a rule and not the start of metadata.
it.each([
  [
    "sea.fb2",
    `<?xml version="1.0"?><FictionBook xmlns:l="http://www.w3.org/1999/xlink"><description><title-info>
<author><first-name>Ann</first-name><last-name>Lee</last-name></author><book-title>Salt & Snow</book-title>
<coverpage><image l:href="#c.png"/></coverpage></title-info></description><body>
<section><title><p>One</p><p>The Sea</p></title><p>It <emphasis>began.</p></section>
<section><title><p>Two</p></title><p>It ended.</p></section></body>
<binary id="c.png" content-type="image/png">${png}</binary></FictionBook>`,
    {
      title: "Salt & Snow",
      author: "Ann Lee",
      chapters: ["One The Sea", "Two"],
      text: /^One The Sea It began./,
    },
  ],
  [
    "sea.html",
    `<html><head><title>Salt &amp; Snow</title><meta name="author" content="Ann Lee"></head>
<body><h1>One</h1>It began.<h1>Two</h1></body>`,
    { title: "Salt & Snow", author: "Ann Lee", chapters: ["One", "Two"], text: /^One It began. Two$/ },
  ],
  [
    "sea.xhtml",
    `<?xml version="1.0"?><html xmlns="http://www.w3.org/1999/xhtml"><head><title/></head><body><h1>One & two</h1></body></html>`,
    { title: "sea", author: "", chapters: ["One & two"], text: /^One & two$/ },
  ],
  [
    "sea.xml",
    `<book><title>Salt</title><chapter><title>One</title><para>It <i>be</i>gan.</para></chapter></book>`,
    { title: "Salt", author: "", chapters: ["Salt"], text: /^Salt One It began.$/ },
  ],
  [
    "sea.md",
    "---\ntitle: Salt & Snow\nauthor: Ann Lee\n---\n# One\nIt *began*.\n\n# Two\n- <b>end</b>",
    { title: "Salt & Snow", author: "Ann Lee", chapters: ["One", "Two"], text: /^One It began. Two end$/ },
  ],
  [
    "sea.mhtml",
    [
      'From: <Saved>\r\nSubject: =?utf-8?Q?S=C3=A4lt?=\r\nContent-Type: multipart/related; boundary="-x"\r\n',
      "---x\r\nContent-Type: text/html\r\nContent-Transfer-Encoding: quoted-printable",
      "Content-Location: http://a.example/b/\r\n\r\n<meta charset=3Dutf-8><img src=3D=\r\n'../c.png'><h1>=C3=96ne</h1>",
      `---x\r\nContent-Type: image/png\r\nContent-Transfer-Encoding: base64`,
      `Content-Location: http://a.example/c.png\r\n\r\n${png}\r\n---x--`,
    ].join("\r\n"),
    { title: "Sält", author: "", chapters: ["Öne"], text: /^Öne$/ },
  ],
  [
    "frames.mhtml",
    [
      'Subject: Salt\r\nContent-Type: multipart/related; boundary="-x"\r\n',
      "---x\r\nContent-Type: text/html\r\nContent-Location: http://a.example/\r\n",
      "<frameset><frame src='list.html'><frameset><frame src='one.html'><frame src='/'></frameset></frameset>",
      "---x\r\nContent-Type: text/html\r\nContent-Location: http://a.example/list.html\r\n\r\n<p>Contents",
      "---x\r\nContent-Type: text/html\r\nContent-Location: http://a.example/one.html\r\n\r\n<h1>One</h1>Sea",
      "---x--",
    ].join("\r\n"),
    { title: "Salt", author: "", chapters: ["One"], text: /^Contents One Sea$/ },
  ],
  [
    "notes.md",
    "# Sea\n\nSalt[^1] and [snow].\n\n[^1]: Ibid.\n\n[snow]: http://a.example/",
    { title: "Sea", author: "", chapters: ["Sea"], text: /^Sea Salt\[\^1\] and snow. \[\^1\]: Ibid\.$/ },
  ],
  [
    "rule.md",
    "---\n\nAn opening.\n\n---\n\n# Sea\n\nWaves.",
    { title: "Sea", author: "", chapters: ["Sea"], text: /^An opening\./ },
  ],
])("reads %s", async (name, content, { title, author, chapters: labels, text }) => {
  const { bookInfo, place, chapters } = await open(name, content);
  // An empty title counts as none: the XHTML is named after its file, "sea". rule.md has no
  // metadata either and takes "Sea" from its heading.
  expect(bookInfo).toMatchObject({ name: title, author });
  expect(chapters).toEqual(labels);
  // These patterns also guard the spaces: inline markup must not split "be" and "gan", while
  // blocks must not run together. In frames.mhtml one frame leads back to the page of frames
  // itself, which must neither repeat the text nor go on without end.
  expect(place.text).toMatch(text);
  if (content.includes(png)) {
    const pictures = await reading.page.evaluate(`[...document.querySelectorAll("iframe")]
      .flatMap((frame) => [...frame.contentDocument.images]).map((image) => image.naturalWidth)`);
    // The FB2 names the picture as its cover, which comes with the metadata as a data URL. The
    // MHTML has no cover, so the pictures in its text are measured instead; one that was not found
    // would have a width of 0.
    expect(bookInfo.cover || pictures).toEqual(name === "sea.fb2" ? `data:image/png;base64,${png}` : [1]);
  }
});

describe("Plain text", () => {
  // "<on> &" would vanish or change if a line of plain text were taken for markup.
  const story = ["== One", "It began.", "== Two", "It went <on> & on."].join("\n");

  it("is cut into chapters by the user's pattern", async () => {
    const { chapters } = await open("story.txt", story, "^==");
    expect(chapters).toEqual(["== One", "== Two"]);
    await reading.turn("next");
    expect(await reading.visibleText()).toBe("== Two It went <on> & on.");
  });

  // "(" is not a valid expression. In the second pattern the nested "+" lets a backtracking
  // matcher try each way to divide 60 signs into groups, about 2 to the power of 59, before it
  // gives up at the "-". It has to be cut off, or the book would never open. In each case the text
  // opens as if there were no matches, in one part.
  it.each([
    ["is no pattern", "(", story],
    ["never ends", "^(=+)+$", `${"=".repeat(60)}-\n${story}`],
    ["finds nothing", "^Chapter", story],
  ])("opens in parts when the user's pattern %s", async (_, pattern, text) => {
    const { chapters } = await open("story.txt", text, pattern);
    expect(chapters).toEqual(["Chapter 0"]);
  });

  it("comes back to its place when another pattern cuts it otherwise", async () => {
    // Every word occurs twice in its chapter, first followed by a space and then by "-- ". So a
    // few words in a row are enough to tell the two halves apart.
    const chapters = ["One", "Two", "Three", "Four"].map((name) => {
      const words = Array.from({ length: 900 }, (_, i) => `${name.toLowerCase()}${i}`);
      return `Chapter ${name}\n${words.join(" ")}\n* ${name}\n${words.join("-- ")}`;
    });
    await open("long.txt", chapters.join("\n"));
    await reading.call("goToChapterDocIndex", 2);
    await reading.next("page-changed");
    const { bookLocation } = await reading.turn("next");
    // The space after the number shows that the place is in the first half of "Three", before the
    // line "* Three".
    expect(bookLocation.text).toMatch(/^three\d+ /);
    const url = `${lab.url}/dav/long.txt`;
    // With this pattern the first half of "Three" comes before "* Three" and so belongs to "*
    // Two". The chapter index stored with the place is no help then, and the words have to be
    // found again.
    const { book, place } = await reading.open(url, { format: "TXT", parserRegex: "^\\*" }, bookLocation);
    expect(book.chapterList[0]?.label).toBe("* One");
    expect(await reading.visibleText()).toContain(bookLocation.text);
    expect(place.bookLocation).toMatchObject({ text: bookLocation.text, chapterTitle: "* Two" });
  });

  it("keeps a highlight and a bookmark on their words when another pattern cuts it otherwise", async () => {
    const chapters = ["One", "Two", "Three", "Four"].map((name, at) => {
      // The numbers make each sentence unique. "Three" is at 2, so it has the days 400 to 459, and
      // 500 to 559 after its line with the star.
      const lines = (from: number) =>
        Array.from({ length: 60 }, (_, i) => `The sea of day ${from + i} was calm.`);
      return [`Chapter ${name}`, ...lines(at * 200), `* ${name}`, "", "", ...lines(at * 200 + 100)].join(
        "\n",
      );
    });
    await open("sea.txt", chapters.join("\n"));
    await reading.call("goToChapterDocIndex", 2);
    await reading.next("page-changed");
    // Selects the characters 4 to 7 of "The sea of day 402 was calm.", which is the word "sea".
    // That word is in each sentence, so the note can't be placed by its text alone.
    await inText((doc) => {
      const line = [...doc.querySelectorAll("p")].find((each) => each.textContent?.includes("day 402 "));
      const text = line?.firstChild;
      if (text) doc.getSelection()?.setBaseAndExtent(text, 4, text, 7);
    });
    const { selectedText, range, bookLocation } = await reading.next("select-text");
    const cfi = JSON.stringify(bookLocation);
    const note = { key: "1", chapterIndex: 2, text: selectedText, range: JSON.stringify(range), notes: "" };

    const url = `${lab.url}/dav/sea.txt`;
    // Day 402 belongs to "* Two" under the first pattern and to "Chapter One" under the second.
    // The empty pattern gives the cut in which the note was made.
    for (const parserRegex of ["^\\*", "^Chapter (One|Four)", ""]) {
      const { book } = await reading.open(url, { format: "TXT", parserRegex });
      const marked: string[] = [];
      const offsets: number[] = [];
      for (let section = 0; section < book.documentCount; section++) {
        if (section) await reading.call("goToChapterDocIndex", section);
        await reading.page.evaluate(
          (list) => window.rendition?.renderHighlighters?.(list, () => undefined),
          [{ ...note, color: "background-#ffff00", cfi }],
        );
        // Each section is asked whether the bookmark has moved into it. Offsets below 0 are
        // dropped further down, so a new cut has to give one place in the whole book, and the old
        // cut none.
        offsets.push(...Object.values((await reading.call("findMoved", { a: cfi })) ?? {}));
        const words = (doc: Document) =>
          [...doc.querySelectorAll(".pavrik-note")].map((mark) => mark.parentElement?.textContent ?? "");
        marked.push(...(await inText(words)));
      }
      // The marks of all sections are collected, so a second mark on another "sea" would fail as
      // well as a missing one. The second argument names the pattern in the failure.
      expect(marked, parserRegex).toEqual(["The sea of day 402 was calm."]);
      // If the chapters are still the same, the bookmark is valid unchanged.
      expect(
        offsets.filter((offset) => offset >= 0),
        parserRegex,
      ).toHaveLength(parserRegex ? 1 : 0);
      await reading.call("goToPosition", cfi);
      await reading.settled();
      expect(await reading.visibleText()).toContain("day 402 ");
    }
  });

  it("continues a highlight in the next chapter when another pattern begins one within it", async () => {
    const lines = (from: number, count: number) =>
      Array.from({ length: count }, (_, i) => `The sea of day ${from + i} was calm.`);
    // Without a pattern all of this is close together in the first document, so one selection can
    // run from day 102 to day 201, across the line "* Two" that later begins a chapter.
    const text = ["* One", ...lines(100, 4), "* Two", ...lines(200, 40), "* Three", ...lines(300, 40)].join(
      "\n",
    );
    await open("cut.txt", text);
    // `textOf` is defined inside, because the function is sent to the page as source and could not
    // reach a helper out here.
    await inText((doc) => {
      const textOf = (day: number) =>
        [...doc.querySelectorAll("p")].find((each) => each.textContent?.includes(`day ${day} `))?.firstChild;
      const [from, to] = [textOf(102), textOf(201)];
      if (from && to) doc.getSelection()?.setBaseAndExtent(from, 4, to, 7);
    });
    const { selectedText, range, bookLocation } = await reading.next("select-text");
    const note = { key: "1", chapterIndex: 0, text: selectedText, range: JSON.stringify(range), notes: "" };
    const cfi = JSON.stringify(bookLocation);
    const { book } = await reading.open(`${lab.url}/dav/cut.txt`, { format: "TXT", parserRegex: "^\\*" });
    const marked: string[] = [];
    for (let section = 0; section < book.documentCount; section++) {
      if (section) await reading.call("goToChapterDocIndex", section);
      await reading.page.evaluate(
        (list) => window.rendition?.renderHighlighters?.(list, () => undefined),
        [{ ...note, color: "background-#ffff00", cfi }],
      );
      await reading.settled();
      const words = (doc: Document) =>
        [...doc.querySelectorAll(".pavrik-note")].map((mark) => mark.textContent).join(" ");
      marked.push(await inText(words));
    }
    // The highlight is cut where the chapter ends: its first part runs to the end of day 103, its
    // second from the heading to "The sea" of day 201. The third chapter has none of it.
    expect(marked).toEqual([
      "sea of day 102 was calm. The sea of day 103 was calm.",
      "* Two The sea of day 200 was calm. The sea",
      "",
    ]);
  });

  it("opens in an old encoding", async () => {
    // "第一章 海" and a sentence, in GB 18030.
    const line = [0xb5, 0xda, 0xd2, 0xbb, 0xd5, 0xc2, 0x20, 0xba, 0xa3, 0x0d, 0x0a];
    // Nothing in these bytes names their encoding, so it has to be found from the bytes
    // themselves. The two last bytes end the line and come out as a space between the sentences.
    const sentence = [0xcb, 0xfb, 0xd4, 0xda, 0xba, 0xa3, 0xb1, 0xdf, 0xd7, 0xdf, 0xa1, 0xa3, 0x0d, 0x0a];
    const { place } = await open("sea.txt", Uint8Array.from([...line, ...sentence, ...sentence]));
    expect(place.text).toBe("第一章 海 他在海边走。 他在海边走。");
  });
});

it.each([
  ["markup", "<html><body><h1>One</h1><p>Old words.</p></body></html>", "One Old words."],
  ["plain text", "Old words.", "Old words."],
])("opens the oldest files for Palm devices, with %s", async (_, text, shown) => {
  const texts = new TextEncoder().encode(text);
  // The layout is a header of 78 bytes, two record entries of 8 bytes each, which makes 94, then a
  // first record of 16 bytes, and the text as the second record at 110.
  const bytes = new Uint8Array(94 + 16 + texts.length);
  const view = new DataView(bytes.buffer);
  bytes.set(new TextEncoder().encode("TEXtREAd"), 60);
  // DataView writes the high byte first unless told otherwise, which is the order that this format
  // uses. The number of records is at 76, and the two entries after it begin with the offsets 94
  // and 110.
  view.setUint16(76, 2);
  view.setUint32(78, 94);
  view.setUint32(86, 110);
  // Not packed, of one record. The last number is the place where somebody has stopped reading.
  for (const [at, value] of [
    [0, 1],
    [8, 1],
    [12, 7],
  ] as const)
    view.setUint16(94 + at, value);
  bytes.set(texts, 110);
  expect((await open("palm.mobi", bytes)).place.text).toBe(shown);
});

describe("A damaged EPUB", () => {
  const whole = makeEpub({
    chapters: ["one", "two", "three"].map((name) => ({
      name: `${name}.xhtml`,
      body: numberedText(300, name),
    })),
  });

  // The list of entries in a ZIP is at its end and is lost here, so the chapters have to be found
  // by the headers that stand before their data.
  it("that ends early gives what can be read", async () => {
    // The last chapter is lost, and the one before it is truncated.
    const { place } = await open("cut.epub", whole.subarray(0, whole.length * 0.6));
    expect(place.text).toMatch(/^one0 one1/);
    await reading.call("goToPercentage", 1);
    const { bookLocation } = await reading.next("page-changed");
    expect(bookLocation).toMatchObject({ chapterDocIndex: "1", text: expect.stringMatching(/^two\d+/) });
  });

  it("keeps the chapters that its list of entries has lost", async () => {
    const name = new TextEncoder().encode("two.xhtml");
    // A ZIP holds each name twice, before the data and in the list at the end. The last occurrence
    // is therefore the one in the list.
    const at = whole.findLastIndex((_, i) => name.every((letter, j) => whole[i + j] === letter));
    // Wipes the 50 bytes before the name, and with them the entry's fixed header of 46. The list
    // can't be followed past this point, yet "three" has to be found. `slice` copies, so `whole`
    // stays intact for the next test.
    await open("list.epub", whole.slice().fill(0, at - 50, at));
    await reading.call("goToPercentage", 1);
    expect((await reading.next("page-changed")).bookLocation.text).toMatch(/^three\d+/);
  });

  it("opens without its package document", async () => {
    const { "OPS/book.opf": _, ...files } = unzipSync(whole);
    const { place } = await open("lost.epub", zipSync(files));
    expect(place.text).toMatch(/^one0 one1/);
  });
});

describe("MOBI", () => {
  const picture = Uint8Array.from(atob(png), (letter) => letter.charCodeAt(0));

  it("in its older form is cut at page breaks, and its links lead to places in the text", async () => {
    const start =
      '<html><body><h1>Öne</h1><a filepos="0000000101">on</a><img recindex="00001"><mbp:pagebreak/>';
    const text = `${start}<p>Before.</p>`;
    // Links in this format count bytes, not characters: "Ö" is one character but two bytes in
    // UTF-8, so the length of the string would fall short.
    const target = new TextEncoder().encode(text).length;
    // The number is written with ten digits, like the one it replaces. So the text keeps its
    // length, and the target stays where it was measured.
    const whole = `${text.replace("0000000101", String(target).padStart(10, "0"))}<p>The place.</p></body></html>`;
    const facts = { 100: "Ann Lee", 503: "Salt &amp; Snow", 201: 0 };
    const { bookInfo, place } = await open("sea.mobi", makeMobi({ text: whole, facts, pictures: [picture] }));
    expect(bookInfo).toMatchObject({
      name: "Salt & Snow",
      author: "Ann Lee",
      cover: `data:image/png;base64,${png}`,
    });
    expect(place.text).toBe("Öne on");
    // The page break has made the target part of document 1. The text must begin with "The place."
    // and not with "Before.", which stands at the start of that document.
    await reading.call("goToChapter", 1, `1#at-${target}`, "");
    const { bookLocation } = await reading.next("page-changed");
    expect(bookLocation).toMatchObject({ chapterDocIndex: "1", text: "The place." });
  });

  it("in its later form is put together from pieces", async () => {
    const skeleton = (i: number) =>
      `<html xmlns="http://www.w3.org/1999/xhtml"><head><link rel="stylesheet" href="kindle:flow:0001?mime=text/css"/></head><body>${i}</body></html>`;
    // The same for both documents, as their skeletons differ only in one digit. These are plain
    // ASCII, so characters and bytes agree; the fragments contain "Ö" and are measured in bytes.
    const insert = skeleton(0).indexOf("</body>");
    const fragments = [
      "<h1>Öne</h1><p>It began.</p>",
      `<p aid="A">Two</p><img src="kindle:embed:0001?mime=image/png"/>`,
    ];
    // Each skeleton is followed by its fragment, which belongs inside it at `insert`. `start` is
    // the number of bytes before the skeleton, so it has to be taken before the text grows.
    let text = "";
    const documents = fragments.map((fragment, i) => {
      const start = new TextEncoder().encode(text).length;
      text += skeleton(i) + fragment;
      return {
        start,
        skeleton: skeleton(i).length,
        insert,
        fragment: new TextEncoder().encode(fragment).length,
      };
    });
    // The style sheet follows the last document in the same text, and this is where it begins. The
    // skeletons refer to it by "kindle:flow:0001".
    const sheet = new TextEncoder().encode(text).length;
    const bytes = makeMobi({
      text: `${text}h1{color:rgb(1,2,3)}`,
      pictures: [picture],
      facts: { 503: "Salt" },
      later: { documents, sheet, contents: [{ label: "Twö", document: 1, offset: 0 }] },
    });
    const { chapters, place } = await open("sea.azw3", bytes);
    // "0" is the body of the first skeleton. Coming before the heading, it shows that the fragment
    // was put in front of the closing body tag and not left behind the document.
    expect(place.text).toBe("0 Öne It began.");
    expect(chapters).toEqual(["Twö"]);
    const colour = `getComputedStyle([...document.querySelectorAll("iframe")]
      .map((frame) => frame.contentDocument.querySelector("h1")).find(Boolean)).color`;
    expect(await reading.page.evaluate(colour)).toBe("rgb(1, 2, 3)");
    // The element is found by its `aid` attribute. The text begins with "Two" and not with the "1"
    // of the skeleton, so the place is the element and not the start of the document.
    await reading.call("goToChapter", 1, "1#aid-A", "Twö");
    expect((await reading.next("page-changed")).bookLocation.text).toBe("Two");
  });

  it("that is protected says so", async () => {
    // Only added and not opened: the refusal has to come in place of the metadata, as the single
    // answer.
    const answers = await addBook(lab, reading, "sea.azw", makeMobi({ text: "x", isLocked: true }));
    expect(answers).toEqual([
      expect.objectContaining({ event: "error", message: engineErrorTexts.protected }),
    ]);
  });
});
