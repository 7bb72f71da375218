// Covers on their way, and the files that have to go from the drive. Also for single books, as soon as they change.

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
import { debtsIn, settleDebt } from "./driveDebts";
import { failureOf } from "./syncClouds";
import { SyncService } from "./syncService";

const TASKS_AT_ONCE = 99;
export const localFolders = { book: bookFolder, cover: coverFolder };

export type OnProgress = (completed: number, total: number) => void;

/** Aliyun Drive bears so few requests that its files come only when a book is opened. */
export const mayDownload = (drive: SyncUtil) => drive.type !== "adrive";

/** Of all books, or of some. */
export async function planCovers(drive: SyncUtil, only?: ReadonlySet<string>): Promise<FileTask[]> {
  // First: what the user changes from here on is newer than this plan.
  const debts = debtsIn("cover");
  const listings = await listingsOf(drive, "cover");
  const all = await keysOfBooks();
  const books = new Set([...(only ?? all)].filter((key) => all.has(key) && !isCoverChanging(key)));
  const fresh = new Map<string, boolean>();
  for (const key of debts.keys()) if (books.has(key)) fresh.set(key, await hasChosenCover(key));
  const choices = ConfigService.getAllObjectConfig<CoverChoice>(COVER_CHOICES);
  const tasks = syncCovers(listings, { books, choices, fresh, mayDownload: mayDownload(drive) });
  const busy = new Set(tasks.map(keyOfCover));
  // Where nothing is left to do and no other device is waited for.
  for (const [key, hasChosen] of fresh)
    if (hasChosen && !busy.has(key)) settleDebt("cover", key, debts.get(key));
  return tasks.map((task) => ({ ...task, debt: debts.get(keyOfCover(task)) }));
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

/** Books can be deleted while their files wait. "Delete" among many books leaves the file where it is. */
async function isWanted({ name, folder }: FileTask): Promise<boolean> {
  const { exists } = await files.info(files.join(localFolders[folder], name));
  const books = await DatabaseService.getConnection("books");
  if (!books) throw new Error("The table books cannot be opened");
  return exists && books.all("SELECT 1 FROM books WHERE key = ?", [bookKeyOf(name) ?? ""]).length > 0;
}

async function fetchCover(drive: SyncUtil, task: FileTask): Promise<boolean> {
  const aside = files.join(cacheDirectory, "temp", `cover-${createKey()}`);
  if (!(await drive.downloadTo(task, "cover", aside))) return false;
  if (hasCoverChangedSince(keyOfCover(task), task.debt)) await files.remove(aside);
  else await files.move(aside, files.join(coverFolder, task.name));
  return true;
}

/** The covers that it replaces go. One that the drive keeps is tried again with the next sync. */
async function finishCover(drive: SyncUtil, task: FileTask): Promise<void> {
  const { replaces, debt } = task;
  const key = keyOfCover(task);
  if (hasCoverChangedSince(key, debt)) return;
  for (const old of replaces?.local ?? []) await files.remove(files.join(coverFolder, old));
  let areGone = true;
  for (const old of replaces?.cloud ?? []) areGone = (await drive.deleteListed(old, "cover")) && areGone;
  // What came may be newer than the choice that is known here: the next sync looks again.
  if (debt && areGone && (await hasChosenCover(key))) settleDebt("cover", key, debt);
}

/**
 * Deletes on the drive what it still has of books that were deleted here. Answers whether it is all gone; what is left
 * stays noted. A book that another device has brought back keeps its files.
 */
export async function clearDeletedBooks(drive: SyncUtil, only?: ReadonlySet<string>): Promise<boolean> {
  const books = await keysOfBooks();
  let areGone = true;
  for (const folder of ["book", "cover"] as const) {
    const debts = [...debtsIn(folder)].filter(([key]) => !only || only.has(key));
    const deleted = new Map(debts.filter(([key]) => !books.has(key)));
    const left = new Set<string>();
    const listed = deleted.size > 0 ? await drive.listFileInfos(folder) : [];
    for (const { name, type } of listed) {
      const key = bookKeyOf(name) ?? "";
      if (type === "file" && deleted.has(key) && !(await drive.deleteListed(name, folder))) left.add(key);
    }
    // A living book's cover is still to be compared.
    for (const [key, value] of debts) {
      if (deleted.has(key) ? !left.has(key) : folder === "book") settleDebt(folder, key, value);
    }
    areGone &&= left.size === 0;
  }
  return areGone;
}

/** Brings covers that were just changed to the drive. What it does not take now goes with the next sync. */
export async function sendCovers(keys: readonly string[]): Promise<void> {
  if (!hasDataSource()) return;
  try {
    const drive = await SyncService.getSyncUtil();
    await runFileTasks(drive, await planCovers(drive, new Set(keys)));
  } catch (error) {
    console.error("The drive did not take the covers", error);
  }
}

/** Deletes the files of books that were just deleted. Answers whether the drive has nothing more of them. */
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
