// What a sync compares: the files of books or covers here and on the drive, and the books that there are.

import type { SyncUtil } from "@/kit/drives/syncUtil";
import type { FileTask, Listings } from "@/kit/sync/fileTasks";
import { bookFolder, coverFolder, entriesOf } from "../library/libraryFolders";
import { readKeys } from "../records/databaseService";

export const localFolders = { book: bookFolder, cover: coverFolder };

/** Aliyun Drive allows so few requests that files are downloaded only when a book is opened. */
export const mayDownload = (drive: SyncUtil) => drive.type !== "adrive";

export async function keysOfBooks(): Promise<ReadonlySet<string>> {
  const keys = await readKeys("books");
  if (!keys) throw new Error("The table books cannot be read");
  return keys;
}

export async function listingsOf(drive: SyncUtil, folder: FileTask["folder"]): Promise<Listings> {
  const cloud = (await drive.listFileInfos(folder)).filter(({ type }) => type === "file");
  const local = (await entriesOf(localFolders[folder])).filter(({ isFolder }) => !isFolder);
  return { local, cloud };
}
