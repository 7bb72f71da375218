/*
 * Tests `toggledAll` with one-letter book keys, so that "ab" stands for the two books a and b.
 */
import { expect, it } from "vitest";
import { toggledAll } from "./useBookChoice";

it.each([
  ["ticks what a search shows, and keeps what it hides", "ab", "cd", "abcd"],
  ["counts books, not numbers", "ab", "bc", "abc"],
  ["takes only the ticks in sight away", "abcd", "cd", "ab"],
])("%s", (_case, ticked, shown, after) => {
  // The Set drops repeats: ticked "ab" and shown "bc" return a, b, b, c, which the hook also
  // passes through a Set.
  expect([...new Set(toggledAll(new Set(ticked), [...shown]))].join("")).toBe(after);
});
