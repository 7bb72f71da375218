/*
 * Checks that rules applied one after the other give both the right text and the right edits in
 * original offsets. The rules of a row run in turn on one draft, so a later pattern matches what
 * the earlier ones left.
 */
import { expect, test } from "vitest";
import { Draft } from "./edits";
import type { ReadText } from "./paragraphs";

/** The offset of every character is its index plus ten. */
function draftOf(text: string): Draft {
  const source: Pick<ReadText, "text" | "spanOf"> = {
    text,
    // The shift exposes a draft index passed off as an original offset: "cat" at [2, 5) has to
    // come out as 12 to 15.
    spanOf: (from, to) => ({ start: from + 10, end: to + 10 }),
  };
  return new Draft(source);
}

function replaceAll(draft: Draft, pattern: RegExp, text: string): void {
  // The matches come in order and without overlap, as replace requires.
  const found = [...draft.text.matchAll(pattern)];
  draft.replace(found.map(({ index, 0: { length } }) => ({ from: index, to: index + length, text })));
}

test.each<[string, string, [RegExp, string][], string, [number, number, string][]]>([
  ["a word", "a cat sat", [[/cat/g, "dog"]], "a dog sat", [[12, 15, "dog"]]],
  ["a deletion", "a cat sat", [[/cat /g, ""]], "a sat", [[12, 16, ""]]],
  [
    "part of an earlier replacement",
    "a cat sat",
    [
      [/cat/g, "big dog"],
      [/g/g, "ck"],
    ],
    "a bick dock sat",
    [[12, 15, "bick dock"]],
  ],
  [
    "text around an earlier deletion",
    "a cat sat",
    [
      [/cat /g, ""],
      [/a sat/g, "all"],
    ],
    "all",
    [[10, 19, "all"]],
  ],
  [
    "insertions",
    "axb",
    [[/x*/g, "-"]],
    "-a--b-",
    [
      [10, 11, "-a"],
      [11, 12, "-"],
      [12, 13, "-b-"],
    ],
  ],
])("%s", (_, text, rules, result, edits) => {
  const draft = draftOf(text);
  for (const [pattern, replacement] of rules) replaceAll(draft, pattern, replacement);
  expect(draft.text).toBe(result);
  expect(draft.edits.map(({ start, end, text: shown }) => [start, end, shown])).toEqual(edits);
});
