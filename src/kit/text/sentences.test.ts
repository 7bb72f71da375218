import { expect, test } from "vitest";
import { checkReachPageEnd, mergeStringsByLength, splitSentences } from "./sentences";

test.each([
  ["Hello world. How are you? Fine!", ["Hello world.", "How are you?", "Fine!"]],
  ["Wait... what?", ["Wait.", "what?"]],
  ["Pi is 3.14 exactly.", ["Pi is 3.", "14 exactly."]],
  ["She asked, “Really?” Then left.", ["She asked, “Really?”", "Then left."]],
  ["今天很好。真的！是吗？", ["今天很好。", "真的！", "是吗？"]],
  ["كيف حالك؟ أنا بخير؛ شكرًا.", ["كيف حالك؟", "أنا بخير؛", "شكرًا."]],
  ["یہ کتاب ہے۔ وہ قلم ہے۔", ["یہ کتاب ہے۔", "وہ قلم ہے۔"]],
  ["वह घर गया। फिर सो गया॥ क्यों?", ["वह घर गया।", "फिर सो गया॥", "क्यों?"]],
  ["1,2,3", ["1,2,3"]],
  ["…?!. ", []],
  [" \u3000\n", []],
  ["", []],
])("splits %j", (text, sentences) => {
  expect(splitSentences(text)).toEqual(sentences);
});

const clause = (length: number, end: string) => "x".repeat(length - 1) + end;
const english = [29, 21, 38, 17].map((length) => clause(length, ",")).join(" ");
const chinese = [11, 17, 10, 19].map((length) => "字".repeat(length - 1));

test.each([
  ["English, with its blanks", `${english} ${clause(72, ".")}`, [108, 72]],
  ["Chinese", `${chinese.join("，")}，${"字".repeat(12)}。`, [38, 32]],
  ["Thai, whose sentences end with a blank", `${"ก".repeat(100)} ${"ข".repeat(80)}`, [100, 80]],
  ["a clause that is too long", "x".repeat(200), [200]],
])("joins the clauses of long sentences up to the maximum length: %s", (_, text, lengths) => {
  const chunks = splitSentences(text);
  expect(chunks.map((chunk) => chunk.length)).toEqual(lengths);
  expect(chunks.join(" ").replace(/ /g, "")).toBe(text.replace(/ /g, ""));
});

test("splits a long sentence without changing its words and numbers", () => {
  const text = "There were frogs, ants,\tand 3,000 bugs: 개구리, 개미, 벌레";
  expect(splitSentences(text, text.length - 1)).toEqual([
    "There were frogs, ants,\tand 3,000 bugs: 개구리, 개미,",
    "벌레",
  ]);
});

test.each([
  [["a", "b", "c"], 3, ["a b", "c"]],
  [["abc", "d"], 3, ["abc", "d"]],
  [["a", "abcd", "b", "c"], 3, ["a", "abcd", "b c"]],
  [undefined, 3, []],
])("merges %j up to %i", (strings, maxLength, merged) => {
  expect(mergeStringsByLength(strings, maxLength)).toEqual(merged);
});

test.each([
  ["whole sentences", ["One.", "Two, three, four."], 1],
  ["the beginning of the next one", ["One.", "Two, three, four.", "Five"], 1],
  ["an end, cut and joined in other ways", ["ee,four . ", "Five, “six.", "Sev"], 2],
  ["several speeches of one sentence", ["Five, “six. Seven.”"], 3],
  ["the middle of a sentence", ["three"], -1],
  ["no text", [], 0],
])("recognises a page's last sentence although the page ends with %s", (_, page, last) => {
  const queue = ["One.", "Two,three,four.", "Five,“six.", "Seven.”", "One."].map((text) => ({ text }));
  expect(queue.findIndex((_, index) => checkReachPageEnd(index, queue, page))).toBe(last);
});
