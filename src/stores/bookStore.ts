// The library for the screens: all books and collections outside the trash, in the user's order.

import { create } from "zustand";
import { collectionUtil } from "@/kit/library/collectionUtil";
import { ConfigService } from "@/kit/settings/configService";
import { BookUtil } from "@/services/library/bookUtil";
import { DatabaseService } from "@/services/records/databaseService";
import { byKey, byName, byNumber, byReadingTime, filterEntries } from "./bookOrder";
import { readSortCode } from "./managerStore";
import { readingProgress } from "./readingProgress";

/** The key of a book or of a collection. */
export interface LibraryEntry {
  key: string;
}

/** `filterKeys` keeps only these entries, and the collections that contain one of them. */
export async function getSortedBookKeys(filterKeys?: readonly string[]): Promise<LibraryEntry[]> {
  const collections = collectionUtil.getCollectionList();
  const ordered = await orderedKeys(collections.map(({ key }) => key));
  const deletedBooks = ConfigService.getAllListConfig("deletedBooks");
  return filterEntries(ordered, deletedBooks, collections, filterKeys).map((key) => ({ key }));
}

async function orderedKeys(collectionKeys: readonly string[]): Promise<string[]> {
  const { sort, order } = readSortCode("bookSortCode");
  const isDescending = order !== 1;
  const collectionName = (key: string) => collectionUtil.getCollection(key)?.name;
  const collectionsByName = byName(collectionKeys, collectionName, false);

  if (sort === 4) {
    const books = await BookUtil.getBookKeysWithSort("size", isDescending ? "DESC" : "ASC");
    return [...books.map(({ key }) => key), ...collectionsByName];
  }
  const books = await DatabaseService.getAllRecordKeys("books");
  const all = [...books, ...collectionKeys];
  if (sort === 1) {
    const recentBooks = ConfigService.getAllListConfig("recentBooks");
    return [...byReadingTime(books, recentBooks, isDescending), ...collectionsByName];
  }
  if (sort === 2) {
    const names = await BookUtil.getBookNamesMapByKeys(books);
    return byName(all, (key) => names[key] ?? collectionName(key), isDescending);
  }
  if (sort === 5) {
    const progressOf = (key: string) => {
      const collection = collectionUtil.getCollection(key);
      return collection ? collectionUtil.getCollectionPercentageNumber(collection) : readingProgress(key);
    };
    return byNumber(all, progressOf, isDescending);
  }
  return byKey(all, isDescending);
}

interface BookStore {
  books: readonly LibraryEntry[];
  /** Without the collections. */
  bookCount: number;
  /** Whether the library has been read. */
  isLoaded: boolean;
  /** Reloads the library. Without `force` the list object is kept if its keys are unchanged. */
  fetchBooks: (force?: boolean) => Promise<readonly LibraryEntry[]>;
}

let lastAsked = 0;
let lastAnswered = 0;

export const useBookStore = create<BookStore>()((set, get) => ({
  books: [],
  bookCount: 0,
  isLoaded: false,
  async fetchBooks(force = false) {
    const asked = ++lastAsked;
    const books = await getSortedBookKeys();
    // A later call has already returned.
    if (asked < lastAnswered) return books;
    lastAnswered = asked;
    const { books: known, isLoaded } = get();
    const isSame =
      isLoaded && books.length === known.length && books.every(({ key }, at) => key === known[at]?.key);
    if (force || !isSame) {
      const bookCount = books.filter(({ key }) => !collectionUtil.isCollection(key)).length;
      set({ books, bookCount, isLoaded: true });
    }
    return books;
  },
}));
