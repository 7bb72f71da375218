/*
 * Checks the sort functions and the filter on small hand-made lists. Most cases run in both
 * directions, because reversing a list and reversing a comparison treat equal entries differently.
 */
import { expect, test } from "vitest";
import { byKey, byName, byNumber, byReadingTime, filterEntries } from "./bookOrder";

test("books come by the time they were opened, and what is no book does not come", () => {
  const order = (isDescending: boolean) =>
    byReadingTime(["1", "2", "3", "4"], ["3", "gone", "1"], isDescending);

  // "gone" is not among the books and drops out. "2" and "4" were never opened, so they follow in
  // their given order, and the ascending list is the exact reverse.
  expect(order(true)).toEqual(["3", "1", "2", "4"]);
  expect(order(false)).toEqual(["4", "2", "1", "3"]);
});

test("names compare by their sound and their numbers, whatever the case and the accents", () => {
  const names = new Map(
    Object.entries({ a: "Part 10", b: "part 2", c: "Élan", d: "elan", e: "中国", f: "阿Q正传" }),
  );
  const order = (keys: string[], isDescending: boolean) =>
    byName(keys, (key) => names.get(key), isDescending);

  // "170" has no name and is sorted by its key. "Élan" and "elan" compare as equal, so "c" stays
  // before "d" here and in the descending case below.
  expect(order(["a", "b", "c", "d", "e", "f", "170"], false)).toEqual(["170", "f", "e", "c", "d", "b", "a"]);
  expect(order(["c", "d", "a"], true)).toEqual(["a", "c", "d"]);
});

test("equal numbers keep their order, in both directions", () => {
  const progress: Record<string, number> = { a: 0.4, b: 0, c: 0.4, d: 1 };
  const order = (isDescending: boolean) =>
    byNumber(["a", "b", "c", "d"], (key) => progress[key] ?? 0, isDescending);

  expect(order(false)).toEqual(["b", "a", "c", "d"]);
  expect(order(true)).toEqual(["d", "a", "c", "b"]);
});

test("the trash and a filter take entries out; a collection stays for the sake of one book", () => {
  const collections = [
    { key: "C", name: "", books: ["2", "3"] },
    { key: "D", name: "", books: ["4"] },
  ];
  const keys = ["1", "2", "C", "3", "D", "4"];

  // "C" stays although its book "2" is in the trash, and "4" stays although its collection "D" is
  // there.
  expect(filterEntries(keys, ["2", "D"], collections)).toEqual(["1", "C", "3", "4"]);
  // "C" comes in through book "3". The result follows the order of `keys`, not that of the filter.
  expect(filterEntries(keys, [], collections, ["3", "1"])).toEqual(["1", "C", "3"]);
  expect(byKey(["20", "10", "15"], true)).toEqual(["20", "15", "10"]);
});
