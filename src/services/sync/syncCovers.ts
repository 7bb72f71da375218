// Plans the transfers of covers, and settles which of two covers stays.

import { cacheDirectory, files } from "@/device/storage/files";
import type { ListedFile, SyncUtil } from "@/kit/drives/syncUtil";
import { createKey } from "@/kit/records/recordKey";
import { ConfigService } from "@/kit/settings/configService";
import { COVER_CHOICES, type CoverChoice, syncCovers } from "@/kit/sync/coverTasks";
import { bookKeyOf, type FileTask, type Listings } from "@/kit/sync/fileTasks";
import { choiceOf, hasChosenCover, hasCoverChangedSince, isCoverChanging } from "../library/coverChoices";
import { currentJoins } from "../library/currentJoins";
import { coverFolder, entriesOf } from "../library/libraryFolders";
import { isNewer } from "../library/movedSetting";
import { keysOfBooks, listingsOf, mayDownload } from "./listings";
import { clearPending, pendingIn } from "./pendingOnDrive";

interface CoverPlan {
  tasks: FileTask[];
  listings: Listings;
}

/** Plans the transfers for the covers of all books, or of some. */
export async function planCovers(drive: SyncUtil, only?: ReadonlySet<string>): Promise<CoverPlan> {
  // Read these first: what the user changes from here on is newer than the plan.
  const pending = pendingIn("cover");
  const choices = ConfigService.getAllObjectConfig<CoverChoice>(COVER_CHOICES);
  const listings = await listingsOf(drive, "cover");
  if (!only && (await fetchFromCopies(drive, listings.cloud))) listings.local = await entriesOf(coverFolder);
  const all = await keysOfBooks();
  const books = new Set([...(only ?? all)].filter((key) => all.has(key) && !isCoverChanging(key)));
  const fresh = new Map<string, boolean>();
  for (const key of pending.keys()) if (books.has(key)) fresh.set(key, await hasChosenCover(key));
  const tasks = syncCovers(listings, { books, choices, fresh, mayDownload: mayDownload(drive) });
  const busy = new Set(tasks.map(keyOfCover));
  // Nothing is left to do for these covers.
  for (const [key, hasChosen] of fresh)
    if (hasChosen && !busy.has(key)) clearPending("cover", key, pending.get(key));
  const planned = tasks.map((task) => {
    const key = keyOfCover(task);
    return { ...task, chosen: choices[key]?.md5, pending: pending.get(key) };
  });
  return { tasks: planned, listings };
}

/**
 * The picture that was chosen for a copy can be on the drive only, under the copy's key. Then the book that the copy was
 * joined into gets it here, and this device sends it. Answers whether there was any.
 */
async function fetchFromCopies(drive: SyncUtil, cloud: readonly ListedFile[]): Promise<boolean> {
  const joins = await currentJoins();
  let hasFetched = false;
  for (const file of joins.size > 0 ? cloud : []) {
    const into = joins.get(bookKeyOf(file.name) ?? "");
    const choice = into && choiceOf(into);
    if (!choice || (file.size || choice.size) !== choice.size || (await hasChosenCover(into))) continue;
    const aside = asideForCover();
    if (!(await drive.downloadTo(file, "cover", aside))) continue;
    const { md5 } = await files.info(aside, { md5: true });
    const isWanted = md5 === choice.md5 && !hasCoverChangedSince(into, choice.md5);
    if (isWanted) await files.move(aside, files.join(coverFolder, choice.name));
    else await files.remove(aside);
    hasFetched ||= isWanted;
  }
  return hasFetched;
}

/**
 * To be called when the planned transfers are done. Deletes the drive's covers of copies that were joined into another
 * book, unless that still lacks the picture that was chosen for it.
 */
export async function settleCovers(drive: SyncUtil, { cloud }: Listings): Promise<void> {
  const joins = await currentJoins();
  if (joins.size === 0) return;
  const books = await keysOfBooks();
  const pending = pendingIn("cover");
  const left = new Set<string>();
  for (const { name } of cloud) {
    const from = bookKeyOf(name) ?? "";
    const into = joins.get(from);
    if (!into) continue;
    const isSettled =
      !books.has(from) &&
      !isCoverChanging(into) &&
      !(choiceOf(from) && isNewer(COVER_CHOICES, from, into)) &&
      (await hasChosenCover(into));
    if (!isSettled || !(await drive.deleteListed(name, "cover"))) left.add(from);
  }
  for (const [key, value] of pending) if (joins.has(key) && !left.has(key)) clearPending("cover", key, value);
}

const asideForCover = () => files.join(cacheDirectory, "temp", `cover-${createKey()}`);

/** A task that only removes covers has the book's key for a name. */
const keyOfCover = ({ name }: FileTask): string => bookKeyOf(name) ?? name;

/** Keeps the cover that was chosen here meanwhile. */
export async function fetchCover(drive: SyncUtil, task: FileTask): Promise<boolean> {
  const aside = asideForCover();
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
