// Copies of one book that are joined into one. The synced setting "joinedBooks" names for each copy the book that it has
// gone into. Every device moves what it has of a copy to that book, also what arrives later from a device that did not
// know, so two devices can join the same books at once, and each can be cut off at any time.

import { compareKeys } from "../records/recordKey";
import type { SyncRecord } from "../settings/configService";
import { inSlices } from "../util/inSlices";
import { addressOf, type ConfigDocument, type SettingAddress, TRASH } from "./configDocument";
import { isLiving, type Journal, recordPrefix, settingKey } from "./journal";

export const JOINED_BOOKS = "joinedBooks";

export interface JoinedBook {
  into: string;
  /** Of the copy and its book. Another book may have had the same key as one of them. */
  md5: string;
}

/** Keys of copies, with the key of the book that each goes into. */
export type Joins = ReadonlyMap<string, string>;

type KeyedFile = readonly [key: string, md5: string];

/** Finds the copies among these books: of those with the same MD5, every device keeps the one with the lowest key. */
export function copiesAmong(books: readonly KeyedFile[]): ReadonlyMap<string, JoinedBook> {
  const kept = lowestKeys(books);
  return new Map(
    books.flatMap(([key, md5]) => {
      const into = kept.get(md5);
      return into === undefined || into === key ? [] : [[key, { into, md5 }] as const];
    }),
  );
}

function lowestKeys(books: Iterable<KeyedFile>): ReadonlyMap<string, string> {
  const lowest = new Map<string, string>();
  for (const [key, md5] of books) {
    const known = lowest.get(md5);
    if (md5 && (known === undefined || compareKeys(key, known) < 0)) lowest.set(md5, key);
  }
  return lowest;
}

/** The joined copies whose book is among these, which are given with their MD5s. Follows joins of joins. */
export function joinsIn(
  joined: Readonly<Record<string, Pick<JoinedBook, "into"> & Partial<JoinedBook>>>,
  books: ReadonlyMap<string, string>,
): Joins {
  const follow = (key: string, md5: string): string => {
    const next = joined[key];
    // A book goes only into one with a lower key, so that there is always an end.
    return next?.md5 === md5 && compareKeys(next.into, key) < 0 ? follow(next.into, md5) : key;
  };
  const lowest = lowestKeys(books);
  const joins = new Map<string, string>();
  // Earlier versions did not write the MD5.
  for (const [copy, { into: book, md5 = books.get(book) }] of Object.entries(joined)) {
    if (!md5) continue;
    const end = follow(copy, md5);
    // The book may have got a key of its own since, and another one may have come under the copy's key.
    const into = books.get(end) === md5 ? end : lowest.get(md5);
    const isCopy = (books.get(copy) || md5) === md5;
    if (into !== undefined && into !== copy && isCopy) joins.set(copy, into);
  }
  return joins;
}

/**
 * If one device deletes a book or moves it to the trash, and another has joined a copy into it meanwhile, the user has
 * only removed one of two: the book stays. Only one of the journals names the join then. Answers the books that have to
 * leave the trash for this reason.
 */
export function keepJoinedBooks(
  document: ConfigDocument,
  readSetting: (address: SettingAddress) => unknown,
  { own, theirs }: { own: Journal; theirs: Journal },
): ReadonlySet<string> {
  const here = { journal: own, read: readSetting };
  const there = { journal: theirs, read: (address: SettingAddress) => document.valueAt(address) };
  const prefix = settingKey("objectConfig", JOINED_BOOKS, "");
  const rescued = new Set<string>();
  for (const [knowing, other] of [
    [here, there],
    [there, here],
  ] as const) {
    const kept = new Map<string, SyncRecord>();
    const trash = new Set([other.read(TRASH)].flat());
    for (const key of knowing.journal.keys()) {
      const address = key.startsWith(prefix) && !other.journal.has(key) ? addressOf(key) : undefined;
      if (!address) continue;
      const { into = "" }: Partial<JoinedBook> = Object(knowing.read(address));
      if (trash.has(into) && !trash.has(address.key)) rescued.add(into);
      const book = recordPrefix("books") + into;
      const [entry, deletion] = [knowing.journal.get(book), other.journal.get(book)];
      if (entry && deletion && isLiving(entry) && !isLiving(deletion))
        kept.set(book, { ...entry, operation: "update", revives: deletion.time });
    }
    for (const [book, entry] of kept) knowing.journal.set(book, entry);
  }
  return rescued;
}

/**
 * After an interrupted or overwritten sync, the cloud's journal can name a book that its files lack until a device sends
 * it again. A copy that was joined meanwhile has to stay here until then: it may have gone into that book, which should
 * get the details that the user has edited here.
 */
export async function awaitJoinedBooks(
  { own, theirs }: { own: Journal; theirs: Journal },
  readBooks: () => Promise<ReadonlyMap<string, unknown>>,
): Promise<void> {
  const prefix = recordPrefix("books");
  const joined: string[] = [];
  const missing: string[] = [];
  await inSlices(theirs, ([journalKey, entry]) => {
    if (!journalKey.startsWith(prefix)) return;
    const key = journalKey.slice(prefix.length);
    const ours = own.get(journalKey);
    if (isLiving(entry)) {
      if (!isLiving(ours)) missing.push(key);
    } else if (!ours || isLiving(ours)) {
      const join = settingKey("objectConfig", JOINED_BOOKS, key);
      if (theirs.has(join) || own.has(join)) joined.push(journalKey);
    }
  });
  if (joined.length === 0 || missing.length === 0) return;
  const found = await readBooks();
  if (missing.some((key) => !found.has(key))) for (const key of joined) theirs.delete(key);
}
