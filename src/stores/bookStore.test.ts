/*
 * Runs the library's sorting and its store on three books and one collection, which are saved once
 * and shared by the tests. The sort setting outlasts a test, so those that check an order set it
 * first.
 */
import { beforeAll, expect, test } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { DatabaseService } from "@/services/records/databaseService";
import { testBook } from "../../test/testRecords";
import { getSortedBookKeys, useBookStore } from "./bookStore";

/**
 * An `order` of 1 means ascending; the other value used here, 2, means descending.
 */
const setOrder = (sort: number, order: number) =>
  ConfigService.setReaderConfig("bookSortCode", JSON.stringify({ sort, order }));
const keys = async (filter?: string[]) => (await getSortedBookKeys(filter)).map(({ key }) => key);

beforeAll(async () => {
  const add = (key: string, name: string, size: number) =>
    DatabaseService.saveRecord(testBook({ key, name, size }), "books");
  await add("100", "Sea 10", 30);
  await add("300", "sea 2", 10);
  await add("200", "Air", 20);
  ConfigService.setObjectConfig("250", { key: "250", name: "Both", books: ["100", "300"] }, "bookCollection");
  ConfigService.setObjectConfig("100", { percentage: "0.5" }, "recordLocation");
  ConfigService.setObjectConfig("300", { percentage: "0.1" }, "recordLocation");
  ConfigService.setListConfig("200", "recentBooks");
});

// Sorted by last reading or by size, the collection "250" comes after the books whatever the
// direction. By name, key or progress it is sorted among them: with its books at 0.1 and 0.5, its
// own progress falls between the two.
test.each([
  ["read last", 1, 2, ["200", "100", "300", "250"]],
  ["by name", 2, 1, ["200", "250", "300", "100"]],
  ["added last", 3, 2, ["300", "250", "200", "100"]],
  ["by size, the largest first", 4, 2, ["100", "200", "300", "250"]],
  ["by progress, the least first", 5, 1, ["200", "300", "250", "100"]],
  ["by an order that nobody knows: as added", 7, 1, ["100", "200", "250", "300"]],
])("%s", async (_, sort, order, expected) => {
  setOrder(sort, order);
  expect(await keys()).toEqual(expected);
});

// The filter names only "300", but "250" contains that book and is kept as well.
test("a shelf's list has the collection of one of its books", async () => {
  setOrder(3, 1);
  expect(await keys(["300"])).toEqual(["250", "300"]);
});

test("a library that has not changed stays the same list", async () => {
  const { fetchBooks } = useBookStore.getState();
  await fetchBooks();
  const { books, bookCount } = useBookStore.getState();
  // The list has four entries, but the collection is not counted.
  expect(bookCount).toBe(3);
  await fetchBooks();
  expect(useBookStore.getState().books).toBe(books);
  // With `force` the keys are the same, yet the store gets a new list object.
  await fetchBooks(true);
  expect(useBookStore.getState().books).not.toBe(books);
});
