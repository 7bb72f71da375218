import { collectionUtil } from "@/kit/library/collectionUtil";
import type { Book } from "@/kit/records/records";
import { peekRecords } from "@/services/records/databaseService";

/** Reads the books and collections for a row of the list. Deleted ones are left out. */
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
