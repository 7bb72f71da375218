/*
 * Checks how runs are grouped into paragraphs and joined to text, without needing a PDF. Pages are
 * drawn in ASCII and turned into positioned runs, which go through paragraphsOf and textOf. The
 * table compares the resulting texts, and the last test varies the spacing threshold.
 */
import { expect, it } from "vitest";
import type { Run } from "./lines";
import { paragraphsOf, textOf, usualThresholds } from "./paragraphs";

/**
 * Runs from a page drawn in ASCII: two or more spaces separate the runs of a line, and every
 * character is half as wide as it is high.
 */
function typed(page: string, isRtl = false): Run[] {
  // A blank line yields no run but still counts as a row, so the line after it lies 24 units lower
  // instead of 12.
  return page.split("\n").flatMap((line, row) =>
    [...line.matchAll(/\S+(?: \S+)*/g)].map(({ 0: text, index }) => {
      // Text read from the right is mirrored within a width of 100 characters: 22 characters at
      // index 0 extend from 390 to 500.
      const left = 5 * (isRtl ? 100 - index - text.length : index);
      return { text, left, right: left + 5 * text.length, base: row * 12, size: 10, isRtl };
    }),
  );
}

function read(runs: Run[], thresholds = usualThresholds): string[] {
  // The space between runs keeps a word broken at a line end from vouching for its own hyphen:
  // "di- vided" doesn't contain "di-vided", whereas "well-known" occurs whole in the first line.
  const around = runs.map(({ text }) => text).join(" ");
  return paragraphsOf(runs, thresholds).map((paragraph) => textOf(paragraph, around));
}

const columns = `
      A line that goes across both the columns.

The left column starts    on into the right one
here and has a number     and comes to its end.
of lines, and it runs       A new one starts here
without a stop at all     and is soon over.`;
const columnTexts = [
  "A line that goes across both the columns.",
  "The left column starts here and has a number of lines, and it runs without a stop at all on into the right one and comes to its end.",
  "A new one starts here and is soon over.",
];

it.each([
  ["two columns below a wide line", typed(columns), columnTexts],
  ["two columns that are read from the right", typed(columns, true), columnTexts],
  [
    "divided words, and words with a hyphen of their own",
    typed("A well-known word is di-\nvided, another is well-\nknown, and so is Anglo-\nSaxon."),
    ["A well-known word is divided, another is well-known, and so is Anglo-Saxon."],
  ],
  [
    "the bullets of a slide",
    typed("•  The first point is long and\n   goes on below.\n•  The second one is long too\n•  Third"),
    ["• The first point is long and goes on below.", "• The second one is long too", "• Third"],
  ],
  [
    "a list of contents, whose numbers are no column",
    typed(
      "The first chapter of all      1\nThe second chapter too       12\nThe third and last one       30",
    ),
    ["The first chapter of all 1", "The second chapter too 12", "The third and last one 30"],
  ],
  [
    "a large first letter",
    [
      { text: "O", left: 0, right: 24, base: 24, size: 42 },
      ...typed("     nce upon a time there\n     was a page that began\n     with a large letter."),
    ],
    ["Once upon a time there was a page that began with a large letter."],
  ],
  [
    "Chinese lines",
    typed("这是一个很长的句子的\n第二行也是很长的句子"),
    ["这是一个很长的句子的第二行也是很长的句子"],
  ],
])("reads %s", (_, runs, expected) => {
  expect(read(runs)).toEqual(expected);
});

it("parts paragraphs at a blank line only while the threshold is below it", () => {
  // The usual line distance is 12, so the blank line's 24 exceeds 1.5 × 12 = 18 but not 3 × 12 =
  // 36.
  const runs = typed("One line of some words.\nOne more of such words.\n\nAnother line, as long.");
  expect(read(runs)).toHaveLength(2);
  expect(read(runs, { ...usualThresholds, spacing: 3 })).toHaveLength(1);
});
