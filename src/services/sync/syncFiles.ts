// Brings covers and book files to the side that lacks them.

import { files } from "@/device/storage/files";
import type { SyncUtil } from "@/kit/drives/syncUtil";
import { isOn } from "@/kit/settings/setting";
import {
  type BookFile,
  bookKeyOf,
  type FileTask,
  isAnyBookAwaited,
  type Listings,
  runTasksWithLimit,
  syncBook,
  syncCover,
} from "@/kit/sync/fileTasks";
import { BookUtil } from "../library/bookUtil";
import { bookFolder, coverFolder, entriesOf } from "../library/libraryFolders";
import { DatabaseService } from "../records/databaseService";
import { failureOf } from "./syncClouds";

const TASKS_AT_ONCE = 99;
const localFolders = { book: bookFolder, cover: coverFolder };

export type OnProgress = (completed: number, total: number) => void;

/** Aliyun Drive bears so few requests that its files come only when a book is opened. */
const mayDownload = (drive: SyncUtil) => drive.type !== "adrive";

export async function planCovers(drive: SyncUtil): Promise<FileTask[]> {
  return syncCover(await listingsOf(drive, "cover"), mayDownload(drive));
}

export async function planBooks(drive: SyncUtil): Promise<{ tasks: FileTask[]; isAnyAwaited: boolean }> {
  const books: BookFile[] = await BookUtil.getBookList();
  const listings = await listingsOf(drive, "book");
  return {
    tasks: syncBook(listings, books, isOn("autoOffline") && mayDownload(drive)),
    isAnyAwaited: isAnyBookAwaited(listings, books),
  };
}

/** Rejects unless every task was done. */
export async function runFileTasks(drive: SyncUtil, tasks: readonly FileTask[], onProgress?: OnProgress) {
  let completed = 0;
  if (tasks.length > 0) onProgress?.(completed, tasks.length);
  const run = async (task: FileTask) => {
    const { name, folder, direction } = task;
    const isDone = await (direction === "up"
      ? drive.uploadListed(name, folder, () => isWanted(task))
      : drive.downloadListed(task, name, folder));
    if (folder === "book") BookUtil.clearBookNameList();
    if (isDone) onProgress?.(++completed, tasks.length);
    return isDone;
  };
  const results = await runTasksWithLimit(
    tasks.map((task) => () => run(task)),
    TASKS_AT_ONCE,
    drive.type,
  );
  if (results.includes(false)) throw failureOf(drive);
}

/** Books can be deleted while their files wait. "Delete" among many books leaves the file where it is. */
async function isWanted({ name, folder }: FileTask): Promise<boolean> {
  const { exists } = await files.info(files.join(localFolders[folder], name));
  const books = await DatabaseService.getConnection("books");
  if (!books) throw new Error("The table books cannot be opened");
  return exists && books.all("SELECT 1 FROM books WHERE key = ?", [bookKeyOf(name) ?? ""]).length > 0;
}

/** From this device only. A file that stays behind is no reason to stop. */
export async function removeFilesOfBooks(keys: ReadonlySet<string>): Promise<void> {
  try {
    for (const folder of Object.values(localFolders)) {
      for (const { name } of await entriesOf(folder)) {
        if (keys.has(bookKeyOf(name) ?? "")) await files.remove(files.join(folder, name));
      }
    }
  } catch (error) {
    console.error(error);
  } finally {
    BookUtil.clearBookNameList();
  }
}

async function listingsOf(drive: SyncUtil, folder: FileTask["folder"]): Promise<Listings> {
  const cloud = (await drive.listFileInfos(folder)).filter(({ type }) => type === "file");
  const local = (await entriesOf(localFolders[folder])).filter(({ isFolder }) => !isFolder);
  return { local, cloud };
}
