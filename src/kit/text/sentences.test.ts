import { expect, test } from "vitest";
import { findLastMatchIndex, isLastOfPage, mergeStringsByLength, splitSentences } from "./sentences";

test.each([
  ["Hello world. How are you? Fine!", ["Hello world.", "How are you?", "Fine!"]],
  ["Wait... what?", ["Wait.", "what?"]],
  ["Pi is 3.14 exactly.", ["Pi is 3.", "14 exactly."]],
  ["She asked, “Really?” Then left.", ["She asked, “Really?”", "Then left."]],
  ["今天很好。真的！是吗？", ["今天很好。", "真的！", "是吗？"]],
  ["1,2,3", ["1,2,3"]],
  ["…?!. ", []],
  [" \u3000\n", []],
  ["", []],
])("splits %j", (text, sentences) => {
  expect(splitSentences(text)).toEqual(sentences);
});

test("packs the clauses of a long sentence up to the cap, without the blanks between them", () => {
  const clause = (length: number, end: string) => "x".repeat(length - 1) + end;
  const english = [29, 21, 38, 17].map((length) => clause(length, ",")).join(" ");
  const chunks = splitSentences(`${english} ${clause(72, ".")}`);
  expect(chunks.map((chunk) => chunk.length)).toEqual([105, 72]);

  const chinese = [11, 17, 10, 19].map((length) => "字".repeat(length - 1));
  expect(splitSentences(`${chinese.join("，")}，${"字".repeat(12)}。`).map((chunk) => chunk.length)).toEqual([
    38, 32,
  ]);

  expect(splitSentences("x".repeat(200))).toEqual(["x".repeat(200)]);
});

test.each([
  [["b", "d"], 3],
  [["x", "c"], 2],
  [["c", "b"], 2],
  [[" d "], 3],
  [[], -1],
])("finds %j as far as %i", (targets, index) => {
  expect(findLastMatchIndex(["a", " b", "c", "d"], targets)).toBe(index);
});

test.each([
  [["a", "b", "c"], 3, ["a b", "c"]],
  [["abc", "d"], 3, ["abc", "d"]],
  [["a", "abcd", "b", "c"], 3, ["a", "abcd", "b c"]],
  [undefined, 3, []],
])("merges %j up to %i", (strings, maxLength, merged) => {
  expect(mergeStringsByLength(strings, maxLength)).toEqual(merged);
});

test("knows when the page has been read", () => {
  const queue = ["One.", "Two.", "“Three.", "Three.”"].map((text) => ({ text }));

  expect(isLastOfPage(1, queue, ["One.", "Two."], false)).toBe(true);
  expect(isLastOfPage(0, queue, ["One.", "Two."], false)).toBe(false);
  expect(isLastOfPage(0, queue, [], false)).toBe(true);
  // The page's last sentence holds several speeches: the last of them ends the page.
  expect(isLastOfPage(3, queue, ["He said: “No. Three.”"], true)).toBe(true);
  expect(isLastOfPage(1, queue, ["He said: Two."], true)).toBe(false);
});
