// The interface between app and engine as a table: the app's command, the visible result, and the messages in answer.

import { afterAll, beforeAll, describe, expect, it, vi } from "vitest";
import { WebViewUtil } from "@/reader/bridge/webViewUtil";
import { Lab, type Message, type Reading, startLocation } from "./browser";
import { makeRar } from "./makeComic";
import { makeEpub, numberedText } from "./makeEpub";
import { pagedBooks } from "./makePaged";
import { linesAt, makePdf } from "./makePdf";
import { makePng } from "./makePng";

/**
 * Stays empty, so each reader setting is undefined for the app's code. vi.mock is moved above the
 * imports, which works because this object is read only when getReaderConfig is called.
 */
const settings: Record<string, string> = {};
vi.mock("@/kit/settings/configService", () => ({
  ConfigService: {
    getReaderConfig: (key: string) => settings[key],
    getAllListConfig: () => [],
  },
}));

/**
 * Taken from the bridge itself, so the view built below must keep to what the app's commands
 * accept.
 */
type View = Parameters<typeof WebViewUtil.nextPage>[0];

/**
 * One row of the table. The rows run in their order on one open book, so a row begins at the place
 * where the previous one ended.
 */
interface Case {
  name: string;
  send: (view: View) => void;
  /** The expected messages in their order, with at least these fields. */
  answers: Record<string, unknown>[];
  /** Text that must be visible afterwards. */
  shows?: string;
  /** How many elements must match this selector afterwards. */
  draws?: [selector: string, count: number];
}

/**
 * Compares the named fields alone; others may be present.
 */
const place = (fields: Record<string, unknown>) => expect.objectContaining(fields);
const moved = (fields: Record<string, unknown>) => ({ event: "page-changed", bookLocation: place(fields) });
const loaded = (fields: Record<string, unknown>) => ({
  event: "content-loaded",
  bookLocation: place(fields),
});
/**
 * The text consists of two words, which matters for formats that mark every word separately. The
 * chapter index is the document open when the notes are drawn.
 */
const note = {
  key: "7",
  chapterIndex: 1,
  text: "b3 b4",
  range: "{}",
  notes: "",
  color: "background-#FEF3CD",
};
const zones = { touchControlA: "left", touchControlB: "center", touchControlC: "right" } as const;

/**
 * Moving, adding or removing a row changes the start of those after it. For the EPUB, "a page on"
 * goes to page 2, "a page back" to 1 and "a sliding turn" to 2 again, before "another document"
 * opens document 1.
 */
const cases: Case[] = [
  {
    name: "style with reply",
    send: (view) => WebViewUtil.setStyle(view, true, "1"),
    answers: [{ event: "style-loaded" }],
  },
  { name: "style alone", send: (view) => WebViewUtil.setStyle(view, false, "1"), answers: [] },
  {
    name: "no font",
    // Without a font there is nothing to load, yet the answer must still come.
    send: (view) => WebViewUtil.displayFontUrl(view, "", ""),
    answers: [{ event: "font-loaded" }],
  },
  {
    name: "a font that is not there",
    // The failure is reported first, and "font-loaded" follows all the same, so whoever waits for
    // it is not left hanging.
    send: (view) => WebViewUtil.displayFontUrl(view, "Gone", "/dav/Gone.ttf"),
    answers: [{ error: expect.any(String) }, { event: "font-loaded" }],
  },
  {
    name: "the start",
    send: (view) => WebViewUtil.goToPosition(view, startLocation),
    answers: [
      loaded({ chapterDocIndex: "0" }),
      moved({ chapterDocIndex: "0", count: "0", chapterTitle: "One" }),
    ],
    shows: "First a0 a1",
  },
  { name: "no place", send: (view) => WebViewUtil.goToPosition(view, {}), answers: [] },
  {
    name: "a page on",
    send: (view) => WebViewUtil.nextPage(view),
    answers: [{ event: "next-page" }, { event: "page-changed", progress: place({ currentPage: 2 }) }],
  },
  {
    name: "a page back",
    send: (view) => WebViewUtil.prevPage(view),
    answers: [{ event: "prev-page" }, { event: "page-changed", progress: place({ currentPage: 1 }) }],
  },
  {
    name: "a sliding turn",
    send: (view) => WebViewUtil.slideToPage(view, "right"),
    answers: [{ event: "slide-to-page" }, { event: "page-changed", progress: place({ currentPage: 2 }) }],
  },
  {
    name: "another document",
    send: (view) => WebViewUtil.goToChapterDocIndex(view, 1),
    answers: [{ event: "next-page" }, loaded({ chapterDocIndex: "1" }), moved({ chapterDocIndex: "1" })],
    shows: "Second b0 b1",
  },
  {
    name: "one past the last",
    // The book has documents 0 to 2. Index 9 is acknowledged, but neither loads a document nor
    // changes the place, so the next row still begins in document 1.
    send: (view) => WebViewUtil.goToChapterDocIndex(view, 9),
    answers: [{ event: "next-page" }],
  },
  {
    name: "the chapter before",
    send: (view) => WebViewUtil.generalAction(view, "prevChapter", "prev-chapter"),
    answers: [{ event: "prev-chapter" }, loaded({}), moved({ chapterDocIndex: "0" })],
  },
  {
    name: "the chapter after",
    send: (view) => WebViewUtil.generalAction(view, "nextChapter", "next-chapter"),
    answers: [{ event: "next-chapter" }, loaded({}), moved({ chapterDocIndex: "1" })],
  },
  {
    name: "a contents entry",
    // The anchor is the last heading of the last document, hence the percentage of 1.
    send: (view) => WebViewUtil.goToChapter(view, 2, "OPS/c.xhtml#end", "End"),
    answers: [loaded({}), moved({ chapterDocIndex: "2", text: "The end", percentage: "1" })],
    shows: "The end",
  },
  {
    name: "a share of the book",
    send: (view) => WebViewUtil.goToPercentage(view, 0.5),
    answers: [loaded({}), moved({ chapterDocIndex: "1" })],
  },
  {
    name: "the other reader's place",
    // DocFragment counts from one, so [2] is document 1. That document is already open from the
    // row before, so no "content-loaded" is expected.
    send: (view) => WebViewUtil.goToXpath(view, "/body/DocFragment[2]/body/p[1]/text().0"),
    answers: [moved({ chapterDocIndex: "1", count: "6" })],
    shows: "Second b0 b1",
  },
  {
    name: "progress",
    send: (view) => WebViewUtil.getProgress(view),
    answers: [{ event: "get-progress", progress: place({ currentPage: 1 }) }],
  },
  {
    name: "contents",
    send: (view) => WebViewUtil.refreshContent(view),
    answers: [
      {
        event: "refresh-content",
        chapterList: [place({ label: "One", index: 0 }), place({ index: 1 }), place({ index: 2 })],
      },
    ],
  },
  {
    name: "chapter text",
    send: (view) => WebViewUtil.getChapterText(view),
    answers: [{ event: "chapter-text", text: expect.stringContaining("b0 b1") }],
  },
  {
    name: "texts around the place",
    send: (view) => WebViewUtil.nearbyTexts(view),
    answers: [{ event: "nearby-texts", nearby: place({ soon: expect.arrayContaining(["Second"]) }) }],
  },
  {
    name: "visible text",
    send: (view) => WebViewUtil.visibleText(view),
    answers: [{ event: "visible-text", nodeList: expect.arrayContaining(["Second"]) }],
  },
  {
    name: "text to read aloud",
    send: (view) => WebViewUtil.audioText(view),
    answers: [
      {
        event: "audio-text",
        nodeList: expect.arrayContaining(["Second"]),
        startIndex: expect.any(Number),
        chapterDocIndex: expect.any(Number),
      },
    ],
  },
  {
    name: "text of the next chapters",
    // Document 1 is open, so the list holds one entry, for document 2.
    send: (view) => WebViewUtil.getRestAudioText(view),
    answers: [{ event: "rest-audio-text", nodeList: [{ audioText: expect.arrayContaining(["The end"]) }] }],
  },
  {
    name: "the sentence read aloud",
    // The command gives the words without spaces, and they must still be found in "b3 b4 b5" and
    // marked as one piece.
    send: (view) => WebViewUtil.highlightAudioNode(view, "b3b4b5", "background: red"),
    answers: [],
    draws: [".pavrik-highlight-text", 1],
  },
  {
    name: "a sentence",
    // This word lies far behind the start of the document, so in flowing text the page must
    // change.
    send: (view) => WebViewUtil.scrollToText(view, "b700 b701"),
    answers: [moved({ chapterDocIndex: "1" })],
  },
  {
    name: "a search",
    // The search ignores case: "the end" finds the heading "The end". The place in the result is
    // JSON text, so a part of that text is compared.
    send: (view) => WebViewUtil.doSearch(view, "the end"),
    answers: [
      {
        event: "search-result",
        searchResult: [
          {
            excerpt: expect.stringContaining("The end"),
            cfi: expect.stringContaining('"chapterDocIndex":"2"'),
          },
        ],
      },
    ],
  },
  {
    name: "marks of a search",
    send: (view) => WebViewUtil.highlightSearchNode(view, "b7", "background: red"),
    answers: [{ event: "hit-shown" }],
  },
  {
    name: "notes",
    send: (view) => WebViewUtil.renderHighlighters(view, [note]),
    answers: [],
    draws: ['.pavrik-note[data-key="7"]', 1],
  },
  {
    name: "one note more",
    // The first note must stay, which makes two.
    send: (view) => WebViewUtil.createOneNote(view, { ...note, key: "8", text: "b9" }),
    answers: [],
    draws: [".pavrik-note", 2],
  },
  {
    name: "one note less",
    // Removes the note with key 7, so the one left is that with key 8.
    send: (view) => WebViewUtil.removeOneNote(view, note),
    answers: [],
    draws: [".pavrik-note", 1],
  },
  { name: "no selection", send: (view) => WebViewUtil.clearSelection(view), answers: [] },
  {
    name: "tap zones",
    send: (view) => WebViewUtil.addTouchEvent(view, zones),
    answers: [{ event: "event-loaded" }],
  },
  {
    name: "pictures",
    // Document 2 is the one with a picture, and it is asked for while document 1 is open.
    send: (view) => WebViewUtil.getImageList(view, 2),
    answers: [{ event: "image-list", imageList: [expect.stringMatching(/^data:image\/png;base64,/)] }],
  },
  {
    name: "pictures past the end",
    // An index past the last document gives an empty list and no error.
    send: (view) => WebViewUtil.getImageList(view, 3),
    answers: [{ event: "image-list", imageList: [] }],
  },
  {
    name: "texts to translate",
    send: (view) => WebViewUtil.getBatchTransTexts(view),
    answers: [{ event: "batch-trans-texts", texts: expect.any(Array) }],
  },
  {
    name: "translations",
    send: (view) => WebViewUtil.handleBatchTransResult(view, ["a"], ["b"]),
    answers: [],
  },
  { name: "meanings", send: (view) => WebViewUtil.handleWordDefinitionResult(view, [], "en"), answers: [] },
  { name: "scrolling by itself, in pages", send: (view) => WebViewUtil.autoScroll(view, "yes"), answers: [] },
  {
    name: "scrolling fixed pages by themselves",
    send: (view) => WebViewUtil.autoScrollPDF(view, "yes"),
    answers: [],
  },
  {
    name: "the colour behind a turn",
    send: (view) => WebViewUtil.addPageAnimation(view, "red"),
    answers: [],
  },
  { name: "text of a scanned page", send: (view) => WebViewUtil.sendOcrResult(view, "text", 0), answers: [] },
  {
    name: "a record",
    // After its own answer the place is posted again, still in document 1, although nothing has
    // moved.
    send: (view) => WebViewUtil.generalAction(view, "record", "record"),
    answers: [{ event: "record" }, moved({ chapterDocIndex: "1" })],
  },
  { name: "the book again", send: (view) => WebViewUtil.render(view), answers: [{ event: "script-loaded" }] },
];

/**
 * The first two documents have text to page through. The third has the picture and, at its very
 * end, the anchor that a contents entry leads to.
 */
const epub = makeEpub({
  chapters: [
    { name: "a.xhtml", title: "One", body: `<h1>First</h1>${numberedText(12, "a")}` },
    { name: "b.xhtml", title: "Two", body: `<h1>Second</h1>${numberedText(12, "b")}` },
    {
      name: "c.xhtml",
      title: "Three",
      body: `<img src="p.png"/>${numberedText(12, "c")}<h2 id="end">The end</h2>`,
    },
  ],
  files: { "p.png": makePng(20, 20) },
});

/**
 * Makes rows of twelve numbered words: with count 60 and letter "b", row 58 begins with b696 and
 * so contains b700. The last row ends in a full stop. A count of 0 leaves the title alone.
 */
const pdfPage = (title: string, letter: string, count: number) => {
  const line = (row: number) => Array.from({ length: 12 }, (_, i) => letter + (row * 12 + i)).join(" ");
  const lines = Array.from({ length: count }, (_, row) => `${line(row)}${row === count - 1 ? "." : ""}`);
  return { texts: [{ text: title, x: 40, y: 40, size: 20 }, ...linesAt(40, 70, lines, 9)] };
};
const pdf = makePdf({
  pages: [pdfPage("First", "a", 60), pdfPage("Second", "b", 60), pdfPage("The end", "c", 0)],
  outline: [
    ["One", 0],
    ["Two", 1],
    ["Three", 2],
  ],
});
/**
 * Three folders with one picture each give three chapters, one for each page, as in the other
 * books.
 */
const comic = makeRar({
  "One/1.png": makePng(60, 80),
  "Two/2.png": makePng(60, 80),
  "Zero/3.png": makePng(60, 80),
});

/** Differences for another format, by the name of the case. */
type Differences = Record<string, Partial<Case>>;

/**
 * Where every page is a document of its own, turning a page also loads a document. The page is
 * counted from zero.
 */
const turned = (event: string, page: number) => ({
  answers: [{ event }, loaded({}), moved({ chapterDocIndex: String(page) })],
});
/**
 * For books without XHTML files: a contents entry is addressed by a key such as "title2", and a
 * place of the other reader is checked only as to its document. The empty "shows" switches off the
 * check of visible text.
 */
const byPages: Differences = {
  "a contents entry": { send: (view) => WebViewUtil.goToChapter(view, 2, "title2", "Three") },
  "the other reader's place": { answers: [moved({ chapterDocIndex: "1" })], shows: "" },
  pictures: { answers: [{ event: "image-list", imageList: [] }] },
};
/**
 * "a sliding turn" has already led to page 1 here, so "another document" asks for the page that is
 * shown and loads nothing. Progress counts from one, so page 1 is the second of three.
 */
const asPages: Differences = {
  ...byPages,
  "a page on": turned("next-page", 1),
  "a page back": turned("prev-page", 0),
  "a sliding turn": turned("slide-to-page", 1),
  "another document": { answers: [{ event: "next-page" }, moved({ chapterDocIndex: "1" })] },
  progress: { answers: [{ event: "get-progress", progress: { currentPage: 2, totalPage: 3 } }] },
  "a sentence": { answers: [] },
};
/**
 * Later keys win. "marks of a search" may stand before the spread only because asPages has no such
 * entry; a row that asPages also has must come after it.
 */
const asPictures: Differences = {
  "marks of a search": { answers: [] },
  ...asPages,
  "the start": { answers: [loaded({}), moved({ chapterDocIndex: "0", count: "0" })] },
  "a contents entry": { ...byPages["a contents entry"], answers: [loaded({}), moved({ percentage: "1" })] },
  contents: {
    answers: [{ event: "refresh-content", chapterList: [0, 1, 2].map((index) => place({ index })) }],
  },
  "chapter text": { answers: [{ event: "chapter-text", text: "" }] },
  "texts around the place": { answers: [{ event: "nearby-texts", nearby: { soon: [], texts: [] } }] },
  "visible text": { answers: [{ event: "visible-text", nodeList: [] }] },
  "text to read aloud": { answers: [{ event: "audio-text", nodeList: [] }] },
  "text of the next chapters": { answers: [{ event: "rest-audio-text", nodeList: [{ audioText: [] }] }] },
  "a search": { answers: [{ event: "search-result", searchResult: [] }] },
  pictures: {},
};

/**
 * The spread copies whole entries, so the command from byPages is repeated here to replace its
 * answers alone.
 */
const asSlides: Differences = {
  ...asPages,
  "a contents entry": { ...byPages["a contents entry"], answers: [loaded({}), moved({ percentage: "1" })] },
};
/** Each word is a separate element, and is marked separately. */
const asWords: Differences = {
  ...asPages,
  "the sentence read aloud": { draws: [".pavrik-highlight-text", 3] },
  notes: { draws: ['.pavrik-note[data-key="7"]', 2] },
  "one note more": { draws: [".pavrik-note", 3] },
};

/**
 * One server and browser for all books; each book gets a page of its own.
 */
let lab: Lab;
beforeAll(async () => {
  lab = await Lab.start();
});
afterAll(() => lab.stop());

describe.each([
  { book: "an EPUB", bytes: epub, options: {}, differences: {} },
  { book: "a PDF as pages", bytes: pdf, options: { format: "PDF" }, differences: asPages },
  {
    book: "a PDF as text",
    bytes: pdf,
    options: { format: "PDF", isConvertPDF: "yes" },
    differences: byPages,
  },
  { book: "a comic", bytes: comic, options: { format: "CBR" }, differences: asPictures },
  ...Object.entries(pagedBooks).map(([format, bytes]) => ({
    book: format,
    bytes,
    options: { format },
    differences: format.startsWith("PPT") ? asSlides : asWords,
  })),
])(
  "$book",
  ({ bytes, options, differences }: { bytes: Uint8Array; options: object; differences: Differences }) => {
    // A comic has no words to find or mark, so these two checks are dropped for every row. The
    // messages are still compared.
    const wordless = bytes === comic ? { shows: undefined, draws: undefined } : {};
    // The order matters: the usual row, then the format's difference, then the removal for comics.
    // Fields are replaced whole, so a difference in "answers" must list all expected messages. Its
    // key must equal the row's name exactly, or it has no effect.
    const own = cases.map((usual) => ({ ...usual, ...differences[usual.name], ...wordless }));
    let reading: Reading;
    const view: View = {
      current: {
        // Reads the variable at the time of the call, because the page is opened later, in
        // beforeAll. The result is not awaited; the rows look at the messages instead.
        injectJavaScript: (script) => void reading.page.evaluate(script),
        requestFocus: () => undefined,
      },
    };

    beforeAll(async () => {
      reading = await lab.openPage();
      // Every book is staged under the same name, replacing the one before. The name has no
      // extension, so the format comes from the options.
      await reading.open(lab.stage("contract", bytes), options);
      // Takes away the messages of opening, which the first row would otherwise count as its own.
      await reading.settled();
    });

    it.each(own)("$name", async ({ send, answers, shows, draws }) => {
      send(view);
      const got: Message[] = [];
      // While answers are missing it waits for up to 100 quiet rounds of at least 100 ms. Once
      // there are enough, it goes on briefly to catch surplus messages. A row without answers ends
      // after two quiet rounds; a row answered in the first round ends after one more, since the
      // count is reset to 0 and then raised to 1.
      for (let quiet = 0; got.length < answers.length ? quiet < 100 : quiet < 2; quiet++) {
        const more = await reading.settled(100);
        got.push(...more);
        if (more.length) quiet = 0;
      }
      // Number and order of the messages must match exactly, while additional fields in a message
      // are allowed.
      expect(got).toEqual(answers.map((answer) => expect.objectContaining(answer)));
      if (shows) expect(await reading.visibleText()).toContain(shows);
      if (!draws) return;
      const [selector, count] = draws;
      // The marks are counted in the visible frame, since other frames may hold documents that are
      // not shown.
      const shown = reading.page.frameLocator('iframe[style*="visibility: visible"]');
      expect(await shown.locator(selector).count()).toBe(count);
    });
  },
);
