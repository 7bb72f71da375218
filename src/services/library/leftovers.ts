// What the library could do without: books without a file, copies of books, and the notes of books that are gone.
// Only a look that succeeded proves that something is missing; after any other, these reject.

import { outsideTrash } from "@/kit/library/trash";
import { ConfigUtil } from "../records/configUtil";
import { DatabaseService, readKeys } from "../records/databaseService";
import { type BookListRow, BookUtil, cacheName } from "./bookUtil";
import { bookFileName, hasDataSource } from "./libraryFolders";

/** The last copy outside the trash is no copy too many. */
async function listedBooks(): Promise<BookListRow[]> {
  const books = await BookUtil.getBookList();
  const listed = new Set(outsideTrash(books.map(({ key }) => key)));
  return books.filter(({ key }) => listed.has(key));
}

/** Neither this device nor the drive has their file, or a converted copy of it. */
export async function getInvalidBooks(): Promise<BookListRow[]> {
  if (!hasDataSource()) throw new Error("There is no drive to look at");
  // First: the file of a book that comes in meanwhile may be in neither listing.
  const books = await listedBooks();
  const present = new Set([...(await BookUtil.getCloudBookList()), ...(await BookUtil.getLocalBookList())]);
  return books.filter((book) => !present.has(bookFileName(book)) && !present.has(cacheName(book.key)));
}

/** Of the books with the same MD5, all but the first. */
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

/** Their keys, by table. */
export type Orphans = Record<"notes" | "bookmarks", string[]>;

/** Books in the trash are books. */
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

const AT_ONCE = 500;

/** Only those that still are orphans: a sync may have brought their books since they were found. */
export async function deleteOrphans(found: Orphans): Promise<void> {
  const now = await findOrphans();
  for (const table of ["notes", "bookmarks"] as const) {
    const asked = new Set(found[table]);
    const keys = now[table].filter((key) => asked.has(key));
    for (let at = 0; at < keys.length; at += AT_ONCE) {
      const isDeleted = await DatabaseService.deleteRecords(keys.slice(at, at + AT_ONCE), table);
      if (!isDeleted) throw new Error(`Some ${table} stay`);
    }
  }
}
