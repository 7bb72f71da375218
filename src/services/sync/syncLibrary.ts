// Runs a whole sync: records and settings first, so that the library appears quickly, then covers, then book files.

import type { SyncUtil } from "@/kit/drives/syncUtil";
import { ConfigService } from "@/kit/settings/configService";
import type { SyncStamp } from "@/kit/sync/compareJournals";
import { COVER_CHOICES } from "@/kit/sync/coverTasks";
import { fieldsOf } from "@/kit/sync/journal";
import { type SyncSetting, syncConfig } from "@/kit/sync/syncConfig";
import { finishJoins, joinCopies, separateBooks } from "../library/joinBooks";
import { joinCollections } from "../library/joinCollections";
import { joinKeptWithBooks } from "../library/keptBooks";
import { withLibraryLock } from "../libraryLock";
import { readKeys } from "../records/databaseService";
import { clearDeletedBooks, type OnProgress, runFileTasks } from "./fileTransfers";
import { markPending, pendingIn } from "./pendingOnDrive";
import { driveCloud, type SyncServer, serverCloud } from "./syncClouds";
import { planCovers, settleCovers } from "./syncCovers";
import { dropMixedFiles, planBooks, settleCopies } from "./syncFiles";
import { FILES_COMPARED, openSyncStorage, STAMPS_DUE } from "./syncStorage";

/** Set when books were added here or elsewhere, until a run has transferred all their files. It survives restarts. */
export const FILES_DUE = "syncFilesDue";

const DAY = 86_400_000;
const FEW_BOOKS = 500;

export interface SyncRequest {
  /** Used for the whole run, even if the credential changes meanwhile. */
  drive: SyncUtil;
  /** With Veldo Sync: records and settings go to the account server instead of the drive. */
  server?: SyncServer;
  /** Rejecting ends the run before anything is applied or uploaded. */
  onRead?: SyncSetting["onRead"];
  /** Called when records, settings or covers have arrived. */
  onArrived?: () => Promise<void>;
  onProgress?: OnProgress;
}

/** Rejects unless everything succeeded. What was done is kept, and the next run continues from there. */
export function syncLibrary({ drive, server, onRead, onArrived, onProgress }: SyncRequest): Promise<void> {
  const run = async () => {
    await finishJoins().catch(tellOfCopies);
    const storage = await openSyncStorage();
    const unreadable = await syncConfig({
      storage,
      cloud: server ? serverCloud(server) : driveCloud(drive),
      now: Date.now,
      onRead,
      onSameKeys: separateBooks,
      onCompared: ({ books, objectConfig }) => {
        if (books.save.length > 0) ConfigService.setItem(STAMPS_DUE, "yes");
        if (books.save.length > 0 || books.upload.length > 0) markFilesDue();
        // Two different covers can have the same name and size, so these are compared by their checksums.
        const { save, update, upload } = objectConfig;
        const covers = [...save, ...update, ...upload].map(fieldsOf);
        markPending(
          "cover",
          covers.flatMap(({ name, key }) => (name === COVER_CHOICES ? key : [])),
        );
      },
      onStamped() {
        // A device whose first sync was cut off can have sent its books without a stamp.
        const stamps = Object.keys(ConfigService.getAllObjectConfig("cloudSyncTime"));
        if (stamps.some((id) => id !== storage.deviceId)) ConfigService.removeItem(STAMPS_DUE);
      },
      async onApplied() {
        // Like an import, which refuses a file that is there already.
        await joinCopies().then(joinKeptWithBooks).catch(tellOfCopies);
        joinCollections();
        await onArrived?.();
      },
    });
    if (unreadable.length > 0) throw new Error(`These tables cannot be read: ${unreadable.join(", ")}`);
    await clearDeletedBooks(drive);
    if (!(await areFilesDue(drive))) return;

    const start = Date.now();
    // Books before covers: another device uploads the cover first, so a book that is listed has its cover there
    // already.
    const { tasks, isAnyAwaited, listings } = await planBooks(drive);
    // A routine check only uploads what the drive has lost. It must not download books that the user has removed here.
    const books = ConfigService.getItem(FILES_DUE)
      ? tasks
      : tasks.filter(({ direction }) => direction === "up");
    const { tasks: covers, listings: coverListings } = await planCovers(drive);
    const total = covers.length + books.length;
    await runFileTasks(drive, covers, (completed) => onProgress?.(completed, total));
    if (covers.length > 0) await onArrived?.();
    await settleCovers(drive, coverListings);
    await runFileTasks(drive, books, (completed) => onProgress?.(covers.length + completed, total));
    if (!isAnyAwaited) ConfigService.removeItem(FILES_DUE);
    ConfigService.setItem(FILES_COMPARED, String(start));
    if ((await settleCopies(drive, listings)) || (await dropMixedFiles(drive, listings))) markFilesDue();
  };
  return withLibraryLock(() => drive.runBatch(run));
}

/** The sync goes on, and the next one tries again. */
const tellOfCopies = (error: unknown) => console.error("Copies of books could not be joined:", error);

/**
 * Files can vanish from a drive without any journal entry, so they are compared regularly: at each sync for small
 * libraries, and once a day for large ones and for drives that allow few requests.
 */
async function areFilesDue({ type }: SyncUtil): Promise<boolean> {
  if (ConfigService.getItem(FILES_DUE) || pendingIn("cover").size > 0) return true;
  const age = Date.now() - Number(ConfigService.getItem(FILES_COMPARED) ?? 0);
  if (type === "adrive" || ((await readKeys("books"))?.size ?? 0) > FEW_BOOKS) return Math.abs(age) > DAY;
  return true;
}

/** Makes the next sync compare the files even if no books have changed. */
export const markFilesDue = (): void => ConfigService.setItem(FILES_DUE, "yes");

/** To be called when the default drive changes: the new one may lack any file, also of the other devices. */
export function expectNewDrive(): void {
  ConfigService.removeItem(FILES_COMPARED);
  markFilesDue();
  for (const [id, stamp] of Object.entries(ConfigService.getAllObjectConfig<SyncStamp>("cloudSyncTime")))
    ConfigService.setObjectConfig(id, { ...stamp, filesSent: 0 }, "cloudSyncTime", false);
}
