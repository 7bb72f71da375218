/*
 * Checks on plain arrays how collections take the place of their books and how pinned keys move to
 * the top.
 */
import { expect, test } from "vitest";
import { pinnedFirst, resolveCollectionKeys } from "./displayKeys";

/**
 * "C" also stands here itself, after its book "B", and must not be listed twice. The empty key
 * must disappear.
 */
const keys = ["A", "B", "D", "C", "", "E"];
const collections = [{ key: "C", name: "", books: ["B", "E"] }];

test.each([
  { why: "a collection stands where its first book stood", deleted: [], shown: ["A", "C", "D"] },
  { why: "a collection in the trash gives its books back", deleted: ["C"], shown: ["A", "B", "D", "E"] },
])("$why", ({ deleted, shown }) => {
  expect(resolveCollectionKeys(keys, collections, deleted)).toEqual(shown);
});

// "gone" is pinned but not listed, so it must not be added.
test("pinned items come first, in the order of the list", () => {
  expect(pinnedFirst(["A", "C", "D", "E"], ["E", "C", "gone"])).toEqual(["C", "E", "A", "D"]);
});
