// Finds entries that can be cleaned up: books without a file, duplicate books, and notes of deleted books. All
// functions reject if a listing could not be read, because then nothing is known to be missing.

import { outsideTrash } from "@/kit/library/trash";
import { timeOfKey } from "@/kit/records/recordKey";
import { ConfigService } from "@/kit/settings/configService";
import type { SyncStamp } from "@/kit/sync/compareJournals";
import { ConfigUtil } from "../records/configUtil";
import { DatabaseService, readKeys } from "../records/databaseService";
import { TokenService } from "../tokenService";
import { type BookListRow, BookUtil, cacheName } from "./bookUtil";
import { bookFileName, hasDataSource } from "./libraryFolders";

/** All books outside the trash. Copies in the trash do not make a book a duplicate. */
async function listedBooks(): Promise<BookListRow[]> {
  const books = await BookUtil.getBookList();
  const listed = new Set(outsideTrash(books.map(({ key }) => key)));
  return books.filter(({ key }) => listed.has(key));
}

/**
 * Books without a file, original or converted, on the device and on the drive. Those whose file another device may still
 * have to send are left out.
 */
export async function getInvalidBooks(): Promise<BookListRow[]> {
  if (!hasDataSource()) throw new Error("There is no drive to look at");
  const deviceId = await TokenService.getFingerprint();
  // Read before the files: a book added in between would otherwise seem to have no file.
  const books = await listedBooks();
  const present = new Set([...(await BookUtil.getCloudBookList()), ...(await BookUtil.getLocalBookList())]);
  const stamps = ConfigService.getAllObjectConfig<SyncStamp>("cloudSyncTime");
  const others = Object.entries(stamps).flatMap(([id, stamp]) => (id === deviceId ? [] : stamp));
  return books.filter(
    (book) =>
      !present.has(bookFileName(book)) &&
      !present.has(cacheName(book.key)) &&
      !others.some((stamp) => mayHaveToSend(stamp, book.key)),
  );
}

/** A sync takes less than this. A book can be added while one is running. */
const LONGEST_SYNC = 3_600_000;

/** Whether a device may have added the book after it last sent all its files. */
function mayHaveToSend({ time, filesSent = time }: SyncStamp, bookKey: string): boolean {
  const added = timeOfKey(bookKey);
  return added > filesSent && added <= time + LONGEST_SYNC;
}

/** Books with the same MD5 as an earlier one. */
export async function getDuplicateBooks(): Promise<BookListRow[]> {
  const copies = new Map<string, BookListRow[]>();
  for (const book of await listedBooks()) {
    if (!book.md5) continue;
    const known = copies.get(book.md5);
    if (known) known.push(book);
    else copies.set(book.md5, []);
  }
  return [...copies.values()].flat();
}

/** Keys of notes and bookmarks whose book is gone, by table. */
export type Orphans = Record<"notes" | "bookmarks", string[]>;

/** Books in the trash still count as existing. */
export async function findOrphans(): Promise<Orphans> {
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
