import { ConfigService } from "../settings/configService";
import { collectionUtil } from "./collectionUtil";

/** Moves a collection's books to the trash and deletes the collection. */
export function removeCollectionToTrash(key: string): void {
  const collections = new Set<string>();
  const books = new Set<string>();
  // After a merge with another device, collections can contain other collections, even each other.
  const collect = (collectionKey: string) => {
    collections.add(collectionKey);
    for (const member of collectionUtil.getCollection(collectionKey)?.books ?? []) {
      if (!collectionUtil.isCollection(member)) books.add(member);
      else if (!collections.has(member)) collect(member);
    }
  };
  collect(key);
  const others = (list: string) => ConfigService.getAllListConfig(list).filter((each) => !books.has(each));
  if (books.size > 0) {
    ConfigService.setAllListConfig([...[...books].reverse(), ...others("deletedBooks")], "deletedBooks");
    const favorites = others("favoriteBooks");
    if (favorites.length < ConfigService.getAllListConfig("favoriteBooks").length)
      ConfigService.setAllListConfig(favorites, "favoriteBooks");
  }
  for (const collection of collections) collectionUtil.dissolveCollection(collection);
}
