import { collectionUtil } from "@/kit/library/collectionUtil";
import type { Book } from "@/kit/records/records";
import { peekRecords } from "@/services/records/databaseService";

/** The books of a row, with collections in the form of books. What is gone is left out. */
export function hydrateBooks(keys: readonly string[]): Book[] {
  const records = peekRecords(keys, "books");
  return keys.flatMap((key) => {
    const collection = collectionUtil.getCollection(key);
    return (
      (collection
        ? collectionUtil.getCollectionAsBook(collection)
        : records.find((book) => book.key === key)) ?? []
    );
  });
}
