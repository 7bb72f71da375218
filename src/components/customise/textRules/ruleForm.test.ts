/*
 * Checks which fault is reported first for a form, and what saving writes to the stored rules and
 * their order.
 */
import { expect, it } from "vitest";
import { getAllTextRules } from "@/kit/settings/getTextRules";
import { ruleFormOf, saveRule, validationErrorOf } from "./ruleForm";

// The last two rows differ only in matchType: "(" is a fault as a regex, but passes once
// ruleFormOf has filled in "plain".
it.each([
  [{ type: "delete", pattern: "  " }, "Please enter match pattern"],
  [{ type: "replace", pattern: "a", replacement: " " }, "Please enter replacement"],
  [{ type: "delete", pattern: "a", scope: "book" }, "Please select a book"],
  [{ type: "delete", pattern: "(", matchType: "regex" }, "Invalid regex pattern"],
  [{ type: "delete", pattern: "(" }, undefined],
] as const)("says of the rule %o: %s", (rule, fault) => {
  expect(validationErrorOf(ruleFormOf(rule))).toBe(fault);
});

it("keeps the position of a changed rule and the blank after a deleted word, and drops fields that its type does not use", () => {
  saveRule(ruleFormOf({ type: "delete", pattern: " old ", scope: "book", bookKey: "7" }), "Whales");
  saveRule(ruleFormOf({ type: "highlight", pattern: "new" }), "");
  const [newer, older] = getAllTextRules();
  expect(older).toMatchObject({ pattern: "old ", bookKey: "7", bookName: "Whales" });
  // Spreading the stored rule passes its id on, which makes this an edit. With the scope "all",
  // bookKey and bookName must go.
  saveRule(ruleFormOf({ type: "delete", ...older, scope: "all" }), "");
  expect(getAllTextRules()).toEqual([
    newer,
    { id: older?.id, type: "delete", pattern: "old ", matchType: "plain", scope: "all" },
  ]);
});
