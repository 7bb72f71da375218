/*
 * Checks the collections against the real settings store, so each step also passes through the
 * caching in `CollectionUtil`. Most tests build collections with `make` and read them back, some
 * through a second instance that must notice changes it did not make itself. Others write to the
 * settings directly, to create states that the class does not produce, such as damaged or nested
 * collections.
 */
import { beforeEach, expect, test } from "vitest";
import { ConfigService } from "../settings/configService";
import { CollectionUtil } from "./collectionUtil";
import { removeCollectionToTrash } from "./removeCollectionToTrash";

let util: CollectionUtil;

// The settings outlive a test, so what an earlier one stored would otherwise take names or add
// collections. The new instance starts with an empty cache.
beforeEach(() => {
  for (const name of ["bookCollection", "deletedBooks", "favoriteBooks", "shelfList", "recordLocation"]) {
    ConfigService.removeItem(name);
  }
  util = new CollectionUtil(ConfigService);
});

/**
 * Turns a refused name into an error at once, so that the tests can use the key without a null
 * check.
 */
function make(name: string, ...books: string[]): string {
  const collection = util.createCollection(name, books);
  if (!collection) throw new Error(`No collection ${name}`);
  return collection.key;
}

// Names are compared after trimming but with their case, so "Crime" and "crime" can exist side by
// side. A collection may be renamed to the name it already has.
test("names are trimmed and unique", () => {
  const first = make("  Crime ");
  const second = make("crime");

  expect(util.getCollection(first)?.name).toBe("Crime");
  expect([util.createCollection("Crime "), util.createCollection(" ")]).toEqual([null, null]);
  expect([util.updateCollection(second, " Crime"), util.updateCollection(first, "Crime")]).toEqual([
    false,
    true,
  ]);
});

test("a book is in at most one collection, and collections are not nested", () => {
  const first = make("First", "a", "b");
  const second = make("Second");

  // Of the four keys, the collection's own key and the empty one are ignored. "b" moves over from
  // "First" and "c" is new, which makes two.
  expect(util.addBooksToCollection(second, ["b", first, "", "c"])).toEqual({
    added: 2,
    movedFrom: ["First"],
  });
  expect(util.addBooksToCollection(second, ["b"])).toEqual({ added: 0, movedFrom: [] });

  // A new instance reads the same from the settings.
  for (const reader of [util, new CollectionUtil(ConfigService)]) {
    expect(reader.getCollectionList().map(({ books }) => books)).toEqual([["a"], ["b", "c"]]);
    expect(reader.getCollectionByBook("b")?.key).toBe(second);
  }
});

test("changes made through the settings are visible at once", () => {
  const key = make("Mine", "a");
  const other = new CollectionUtil(ConfigService);
  // This call also fills the second instance's cache; without it, the checks below would not show
  // that an outdated cache is dropped.
  expect(other.getRecentBookKey("a")).toBe(key);

  util.removeBooksFromAllCollections(["a"]);
  expect(other.getRecentBookKey("a")).toBe("a");
  util.addBooksToCollection(key, ["a"]);
  ConfigService.setListConfig(key, "deletedBooks");
  expect(other.getActiveCollectionByBook("a")).toBeNull();
  // Text of the wrong type becomes empty and the number among the books is dropped. The entry that
  // is null still yields a collection, with its key taken from the map.
  ConfigService.setItem("bookCollection", '{"7":{"name":5,"books":["x",1]},"8":null}');
  expect(other.getCollectionList()).toEqual([
    { key: "7", name: "", books: ["x"] },
    { key: "8", name: "", books: [] },
  ]);
});

// A book without a usable position counts as 0 in the average: 1, 0.5 and nothing give 1.5 / 3 =
// 0.5. An empty collection has an empty text instead of "0".
test.each([
  [["1", "0.5", undefined], "0.5", "reading"],
  [["1", "1"], "1", "finished"],
  [["none", "0"], "0", "unread"],
  [[], "", "unread"],
])("a collection whose books are at %j has the progress %s and is %s", (positions, percentage, status) => {
  for (const [at, position] of positions.entries()) {
    if (position) ConfigService.setObjectConfig(`b${at}`, { percentage: position }, "recordLocation");
  }
  const collection = util.getCollection(make("Any", ...positions.map((_, at) => `b${at}`)));
  if (!collection) throw new Error("The collection is missing");

  expect(util.getCollectionPercentage(collection)).toBe(percentage);
  expect(util.getCollectionReadingStatus(collection)).toBe(status);
});

// Without a shelf name any shelf will do. Shelf "B" lists only a stranger, and "C" does not exist,
// which counts as an empty shelf.
test("a collection is on a shelf if the shelf lists the collection or one of its books", () => {
  const key = make("Mine", "a");
  const collection = util.getCollection(key);
  if (!collection) throw new Error("The collection is missing");
  ConfigService.setMapConfig("A", key, "shelfList");
  ConfigService.setMapConfig("B", "other", "shelfList");

  expect([undefined, "A", "B", "C"].map((shelf) => util.isCollectionInShelf(collection, shelf))).toEqual([
    true,
    true,
    false,
    false,
  ]);
});

test("removing a collection moves its books to the trash, also if collections contain each other", () => {
  const outer = make("Outer", "x", "y");
  const inner = make("Inner", "z");
  // Written directly because `addBooksToCollection` refuses collection keys. The object is copied,
  // since the cache recognises a change by the object's identity and would miss an edit in place.
  const stored = { ...ConfigService.getAllObjectConfig<object>("bookCollection") };
  stored[outer] = { key: outer, name: "Outer", books: ["x", inner, "y"] };
  stored[inner] = { key: inner, name: "Inner", books: [outer, "z"] };
  ConfigService.setAllObjectConfig(stored, "bookCollection");
  ConfigService.setAllListConfig(["x", "stays"], "favoriteBooks");
  ConfigService.setAllListConfig(["old", "z"], "deletedBooks");
  ConfigService.setMapConfig("A", outer, "shelfList");

  removeCollectionToTrash(outer);

  // Walking through the outer collection meets "x", "z" and "y", and the trash lists the latest
  // first. "z" was there already and appears once, ahead of "old".
  expect(ConfigService.getAllListConfig("deletedBooks")).toEqual(["y", "z", "x", "old"]);
  expect(ConfigService.getAllListConfig("favoriteBooks")).toEqual(["stays"]);
  expect(ConfigService.getMapConfig("A", "shelfList")).toEqual([]);
  expect(util.getCollectionList()).toEqual([]);
});

test("dissolving a collection does not write lists that it is not in, since that would override other devices' changes", () => {
  const key = make("Mine", "a");
  ConfigService.setAllListConfig(["b"], "favoriteBooks");
  ConfigService.setListConfig(key, "topBooks");
  // Empties the sync record after the setup, so that the entries found below come from dissolving
  // alone.
  ConfigService.setAllSyncRecord({});

  util.dissolveCollection(key);

  const lists = Object.keys(ConfigService.getAllSyncRecord()).filter((entry) => entry.includes("listConfig"));
  expect(lists).toEqual(["config.listConfig.general.topBooks"]);
});
