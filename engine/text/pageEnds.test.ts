/*
 * Checks how joinPages connects two pages, with a space, a line break or nothing, and which page
 * numbers and running titles it drops.
 */
import { expect, it } from "vitest";
import { joinPages } from "./pageEnds";

// "Chapter 2" has the form of a running title too, but it stays because "It ends." completes the
// sentence before it.
it.each([
  ["a sentence", "It goes on", "to here.", "It goes on to here."],
  ["a divided word", "It is extra-", "ordinary.", "It is extraordinary."],
  ["a Chinese sentence", "这是一个", "句子。", "这是一个句子。"],
  ["paragraphs", "It ends.", "Another one.", "It ends.\nAnother one."],
  [
    "a sentence around a foot",
    "First.\nIt goes on \n\n“PIRACY” 27",
    "to here.",
    "First.\nIt goes on to here.",
  ],
  ["a sentence around a head", "It goes on", "28 \nto here.\nAnd on.", "It goes on to here.\nAnd on."],
  ["paragraphs around a number", "It ends. \n\n21", "Another one.", "It ends.\nAnother one."],
  [
    "a chapter's end with the next one",
    "It ends.",
    "Chapter 2\nAnother one.",
    "It ends.\nChapter 2\nAnother one.",
  ],
])("joins %s", (_, text, next, joined) => {
  expect(joinPages(text, next)).toBe(joined);
});
