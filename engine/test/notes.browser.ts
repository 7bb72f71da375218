// Selections, notes and search results: marks must stay on their text.

import { afterAll, beforeAll, describe, expect, it } from "vitest";
import type { NoteRecord } from "../protocol";
import { Lab, type Reading } from "./browser";
import { makeEpub, numberedText } from "./makeEpub";

/**
 * One lab and one staged book serve all tests here. `open` gives each test its own page, so
 * selections, marks and styles from one test can't reach the next.
 */
let lab: Lab;
let book: string;

beforeAll(async () => {
  lab = await Lab.start();
  // The searches and notes below depend on these exact words. The first and last paragraphs both
  // hold "cat sat on the old mat", once split by nested tags. Between them are signs from regular
  // expressions, a soft hyphen, a line break inside a sentence and a page number in a `pagebreak`
  // span.
  const body = `<p id="first">The cat sat on <b>the <i>old</i></b> mat. It’s the cat’s own mat.</p>
<p>so(a+b)* end</p><p>of a para\u00adgraph, with
a <span epub:type="pagebreak">173</span> number</p>${numberedText(30)}<p>Another cat sat on the old mat.</p>`;
  book = lab.stage(
    "notes.epub",
    makeEpub({
      chapters: [
        { name: "one.xhtml", body },
        { name: "two.xhtml", body: numberedText(10, "z") },
      ],
    }),
  );
});
afterAll(() => lab.stop());

const css = "p{font-size:20px;margin:0 0 10px}";
/**
 * While these zones are switched on, a tap can be reported under its zone's name. Some tests need
 * them on to show that a tap on a selection or a note does not also count as a tap on a zone.
 */
const zones = { touchControlA: "left", touchControlB: "center", touchControlC: "right" } as const;

async function open(options = {}, sheet = css): Promise<Reading> {
  const reading = await lab.openPage();
  await reading.open(book, options, undefined, sheet);
  return reading;
}

/** Runs a function on the visible document. */
function inText<R, A>(reading: Reading, run: (doc: Document, value: A) => R, value?: A): Promise<R> {
  // `run` is pasted in as source text, so it can't use variables from around it. Whatever it needs
  // must come through `value`, which has to survive JSON. Without a visible frame the expression
  // throws and the returned promise is rejected.
  return reading.page.evaluate(
    `(${run})([...document.querySelectorAll("iframe")].find((frame) => frame.style.visibility === "visible").contentDocument, ${JSON.stringify(value)})`,
  );
}

/** The centre of a word's first occurrence, in window coordinates. */
async function placeOf(reading: Reading, word: string): Promise<[x: number, y: number]> {
  const [x, y] = await inText(
    reading,
    (doc, wanted) => {
      // 4 is `NodeFilter.SHOW_TEXT`. Each text node is searched by itself, so the wanted word must
      // not be divided by a tag: "old" is found inside its `i`, but "the old" would not be found
      // in the first paragraph.
      const walker = doc.createTreeWalker(doc.body, 4);
      const range = doc.createRange();
      while (walker.nextNode()) {
        const at = walker.currentNode.nodeValue?.indexOf(wanted ?? "") ?? -1;
        if (at < 0) continue;
        range.setStart(walker.currentNode, at);
        range.setEnd(walker.currentNode, at + (wanted ?? "").length);
        const { left, top, width, height } = range.getBoundingClientRect();
        return [left + width / 2, top + height / 2];
      }
      // When no text node holds the word, the result is the frame's corner, not an error.
      return [0, 0];
    },
    word,
  );
  // The rectangle was measured from the frame's own corner, while the mouse works in window
  // coordinates. The 20 pixels are the step from one to the other, and the selection test adds the
  // same 20 to the position it is told.
  return [(x ?? 0) + 20, (y ?? 0) + 20];
}

/** Selects from the start of one word to somewhere in another. */
async function select(reading: Reading, from: string, to: string) {
  await reading.page.mouse.dblclick(...(await placeOf(reading, from)));
  // The double click reports a selection of its own. Its message is awaited here so that the last
  // line returns the one for the extended selection.
  await reading.next("select-text");
  await reading.page.keyboard.down("Shift");
  // With Shift held, the click moves the selection's end to the middle of the target word and
  // keeps its start.
  await reading.page.mouse.click(...(await placeOf(reading, to)));
  await reading.page.keyboard.up("Shift");
  return reading.next("select-text");
}

const names = (messages: { event: string }[]) => messages.map((message) => message.event);

it("tells what is selected and where, and when that ends", async () => {
  const reading = await open();
  const [x, y] = await placeOf(reading, "sat");
  await reading.page.mouse.dblclick(x, y);
  const told = await reading.next("select-text");
  // Offsets count the characters of the text without its tags, and the end is exclusive: "The cat
  // " takes 0 to 7, so "sat" runs from 8 to 11. `count` is the same start, as a string. The
  // sentence comes out whole although `b` and `i` divide it.
  expect(told).toMatchObject({
    selectedText: "sat",
    sentence: "The cat sat on the old mat.",
    range: { section: 0, start: 8, end: 11 },
    bookLocation: { chapterDocIndex: "0", count: "8" },
  });
  // The reported position is relative to the frame. Its centre, moved by 20, must be the point
  // that was clicked; both are rounded because text widths are fractions of a pixel.
  const { left, top, width, height } = told.position;
  expect([left + width / 2 + 20, top + height / 2 + 20].map(Math.round)).toEqual([x, y].map(Math.round));

  await reading.page.keyboard.press("Shift+End");
  expect(names(await reading.settled(500))).toEqual(["selection-change", "select-text"]);
  // With the zones on, a tap that ends a selection has to report just that and must not be taken
  // for a tap on the right zone as well.
  await reading.call("addTouchEvent", "yes", zones);
  await reading.page.mouse.click(300, 700);
  const after = await reading.settled(400);
  expect(names(after)).toContain("select-text-after-touch");
  expect(names(after)).not.toContain("right");

  await reading.call("addTouchEvent", "no", zones);
  await reading.page.mouse.dblclick(x, y);
  await reading.next("select-text");
  // Clearing by a call is silent, unlike ending the selection with a tap or a page turn.
  await reading.call("clearSelection");
  expect(await reading.settled(400)).toEqual([]);

  await reading.page.mouse.dblclick(x, y);
  await reading.next("select-text");
  await reading.call("next");
  // The comparison is exact, so the order counts too: the turned page is reported first, then the
  // end of the selection.
  expect(names(await reading.settled(400))).toEqual(["page-changed", "select-text-after-touch"]);
});

it("leaves a selection alone while the page is being read aloud", async () => {
  const reading = await open();
  await select(reading, "cat", "old");
  const selected = () => inText(reading, (doc) => String(doc.getSelection()));
  const before = await selected();
  // The first sentence contains the selected words and the second follows them. A selection is
  // anchored in text nodes, so wrapping those in marks could move or collapse it. Neither a
  // message nor a change of the selected text is accepted.
  for (const sentence of ["The cat sat on the old mat.", "It’s the cat’s own mat."]) {
    await reading.call("highlightAudioNode", sentence, "background: red");
    expect(await reading.settled(400)).toEqual([]);
    expect(await selected()).toBe(before);
  }
});

/**
 * This is source text, since `draw` builds a script from it. The key is read from the innermost
 * element under the tap, so the answer is complete only if that element carries `data-key`;
 * otherwise `JSON.stringify` drops the undefined `noteKey`.
 */
const onClick = `(event) => ReactNativeWebView.postMessage(JSON.stringify({ event: "click-note", noteKey: event.target.dataset.key }))`;
/**
 * `createOneNote` takes a single note and `renderHighlighters` a list, hence the wrapping in an
 * array. The async function waits for the drawing but returns nothing, so no result has to be
 * passed back from the page.
 */
const draw = (reading: Reading, operation: "createOneNote" | "renderHighlighters", note: NoteRecord) =>
  reading.page.evaluate(
    `(async () => { await rendition.${operation}(${JSON.stringify(operation === "createOneNote" ? note : [note])}, ${onClick}); })()`,
  );
/**
 * A note over several elements may need several marks, so their texts are joined in document
 * order. Lost words shorten the result, and a mark inside another mark repeats its words, so
 * comparing with the note's text reveals both.
 */
const drawn = (reading: Reading) =>
  inText(reading, (doc) => [...doc.querySelectorAll("[data-key]")].map((mark) => mark.textContent).join(""));

describe("notes", () => {
  // Made once from a real selection, so its text and range are what the engine itself reports. The
  // tests share it and pass on altered copies instead of changing it.
  let note: NoteRecord;
  beforeAll(async () => {
    const reading = await open();
    const { selectedText, range } = await select(reading, "cat", "mat");
    // The selection ends somewhere inside "mat", so only its first letter is certain.
    expect(selectedText).toMatch(/^cat sat on the old m/);
    note = {
      key: "17",
      chapterIndex: 0,
      text: selectedText,
      range: JSON.stringify(range),
      notes: "mine",
      color: "background-#FEF3CD",
    };
  });

  it.each([
    ["as they were made", {}],
    ["in scroll mode", { readerMode: "scroll" }],
    ["in vertical text", { textOrientation: "vertical" }],
    ["in words made bold", { isBionic: "yes" }],
    [
      "under text rules",
      { textRules: [{ type: "replace", pattern: "sat", matchType: "plain", replacement: "slept" }] },
    ],
  ] as const)("stay on their words, %s", async (_, options) => {
    const reading = await open(options);
    await draw(reading, "renderHighlighters", note);
    // Drawing the same note again must not add marks, or the joined text would come out longer
    // than the note's.
    await draw(reading, "renderHighlighters", note);
    // Larger letters break the lines anew, and the marks have to stay on the same words.
    await reading.call("setStyle", "p{font-size:31px}");
    await reading.settled(50);
    expect(await drawn(reading)).toBe(note.text);
    // The chapter is left and shown again without another call to draw, so the engine must put the
    // note back by itself.
    await reading.call("nextChapter");
    await reading.call("prevChapter");
    await reading.settled(50);
    expect(await drawn(reading)).toBe(note.text);
  });

  it("are found again by their words in a text that has changed", async () => {
    const reading = await open();
    // Neither part of this note fits the book: the range belongs to a text of 100 characters, and
    // the words lack the space in "cat sat". Both the first and last paragraphs have similar
    // words. Position 90 of 100 points near the end, so the last one is expected.
    const far = { section: 0, start: 90, end: 99, length: 100 };
    await draw(reading, "createOneNote", { ...note, range: JSON.stringify(far), text: "catsat on the old" });
    const paragraph = (doc: Document) => doc.querySelector("[data-key]")?.closest("p")?.textContent;
    expect(await inText(reading, paragraph)).toMatch(/^Another cat/);
  });

  it("answer a tap, also on a word inside, and leave nothing behind", async () => {
    const reading = await open();
    await reading.call("addTouchEvent", "yes", zones);
    // Removal is compared with this markup, so a leftover wrapper or attribute would show.
    const before = await inText(reading, (doc) => doc.body.innerHTML);
    await draw(reading, "createOneNote", note);
    await reading.page.mouse.click(...(await placeOf(reading, "old")));
    // The list is exact: with the zones on, a tap on a note may send nothing besides the note's
    // own event.
    expect(await reading.settled()).toEqual([{ event: "click-note", noteKey: "17" }]);
    await reading.call("removeOneNote", "17", 0);
    await reading.settled(50);
    expect(await inText(reading, (doc) => doc.body.innerHTML)).toBe(before);
  });
});

describe("search", () => {
  // The counts follow from the book's text. "SAT on the old mat" is in the first and last
  // paragraphs, so 2. "so(a+b)*" has to be taken literally. "a paragraph, with a number" matches
  // only if the soft hyphen and the page number 173 are skipped and the line break counts as a
  // space. "end" and "of" stand in neighbouring paragraphs, so 0.
  it.each([
    ["across markup, in any letter case", "SAT on the old mat", 2],
    ["with other quotes", "it's the cat's", 1],
    ["with signs that mean something in patterns", "so(a+b)*", 1],
    ["in a word that may be divided, over a line's end", "a paragraph, with a number", 1],
    ["not over the end of a paragraph", "end of", 0],
    ["in every chapter", "z599", 1],
    ["for nothing", " ", 0],
  ])("finds text %s", async (_, term, count) => {
    const reading = await open();
    expect(await reading.call("doSearch", term)).toHaveLength(count);
  });

  it("leads to its hits and marks them there", async () => {
    const reading = await open();
    const hits = await reading.call("doSearch", "the old mat");
    // The second hit is in the last paragraph. Its excerpt reaches back over the paragraph's start
    // into the numbered words.
    expect(hits[1]?.excerpt).toMatch(/ w\d+ Another cat sat on the old mat\.$/);
    // The hit's `cfi` is a position in JSON. Its `count` is replaced by a word that is no number,
    // so the right page has to follow from the other fields.
    await reading.call(
      "goToPosition",
      JSON.stringify({ ...JSON.parse(hits[1]?.cfi ?? ""), count: "ignore" }),
    );
    await reading.next("page-changed");
    await reading.call("highlightSearchNode", "the old mat", "background: #f3a6a68c");
    const marked = () =>
      inText(reading, (doc) =>
        [...doc.querySelectorAll<HTMLElement>("pavrik-mark")].map((mark) => [
          mark.textContent,
          mark.style.background,
        ]),
      );
    // The phrase occurs twice in the chapter, but only the occurrence on the page reached is
    // marked. The browser reports the colour in decimals: f3 is 243, a6 is 166, and 8c is 140 of
    // 255, about 0.55.
    expect(await marked()).toEqual([["the old mat", "rgba(243, 166, 166, 0.55)"]]);
    expect(await reading.visibleText()).toContain("Another cat");
    await reading.turn("prev");
    expect(await marked()).toEqual([]);
  });

  it("answers only the latest question", async () => {
    const reading = await open();
    // Both searches start before either can answer, and the race gives the label of the one that
    // settles first. The older one need not settle at all.
    const first = reading.page.evaluate(
      `Promise.race([rendition.doSearch("cat").then(() => "old"), rendition.doSearch("w17").then(() => "new")])`,
    );
    expect(await first).toBe("new");
  });
});
