// Plans the transfers of book files, and deletes the local files of deleted books.

import { files } from "@/device/storage/files";
import type { SyncUtil } from "@/kit/drives/syncUtil";
import { isOn } from "@/kit/settings/setting";
import { type BookFile, bookKeyOf, type FileTask, isAnyBookAwaited, syncBook } from "@/kit/sync/fileTasks";
import { BookUtil } from "../library/bookUtil";
import { entriesOf } from "../library/libraryFolders";
import { listingsOf, localFolders, mayDownload } from "./fileTransfers";

export async function planBooks(drive: SyncUtil): Promise<{ tasks: FileTask[]; isAnyAwaited: boolean }> {
  const books: BookFile[] = await BookUtil.getBookList();
  const listings = await listingsOf(drive, "book");
  return {
    tasks: syncBook(listings, books, isOn("autoOffline") && mayDownload(drive)),
    isAnyAwaited: isAnyBookAwaited(listings, books),
  };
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
