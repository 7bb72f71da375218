// What is sent of a book's text, and what is shown of an answer's.

import { expect, it } from "vitest";
import { storeSettings } from "../../../test/settings";
import { fillPrompt } from "./aiModels";
import { cleanText } from "./cleanText";
import { markdownReader, settled } from "./markdown/readMarkdown";

it.each([
  [" Все\r\nсчастливые\u0007  семьи\t", "Все счастливые семьи"],
  ["吾輩は\n　猫で\nある。\nOK", "吾輩は猫である。 OK"],
  ["한국어\n문장 می\u200Cروم 🌍", "한국어 문장 می\u200Cروم 🌍"],
])("sends %j as %j", (text, sent) => expect(cleanText(text)).toBe(sent));

it("fills each placeholder once and literally", () => {
  // The value for word holds both "$&" and "{to}": neither may be expanded once it is filled in.
  // No value is given for {other}, so it stays as it is.
  storeSettings({ aiDictPrompt: "{word} in {to}, {to} {other}" });
  expect(fillPrompt("aiDict", { word: "$& {to}", to: "French" })).toBe("$& {to} in French, {to} {other}");
});

// In "So **bold*" the half-written mark is cut off first, then "**" is added. The table's header
// goes together with the unfinished line below it, which leaves "Text" and the empty line.
it.each([
  ["So **bold te", "So **bold te**"],
  ["So **bold*", "So **bold**"],
  ["Call `f(x", "Call `f(x`"],
  ["See [the page](https://exa", "See the page"],
  ["It is $x^", "It is"],
  ["It costs $5 now", "It costs $5 now"],
  ["Title\n-", "Title"],
  ["Text\n\n| a | b |\n|--", "Text\n"],
  ["```js\nlet a = $$;\n``", "```js\nlet a = $$;"],
])("shows %j as %j while it grows", (text, shown) => expect(settled(text)).toBe(shown));

it("never changes the kind of a block that was shown", () => {
  const answer =
    "## Sum\nIt is $a_1$.\n- one\n- **two**\n\n| a | b |\n|---|---|\n| 1 | 2 |\n\n$$\n\\frac12\n$$\n\n```js\nf()\n```\n\n\\[x\\]\n\n> End";
  // The reading of the whole answer returns before it touches the reader's memory, so the same
  // reader can then start on the growing one.
  const readMarkdown = markdownReader();
  const kinds = readMarkdown(answer).map(({ type }) => type);
  expect(kinds.join(" ")).toBe("heading paragraph list table formulaBlock code formulaBlock blockquote");
  let shown = 0;
  for (let length = 1; length <= answer.length; length++) {
    const now = readMarkdown(answer.slice(0, length), true).map(({ type }) => type);
    // If a block that was shown disappeared, the expected list would be longer than the actual
    // one, so this also catches a shrinking answer.
    expect(now, answer.slice(0, length)).toEqual(kinds.slice(0, Math.max(shown, now.length)));
    shown = now.length;
  }
});

// Each level keeps its own raw text, so unlimited nesting would grow with the square of the
// length. For "1. " the text has 15,000 characters and its pieces must stay below 1,500,000.
it.each(["1. ", "> "])("reads an answer that repeats %j without end", (mark) => {
  const text = mark.repeat(5_000);
  const read = markdownReader();
  for (const isGrowing of [true, false]) {
    const pieces = JSON.stringify(read(text, isGrowing));
    // Text is kept once at each level, so little of it means few levels.
    expect(pieces.length).toBeLessThan(100 * text.length);
  }
});
