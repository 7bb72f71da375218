// Plans the transfers of book files, and deletes the local files of deleted books.

import { files } from "@/device/storage/files";
import type { SyncUtil } from "@/kit/drives/syncUtil";
import { formerKey, keyApart } from "@/kit/records/recordKey";
import { isOn } from "@/kit/settings/setting";
import {
  type BookFile,
  bookKeyOf,
  type FileTask,
  isAnyBookAwaited,
  type Listings,
  syncBook,
} from "@/kit/sync/fileTasks";
import { BookUtil } from "../library/bookUtil";
import { currentJoins } from "../library/joinBooks";
import { bookFileName, bookPath, entriesOf } from "../library/libraryFolders";
import { listingsOf, localFolders, mayDownload } from "./listings";

interface BookPlan {
  tasks: FileTask[];
  isAnyAwaited: boolean;
  listings: Listings;
}

export async function planBooks(drive: SyncUtil): Promise<BookPlan> {
  const books: BookFile[] = await BookUtil.getBookList();
  const listings = await listingsOf(drive, "book");
  return {
    tasks: syncBook(listings, books, isOn("autoOffline") && mayDownload(drive)),
    isAnyAwaited: isAnyBookAwaited(listings, books),
    listings,
  };
}

/**
 * To be called when the planned transfers are done. Deletes the drive's files of copies that were joined into another
 * book. If that book's own file is neither there nor here, it gets the copy's, and the answer is true: then the next sync
 * has to send it.
 */
export async function settleCopies(drive: SyncUtil, { local, cloud }: Listings): Promise<boolean> {
  const joins = await currentJoins();
  const sent = new Set(local.map(({ name }) => name));
  const sizes = new Map(cloud.map(({ name, size }) => [name, size]));
  let hasFetched = false;
  for (const file of joins.size > 0 ? cloud : []) {
    const from = bookKeyOf(file.name) ?? "";
    const into = joins.get(from);
    if (!into) continue;
    const name = file.name.replace(from, into);
    if (sent.has(name) || (sizes.get(name) ?? -1) >= file.size) await drive.deleteListed(file.name, "book");
    else hasFetched = (await drive.downloadListed(file, name, "book")) || hasFetched;
  }
  if (hasFetched) BookUtil.clearBookNameList();
  return hasFetched;
}

/**
 * Two books that had the same key also had one file on the drive. If a book has got the other's file from there, it is
 * deleted here and there, and the device with the right one sends it. Answers whether there was any.
 */
export async function dropMixedFiles(drive: SyncUtil, { cloud }: Listings): Promise<boolean> {
  const books = new Map((await BookUtil.getBookList()).map((book) => [book.key, book]));
  // A book that has got a key of its own may have been joined into a copy since.
  const joined = [...(await currentJoins())].flatMap(([key, into]) => {
    const book = books.get(into);
    return book ? { ...book, key } : [];
  });
  let isAnyMixed = false;
  for (const { key, md5, format } of [...books.values(), ...joined]) {
    const other = books.get(formerKey(key));
    if (!other || other.md5 === md5 || keyApart(other.key, md5) !== key) continue;
    const { exists, size, ...file } = await files.info(bookPath(other), { md5: true });
    if (!exists || file.md5 !== md5) continue;
    const own = bookPath({ key, format });
    if ((await files.info(own)).exists) await files.remove(bookPath(other));
    else await files.move(bookPath(other), own);
    const name = bookFileName(other);
    if (cloud.some((listed) => listed.name === name && listed.size === size))
      await drive.deleteListed(name, "book");
    isAnyMixed = true;
  }
  if (isAnyMixed) BookUtil.clearBookNameList();
  return isAnyMixed;
}

/** Deletes them from this device only. Failures are logged and do not stop the sync. */
export async function removeFilesOfBooks(
  folder: FileTask["folder"],
  keys: ReadonlySet<string>,
): Promise<void> {
  try {
    for (const { name } of await entriesOf(localFolders[folder])) {
      if (keys.has(bookKeyOf(name) ?? "")) await files.remove(files.join(localFolders[folder], name));
    }
  } catch (error) {
    console.error(error);
  } finally {
    BookUtil.clearBookNameList();
  }
}
