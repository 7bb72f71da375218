// Transfers covers, and deletes the files of deleted books from the drive: during a sync, and for single books as soon
// as they change.

import { cacheDirectory, files } from "@/device/storage/files";
import type { SyncUtil } from "@/kit/drives/syncUtil";
import { createKey } from "@/kit/records/recordKey";
import { ConfigService } from "@/kit/settings/configService";
import { COVER_CHOICES, type CoverChoice, syncCovers } from "@/kit/sync/coverTasks";
import { bookKeyOf, type FileTask, type Listings, runTasksWithLimit } from "@/kit/sync/fileTasks";
import { bookFileNames } from "../library/bookFileNames";
import { hasChosenCover, hasCoverChangedSince, isCoverChanging } from "../library/coverChoices";
import { bookFolder, coverFolder, entriesOf, hasDataSource } from "../library/libraryFolders";
import { DatabaseService, readKeys } from "../records/databaseService";
import { clearPending, pendingIn } from "./pendingOnDrive";
import { failureOf } from "./syncClouds";
import { SyncService } from "./syncService";

const TASKS_AT_ONCE = 99;
export const localFolders = { book: bookFolder, cover: coverFolder };

export type OnProgress = (completed: number, total: number) => void;

/** Aliyun Drive allows so few requests that files are downloaded only when a book is opened. */
export const mayDownload = (drive: SyncUtil) => drive.type !== "adrive";

/** Plans the transfers for the covers of all books, or of some. */
export async function planCovers(drive: SyncUtil, only?: ReadonlySet<string>): Promise<FileTask[]> {
  // Read these first: what the user changes from here on is newer than the plan.
  const pending = pendingIn("cover");
  const choices = ConfigService.getAllObjectConfig<CoverChoice>(COVER_CHOICES);
  const listings = await listingsOf(drive, "cover");
  const all = await keysOfBooks();
  const books = new Set([...(only ?? all)].filter((key) => all.has(key) && !isCoverChanging(key)));
  const fresh = new Map<string, boolean>();
  for (const key of pending.keys()) if (books.has(key)) fresh.set(key, await hasChosenCover(key));
  const tasks = syncCovers(listings, { books, choices, fresh, mayDownload: mayDownload(drive) });
  const busy = new Set(tasks.map(keyOfCover));
  // Nothing is left to do for these covers.
  for (const [key, hasChosen] of fresh)
    if (hasChosen && !busy.has(key)) clearPending("cover", key, pending.get(key));
  return tasks.map((task) => {
    const key = keyOfCover(task);
    return { ...task, chosen: choices[key]?.md5, pending: pending.get(key) };
  });
}

/** A task that only removes covers has the book's key for a name. */
const keyOfCover = ({ name }: FileTask): string => bookKeyOf(name) ?? name;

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

async function fetchCover(drive: SyncUtil, task: FileTask): Promise<boolean> {
  const aside = files.join(cacheDirectory, "temp", `cover-${createKey()}`);
  if (!(await drive.downloadTo(task, "cover", aside))) return false;
  if (hasCoverChangedSince(keyOfCover(task), task.chosen)) await files.remove(aside);
  else await files.move(aside, files.join(coverFolder, task.name));
  return true;
}

/** Deletes the covers that the transferred one replaces. If the drive fails to, the next sync tries again. */
async function finishCover(drive: SyncUtil, task: FileTask): Promise<void> {
  const { replaces, chosen, pending } = task;
  const key = keyOfCover(task);
  if (hasCoverChangedSince(key, chosen)) return;
  for (const old of replaces?.local ?? []) await files.remove(files.join(coverFolder, old));
  let areGone = true;
  for (const old of replaces?.cloud ?? []) areGone = (await drive.deleteListed(old, "cover")) && areGone;
  // The downloaded cover may belong to a newer choice that is not known here yet. Then the next sync checks it again.
  if (pending && areGone && (await hasChosenCover(key))) clearPending("cover", key, pending);
}

/**
 * Deletes the drive's files of books that were deleted here. Answers whether all are gone; the others stay noted for
 * the next sync. If another device has restored a book, its files are kept.
 */
export async function clearDeletedBooks(drive: SyncUtil, only?: ReadonlySet<string>): Promise<boolean> {
  const books = await keysOfBooks();
  let areGone = true;
  for (const folder of ["book", "cover"] as const) {
    const pending = [...pendingIn(folder)].filter(([key]) => !only || only.has(key));
    const deleted = new Map(pending.filter(([key]) => !books.has(key)));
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
    await runFileTasks(drive, await planCovers(drive, new Set(keys)));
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

async function keysOfBooks(): Promise<ReadonlySet<string>> {
  const keys = await readKeys("books");
  if (!keys) throw new Error("The table books cannot be read");
  return keys;
}

export async function listingsOf(drive: SyncUtil, folder: FileTask["folder"]): Promise<Listings> {
  const cloud = (await drive.listFileInfos(folder)).filter(({ type }) => type === "file");
  const local = (await entriesOf(localFolders[folder])).filter(({ isFolder }) => !isFolder);
  return { local, cloud };
}
