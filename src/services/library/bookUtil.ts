// Manages book files, on the device and on the drive, and finds books in the database. In both places a book's file is
// `book/KEY.format`. `book/cache-KEY.zip` is a converted copy that other apps with access to the same library may have
// created.

import { files } from "@/device/storage/files";
import { collectionUtil } from "@/kit/library/collectionUtil";
import { isInTrash } from "@/kit/library/trash";
import { compareKeys } from "@/kit/records/recordKey";
import type { Book } from "@/kit/records/records";
import { containsKeyword } from "@/kit/records/searchPattern";
import { SqlStatement } from "@/kit/records/sqlStatement";
import { ConfigService } from "@/kit/settings/configService";
import { COVER_CHOICES } from "@/kit/sync/coverTasks";
import { leastWholeSize } from "@/kit/sync/fileTasks";
import { JOINED_BOOKS, type JoinedBook } from "@/kit/sync/joinedBooks";
import { adjustRecords, DatabaseService, readColumns, readRows } from "../records/databaseService";
import { deleteFromDrive } from "../sync/fileTransfers";
import { markPending } from "../sync/pendingOnDrive";
import { SyncService } from "../sync/syncService";
import { bookFileNames } from "./bookFileNames";
import { CoverUtil } from "./coverUtil";
import { rememberFilesOf } from "./deletedFiles";
import { bookFileName, bookFolder, bookPath, entriesOf, filesOfBook, hasDataSource } from "./libraryFolders";

export type BookListRow = Pick<Book, "key" | "format" | "md5" | "size" | "path">;

const { books: toBook } = SqlStatement.sqliteToJson;

export const cacheName = (key: string): string => `cache-${key}.zip`;

export const BookUtil = {
  /** Copies a book's file into the library on this device; it is not uploaded. */
  async saveBook(key: string, from: string, format: string): Promise<void> {
    await files.copy(from, bookPath({ key, format }));
    BookUtil.clearBookNameList();
  },

  uploadBook: (key: string, format: string): Promise<boolean> => upload(bookFileName({ key, format })),
  /** Uploads the converted copy. */
  uploadCacheBook: (key: string): Promise<boolean> => upload(cacheName(key)),
  /** With the size from the book's record, an incomplete upload on the drive is not downloaded. */
  downloadBook: (key: string, format: string, size = 0): Promise<boolean> =>
    download(bookFileName({ key, format }), leastWholeSize(size)),
  /** Downloads the converted copy. */
  downloadCacheBook: (key: string): Promise<boolean> => download(cacheName(key)),

  /** Downloads the book's file, or the converted copy if the drive has only that. */
  async offlineBook(key: string, format: string, size?: number): Promise<boolean> {
    return (await BookUtil.downloadBook(key, format, size)) || (await BookUtil.downloadCacheBook(key));
  },

  /** Deletes the original file from this device; the record stays. */
  deleteBook(key: string): Promise<boolean> {
    return removeAll(async () => filesOfBook(bookFolder, key));
  },

  deleteCacheBook(key: string): Promise<boolean> {
    return removeAll(async () => [cacheName(key), `cache-${key}`]);
  },

  /** Deletes the book's file from this device only. */
  async deleteOfflineBook(key: string): Promise<boolean> {
    const isDeleted = await BookUtil.deleteBook(key);
    return (await BookUtil.deleteCacheBook(key)) && isDeleted;
  },

  /**
   * Deletes a book with everything that belongs to it. Returns false if some records could not be deleted; if the
   * book's own record is among them, nothing has been changed. `onDrive` is called with whether the files on the drive
   * were deleted, too; if not, the next sync deletes them. It is also left to the next sync if `isWantedElsewhere`.
   */
  async permenentDeleteBook(
    { key }: Pick<Book, "key">,
    onDrive?: (areGone: boolean) => void,
    isWantedElsewhere?: () => Promise<boolean>,
  ): Promise<boolean> {
    const clearDrive = async () => !(await isWantedElsewhere?.()) && deleteFromDrive([key]);
    // First, so that it is known whenever the app ends. Of a book that is still there nothing is deleted.
    for (const folder of ["book", "cover"] as const) markPending(folder, [key]);
    await rememberFilesOf([key]);
    if (!(await DatabaseService.deleteRecord(key, "books"))) return false;
    // Runs in the background: the caller does not wait for files to be deleted, especially not on the drive.
    void BookUtil.deleteOfflineBook(key);
    void CoverUtil.deleteOfflineCover(key);
    void clearDrive().then(onDrive);
    forgetBooks([key], ["recordLocation", "returnLocation", "ttsLocation", "pdfCrop"]);
    const areBookmarksGone = await DatabaseService.deleteRecordsByBookKey(key, "bookmarks");
    return (await DatabaseService.deleteRecordsByBookKey(key, "notes")) && areBookmarksGone;
  },

  /**
   * Whether the book's file is on this device. It is complete: downloads get its name only when they are finished. If
   * its size has changed, the user has edited it or restored another copy, and the record takes over the new size.
   */
  async isBookOffline(book: Pick<Book, "key" | "format" | "size">): Promise<boolean> {
    const { exists, size } = await files.info(bookPath(book));
    if (!exists || size === book.size) return exists;
    // An emptied file has nothing to keep, so a download may replace it.
    if (size === 0) return false;
    await adjustRecords("books", "UPDATE books SET size = ? WHERE key = ?", [size, book.key], [book.key]);
    return true;
  },

  /** Like `isBookOffline`, but only checks a cached file list, for lists that call it for every row. */
  async isBookOfflineFast(book: Pick<Book, "key" | "format">): Promise<boolean> {
    return (await BookUtil.getBookNameList()).has(bookFileName(book));
  },

  /** The cached names of the book files on this device, not the books' titles. */
  getBookNameList: bookFileNames.read,
  /** Call this after changing the book folder without this module. */
  clearBookNameList: bookFileNames.clear,

  /** The names of the book files on this device, read from the disk. */
  async getLocalBookList(): Promise<string[]> {
    return (await entriesOf(bookFolder)).filter(({ isFolder }) => !isFolder).map(({ name }) => name);
  },

  /** The names of the book files on the drive. */
  async getCloudBookList(): Promise<readonly string[]> {
    return hasDataSource() ? (await SyncService.getSyncUtil()).listFiles("book") : [];
  },

  async isBookExistInCloud(key: string, format: string): Promise<boolean> {
    const names = await BookUtil.getCloudBookList();
    return names.includes(bookFileName({ key, format })) || names.includes(cacheName(key));
  },

  /** If there are several copies, prefers one that is not in the trash. */
  async getBookByMd5(md5: string): Promise<Book | null> {
    // Two books without an MD5 are not duplicates.
    if (!md5) return null;
    const books = (await readRows("books", "SELECT * FROM books WHERE md5 = ?", [md5])).map(toBook);
    return books.find(({ key }) => !isInTrash(key)) ?? books[0] ?? null;
  },

  async getBookList(): Promise<BookListRow[]> {
    const rows = await readRows("books", "SELECT key, format, md5, size, path FROM books");
    return rows.map(toBook).map(({ key, format, md5, size, path }) => ({ key, format, md5, size, path }));
  },

  /** Computes missing MD5s from the files, so that duplicates of these books are detected, too. */
  async completeMd5s(): Promise<void> {
    const rows = await readRows("books", "SELECT key, format FROM books WHERE md5 IS NULL OR md5 = ''");
    for (const file of rows.map(toBook)) {
      try {
        if (!(await BookUtil.isBookOfflineFast(file))) continue;
        const { md5 } = await files.info(bookPath(file), { md5: true });
        const sql = "UPDATE books SET md5 = ? WHERE key = ?";
        if (md5) await adjustRecords("books", sql, [md5, file.key], [file.key]);
      } catch (error) {
        console.error("A book's MD5 cannot be computed", error);
      }
    }
  },

  async getBookKeysWithSort(field: string, order: string): Promise<{ key: string }[]> {
    if (!["key", "size"].includes(field) || !["ASC", "DESC"].includes(order)) return [];
    return readColumns("books", ["key"], `SELECT key FROM books ORDER BY ${field} ${order}`);
  },

  async getBookNamesMapByKeys(keys: readonly string[]): Promise<Record<string, string>> {
    return mapByKeys(keys, ["name"], ({ name }) => name);
  },

  async getBookInfosMapByKeys(
    keys: readonly string[],
  ): Promise<Record<string, Pick<Book, "name" | "author" | "format">>> {
    return mapByKeys(keys, ["name", "author", "format"], ({ name, author, format }) => ({
      name,
      author,
      format,
    }));
  },

  async searchBooksByKeyword(keyword: string): Promise<{ key: string }[]> {
    const { sql, values } = containsKeyword(["name", "author", "key"], keyword);
    return readColumns("books", ["key"], `SELECT key FROM books WHERE ${sql}`, values);
  },
};

/**
 * Removes books from all lists, shelves and collections, and deletes their entries in the settings named by `configs`.
 */
export function forgetBooks(keys: readonly string[], configs: readonly string[]): void {
  const gone = new Set(keys);
  const update = (list: readonly string[], store: (left: string[]) => void) => {
    const left = list.filter((key) => !gone.has(key));
    if (left.length < list.length) store(left);
  };
  for (const name of ["favoriteBooks", "recentAdd", "deletedBooks", "recentBooks"]) {
    update(ConfigService.getAllListConfig(name), (left) => ConfigService.setAllListConfig(left, name));
  }
  for (const [shelf, books] of Object.entries(ConfigService.getAllMapConfig("shelfList"))) {
    update(books, (left) => ConfigService.setOneMapConfig(shelf, left, "shelfList"));
  }
  // What a joined copy had would otherwise go to the next book that is made from the same file.
  const withCopies = copiesOf(gone);
  for (const config of [...configs, COVER_CHOICES]) {
    for (const key of withCopies)
      if (ConfigService.getObjectConfig(key, config, null)) ConfigService.deleteObjectConfig(key, config);
  }
  collectionUtil.removeBooksFromAllCollections(keys);
}

/** These books, and the copies that were joined into them. */
function copiesOf(books: ReadonlySet<string>): ReadonlySet<string> {
  const found = new Set(books);
  const joined = Object.entries(ConfigService.getAllObjectConfig<JoinedBook>(JOINED_BOOKS));
  // A copy goes only into a book with a lower key, so copies of copies come later.
  for (const [copy, { into }] of joined.sort(([one], [other]) => compareKeys(one, other)))
    if (found.has(into)) found.add(copy);
  return found;
}

async function mapByKeys<Column extends string, Value>(
  keys: readonly string[],
  columns: readonly Column[],
  toValue: (book: Record<Column, string>) => Value,
): Promise<Record<string, Value>> {
  const found: Record<string, Value> = Object.create(null);
  if (keys.length === 0) return found;
  const sql = "SELECT * FROM books WHERE key IN (SELECT value FROM json_each(?))";
  for (const book of await readColumns("books", ["key", ...columns], sql, [JSON.stringify(keys)]))
    found[book.key] = toValue(book);
  return found;
}

async function upload(name: string): Promise<boolean> {
  return (await SyncService.getSyncUtil()).uploadFile(name, name, "book");
}

async function download(name: string, leastSize?: number): Promise<boolean> {
  const drive = await SyncService.getSyncUtil();
  const isDownloaded = await drive.downloadFile(name, name, "book", leastSize);
  if (isDownloaded) BookUtil.clearBookNameList();
  return isDownloaded;
}

async function removeAll(findNames: () => Promise<string[]>): Promise<boolean> {
  try {
    for (const name of await findNames()) await files.remove(files.join(bookFolder, name));
    return true;
  } catch (error) {
    console.error(error);
    return false;
  } finally {
    BookUtil.clearBookNameList();
  }
}
