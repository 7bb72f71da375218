// What a list of the library shows for the keys that it is given: a collection in place of its books, and what is
// pinned first.

import type { CollectionMembers } from "@/stores/bookOrder";

/**
 * Each collection stands once, where its own key or its first book comes first. A collection in the trash is left out,
 * and its books are books like any others.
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
