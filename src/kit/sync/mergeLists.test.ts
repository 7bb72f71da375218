/*
 * Checks `mergeSetting` on lists written as strings, each letter being one entry. No side has
 * origins or stamps, so removals are judged by the common base alone. The table covers order and
 * deletion, and the later tests cover restores and collections.
 */
import { expect, test } from "vitest";
import { mergeSetting, type Side } from "./mergeLists";

const listOf = (text: string | undefined) => (text === undefined ? undefined : [...text]);

// Entries moved or added by the newer side come first, then the older side's, then the rest in
// base order. From "abcd", "dabc" moved d and the newer "cabd" moved c, which gives "cdab".
test.each([
  // Before, here, there (which is newer), and what becomes of it.
  ["both add", "ab", "xab", "yab", "yxab"],
  ["both add the same", "ab", "xab", "yxab", "yxab"],
  ["one adds, one removes", "ab", "xab", "a", "xa"],
  ["both remove", "abc", "ab", "bc", "b"],
  ["only there", "abc", "abc", "cxa", "cxa"],
  ["only here", "abc", "cxa", "abc", "cxa"],
  ["both open a book again", "abcd", "dabc", "cabd", "cdab"],
  ["one removes what the other opens", "abc", "cab", "ab", "ab"],
  ["both append", "ab", "abx", "aby", "abyx"],
  ["a first sync", undefined, "xa", "ab", "abx"],
  ["named twice", "a", "xax", "a", "xa"],
  ["deleted there", "ab", "ab", undefined, undefined],
  ["deleted here, and more there", "ab", undefined, "xab", "x"],
  ["deleted here before a first sync", undefined, undefined, "ab", "ab"],
  ["an empty shelf, deleted there", "", "", undefined, undefined],
])("%s", (_name, base, ours, theirs, merged) => {
  const side = (text: string | undefined, time: number) => ({
    value: listOf(text),
    entry: { operation: text === undefined ? "delete" : "update", time },
  });
  expect(mergeSetting(listOf(base), side(ours, 1), side(theirs, 2))).toEqual(listOf(merged));
});

// The side without "a" is newer, and "a" is in the base, so it would count as removed. It stays
// while the other side's `revives` is lower, and goes once both have 5.
test("what a restore has brought back is taken away only by who knew of it", () => {
  const restored = { value: ["a", "b"], entry: { operation: "update", time: 1, revives: 5 } };
  const without = (revives?: number) => ({
    value: ["b", "c"],
    entry: { operation: "update", time: 6, ...(revives && { revives }) },
  });
  const merge = (side: Side) => [
    mergeSetting(["a", "b"], restored, side),
    mergeSetting(["a", "b"], side, restored),
  ];
  const all = expect.arrayContaining(["a", "b", "c"]);
  expect(merge(without())).toEqual([all, all]);
  expect(merge(without(5))).toEqual([
    ["b", "c"],
    ["b", "c"],
  ]);
});

// The newer side still has the base's name, so the name comes from the older side.
test("a collection gets the new name and the new books", () => {
  const at = (time: number, value: unknown) => ({ value, entry: { operation: "update", time } });
  const collection = (name: string, ...books: string[]) => ({ key: "c", name, books });
  const base = collection("Old", "1");
  expect(mergeSetting(base, at(1, collection("New", "1")), at(2, collection("Old", "1", "2")))).toEqual(
    collection("New", "1", "2"),
  );
});
