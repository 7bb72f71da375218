/*
 * Checks how text rules find and replace matches, one rule at a time and then in sequence. Each
 * rule comes from a helper that fills in defaults, so a case names only the fields that matter to
 * it.
 */
import { expect, test } from "vitest";
import { applyTextRulesToText, type TextRule } from "./textRules";

const rule = (fields: Partial<TextRule>): TextRule => ({
  id: "1",
  type: "replace",
  pattern: "",
  matchType: "regex",
  scope: "all",
  ...fields,
});

// "$12" has no group and becomes empty, while "$0" is the whole match. In "axb", x* matches
// emptily at 0, 2 and 3 besides the "x", which gives four dashes.
test.each<[string, Partial<TextRule>, string, string]>([
  ["groups", { pattern: "(\\d+)x", replacement: "[$1]$$" }, "12x and 7x", "[12]$ and [7]$"],
  ["missing groups and other marks", { pattern: "(\\d+)x", replacement: "$12|$0|$&" }, "12x", "|12x|$&"],
  ["a plain pattern", { pattern: "(a.b)", matchType: "plain", replacement: "$1" }, "a.b (a.b)", "a.b $1"],
  ["an empty match", { pattern: "x*", replacement: "-" }, "axb", "-a--b-"],
  ["case and lines", { pattern: "^a.", type: "delete" }, "ab\nab A", "\nab A"],
  ["a highlight rule", { pattern: "a", type: "highlight" }, "abc", "abc"],
])("%s", (_, fields, text, expected) => {
  expect(applyTextRulesToText(text, [rule(fields)])).toBe(expected);
});

test("rules apply to the results of earlier rules, and an invalid pattern is skipped", () => {
  const rules = [
    rule({ pattern: "a", replacement: "b" }),
    rule({ pattern: "(", replacement: "x" }),
    rule({ pattern: "b+", replacement: "c" }),
  ];

  // The first rule makes "bb", the broken one changes nothing, and the last turns both letters
  // into one "c".
  expect(applyTextRulesToText("ab", rules)).toBe("c");
});
