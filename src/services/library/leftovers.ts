// Finds entries that can be cleaned up: books without a file, duplicate books, and notes of deleted books. All
// functions reject if a listing could not be read, because then nothing is known to be missing.

import { outsideTrash } from "@/kit/library/trash";
import { formerKey, timeOfKey } from "@/kit/records/recordKey";
import { ConfigService } from "@/kit/settings/configService";
import type { SyncStamp } from "@/kit/sync/compareJournals";
import { fieldsOf } from "@/kit/sync/journal";
import { isStamp } from "@/kit/sync/syncLists";
import { ConfigUtil } from "../records/configUtil";
import { DatabaseService, readKeys } from "../records/databaseService";
import { openSyncStorage, STAMPS_DUE } from "../sync/syncStorage";
import { type BookListRow, BookUtil, cacheName } from "./bookUtil";
import { findCopies, finishJoins } from "./joinBooks";
import { bookFileName, hasDataSource } from "./libraryFolders";

/**
 * Books without a file, original or converted, on the device and on the drive. Those whose file another device may still
 * have to send are left out.
 */
export async function getInvalidBooks(): Promise<BookListRow[]> {
  if (!hasDataSource()) throw new Error("There is no drive to look at");
  // A book that has just got a new key may still have its file under the old one.
  await finishJoins();
  const { deviceId } = await openSyncStorage();
  // Read before the files: a book added in between would otherwise seem to have no file.
  const all = await BookUtil.getBookList();
  const listed = new Set(outsideTrash(all.map(({ key }) => key)));
  const books = all.filter(({ key }) => listed.has(key));
  // Of two books that have had one key, the drive may have had the wrong file, and still get the right one.
  const apart = new Set(all.flatMap(({ key }) => (formerKey(key) === key ? [] : formerKey(key))));
  const present = new Set([...(await BookUtil.getCloudBookList()), ...(await BookUtil.getLocalBookList())]);
  // A sync that is running or was interrupted may have brought books of devices that the stamps do not tell of yet.
  if (ConfigService.getItem(STAMPS_DUE)) return [];
  const stamps = ConfigService.getAllObjectConfig<SyncStamp>("cloudSyncTime");
  const others = Object.entries(stamps).flatMap(([id, stamp]) => (id === deviceId ? [] : stamp));
  // Of a device without a stamp it is not known what it has yet to send.
  const devices = Object.keys(ConfigService.getAllSyncRecord()).filter(isStamp).map(fieldsOf);
  if (devices.some(({ key }) => !(key in stamps))) return [];
  const hasFile = (key: string, { format }: BookListRow) =>
    present.has(bookFileName({ key, format })) || present.has(cacheName(key));
  return books.filter(
    (book) =>
      !hasFile(book.key, book) &&
      // The app may have ended while the book got a key of its own.
      !hasFile(formerKey(book.key), book) &&
      !apart.has(book.key) &&
      !others.some((stamp) => mayHaveToSend(stamp, book.key)),
  );
}

/** Adding a book takes less than this, and so does a sync until it has sent the records. The two can overlap. */
const OVERLAP = 600_000;

/** Whether a book may have been added too late for a sync of this time. */
export const mayHaveMissed = (sync: number, bookKey: string): boolean => timeOfKey(bookKey) > sync - OVERLAP;

/** Whether a device may have added the book after it last sent all its files. */
const mayHaveToSend = ({ time, filesSent = time }: SyncStamp, bookKey: string): boolean =>
  mayHaveMissed(filesSent, bookKey) && timeOfKey(bookKey) < time + OVERLAP;

/** The books that `joinCopies` would join with another one. */
export async function getDuplicateBooks(): Promise<BookListRow[]> {
  const copies = await findCopies();
  return copies.size === 0 ? [] : (await BookUtil.getBookList()).filter(({ key }) => copies.has(key));
}

/** Keys of notes and bookmarks whose book is gone, by table. */
export type Orphans = Record<"notes" | "bookmarks", string[]>;

/** Books in the trash still count as existing. */
export async function findOrphans(): Promise<Orphans> {
  await finishJoins();
  const tables = await Promise.all([
    DatabaseService.getConnection("notes"),
    DatabaseService.getConnection("bookmarks"),
  ]);
  const [notes, bookmarks] = await Promise.all([ConfigUtil.getNoteList(), ConfigUtil.getBookmarkList()]);
  const books = await readKeys("books");
  if (!books || tables.includes(null)) throw new Error("A table cannot be read");
  const orphansOf = (rows: readonly { key: string; bookKey: string }[]) =>
    rows.filter(({ bookKey }) => !books.has(bookKey)).map(({ key }) => key);
  return { notes: orphansOf(notes), bookmarks: orphansOf(bookmarks) };
}

const BATCH_SIZE = 500;

/** Checks again before deleting, because a sync may have added the missing books since then. */
export async function deleteOrphans(found: Orphans): Promise<void> {
  const now = await findOrphans();
  for (const table of ["notes", "bookmarks"] as const) {
    const asked = new Set(found[table]);
    const keys = now[table].filter((key) => asked.has(key));
    for (let at = 0; at < keys.length; at += BATCH_SIZE) {
      const isDeleted = await DatabaseService.deleteRecords(keys.slice(at, at + BATCH_SIZE), table);
      if (!isDeleted) throw new Error(`Some ${table} stay`);
    }
  }
}
