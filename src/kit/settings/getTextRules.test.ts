/*
 * Checks which text rules apply to a book, and in which order.
 */
import { expect, test } from "vitest";
import { ConfigService } from "./configService";
import { getTextRules } from "./getTextRules";

test("a book gets its own rules and those for all books, in the user's order", () => {
  const save = (id: string, scope: string, bookKey?: string) =>
    ConfigService.setObjectConfig(id, { id, scope, bookKey }, "textRules");
  save("1", "book", "A");
  save("2", "all");
  save("3", "book", "B");
  // The list sets the order, not the ids or the order of saving. "gone" has no stored rule and is
  // dropped.
  ConfigService.setAllListConfig(["3", "gone", "2", "1"], "textRuleList");
  const ids = (bookKey?: string) => getTextRules(bookKey).map((rule) => rule.id);

  expect(ids("A")).toEqual(["2", "1"]);
  expect(ids("B")).toEqual(["3", "2"]);
  expect(ids()).toEqual(["2"]);
});
