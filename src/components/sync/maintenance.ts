// The maintenance actions on the sync settings page: cleaning up the drive, transferring all files, and resetting the
// journal.

import type { SyncUtil } from "@/kit/drives/syncUtil";
import type { FileTask } from "@/kit/sync/fileTasks";
import { i18n } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { withLibraryLock } from "@/services/libraryLock";
import { runFileTasks } from "@/services/sync/fileTransfers";
import { deleteInvalidBooksAndCovers, findInvalidFiles } from "@/services/sync/invalidFiles";
import { generateSyncRecord } from "@/services/sync/resetJournal";
import { currentSource } from "@/services/sync/sourceLabel";
import { planCovers } from "@/services/sync/syncCovers";
import { failureText } from "@/services/sync/syncFailure";
import { planBooks } from "@/services/sync/syncFiles";
import { markFilesDue } from "@/services/sync/syncLibrary";
import { syncServer } from "@/services/sync/veldoSync";
import { toast } from "@/services/toast";
import { openConfirmSheet } from "../sheets/sheetRequests";
import { progressToast, usableDrive } from "./syncMessages";
import { showSynced } from "./syncRunner";

/**
 * Carries out the maintenance actions and reports their outcome in toasts. Work on the drive goes
 * through `withDrive`, which obtains the drive and turns errors into messages; `transfer` builds
 * on it for covers and books, adding the library lock and a batch. Resetting the records needs no
 * drive, so it takes the lock and handles its errors itself. The toast id links the steps of an
 * action: a result replaces the loading message with the same id.
 */
const { t } = i18n;

export async function clearInvalidFiles(): Promise<void> {
  const id = "checkInvalidBooksAndCovers";
  const invalid = await withDrive(id, "Checking...", (drive) => findInvalidFiles(drive, syncServer()));
  // There was no usable drive, or the check has failed. This must not be mistaken for an empty
  // result, which gets a success message below.
  if (!invalid) return;
  const counts = { bookCount: invalid.book.length, coverCount: invalid.cover.length };
  if (counts.bookCount + counts.coverCount === 0)
    return void toast.success(t("No invalid books or covers found"), { id });
  // The deletion uses another id, so nothing later would replace the loading message.
  toast.dismiss(id);
  const question = t("Confirm delete invalid books and covers", counts);
  if (!(await openConfirmSheet(question, "confirmDeleteInvalidBooksAndCovers"))) return;
  const deleting = { id: "deleteInvalidBooksAndCovers" };
  // Deletes the files found before the question instead of searching again, so the deletion
  // matches the counts that the user has confirmed.
  await withDrive(deleting.id, "Deleting...", async (drive) => {
    await deleteInvalidBooksAndCovers(invalid, drive, syncServer());
    toast.success(t("Deletion successful"), deleting);
  });
}

export async function resyncAllCovers(): Promise<void> {
  if (!(await openConfirmSheet(t("Resync all covers"), "confirmResyncCovers"))) return;
  await transfer(
    "resyncCovers",
    "Resyncing covers...",
    "Resync completed",
    async (drive) => (await planCovers(drive)).tasks,
  );
}

export function downloadAllBooks(): Promise<void> {
  // Marks all books for download, so that the next sync fetches those that fail now.
  markFilesDue();
  return transfer(
    "autoOffline",
    "Checking...",
    "Download completed",
    async (drive) => (await planBooks(drive)).tasks,
  );
}

export async function resetSyncRecords(): Promise<void> {
  if (!(await openConfirmSheet(t("Reset sync records"), "confirmResetSyncRecords"))) return;
  try {
    await withLibraryLock(generateSyncRecord);
    toast.success(t("Reset successful"));
  } catch (error) {
    console.error(error);
    toast.error(failureText(error));
  }
}

async function transfer(
  id: string,
  start: TextKey,
  end: TextKey,
  plan: (drive: SyncUtil) => Promise<FileTask[]>,
) {
  // Checked before a drive is requested, so for `adrive` nothing is planned or transferred.
  if (currentSource() === "adrive") {
    const text =
      "Due to Aliyun Drive's stringent concurrency restrictions, we have bypassed the synchronization of books and covers. Please manually download the books by clicking on them";
    return void toast.error(t(text), { id });
  }
  await withDrive(id, start, async (drive) => {
    // The plan is made inside the lock and the batch. Planned earlier, the tasks could be outdated
    // by changes to the library while this waits for the lock.
    const run = async () => runFileTasks(drive, await plan(drive), progressToast(id));
    // `showSynced` runs after a failure too, since some files may have arrived by then.
    await withLibraryLock(() => drive.runBatch(run)).finally(showSynced);
    toast.success(t(end), { id });
  });
}

/** Shows progress and errors in a toast. Returns undefined after an error. */
async function withDrive<Result>(id: string, text: TextKey, work: (drive: SyncUtil) => Promise<Result>) {
  toast.loading(t(text), { id });
  try {
    const drive = await usableDrive({ id });
    // The `await` is needed: without it, a rejection of `work` would bypass the `catch` below.
    return drive ? await work(drive) : undefined;
  } catch (error) {
    console.error(error);
    toast.error(failureText(error), { id, duration: 6_000 });
    return undefined;
  }
}
