// Carries out planned transfers, and deletes the files of deleted books from the drive: during a sync, and for single
// books as soon as they change.

import { files } from "@/device/storage/files";
import type { SyncUtil } from "@/kit/drives/syncUtil";
import { ConfigService } from "@/kit/settings/configService";
import { bookKeyOf, type FileTask, runTasksWithLimit } from "@/kit/sync/fileTasks";
import { bookFileNames } from "../library/bookFileNames";
import { currentJoins } from "../library/currentJoins";
import { hasDataSource } from "../library/libraryFolders";
import { DatabaseService, recordAddress } from "../records/databaseService";
import { keysOfBooks, localFolders } from "./listings";
import { clearPending, pendingIn } from "./pendingOnDrive";
import { failureOf } from "./syncClouds";
import { fetchCover, finishCover, planCovers } from "./syncCovers";
import { SyncService } from "./syncService";

const TASKS_AT_ONCE = 99;

export type OnProgress = (completed: number, total: number) => void;

/** Rejects unless every task was done. */
export async function runFileTasks(drive: SyncUtil, tasks: readonly FileTask[], onProgress?: OnProgress) {
  let completed = 0;
  if (tasks.length > 0) onProgress?.(completed, tasks.length);
  const run = async (task: FileTask) => {
    const { name, folder, direction } = task;
    const isDone =
      direction === "none" ||
      (await (direction === "up"
        ? drive.uploadListed(name, folder, () => isWanted(task))
        : folder === "cover"
          ? fetchCover(drive, task)
          : drive.downloadListed(task, name, folder)));
    if (folder === "book") bookFileNames.clear();
    else if (isDone) await finishCover(drive, task);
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

/** Whether the file and its book still exist: both can be deleted while the upload waits. */
async function isWanted({ name, folder }: FileTask): Promise<boolean> {
  const { exists } = await files.info(files.join(localFolders[folder], name));
  const books = await DatabaseService.getConnection("books");
  if (!books) throw new Error("The table books cannot be opened");
  return exists && books.all("SELECT 1 FROM books WHERE key = ?", [bookKeyOf(name) ?? ""]).length > 0;
}

/**
 * Deletes the drive's files of books that were deleted here. Answers whether all are gone; the others stay noted for
 * the next sync. If another device has restored a book, its files are kept.
 */
export async function clearDeletedBooks(drive: SyncUtil, only?: ReadonlySet<string>): Promise<boolean> {
  const books = await keysOfBooks();
  const joins = await currentJoins();
  // The choice of a cover can arrive before its book.
  const isDeleted = (key: string) =>
    !books.has(key) && ConfigService.getSyncRecord(recordAddress("books", key)).operation === "delete";
  let areGone = true;
  for (const folder of ["book", "cover"] as const) {
    // A joined copy's cover may be the only one with the picture that its book needs: `settleCovers` deletes it.
    const isDue = (key: string) => (!only || only.has(key)) && !(folder === "cover" && joins.has(key));
    const pending = [...pendingIn(folder)].filter(([key]) => isDue(key));
    const deleted = new Map(pending.filter(([key]) => isDeleted(key)));
    const left = new Set<string>();
    const listed = deleted.size > 0 ? await drive.listFileInfos(folder) : [];
    for (const { name, type } of listed) {
      const key = bookKeyOf(name) ?? "";
      if (type === "file" && deleted.has(key) && !(await drive.deleteListed(name, folder))) left.add(key);
    }
    // The cover of a book that exists is handled by `planCovers`.
    for (const [key, value] of pending) {
      if (deleted.has(key) ? !left.has(key) : folder === "book") clearPending(folder, key, value);
    }
    areGone &&= left.size === 0;
  }
  return areGone;
}

/** Uploads covers that were just changed. If that fails, the next sync does it. */
export async function sendCovers(keys: readonly string[]): Promise<void> {
  if (!hasDataSource()) return;
  try {
    const drive = await SyncService.getSyncUtil();
    const { tasks } = await planCovers(drive, new Set(keys));
    await runFileTasks(drive, tasks);
  } catch (error) {
    console.error("The drive did not take the covers", error);
  }
}

/** Deletes the drive's files of books that were just deleted. Answers whether all are gone. */
export async function deleteFromDrive(keys: readonly string[]): Promise<boolean> {
  if (!hasDataSource()) return true;
  try {
    return await clearDeletedBooks(await SyncService.getSyncUtil(), new Set(keys));
  } catch (error) {
    console.error("The drive did not delete the files", error);
    return false;
  }
}
