/*
 * Checks how `joinsIn` resolves a chain of joins, third into second into first, against the books
 * present, given as key and MD5. The keys ascend because a join is followed only towards a lower
 * key.
 */
import { expect, test } from "vitest";
import { keyApart } from "../records/recordKey";
import { joinsIn } from "./joinedBooks";

const [first, second, third] = ["1700000000001", "1700000000002", "1700000000003"];
const apart = keyApart(first, "sea");

test.each([
  ["its book", { [first]: "sea" }, first],
  ["its book, although that has got a key of its own", { [first]: "hills", [apart]: "sea" }, apart],
  ["nothing while its book is missing", { [third]: "hills" }, undefined],
  ["nothing while another book has its book's key", { [first]: "hills" }, undefined],
  ["nothing while another book has its own key", { [first]: "sea", [third]: "hills" }, undefined],
])("a copy of a copy goes into %s", (_, books, into) => {
  // In the second case the chain ends at `first`, whose MD5 is "hills", so the lowest key with
  // "sea" is taken: `apart`.
  const joined = { [third]: { into: second, md5: "sea" }, [second]: { into: first, md5: "sea" } };
  expect(joinsIn(joined, new Map(Object.entries(books))).get(third)).toBe(into);
});

test("joins that an earlier version has noted without an MD5 still hold, and lead nowhere when their book is gone", () => {
  // `second` borrows "sea" from `first`; `third` finds no MD5 under `second` and is skipped.
  const joined = { [third]: { into: second }, [second]: { into: first } };
  expect([...joinsIn(joined, new Map([[first, "sea"]]))]).toEqual([[second, first]]);
});
