/*
 * Checks how a search result turns into a line of stars and into form values. The second test runs
 * the whole path: a raw reply is parsed, converted by `metadataOfItem` and merged into an existing
 * form.
 */
import * as v from "valibot";
import { expect, it } from "vitest";
import { readerReplies } from "@/kit/account/readerReplies";
import { testBook } from "../../../test/testRecords";
import { applyMetadata, bookFormOf } from "./bookForm";
import { metadataOfItem, ratingLine } from "./metadataItem";

// 8.6 of 10 is 4.3 stars, rounded to 4; 2.5 of 5 rounds up to 3; 9 of 5 is capped at 5 stars.
it.each([
  [8.6, "Douban", 1234, "★★★★☆ 8.6 / 10 (1234)"],
  [2.5, "", 0, "★★★☆☆ 2.5 / 5"],
  [9, "Other", 0, "★★★★★ 9.0 / 5"],
  [0, "Douban", 3, ""],
])("shows the rating %d from %s", (rating, rating_source, rating_count, line) => {
  expect(ratingLine({ rating, rating_source, rating_count })).toBe(line);
});

it("clears the form's main fields if the result lacks them, and keeps the others", () => {
  const book = testBook({
    key: "1",
    name: "Old",
    author: "Author",
    description: "Words",
    publisher: "House",
  });
  const form = bookFormOf({ ...book, published: "1815", language: "en", isbn: "1" });
  const found = v.parse(readerReplies.metadata, [
    { name: "New", categories: "Novel", cover: "file:///documents/x" },
  ]);
  expect(found?.map((item) => applyMetadata(form, metadataOfItem(item)))).toMatchObject([
    { name: "New", author: "", published: "", language: "en", isbn: "1", subject: "Novel", pendingCover: "" },
  ]);
});
