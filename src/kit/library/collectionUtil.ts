// Collections group books under one name. The library's lists and shelves hold collection keys among the book keys. A
// book is in one collection at most.

import { createKey } from "../records/recordKey";
import { Book } from "../records/records";
import { ConfigService, type ConfigStore, type StoredObject } from "../settings/configService";

export class BookCollection {
  constructor(
    public readonly key: string,
    public name: string,
    /** Keys of the collection's books, in the order in which they were added. */
    public books: string[],
  ) {}
}

const CONFIG = "bookCollection";

/**
 * Reads and changes the collections in the settings. Results are cached until the settings change, because lists call
 * these methods for every row. The returned collections are the cached objects, shared by all callers.
 */
export class CollectionUtil {
  /**
   * The settings objects from which `cache` and `deletedSet` were built. After a change the settings return different
   * objects, which invalidates the cache.
   */
  private raw: StoredObject | null = null;
  private deletedRaw: readonly unknown[] | null = null;
  private cache = new Map<string, BookCollection>();
  private bookMap: Map<string, BookCollection> | null = null;
  private deletedSet: ReadonlySet<unknown> = new Set();

  constructor(private readonly configService: ConfigStore) {}

  /** All collections by key, in the order in which they were created. */
  getAllCollections(): ReadonlyMap<string, BookCollection> {
    const stored = this.configService.getAllObjectConfig(CONFIG);
    if (stored !== this.raw) {
      this.raw = stored;
      this.bookMap = null;
      this.cache = new Map(Object.entries(stored).map(([key, value]) => [key, readCollection(key, value)]));
    }
    return this.cache;
  }

  getCollectionList(): BookCollection[] {
    return [...this.getAllCollections().values()];
  }

  getCollectionKeys(): string[] {
    return [...this.getAllCollections().keys()];
  }

  clearCache(): void {
    this.raw = null;
    this.deletedRaw = null;
  }

  /**
   * Marks the cache as current after this class has written a change itself, so that the cached objects stay in use.
   */
  syncRawCache(): void {
    this.raw = this.configService.getAllObjectConfig(CONFIG);
    this.bookMap = null;
  }

  saveCollection({ key, name, books }: BookCollection): void {
    this.configService.setObjectConfig(key, { key, name, books }, CONFIG);
    this.syncRawCache();
  }

  isCollection(key: string): boolean {
    return key !== "" && this.getAllCollections().has(key);
  }

  getCollection(key: string): BookCollection | null {
    return this.getAllCollections().get(key) ?? null;
  }

  getCollectionByBook(bookKey: string): BookCollection | null {
    const collections = this.getAllCollections();
    if (!this.bookMap) {
      this.bookMap = new Map();
      for (const collection of collections.values()) {
        for (const key of collection.books) this.bookMap.set(key, collection);
      }
    }
    return this.bookMap.get(bookKey) ?? null;
  }

  /** Whether a book or collection is in the trash. */
  isDeletedKey(key: string): boolean {
    const list = this.configService.getAllListConfig("deletedBooks");
    if (list !== this.deletedRaw) {
      this.deletedRaw = list;
      this.deletedSet = new Set(list);
    }
    return key !== "" && this.deletedSet.has(key);
  }

  isCollectionDeleted(key: string): boolean {
    return this.isDeletedKey(key);
  }

  /** The book's collection, unless the collection is in the trash; the library shows it in place of the book. */
  getActiveCollectionByBook(bookKey: string): BookCollection | null {
    const collection = this.getCollectionByBook(bookKey);
    return collection && !this.isDeletedKey(collection.key) ? collection : null;
  }

  /** The key that lists show for a book: its collection's, or its own. */
  getRecentBookKey(bookKey: string): string {
    return this.getActiveCollectionByBook(bookKey)?.key ?? bookKey;
  }

  /** A collection as a `Book`, so that lists of books can show it. */
  getCollectionAsBook({ key, name }: BookCollection): Book {
    return new Book(key, name, "", "", "", "", "COLLECTION", "", 0, 0, "", "");
  }

  isCollectionFavorite(collection: BookCollection): boolean {
    return holdsAny(this.configService.getAllListConfig("favoriteBooks"), collection);
  }

  /** Whether the collection is on the shelf; without a name: on any shelf. */
  isCollectionInShelf(collection: BookCollection, shelfName?: string): boolean {
    const shelves = this.configService.getAllMapConfig("shelfList");
    if (shelfName) return holdsAny(shelves[shelfName] ?? [], collection);
    return Object.values(shelves).some((keys) => holdsAny(keys, collection));
  }

  getActiveCollectionByBookInShelf(bookKey: string, shelfName?: string): BookCollection | null {
    const collection = this.getActiveCollectionByBook(bookKey);
    if (!collection || !shelfName) return collection;
    return this.isCollectionInShelf(collection, shelfName) ? collection : null;
  }

  isCollectionNameExists(name: string, exceptKey?: string): boolean {
    const wanted = name.trim();
    if (!wanted) return false;
    return this.getCollectionList().some(({ key, name }) => key !== exceptKey && name.trim() === wanted);
  }

  generateCollectionKey(): string {
    let key = createKey();
    while (this.isCollection(key)) key = createKey();
    return key;
  }

  /** Returns null if the name is empty or taken. */
  createCollection(name: string, bookKeys: readonly string[] = []): BookCollection | null {
    const trimmed = name.trim();
    if (!trimmed || this.isCollectionNameExists(trimmed)) return null;
    const collection = new BookCollection(this.generateCollectionKey(), trimmed, []);
    this.cache.set(collection.key, collection);
    this.saveCollection(collection);
    if (bookKeys.length > 0) this.addBooksToCollection(collection.key, bookKeys);
    return collection;
  }

  /** Renames a collection. Returns false if the name is empty or another collection has it. */
  updateCollection(key: string, name: string): boolean {
    const collection = this.getCollection(key);
    const trimmed = name.trim();
    if (!collection || !trimmed || this.isCollectionNameExists(trimmed, key)) return false;
    collection.name = trimmed;
    this.saveCollection(collection);
    return true;
  }

  /** Adds books, and removes them from the collections they were in; `movedFrom` lists the names of those. */
  addBooksToCollection(key: string, bookKeys: readonly string[]): { added: number; movedFrom: string[] } {
    const target = this.getCollection(key);
    if (!target) return { added: 0, movedFrom: [] };
    const wanted = new Set(bookKeys.filter((bookKey) => bookKey && !this.isCollection(bookKey)));
    const others = this.getCollectionList().filter((other) => other !== target);
    const sources = new Set<BookCollection>();
    for (const bookKey of wanted) {
      for (const other of others) if (other.books.includes(bookKey)) sources.add(other);
    }
    for (const source of sources) {
      source.books = source.books.filter((bookKey) => !wanted.has(bookKey));
      this.saveCollection(source);
    }
    const members = new Set(target.books);
    const added = [...wanted].filter((bookKey) => !members.has(bookKey));
    target.books = [...target.books, ...added];
    this.saveCollection(target);
    return { added: added.length, movedFrom: [...sources].map((source) => source.name) };
  }

  /** Returns the number of removed books. */
  removeBooksFromCollection(key: string, bookKeys: readonly string[]): number {
    const collection = this.getCollection(key);
    return collection ? this.takeOut(collection, new Set(bookKeys)) : 0;
  }

  removeBooksFromAllCollections(bookKeys: readonly string[]): number {
    const unwanted = new Set(bookKeys);
    let removed = 0;
    for (const collection of this.getCollectionList()) removed += this.takeOut(collection, unwanted);
    return removed;
  }

  /** Deletes the collection; its books stay in the library. */
  dissolveCollection(key: string): boolean {
    if (!this.isCollection(key)) return false;
    this.configService.deleteObjectConfig(key, CONFIG);
    for (const list of ["favoriteBooks", "deletedBooks", "topBooks", "recentBooks"]) {
      // Writing a list overrides changes that other devices have just made to it, so unaffected lists are not written.
      if (this.configService.getAllListConfig(list).includes(key))
        this.configService.deleteListConfig(key, list);
    }
    this.configService.deleteFromAllMapConfig(key, "shelfList");
    this.configService.deleteObjectConfig(key, "recordLocation");
    this.cache.delete(key);
    this.syncRawCache();
    return true;
  }

  /** The average reading progress of the books, from 0 to 1. */
  getCollectionPercentageNumber(collection: BookCollection): number {
    const positions = this.positionsOf(collection);
    return positions.reduce((sum, position) => sum + position, 0) / (positions.length || 1);
  }

  getCollectionPercentage(collection: BookCollection): string {
    return collection.books.length === 0 ? "" : String(this.getCollectionPercentageNumber(collection));
  }

  getCollectionReadingStatus(collection: BookCollection): "unread" | "reading" | "finished" {
    const positions = this.positionsOf(collection);
    if (!positions.some((position) => position > 0)) return "unread";
    return positions.every((position) => position >= 1) ? "finished" : "reading";
  }

  private positionsOf({ books }: BookCollection): number[] {
    const locations = this.configService.getAllObjectConfig<{ percentage?: unknown }>("recordLocation");
    return books.map((key) => Number(locations[key]?.percentage) || 0);
  }

  private takeOut(collection: BookCollection, unwanted: ReadonlySet<string>): number {
    const left = collection.books.filter((key) => !unwanted.has(key));
    const removed = collection.books.length - left.length;
    if (removed === 0) return 0;
    collection.books = left;
    this.saveCollection(collection);
    return removed;
  }
}

/** The instance that the whole app shares. */
export const collectionUtil = new CollectionUtil(ConfigService);

function holdsAny(keys: readonly string[], { key, books }: BookCollection): boolean {
  const members = new Set(books).add(key);
  return keys.some((each) => members.has(each));
}

/** Validates a stored collection, which may come from another device. */
function readCollection(key: string, value: unknown): BookCollection {
  const fields: Partial<Record<keyof BookCollection, unknown>> = Object(value);
  const isText = (field: unknown): field is string => typeof field === "string";
  return new BookCollection(
    isText(fields.key) && fields.key ? fields.key : key,
    isText(fields.name) ? fields.name : "",
    Array.isArray(fields.books) ? fields.books.filter(isText) : [],
  );
}
