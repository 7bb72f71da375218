// Sort functions for the library, on keys of books and collections. Keys are creation times as strings, so sorting by
// key sorts by age.

/** The parts of a collection that sorting needs. */
export interface CollectionMembers {
  key: string;
  name: string;
  /** The keys of its books. */
  books: readonly string[];
}

// Sorts Chinese names by pinyin and "part 2" before "part 10", and ignores case and accents.
const collator = new Intl.Collator("zh-CN", { sensitivity: "base", numeric: true });

/** Most recently opened first, then the books that were never opened. Ascending order is the reverse. */
export function byReadingTime(
  bookKeys: readonly string[],
  recentBooks: readonly string[],
  isDescending: boolean,
): string[] {
  const known = new Set(bookKeys);
  const opened = new Set(recentBooks.filter((key) => known.has(key)));
  const sequence = [...opened, ...bookKeys.filter((key) => !opened.has(key))];
  return isDescending ? sequence : sequence.reverse();
}

/** Equal entries keep their order in both directions. */
export function byNumber(
  keys: readonly string[],
  numberOf: (key: string) => number,
  isDescending: boolean,
): string[] {
  const sign = isDescending ? -1 : 1;
  const rows = keys.map((key) => ({ key, number: numberOf(key) }));
  return rows.sort((a, b) => sign * (a.number - b.number)).map(({ key }) => key);
}

/** Entries without a name are sorted by their key. */
export function byName(
  keys: readonly string[],
  nameOf: (key: string) => string | undefined,
  isDescending: boolean,
): string[] {
  const sign = isDescending ? -1 : 1;
  const rows = keys.map((key) => ({ key, name: nameOf(key) || key }));
  return rows.sort((a, b) => sign * collator.compare(a.name, b.name)).map(({ key }) => key);
}

export function byKey(keys: readonly string[], isDescending: boolean): string[] {
  const sorted = [...keys].sort();
  return isDescending ? sorted.reverse() : sorted;
}

/** Removes the books in the trash. With a filter, keeps only its keys and the collections that contain one of them. */
export function filterEntries(
  keys: readonly string[],
  deletedBooks: readonly string[],
  collections: readonly CollectionMembers[],
  filterKeys?: readonly string[],
): string[] {
  const deleted = new Set(deletedBooks);
  const left = keys.filter((key) => !deleted.has(key));
  if (!filterKeys) return left;
  const wanted = new Set(filterKeys);
  for (const { key, books } of collections) if (books.some((book) => wanted.has(book))) wanted.add(key);
  return left.filter((key) => wanted.has(key));
}
