// Plans the transfers of covers, and settles which of two covers stays.

import { cacheDirectory, files } from "@/device/storage/files";
import type { SyncUtil } from "@/kit/drives/syncUtil";
import { createKey } from "@/kit/records/recordKey";
import { ConfigService } from "@/kit/settings/configService";
import { COVER_CHOICES, type CoverChoice, syncCovers } from "@/kit/sync/coverTasks";
import { bookKeyOf, type FileTask } from "@/kit/sync/fileTasks";
import { hasChosenCover, hasCoverChangedSince, isCoverChanging } from "../library/coverChoices";
import { coverFolder } from "../library/libraryFolders";
import { keysOfBooks, listingsOf, mayDownload } from "./listings";
import { clearPending, pendingIn } from "./pendingOnDrive";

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

/** Keeps the cover that was chosen here meanwhile. */
export async function fetchCover(drive: SyncUtil, task: FileTask): Promise<boolean> {
  const aside = files.join(cacheDirectory, "temp", `cover-${createKey()}`);
  if (!(await drive.downloadTo(task, "cover", aside))) return false;
  if (hasCoverChangedSince(keyOfCover(task), task.chosen)) await files.remove(aside);
  else await files.move(aside, files.join(coverFolder, task.name));
  return true;
}

/** Deletes the covers that the transferred one replaces. If the drive fails to, the next sync tries again. */
export async function finishCover(drive: SyncUtil, task: FileTask): Promise<void> {
  const { replaces, chosen, pending } = task;
  const key = keyOfCover(task);
  if (hasCoverChangedSince(key, chosen)) return;
  for (const old of replaces?.local ?? []) await files.remove(files.join(coverFolder, old));
  let areGone = true;
  for (const old of replaces?.cloud ?? []) areGone = (await drive.deleteListed(old, "cover")) && areGone;
  // The downloaded cover may belong to a newer choice that is not known here yet. Then the next sync checks it again.
  if (pending && areGone && (await hasChosenCover(key))) clearPending("cover", key, pending);
}
