// Puts the collections in order after a sync. Two devices may each have made a collection of one name, or have put one
// book into different collections. All devices decide alike: what was made first stays.

import { type BookCollection, collectionUtil } from "@/kit/library/collectionUtil";
import { compareKeys } from "@/kit/records/recordKey";
import { moveInLists } from "./moveBook";

export function joinCollections(): void {
  const collections = collectionUtil
    .getCollectionList()
    .filter(({ key }) => !collectionUtil.isCollectionDeleted(key))
    .sort((one, other) => compareKeys(one.key, other.key));
  const byName = new Map<string, BookCollection[]>();
  for (const collection of collections) {
    const name = collection.name.trim();
    byName.set(name || collection.key, [...(byName.get(name) ?? []), collection]);
  }
  const taken = new Set<string>();
  for (const [first, ...others] of byName.values()) {
    if (!first) continue;
    const books = [first, ...others].flatMap((collection) => collection.books);
    const own = [...new Set(books)].filter((key) => !taken.has(key));
    for (const key of own) taken.add(key);
    if (own.join() !== first.books.join()) {
      first.books = own;
      collectionUtil.saveCollection(first);
    }
    moveInLists(new Map(others.map(({ key }) => [key, first.key])));
    for (const { key } of others) collectionUtil.dissolveCollection(key);
  }
}
