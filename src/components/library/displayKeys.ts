// Prepares the keys for a list of the library: replaces books by their collections, and moves pinned items to the top.

import { collectionUtil } from "@/kit/library/collectionUtil";
import { ConfigService } from "@/kit/settings/configService";
import type { CollectionMembers } from "@/stores/bookOrder";
import type { LibraryEntry } from "@/stores/bookStore";

/** In the trash, books are listed one by one, not grouped into collections. */
export function displayKeys(books: readonly LibraryEntry[], isTrash: boolean): string[] {
  const keys = books.map(({ key }) => key);
  const deletedBooks = ConfigService.getAllListConfig("deletedBooks");
  const folded = isTrash
    ? keys
    : resolveCollectionKeys(keys, collectionUtil.getCollectionList(), deletedBooks);
  return pinnedFirst(folded, ConfigService.getAllListConfig("topBooks"));
}

/**
 * Replaces the books of a collection by the collection's key, which is listed once, at the position of its first
 * occurrence. A collection in the trash is left out, and its books are listed individually.
 */
export function resolveCollectionKeys(
  keys: readonly string[],
  collections: readonly CollectionMembers[],
  deletedBooks: readonly string[],
): string[] {
  const deleted = new Set(deletedBooks);
  const places = new Map<string, string>();
  for (const { key, books } of collections) {
    const isDeleted = deleted.has(key);
    places.set(key, isDeleted ? "" : key);
    if (!isDeleted) for (const book of books) places.set(book, key);
  }
  const shown = new Set(keys.map((key) => places.get(key) ?? key));
  shown.delete("");
  return [...shown];
}

export function pinnedFirst(keys: readonly string[], topBooks: readonly string[]): string[] {
  const pinned = new Set(topBooks);
  return [...keys.filter((key) => pinned.has(key)), ...keys.filter((key) => !pinned.has(key))];
}
