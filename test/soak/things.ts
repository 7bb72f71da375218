// The things that a simulated user creates, changes and deletes, with the calls that the app's screens use. Each holds
// a text that identifies its last edit.

import type { Device } from "./device";

/**
 * One kind of data that the simulation can edit and compare. Reading gives a plain map from key to
 * text, so that devices can be compared without knowing how the app stores the kind.
 */
export interface ThingKind {
  /** The keys that any device may write; null when each new thing gets a new key. */
  keys: readonly string[] | null;
  /** The journal key without the thing's own key; for lists the whole journal key. */
  journal: string;
  /** Set when its text never changes. */
  text?: string;
  /**
   * The map has an entry for each thing that exists on the device; a deleted one is missing from
   * it.
   */
  read(device: Device): Promise<Map<string, string>>;
  /**
   * The result may be a promise or not, so callers have to wrap it before they wait. Kinds that
   * are stored the same way when new and when changed ignore `isNew`.
   */
  write(device: Device, key: string, text: string, isNew: boolean): unknown;
  remove(device: Device, key: string): unknown;
}

/**
 * The bytes depend on the key alone, so a book's file can be checked on any device. Key "1" gives
 * 7 characters 20 times, which is 140 bytes.
 */
export const fileOf = (key: string) => new TextEncoder().encode(`book ${key} `.repeat(20));
export const pathsOf = (key: string) => ({
  book: `file:///documents/book/${key}.epub`,
  cover: `file:///documents/cover/${key}.png`,
});

/**
 * The file's ending depends on the picture, so the cover is searched by the start of its name. The
 * dot after the key keeps book 1 from finding the cover of book 10. Without a file the answer is
 * undefined.
 */
export function coverOf({ disk }: Device, key: string): string | undefined {
  const path = [...disk.keys()].find((name) => name.startsWith(`file:///documents/cover/${key}.`));
  return path && new TextDecoder().decode(disk.get(path));
}

/**
 * The size given to the book is that of the file which `fileOf` makes, so record and file agree.
 */
const bookOf = ({ app }: Device, key: string, name: string) =>
  new app.Book(key, name, "", "", "", "", "EPUB", "", fileOf(key).length, 0, "", "");
const writing = (isNew: boolean) => (isNew ? "saveRecord" : "updateRecord");

/**
 * The collection's key, "constructor", is also a name that plain JavaScript objects inherit. Code
 * that looks keys up without care for inherited ones would find a function here instead of
 * nothing.
 */
const collectionIn = ({ app }: Device) =>
  app.ConfigService.getObjectConfig("constructor", "bookCollection", { books: [] as string[] });
/**
 * Stores the whole record with its list, so callers must pass all the books that should stay.
 */
const setCollection = ({ app }: Device, books: string[]) =>
  app.ConfigService.setObjectConfig("constructor", { key: "constructor", name: "", books }, "bookCollection");

/** Each thing is a book's entry in a list. Adding it again moves it to the front. */
function members(
  journal: string,
  list: (device: Device) => readonly string[],
  write: ThingKind["write"],
  remove: ThingKind["remove"],
): ThingKind {
  return {
    keys: null,
    journal,
    text: "",
    // The map keeps the list's order, so a comparison can also look at the order. A key that is in
    // the list twice shows up once.
    read: async (device) => new Map(list(device).map((key) => [key, ""])),
    write,
    remove,
  };
}

/**
 * `satisfies` checks each entry against ThingKind but keeps the exact names, from which ThingName
 * is derived. A new entry is thus at once a valid name.
 */
export const things = {
  book: {
    keys: null,
    journal: "database.sqlite.books",
    read: async ({ app }) =>
      new Map((await app.DatabaseService.getAllRecords("books")).map(({ key, name }) => [key, name])),
    write(device, key, text, isNew) {
      // A new book brings its file and a cover, both with the same bytes. They are on the disk
      // before the record is saved; a later change touches the record only.
      if (isNew) for (const path of Object.values(pathsOf(key))) device.disk.set(path, fileOf(key));
      return device.app.DatabaseService[writing(isNew)](bookOf(device, key, text), "books");
    },
    remove: (device, key) => device.app.BookUtil.permenentDeleteBook(bookOf(device, key, "")),
  },
  /** A book's cover. Its text is the file's content. */
  cover: {
    keys: [],
    journal: "config.objectConfig.bookCovers",
    async read(device) {
      const covers = new Map<string, string>();
      // Goes by the books in the database, so a cover file whose book is gone does not count as a
      // thing.
      for (const key of (await things.book.read(device)).keys()) {
        const cover = coverOf(device, key);
        if (cover !== undefined) covers.set(key, cover);
      }
      return covers;
    },
    write(device, key, text) {
      // Some pictures differ in their type, others only in their bytes.
      const picture = `file:///cache/picked.${text.length % 2 ? "png" : "webp"}`;
      device.disk.set(picture, new TextEncoder().encode(text));
      return device.app.CoverUtil.saveCoverUri(key, picture);
    },
    remove: ({ app }, key) => app.CoverUtil.deleteCover(key),
  },
  note: {
    keys: null,
    journal: "database.sqlite.notes",
    read: async ({ app }) =>
      new Map((await app.DatabaseService.getAllRecords("notes")).map(({ key, notes }) => [key, notes])),
    // The key comes after the spread, so it wins over any key that the constructor has set. The
    // bookmarks below do the same.
    write: ({ app }, key, text, isNew) =>
      app.DatabaseService[writing(isNew)](
        { ...new app.Note("0", "", 0, "", "", "", text, "", "", ["tag"]), key },
        "notes",
      ),
    remove: ({ app }, key) => app.DatabaseService.deleteRecord(key, "notes"),
  },
  bookmark: {
    keys: null,
    journal: "database.sqlite.bookmarks",
    read: async ({ app }) =>
      new Map((await app.DatabaseService.getAllRecords("bookmarks")).map(({ key, label }) => [key, label])),
    write: ({ app }, key, text, isNew) =>
      app.DatabaseService[writing(isNew)]({ ...new app.Bookmark("0", "", text, "", ""), key }, "bookmarks"),
    remove: ({ app }, key) => app.DatabaseService.deleteRecord(key, "bookmarks"),
  },
  position: {
    keys: ["1", "2", "3"],
    journal: "config.objectConfig.recordLocation",
    read: async ({ app }) => {
      const places = Object.entries(app.ConfigService.getAllObjectConfig<{ text: string }>("recordLocation"));
      return new Map(places.map(([key, { text }]) => [key, text]));
    },
    write: ({ app }, key, text) => app.ConfigService.setObjectConfig(key, { text }, "recordLocation"),
    remove: ({ app }, key) => app.ConfigService.deleteObjectConfig(key, "recordLocation"),
  },
  shelf: {
    journal: "config.mapConfig.shelfList",
    keys: ["Vol. 1", "constructor"],
    // A shelf's text is its list joined by commas, so a shelf with the books 4 and 7 reads "4,7".
    read: async ({ app }) =>
      new Map(
        Object.entries(app.ConfigService.getAllMapConfig("shelfList")).map(([key, list]) => [
          key,
          list.join(),
        ]),
      ),
    // Replaces the whole list with one entry. For "Vol. 1" this is the same list to which
    // `shelved` adds single books, so the two kinds can affect each other.
    write: ({ app }, key, text) => app.ConfigService.setOneMapConfig(key, [text], "shelfList"),
    remove: ({ app }, key) => app.ConfigService.deleteMapConfig(key, "shelfList"),
  },
  star: members(
    "config.listConfig.general.favoriteBooks",
    ({ app }) => app.ConfigService.getAllListConfig("favoriteBooks"),
    ({ app }, key) => app.ConfigService.setListConfig(key, "favoriteBooks"),
    ({ app }, key) => app.ConfigService.deleteListConfig(key, "favoriteBooks"),
  ),
  shelved: members(
    "config.mapConfig.shelfList.Vol. 1",
    ({ app }) => app.ConfigService.getMapConfig("Vol. 1", "shelfList"),
    ({ app }, key) => app.ConfigService.setMapConfig("Vol. 1", key, "shelfList"),
    ({ app }, key) => app.ConfigService.deleteFromMapConfig("Vol. 1", key, "shelfList"),
  ),
  collected: members(
    "config.objectConfig.bookCollection.constructor",
    (device) => collectionIn(device).books,
    (device, key) =>
      setCollection(device, [...collectionIn(device).books.filter((book) => book !== key), key]),
    (device, key) =>
      setCollection(
        device,
        collectionIn(device).books.filter((book) => book !== key),
      ),
  ),
} satisfies Record<string, ThingKind>;

export type ThingName = keyof typeof things;

/**
 * A fixed day puts the readings of all devices into the same list, where their entries have to be
 * merged.
 */
const DAY = "2026-05-01";

export const secondsRead = ({ app }: Device, book: string): number =>
  app.ConfigService.getObjectConfig(book, "readingTime", 0);

/** The same in the statistics of the days. */
export function secondsOfDay({ app }: Device, book: string): number {
  // An entry has the form book-seconds. The dash in the prefix keeps book 1 from matching "10-5".
  const entry = app.ConfigService.getMapConfig(DAY, "readingStats").find((text) =>
    text.startsWith(`${book}-`),
  );
  // "1-13" gives 13, and a book without an entry gives 0. A book key with a dash in it would break
  // this split.
  return Number(entry?.split("-")[1] ?? 0);
}

/** As the reader does when a session ends. */
export function readFor(device: Device, book: string, seconds: number): void {
  const { ConfigService } = device.app;
  // The day's list has one entry per book, so the new seconds are added to the old ones: 3 more
  // after "1-10" make "1-13". The old entry must be read before it is filtered out below.
  const ofDay = secondsOfDay(device, book) + seconds;
  ConfigService.setObjectConfig(book, secondsRead(device, book) + seconds, "readingTime");
  const others = ConfigService.getMapConfig(DAY, "readingStats").filter(
    (text) => !text.startsWith(`${book}-`),
  );
  // Keeps the other books' entries and puts this book's at the end, so its place in the list may
  // change.
  ConfigService.setOneMapConfig(DAY, [...others, `${book}-${ofDay}`], "readingStats");
}
