// Texts that the app requests from the book, and what the features add to it: speech, text rules, translations,
// definitions and reading aids, with the app's real style sheet.

import { afterAll, beforeAll, describe, expect, it, vi } from "vitest";
import type { ConfigStore } from "../../src/kit/settings/configService";
import { checkReachPageEnd, splitSentences } from "../../src/kit/text/sentences";
import { getReaderCss } from "../../src/reader/bridge/styleHelper";
import type { BookLocation, BookOpenOptions, TextRule } from "../protocol";
import { Lab, type Reading, startLocation } from "./browser";
import { makeEpub, numberedText } from "./makeEpub";

// The style sheet is created from given settings, since the device's storage is not available here.
vi.mock("../../src/kit/settings/configService", () => ({ ConfigService: {} }));

/**
 * Builds the app's real style sheet from plain values. Entries in chosen replace the two defaults,
 * and a setting that isn't given reads as an empty string.
 */
function sheetOf(chosen: Record<string, string>): string {
  const stored: Record<string, string> = { fontSize: "18", fullTranslationMode: "both", ...chosen };
  const settings: Pick<ConfigStore, "getReaderConfig" | "getAllListConfig"> = {
    getReaderConfig: (key) => stored[key] ?? "",
    // The result of JSON.parse has the type any, so it fits whatever type the method declares.
    getAllListConfig: () => JSON.parse('["translated"]'),
  };
  return getReaderCss(settings as ConfigStore, "translated");
}

/**
 * Each oddity serves a test: a sentence broken by line ends and inline elements, two page marks
 * inside the text, a line break without a blank, a footnote, a soft hyphen inside "wonderful", and
 * "naïve" with a letter outside ASCII.
 */
const story = `<h1>Story</h1>
<p>She said: <i>“Come
in, <b>dear</b>
friend”</i>, and he came. Then<span epub:type="pagebreak" id="p7">7</span> they sat. Yes.</p>
<p>One line<br/>another line.<span role="doc-pagebreak">8</span> Yes.</p>
<aside epub:type="footnote"><p>A note that is not in the text.</p></aside>
<p>A won\u00adderful colour, a red colour, and naïve words.</p>`;

let lab: Lab;
let book: string;

beforeAll(async () => {
  lab = await Lab.start();
  // Tests choose these chapters by position, from 0 for one.xhtml to 7 for eight.xhtml, so a new
  // one belongs at the end. In the second, words whose number ends in 9 get a full stop (w9
  // becomes "w9."), which gives it sentences. The third has no text at all, and the first sentence
  // of the fourth is longer than a page.
  book = lab.stage(
    "texts.epub",
    makeEpub({
      chapters: [
        { name: "one.xhtml", title: "One", body: story },
        { name: "two.xhtml", title: "Two", body: numberedText(30, "w", 50).replace(/(w\d*9)\b/g, "$1.") },
        { name: "empty.xhtml", body: "<p> </p>" },
        { name: "four.xhtml", title: "Four", body: `<p>${"endless ".repeat(400)}words. The end.</p>` },
        { name: "five.xhtml", title: "Five", body: `<p>${"internationalization ".repeat(12)}</p>` },
        {
          name: "six.xhtml",
          title: "Six",
          body: `<p>\u3000\u3000Own blanks.</p><p>No blanks.</p><p><img src="dot.svg" alt=""/></p>`,
        },
        {
          name: "seven.xhtml",
          body: `<p>So <math xmlns="http://www.w3.org/1998/Math/MathML"> <msup><mi>x</mi> <mn>2</mn></msup> <mo>=</mo> <mn>4</mn> </math> holds.</p>`,
        },
        {
          name: "eight.xhtml",
          body: `<p>A note<a href="#n"><sup>10</sup></a> and<sup>[<a href="#n">b</a>]</sup> a page <a href="#n">12</a>.<a href="#n">3</a> End.</p>`,
        },
      ],
      files: {
        "dot.svg":
          '<svg xmlns="http://www.w3.org/2000/svg" width="200" height="9"><rect width="200" height="9"/></svg>',
      },
    }),
  );
});

afterAll(() => lab.stop());

/**
 * Options go to the engine, and chosen goes into the style sheet. A setting that both need, like
 * isIndent, has to be given twice.
 */
async function open(
  options: Partial<BookOpenOptions> = {},
  chapterDocIndex = 0,
  chosen: Record<string, string> = {},
): Promise<Reading> {
  const reading = await lab.openPage();
  const place = { ...startLocation, chapterDocIndex, isFirst: false };
  await reading.open(book, options, place, sheetOf(chosen));
  return reading;
}

/** Matching elements on the visible page: their text, and the text in their attributes. */
function marked(reading: Reading, selector: string): Promise<string[]> {
  return reading.page.evaluate((wanted) => {
    const frame = [...document.querySelectorAll("iframe")].find((one) => one.style.visibility === "visible");
    // The search covers the whole document in the visible frame, thus also the parts of the
    // chapter on its other pages.
    const found = frame?.contentDocument?.querySelectorAll<HTMLElement>(wanted) ?? [];
    // Runs of blanks become one, but a soft hyphen isn't a blank and stays. Empty parts are
    // dropped before joining, so a replaced word reads "w3|three", and an element that has only an
    // attribute gives just its value.
    return [...found].map(({ textContent, dataset }) =>
      [
        textContent?.replace(/\s+/g, " "),
        dataset.pavrikReplacement,
        dataset.meaning,
        dataset.pavrikTranslation,
      ]
        .filter(Boolean)
        .join("|"),
    );
  }, selector);
}

describe("speech", () => {
  it("reads the chapter as a person would", async () => {
    const reading = await open();
    // One text for each block: line ends and the line break become blanks, while the page marks 7
    // and 8, the footnote and the soft hyphen are left out.
    expect(await reading.call("audioText")).toEqual([
      "Story",
      "She said: “Come in, dear friend”, and he came. Then they sat. Yes.",
      "One line another line. Yes.",
      "A wonderful colour, a red colour, and naïve words.",
    ]);
    const rest = await reading.call("getRestAudioText", 15);
    // One entry for each of the seven chapters that follow. The empty one keeps its place with 0
    // texts, and the sixth has 2, since its picture has none.
    expect(rest.map(({ audioText }) => audioText.length)).toEqual([30, 0, 1, 1, 2, 1, 1]);
  });

  it("finds sentences again without their blanks and across elements, one at a time", async () => {
    const reading = await open();
    const style = "background: #f3a6a68c";
    const spoken = async (sentence: string) => {
      await reading.call("highlightAudioNode", sentence, style);
      // The answer isn't used. The call is only a round trip to the reader between the
      // highlighting and the look at the marks; other tests below do the same.
      await reading.call("getProgress");
      return (await marked(reading, ".pavrik-highlight-text")).join("");
    };
    // The sentence is given without most of its blanks and lies in several elements, whose marked
    // pieces are joined here.
    expect(await spoken("She said:“Come in,dear friend”,and he came.")).toBe(
      "She said: “Come in, dear friend”, and he came.",
    );
    // The page mark is highlighted along with the sentence around it, though it isn't part of the
    // spoken text.
    expect(await spoken("Then they sat.")).toBe("Then7 they sat.");
    expect(await spoken("Yes.")).toBe("Yes.");
    await spoken("One line another line.");
    await spoken("Yes.");
    // "Yes." ends both paragraphs. Only the second has a line break before it, so this selector
    // shows that the search went on from the sentence spoken last, and that the earlier mark is
    // gone.
    const second = await marked(reading, "br ~ .pavrik-highlight-text");
    expect(second).toEqual(["Yes."]);
  });

  it("leaves out the marks of footnotes, but not references", async () => {
    const reading = await open({}, 7);
    // The raised links 10 and [b] and the link 3 right behind the full stop are marks of notes.
    // The link 12 stands in the line as a word of the sentence and is read.
    expect(await reading.call("audioText")).toEqual(["A note and a page 12. End."]);
    await reading.call("highlightAudioNode", "A note and a page 12.", "color: red");
    await reading.call("getProgress");
    // The marks of notes lie inside the highlighted stretch, so their text appears here although
    // it wasn't in the sentence that was sought.
    expect((await marked(reading, ".pavrik-highlight-text")).join("")).toBe("A note10 and[b] a page 12.");
  });

  it("gives the page as far as it is seen, and where reading starts on it", async () => {
    const reading = await open({}, 1);
    await reading.turn("next");
    const seen = await reading.visibleText();
    // The engine's own list of visible texts has to agree with what the lab reads from the page.
    expect((await reading.call("visibleText")).join(" ")).toBe(seen);
    const texts = await reading.call("audioText");
    // The index points into the texts of audioText, so both have to be asked for on the same page.
    const start = texts[await reading.call("audioStartIndex")] ?? "";
    const [first = ""] = seen.split(" ");
    // The sentence that continues from the previous page is read from its beginning.
    expect(start.split(".")[0]).toContain(first);
  });

  it("starts behind the last words on a page that has none after them", async () => {
    // The forced break puts the picture alone on the second page.
    const picture = '<p style="break-before:page"><img src="dot.svg" alt=""/></p>';
    const chapters = [{ name: "one.xhtml", body: `<p>One.</p><p>Two.</p>${picture}` }];
    const files = { "dot.svg": '<svg xmlns="http://www.w3.org/2000/svg" width="200" height="99"/>' };
    const reading = await lab.openPage();
    await reading.open(lab.stage("picture.epub", makeEpub({ chapters, files })));
    await reading.turn("next");
    expect(await reading.call("audioText")).toEqual(["One.", "Two."]);
    // An index equal to the number of texts is allowed and means that nothing is left to read in
    // this chapter.
    expect(await reading.call("audioStartIndex")).toBe(2);
  });

  it("follows a sentence that is longer than the page, and brings one into view", async () => {
    const reading = await open({}, 3);
    const [text = ""] = await reading.call("audioText");
    const last = "The end.";
    // Cutting off the eight characters of the last sentence leaves the long one, which begins on
    // this page and runs beyond it.
    await reading.call("highlightAudioNode", text.slice(0, -last.length), "color: red");
    await reading.call("highlightAudioNode", last, "color: red");
    // The last sentence lies on a later page, so highlighting it has to turn there.
    await reading.next("page-changed");
    expect(await reading.visibleText()).toContain(last);
    // Forty characters are the first five times "endless " and lead back to the start of the
    // chapter.
    await reading.call("scrollToText", text.slice(0, 40));
    await reading.next("page-changed");
    expect(await reading.visibleText()).not.toContain(last);
    await reading.call("scrollToText", text.slice(0, 40));
    // The text is on show already, so asking for it again must not report a change of page.
    expect(await reading.settled()).toEqual([]);
  });
});

it("keeps the spoken sentence on the page, as the app turns it", async () => {
  const reading = await open({}, 1);
  // Sentences are split by the app's own function, so that the queue is the one the app would
  // speak.
  const queue = (await reading.call("audioText")).flatMap((text) => splitSentences(text));
  const lost: string[] = [];
  let turns = 0;
  for (const [i, sentence] of queue.slice(0, 60).entries()) {
    await reading.call("highlightAudioNode", sentence, "color: red");
    await reading.call("getProgress");
    const marks = await marked(reading, ".pavrik-highlight-text");
    const seen = (await reading.visibleText()).split(" ");
    // The sentence counts as seen if at least one of its marked words is on the page. The
    // comparison goes by the beginning, because the last word has its full stop on the page: w9
    // has to match "w9.".
    if (
      !marks
        .join("")
        .match(/w\d+/g)
        ?.some((word) => seen.some((each) => each.startsWith(word)))
    )
      lost.push(sentence);
    const page = (await reading.call("visibleText")).flatMap((text) => splitSentences(text));
    const spoken = queue.map((text) => ({ text }));
    // The app's own check decides whether this sentence is the last on the page. Only then is the
    // page turned, before the next sentence is highlighted.
    if (!checkReachPageEnd(i, spoken, page)) continue;
    turns++;
    await reading.turn("next");
  }
  expect(lost).toEqual([]);
  // Without this, the test could pass on a single page and prove nothing about turning.
  expect(turns).toBeGreaterThan(2);
});

it("leads back to the spoken sentence who has turned back, but not who has read ahead", async () => {
  const reading = await open({}, 1);
  const queue = (await reading.call("audioText")).flatMap((text) => splitSentences(text));
  // Three words are enough, since the rest of a sentence may lie on the next page.
  const shows = async (sentence: string) =>
    (await reading.visibleText()).includes(sentence.split(" ").slice(0, 3).join(" "));
  await reading.turn("next");
  const here = await Promise.all(queue.map(shows));
  // Starts with the first sentence shown on the second page. If none were found, indexOf would
  // give -1, slice(-1) would leave a single sentence, and the next line would stop the test.
  const [first, second, third] = queue.slice(here.indexOf(true));
  if (!first || !second || !third) throw new Error("The page has too few sentences");
  await reading.call("highlightAudioNode", first, "color: red");
  // The reader is now a page ahead of the speech. The second sentence must neither turn the page
  // back nor report anything.
  await reading.turn("next");
  await reading.call("highlightAudioNode", second, "color: red");
  expect(await reading.settled()).toEqual([]);
  expect(await shows(second)).toBe(false);
  // Two turns back from the third page lead to the first, which lies before the spoken sentence.
  // From there the reader is taken forward again.
  await reading.turn("prev");
  await reading.turn("prev");
  await reading.call("highlightAudioNode", third, "color: red");
  await reading.next("page-changed");
  expect(await shows(third)).toBe(true);
});

it("marks formulas only as a whole", async () => {
  // Fast reading is switched on as well, because it also puts elements around parts of words and
  // must not do so inside a formula.
  const reading = await open({ isBionic: "yes" }, 6);
  await reading.call("highlightAudioNode", "So x 2 = 4 holds.", "color: red");
  await reading.call("getProgress");
  expect(await marked(reading, "math pavrik-mark")).toEqual([]);
  // The formula has to be a direct child of the mark. Marks inside it would put foreign elements
  // between the parts of the MathML.
  expect(await marked(reading, ".pavrik-highlight-text > math")).toEqual([" x 2 = 4 "]);
});

/**
 * Fills in what a test doesn't say: by default a rule replaces by a regular expression.
 */
const rule = (fields: Partial<TextRule>): TextRule => ({
  type: "replace",
  pattern: "",
  matchType: "regex",
  ...fields,
});

describe("text rules", () => {
  it("replace, delete and highlight what is shown, in their order", async () => {
    // The rules build on each other: the first makes "Come in, dear" into "Enter, dearest", and
    // only then does the second find "dearest" and make it "best". The third isn't a valid
    // expression and must not keep the later ones from working. The fourth has to match although
    // the book has a soft hyphen inside the word.
    const textRules = [
      rule({ pattern: "Come in, (\\w+)", replacement: "Enter, $1est" }),
      rule({ pattern: "dearest", replacement: "best" }),
      rule({ pattern: "(", replacement: "broken" }),
      rule({ type: "delete", pattern: "wonderful ", matchType: "plain" }),
      rule({ type: "highlight", pattern: "red colour", highlightStyle: "underline", highlightColor: "#f00" }),
    ];
    const reading = await open({ textRules });
    // The match spans two elements. The first carries the whole new text, with the book's words
    // still inside, and the "dear" in the bold element is therefore marked as deleted.
    expect(await marked(reading, ".pavrik-text-rule-replace")).toEqual(["Come in, |Enter, best"]);
    expect(await marked(reading, ".pavrik-text-rule-delete")).toEqual(["dear", "won\u00adderful "]);
    expect(await marked(reading, ".pavrik-text-rule-highlight")).toEqual(["red colour"]);
    expect(await reading.visibleText()).not.toContain("derful");
    // The words on show are selected, but a note keeps to the book's own.
    await reading.page.evaluate(() => {
      const frames = [...document.querySelectorAll("iframe")];
      const text = frames.find(({ style }) => style.visibility === "visible")?.contentDocument;
      const [first] = text?.querySelectorAll("p") ?? [];
      if (first) text?.getSelection()?.selectAllChildren(first);
    });
    const { selectedText, range } = await reading.next("select-text");
    expect(selectedText).toContain("She said: “Enter, best friend”, and he came.");
    // The blanks are matched with \s because the book's source has line ends there.
    expect(range).toMatchObject({ words: expect.stringMatching(/^She said: “Come\sin, dear\sfriend”/) });
  });

  it("stop a pattern that runs for ever, and go on with the others", async () => {
    const textRules = [
      rule({ type: "delete", pattern: "^(\\w+\\s?)*\\d$" }),
      rule({ pattern: "w3\\b", replacement: "three" }),
    ];
    const reading = await open({ textRules }, 1);
    // The word boundary keeps w30 and the like out, so there is exactly one match.
    expect(await marked(reading, ".pavrik-text-rule-replace")).toEqual(["w3|three"]);
  });
});

describe("the chapter's text", () => {
  // A paragraph has about 500 characters, so the 300 of the last chapter come to some 150,000, far
  // more than is handed out at once.
  const letters = (from: string, count: number) =>
    Array.from({ length: count }, (_, i) => `<p>${from}${i} ${"and so on ".repeat(50)}</p>`).join("");
  const entry = (href: string, below = "") => `<li><a href="${href}">${href}</a>${below}</li>`;
  const list =
    entry("a.xhtml#one") +
    entry("a.xhtml#two") +
    entry("c.xhtml#three", `<ol>${entry("c.xhtml#part")}${entry("d.xhtml")}</ol>`) +
    entry("e.xhtml#four");
  const nav = `<html xmlns="http://www.w3.org/1999/xhtml" xmlns:epub="http://www.idpf.org/2007/ops"><body><nav epub:type="toc"><ol>${list}</ol></nav></body></html>`;
  // A function, because the body of describe runs while the tests are being collected, before
  // beforeAll has set the lab.
  const stage = () =>
    lab.stage(
      "stories.epub",
      makeEpub({
        chapters: [
          {
            name: "a.xhtml",
            body: `<p>Before.</p><h2 id="one">One</h2><p>First.</p><h2 id="two">Two</h2><p>Second.</p>`,
          },
          { name: "b.xhtml", body: "<p>It goes on.</p>" },
          {
            name: "c.xhtml",
            body: `<p>It ends.</p><h2 id="three">Three</h2><h3 id="part">Part</h3><p>Third.</p>`,
          },
          { name: "d.xhtml", body: "<p>Another part.</p>" },
          { name: "e.xhtml", body: `<p>Its last words.</p><h2 id="four">Four</h2>${letters("x", 300)}` },
        ],
        files: { "nav.xhtml": nav },
      }),
    );

  // A chapter runs from its entry in the contents to the next entry that isn't below it. "Two"
  // therefore goes on through b.xhtml and into c.xhtml up to "Three". "Three" includes its parts
  // and ends before "Four", within e.xhtml, while "Part" ends where the next part, d.xhtml,
  // begins.
  it.each([
    ["that begins amid a document", 0, "a.xhtml#one", "One\nFirst."],
    ["over several documents", 0, "a.xhtml#two", "Two\nSecond.\nIt goes on.\nIt ends."],
    ["seen from a document without an entry", 1, "b.xhtml", "Two\nSecond.\nIt goes on.\nIt ends."],
    ["with its parts", 2, "c.xhtml#three", "Three\nPart\nThird.\nAnother part.\nIts last words."],
    ["that is a part", 2, "c.xhtml#part", "Part\nThird."],
    ["before the first entry", 0, "a.xhtml", "Before."],
  ])("is that of one %s", async (_name, section, href, text) => {
    const reading = await lab.openPage();
    await reading.open(stage());
    await reading.call("goToChapter", section, href, "");
    expect(await reading.call("chapterText")).toBe(text);
  });

  it("is as much of a long one as a model takes, around the place", async () => {
    const reading = await lab.openPage();
    await reading.open(stage());
    // The long chapter makes up nearly the whole book, so even a share of 0.02 lies within it.
    const read = async (share: number) => {
      await reading.call("goToPercentage", share);
      const text = await reading.call("chapterText");
      expect(text.length).toBeGreaterThan(47_000);
      expect(text.length).toBeLessThan(49_000);
      return text;
    };
    // The sign […] stands only where something was cut off: at the end for a place near the start,
    // on both sides in the middle, and at the beginning for the end of the book. The flag s lets
    // the dot run across line ends.
    expect(await read(0.02)).toMatch(/^Four\nx0 .*\n\[…\]$/s);
    expect(await read(0.5)).toMatch(/^\[…\]\n.*x150 .*\n\[…\]$/s);
    expect(await read(1)).toMatch(/^\[…\]\n.*x299 .*on$/s);
  });
});

describe("translation", () => {
  it.each(["both", "target"] as const)("stands with its paragraphs (%s)", async (fullTranslationMode) => {
    const reading = await open({ fullTranslationMode });
    const texts = await reading.call("getBatchTransTexts");
    // The heading and three paragraphs; the footnote isn't translated.
    expect(texts).toHaveLength(4);
    // Unlike in speech, the line break is kept here as a line end.
    expect(texts).toContain("One line\nanother line. Yes.");
    // Texts that are already being waited for aren't handed out a second time.
    expect(await reading.call("getBatchTransTexts")).toEqual([]);
    expect(await marked(reading, ".pavrik-translation-loading")).toHaveLength(4);
    // Results are matched to the texts they came from by position, so both lists need the same
    // order and length.
    await reading.call(
      "handleBatchTransResult",
      texts,
      texts.map((_, i) => `<b>T${i}</b>`),
    );
    // Putting the translations in must not be reported as a change of page.
    expect(await reading.settled()).toEqual([]);
    // The tags show up literally: the translation is kept as plain text in an attribute and isn't
    // parsed as HTML.
    expect(await marked(reading, ".pavrik-translation-host")).toEqual(
      ["T0", "T1", "T2", "T3"].map((text) => `<b>${text}</b>`),
    );
    expect(await marked(reading, ".pavrik-translation-loading")).toEqual([]);
    const isSourceShown = (await reading.visibleText()).includes("another line");
    expect(isSourceShown).toBe(fullTranslationMode === "both");
  });

  it("keeps the lines of preformatted verse", async () => {
    const body = "<pre>The moon\n  has <i>risen,\nthe</i> stars</pre>";
    const url = lab.stage("verse.epub", makeEpub({ chapters: [{ name: "one.xhtml", body }] }));
    const reading = await lab.openPage();
    await reading.open(url, { fullTranslationMode: "both" });
    // Line ends count in preformatted text, even inside an inline element, but the indentation
    // behind them is dropped.
    expect(await reading.call("getBatchTransTexts")).toEqual(["The moon\nhas risen,\nthe stars"]);
  });

  it("waits no more for a text that failed, and asks for it again", async () => {
    const reading = await open({ fullTranslationMode: "both" });
    const texts = await reading.call("getBatchTransTexts");
    // A null stands for a text whose translation failed. The others keep their positions around
    // it.
    const results = texts.map((_, i) => (i === 1 ? null : `T${i}`));
    await reading.call("handleBatchTransResult", texts, results);
    await reading.settled();
    expect(await marked(reading, ".pavrik-translation-host")).toEqual(["T0", "T2", "T3"]);
    expect(await marked(reading, ".pavrik-translation-loading")).toEqual([]);
    // Only the failed text is handed out again, as the other three have their translations.
    expect(await reading.call("getBatchTransTexts")).toEqual([texts[1]]);
  });

  it.each(["both", "target"] as const)(
    "leaves headings their size and place (%s)",
    async (fullTranslationMode) => {
      const body = `<h1 style="text-align:center">Story</h1><p style="text-align:center">* * a</p><p>Text.</p>`;
      const url = lab.stage("headings.epub", makeEpub({ chapters: [{ name: "one.xhtml", body }] }));
      const reading = await lab.openPage();
      await reading.open(
        url,
        { fullTranslationMode },
        startLocation,
        sheetOf({ fullTranslationMode, fontSize: "16" }),
      );
      const texts = await reading.call("getBatchTransTexts");
      // Each text is returned as its own translation, since only its looks matter here.
      await reading.call("handleBatchTransResult", texts, texts);
      await reading.settled();
      const looks = await reading.page.evaluate(() => {
        const frame = [...document.querySelectorAll("iframe")].find(
          (one) => one.style.visibility === "visible",
        );
        const hosts = frame?.contentDocument?.querySelectorAll(".pavrik-translation-host") ?? [];
        return [...hosts].map((host) => {
          // The translation is drawn by the ::after of its host, so the style of that
          // pseudo-element is measured.
          const style = host.ownerDocument.defaultView?.getComputedStyle(host, "::after");
          return [style?.fontSize, style?.textAlign, style?.textIndent === "0px"];
        });
      });
      // The basic size is 16px, and the heading's translation keeps a larger one. Centred lines
      // are never indented. The plain paragraph's translation is indented only if it stands in
      // place of the source, not below it.
      expect(looks).toEqual([
        ["20px", "center", true],
        ["16px", "center", true],
        ["16px", "start", fullTranslationMode === "both"],
      ]);
    },
  );

  it("takes the sign of waiting away when nothing comes, and asks again", async () => {
    const reading = await open({ fullTranslationMode: "both" });
    // The clock has to be replaced before the texts are requested, so that the waiting started by
    // the request runs on it and a minute passes at once.
    await reading.page.clock.install();
    const texts = await reading.call("getBatchTransTexts");
    await reading.page.clock.runFor(60_000);
    await reading.call("getProgress");
    expect(await marked(reading, ".pavrik-translation-loading")).toEqual([]);
    expect(await reading.call("getBatchTransTexts")).toEqual(texts);
  });
});

it("shows the meanings of whole words, once a paragraph", async () => {
  const reading = await open();
  // The last two entries must leave no trace: "ive" occurs only as the end of "naïve", where a
  // word boundary that knows just ASCII letters would find it, and a plain string isn't a
  // definition.
  const results = [
    { word: "colour", meanings: { en: "hue", deDE: "Farbe" } },
    { word: "red colour", meanings: { en: "redness" } },
    { word: "in", meanings: { en: "inside" } },
    { word: "wonderful", meanings: { en: "great", deDE: "wunderbar" } },
    { word: "ive", meanings: { en: "no word" } },
    "nonsense",
  ];
  await reading.call("handleWordDefinitionResult", results, "en", "deDE");
  expect(await reading.settled()).toEqual([]);
  // The German meaning is preferred, and the English one fills in where it is missing, as for "in"
  // and "red colour". The second "colour" belongs to the longer term, and "colour" itself is
  // explained only once in the paragraph.
  expect(await marked(reading, ".pavrik-word-def")).toEqual([
    "in|inside",
    "won\u00adderful|wunderbar",
    "colour|Farbe",
    "red colour|redness",
  ]);
});

it.each(["a tap", "a key"])(
  "goes through a page by paragraphs before it is turned, and back, by %s",
  async (by) => {
    const reading = await open({ isParagraphMode: "yes" }, 1);
    const turn = async (operation: "next" | "prev") => {
      if (by === "a tap") return reading.turn(operation);
      await reading.call("slideTo", operation === "next" ? "right" : "left");
      // Unlike turn, slideTo doesn't wait for the page by itself, so the message is awaited here.
      return reading.next("page-changed");
    };
    const first = await reading.visibleText();
    const pages: boolean[] = [];
    // Goes on until the text on the page changes, but no more than twelve times, so that a page
    // that never turns can't hang the test.
    for (let i = 0; i < 12 && !pages.includes(false); i++) {
      await turn("next");
      pages.push((await reading.visibleText()) === first);
    }
    const paragraphs = (await reading.call("audioText")).filter((text) => first.includes(text.slice(0, 10)));
    // The first paragraph is lit from the start. With three on the page, two steps stay on it and
    // the third turns it.
    expect(pages.filter(Boolean)).toHaveLength(paragraphs.length - 1);
    await turn("prev");
    expect(await reading.visibleText()).toBe(first);
  },
);

it("lights up the first paragraph of a page that slides in, in the same chapter and in the next", async () => {
  const reading = await open({ isParagraphMode: "yes", animation: "sliding" }, 1);
  const opening = () =>
    reading.page.evaluate(() => {
      const veil = [...document.querySelectorAll("div")].find(({ style }) => style.clipPath);
      // The veil's clip path has a hole in it. Only its left and right edges are taken, since the
      // height depends on the paragraph.
      const hole = veil?.style.clipPath.match(/Z M ([\d.]+) [\d.]+ H ([\d.]+)/)?.slice(1) ?? [];
      return hole.map(Number);
    });
  const column = await opening();
  let page = await reading.visibleText();
  // The chapter between them is empty.
  for (const chapter of ["1", "3"]) {
    // In this mode a step often stays on the same page, so it is repeated until the text differs.
    // Steps in a chapter other than the expected one, like the empty one, leave page unchanged and
    // the loop goes on.
    for (let before = page; page === before; ) {
      const { bookLocation } = await reading.turn("next");
      if (bookLocation.chapterDocIndex === chapter) page = await reading.visibleText();
    }
    // The hole may still move while the page slides in, hence the polling. It has to end on the
    // same column as on the first page.
    await expect.poll(opening, { message: chapter }).toEqual(column);
  }
});

it("divides words where the browser can't", async () => {
  const reading = await open({}, 4, { isHyphenation: "yes" });
  const lines = await reading.page.evaluate(() => {
    const frame = [...document.querySelectorAll("iframe")].find((one) => one.style.visibility === "visible");
    const doc = frame?.contentDocument;
    const range = doc?.createRange();
    range?.selectNodeContents(doc?.querySelector("p") ?? document.body);
    // Pieces of text on one line share their upper edge, so the number of different rounded edges
    // is the number of lines.
    const tops = [...(range?.getClientRects() ?? [])].map(({ top }) => Math.round(top));
    return new Set(tops).size;
  });
  // Without hyphenation, each word would take a line of its own.
  expect(lines).toBeLessThan(12);
  // The division is only for the eye: the spoken text still has the twelve words whole.
  expect((await reading.call("audioText"))[0]).toMatch(/^(internationalization ?){12}$/);
});

it("indents paragraphs alike, but no pictures", async () => {
  // The style sheet and the engine both take part in the indent, so both are told of it.
  const reading = await open({ isIndent: "yes" }, 5, { isIndent: "yes" });
  const lefts = await reading.page.evaluate(() => {
    const frame = [...document.querySelectorAll("iframe")].find((one) => one.style.visibility === "visible");
    const doc = frame?.contentDocument;
    const range = doc?.createRange();
    return [...(doc?.querySelectorAll("p") ?? [])].map((paragraph) => {
      // Measures the picture, or else the last node of the paragraph, which is its text even if
      // something was put in front of it.
      const text = paragraph.querySelector("img") ?? paragraph.lastChild;
      if (text) range?.selectNode(text);
      const box = range?.getClientRects()[0];
      return Math.round(box?.left ?? -1);
    });
  });
  const [own, plain, picture] = lefts;
  // The first paragraph brings two wide blanks of its own. They must not be added to the indent,
  // or it would start further right than the plain one.
  expect(own).toBe(plain);
  expect(picture).toBeLessThan(5);
  expect(plain).toBeGreaterThan(30);
});

it("speeds from word to word once it is started, over the page's end, until the page is touched", async () => {
  const reading = await open({ isSpeedReading: "yes", speedReadingSpeed: 600 }, 1);
  const { clock } = reading.page;
  await clock.install();
  // Half a minute passes without a start, and nothing may move.
  await clock.runFor(30_000);
  expect(await reading.settled(0)).toEqual([]);
  await reading.page.click("button");
  await clock.runFor(30_000);
  await reading.next("page-changed");
  await reading.page.mouse.click(200, 300);
  await reading.call("getProgress");
  // Takes away what was still reported up to the touch, so that the last check sees only what
  // comes later.
  await reading.settled(0);
  await clock.runFor(60_000);
  expect(await reading.settled(0)).toEqual([]);
});

it("lets the paragraph stand out that is read aloud", async () => {
  const reading = await open({ isParagraphMode: "yes" });
  // Joins the clip paths of all boxes into one string. It is only compared with others of its
  // kind, so its form doesn't matter.
  const openings = () =>
    reading.page.evaluate(() =>
      [...document.querySelectorAll("div")].map(({ style }) => style.clipPath).join(""),
    );
  const before = await openings();
  await reading.call("highlightAudioNode", "One line another line.", "color: red");
  await reading.call("getProgress");
  const after = await openings();
  expect(after).not.toBe(before);
  await reading.call("next");
  await reading.settled();
  await reading.call("prev");
  await reading.settled();
  // Going one step on and back has to light the same paragraph again, so the steps count from the
  // one that was read aloud, not from the one lit at first.
  expect(await openings()).toBe(after);
});

describe("a place stays on its words", () => {
  let bookLocation: BookLocation;
  let word = "";

  // This runs after the file's own beforeAll, so the lab exists. Four turns in a book without any
  // additions give the place and the first word that the cases below have to find again.
  beforeAll(async () => {
    const plain = await open({}, 1);
    for (let i = 0; i < 3; i++) await plain.turn("next");
    ({ bookLocation } = await plain.turn("next"));
    [word = ""] = (await plain.visibleText()).split(" ");
  });

  // Each option adds elements or words to the text. The rule, for instance, turns w42 into "many
  // more words 4", so pages break elsewhere and a page number alone would miss the place.
  it.each<[string, Partial<BookOpenOptions>]>([
    ["fast reading", { isBionic: "yes" }],
    ["indents", { isIndent: "yes" }],
    ["text rules", { textRules: [rule({ pattern: "w(\\d)\\d\\b", replacement: "many more words $1" })] }],
    ["the reading ruler", { isReadingRuler: "yes" }],
  ])("under %s", async (_, options) => {
    const drawn = await open(options, 1);
    await drawn.call("goToPosition", JSON.stringify(bookLocation));
    await drawn.next("page-changed");
    // Joins digits that the drawing has parted: "w1 23" becomes "w123", and "w12 ." becomes
    // "w12.".
    expect((await drawn.visibleText()).replace(/(\d) (?=\d|w?\d*\.)/g, "$1")).toContain(word);
    // Leaving the chapter and coming back has it drawn anew, before the place is sought by its
    // path instead.
    await drawn.call("nextChapter");
    await drawn.call("prevChapter");
    await drawn.settled();
    await drawn.call("goToXpath", bookLocation.xpath ?? "");
    // The same cfi as in the plain book shows that added elements don't get into the places the
    // app stores.
    expect((await drawn.next("page-changed")).bookLocation).toMatchObject({ cfi: bookLocation.cfi });
  });
});
