// Plans the transfers of book files, and deletes the local files of deleted books.

import { cacheDirectory, files } from "@/device/storage/files";
import type { ListedFile, SyncUtil } from "@/kit/drives/syncUtil";
import { formerKey } from "@/kit/records/recordKey";
import { isOn } from "@/kit/settings/setting";
import {
  type BookFile,
  bookKeyOf,
  type FileTask,
  isAnyBookAwaited,
  type Listings,
  syncBook,
} from "@/kit/sync/fileTasks";
import { type BookListRow, BookUtil } from "../library/bookUtil";
import { currentJoins } from "../library/currentJoins";
import { bookFileName, bookPath, entriesOf } from "../library/libraryFolders";
import { listingsOf, localFolders, mayDownload } from "./listings";

interface Move {
  from: string;
  to: string;
}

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
 * Books that had the same key also had one file on the drive. If a book has got another's file from there, the file goes
 * to the right book. On the drive it is deleted, so that the device with the right one sends it. Answers whether there
 * was any.
 */
export async function dropMixedFiles(drive: SyncUtil, listings: Listings): Promise<boolean> {
  const books = await BookUtil.getBookList();
  const byKey = new Map(books.map((book) => [book.key, book]));
  // A book that has got a key of its own may have been joined into a copy since.
  const joined = [...(await currentJoins())].flatMap(([key, into]) => {
    const book = byKey.get(into);
    return book ? { ...book, key } : [];
  });
  const groups = new Map<string, BookListRow[]>();
  for (const book of [...books, ...joined])
    groups.set(formerKey(book.key), [...(groups.get(formerKey(book.key)) ?? []), book]);
  let isAnyMixed = false;
  for (const group of groups.values()) {
    if (new Set(group.map(({ md5 }) => md5)).size < 2) continue;
    const wrong = [...(await sortFiles(group)), ...wrongOnDrive(group, listings)];
    isAnyMixed ||= wrong.length > 0;
    for (const { name, size } of wrong)
      if (listings.cloud.some((listed) => listed.name === name && listed.size === size))
        await drive.deleteListed(name, "book");
  }
  if (isAnyMixed) BookUtil.clearBookNameList();
  return isAnyMixed;
}

/** The drive's files that have the size of another of these books, which has its own file there or here. */
function wrongOnDrive(books: readonly BookListRow[], { local, cloud }: Listings): ListedFile[] {
  const present = new Set([...local, ...cloud].map(({ name }) => name));
  return cloud.filter(({ name, size }) => {
    const book = books.find((each) => bookFileName(each) === name);
    const isOthers = (other: BookListRow) => other.size === size && present.has(bookFileName(other));
    return book && book.size !== size && books.some((other) => other !== book && isOthers(other));
  });
}

/** Gives each of these books its own file, if another one has it. Answers the wrong files that there were. */
async function sortFiles(books: readonly BookListRow[]): Promise<ListedFile[]> {
  const found = [];
  for (const book of books) {
    const { exists, size, md5 } = await files.info(bookPath(book), { md5: true });
    if (exists) found.push({ book, size, owner: books.find((other) => other.md5 === md5) });
  }
  const wrong = found.filter(({ book, owner }) => owner && book.md5 && owner.md5 !== book.md5);
  if (wrong.length === 0) return [];
  const served = new Set(found.flatMap((file) => (wrong.includes(file) ? [] : file.book.md5)));
  const aside: Move[] = [];
  const back: Move[] = [];
  const spare: string[] = [];
  for (const { book, owner } of wrong) {
    // Aside first: two books may have each other's file.
    const place = files.join(cacheDirectory, `mixed-${book.key}`);
    aside.push({ from: bookPath(book), to: place });
    if (!owner || served.has(owner.md5)) spare.push(place);
    else back.push({ from: place, to: bookPath(owner) });
    if (owner) served.add(owner.md5);
  }
  await files.moveAll([...aside, ...back]);
  await files.removeAll(spare);
  return wrong.map(({ book, size }) => ({ name: bookFileName(book), size }));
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
