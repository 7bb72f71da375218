// In which order the library stands: rules on keys, books and collections alike. Both kinds of key are creation times
// as text, so comparing them as texts compares their ages.

/** What the order needs to know of a collection. */
export interface CollectionMembers {
  key: string;
  name: string;
  /** The keys of its books. */
  books: readonly string[];
}

// Chinese names by their sound, "part 2" before "part 10", whatever the case and the accents.
const collator = new Intl.Collator("zh-CN", { sensitivity: "base", numeric: true });

/** The books that were opened last come first, then those that never were; upwards it is the reverse. */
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

/** Equal ones keep their order, in both directions. */
export function byNumber(
  keys: readonly string[],
  numberOf: (key: string) => number,
  isDescending: boolean,
): string[] {
  const sign = isDescending ? -1 : 1;
  const rows = keys.map((key) => ({ key, number: numberOf(key) }));
  return rows.sort((a, b) => sign * (a.number - b.number)).map(({ key }) => key);
}

/** What has no name stands where its key would. */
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

/** Without what is in the trash; with a filter, only its keys and the collections that hold one of them. */
export function withoutOthers(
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
