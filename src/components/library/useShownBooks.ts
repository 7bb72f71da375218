// The records that a list of the library shows, read a page at a time as it is scrolled.

import { useCallback, useEffect, useRef, useState } from "react";
import { CollectionUtil } from "@/kit/library/collectionUtil";
import type { Book } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import { DatabaseService } from "@/services/records/databaseService";
import type { LibraryEntry } from "@/stores/bookStore";
import { useManagerStore } from "@/stores/managerStore";
import { pinnedFirst, resolveCollectionKeys } from "./displayKeys";

const collectionUtil = new CollectionUtil(ConfigService);

interface ShownBooks {
  keys: readonly string[];
  /** So many of the keys have been read. Some may have no record. */
  readCount: number;
  entries: readonly Book[];
}

const nothing: ShownBooks = { keys: [], readCount: 0, entries: [] };

export function useShownBooks(
  books: readonly LibraryEntry[],
  isTrash: boolean,
  pageSize: number,
): { entries: readonly Book[]; readMore: () => void } {
  const renderFlag = useManagerStore((state) => state.renderFlag);
  const [shown, setShown] = useState(nothing);
  const current = useRef(shown);
  /** The page that is being read; what an older one brings is no longer wanted. */
  const reading = useRef<ShownBooks | null>(null);

  const readPage = useCallback(async (from: ShownBooks, size: number) => {
    reading.current = from;
    try {
      const next = await withNextPage(from, size);
      if (reading.current !== from) return;
      current.current = next;
      setShown(next);
    } catch (error) {
      console.error("The books of a page cannot be read", error);
    } finally {
      if (reading.current === from) reading.current = null;
    }
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: pins and collections have changed with `renderFlag`
  useEffect(() => {
    if (pageSize === 0) return;
    // A list that has been scrolled must not shrink under the reader who comes back from a book.
    const size = Math.max(pageSize, current.current.readCount);
    void readPage({ ...nothing, keys: displayKeys(books, isTrash) }, size);
  }, [books, isTrash, pageSize, renderFlag, readPage]);

  const readMore = useCallback(() => {
    const { keys, readCount } = current.current;
    if (!reading.current && readCount < keys.length) void readPage(current.current, pageSize);
  }, [pageSize, readPage]);

  return { entries: shown.entries, readMore };
}

function displayKeys(books: readonly LibraryEntry[], isTrash: boolean): string[] {
  const keys = books.map(({ key }) => key);
  const deletedBooks = ConfigService.getAllListConfig("deletedBooks");
  const folded = isTrash
    ? keys
    : resolveCollectionKeys(keys, collectionUtil.getCollectionList(), deletedBooks);
  return pinnedFirst(folded, ConfigService.getAllListConfig("topBooks"));
}

/** A page that has no records at all would never be scrolled to its end: the next one follows at once. */
async function withNextPage(from: ShownBooks, size: number): Promise<ShownBooks> {
  const { keys } = from;
  let { readCount } = from;
  let entries: Book[] = [];
  while (entries.length === 0 && readCount < keys.length) {
    entries = await hydrateBooks(keys.slice(readCount, readCount + size));
    readCount += size;
  }
  return { keys, readCount, entries: [...from.entries, ...entries] };
}

async function hydrateBooks(keys: readonly string[]): Promise<Book[]> {
  const records = new Map<string, Book>();
  for (const book of await DatabaseService.getRecordsByKeys(keys, "books")) records.set(book.key, book);
  return keys.flatMap((key) => {
    const collection = collectionUtil.getCollection(key);
    return (collection ? collectionUtil.getCollectionAsBook(collection) : records.get(key)) ?? [];
  });
}
