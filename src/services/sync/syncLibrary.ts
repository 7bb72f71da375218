// One whole sync: records and settings first, so that the library shows at once, then covers, then book files.

import type { SyncUtil } from "@/kit/drives/syncUtil";
import { ConfigService } from "@/kit/settings/configService";
import { COVER_CHOICES } from "@/kit/sync/coverTasks";
import { fieldsOf } from "@/kit/sync/journal";
import { type SyncSetting, syncConfig } from "@/kit/sync/syncConfig";
import { withLibraryLock } from "../libraryLock";
import { readKeys } from "../records/databaseService";
import { debtsIn, oweDrive } from "./driveDebts";
import { clearDeletedBooks, type OnProgress, planCovers, runFileTasks } from "./fileTransfers";
import { driveCloud, type SyncServer, serverCloud } from "./syncClouds";
import { planBooks } from "./syncFiles";
import { openSyncStorage } from "./syncStorage";

/** Set from the moment books come or go up until a run has moved all their files, across restarts. */
export const FILES_DUE = "syncFilesDue";

/** When that was last done to the end. */
const FILES_COMPARED = "syncFilesCompared";
const DAY = 86_400_000;
const FEW_BOOKS = 500;

export interface SyncRequest {
  /** The one client of this run, whatever happens to the credential meanwhile. */
  drive: SyncUtil;
  /** Takes the records and settings in the place of the drive. */
  server?: SyncServer;
  /** May end the run before anything is taken or sent. */
  onRead?: SyncSetting["onRead"];
  /** Records, settings or covers have come. */
  onArrived?: () => Promise<void>;
  onProgress?: OnProgress;
}

/** Rejects unless everything was done. What was done stays, and the next run goes on from there. */
export function syncLibrary({ drive, server, onRead, onArrived, onProgress }: SyncRequest): Promise<void> {
  const run = async () => {
    const unreadable = await syncConfig({
      storage: await openSyncStorage(),
      cloud: server ? serverCloud(server) : driveCloud(drive),
      now: Date.now,
      onRead,
      onCompared: ({ books, objectConfig }) => {
        if (books.save.length > 0 || books.upload.length > 0) markFilesDue();
        // The covers that two devices have chosen may differ in nothing that a listing tells.
        const { save, update, upload } = objectConfig;
        const covers = [...save, ...update, ...upload].map(fieldsOf);
        oweDrive(
          "cover",
          covers.flatMap(({ name, key }) => (name === COVER_CHOICES ? key : [])),
        );
      },
      onApplied: onArrived,
    });
    if (unreadable.length > 0) throw new Error(`These tables cannot be read: ${unreadable.join(", ")}`);
    await clearDeletedBooks(drive);
    if (!(await areFilesDue(drive))) return;

    // Looked at in this order: where another device's book has come up, its cover is there already.
    const { tasks, isAnyAwaited } = await planBooks(drive);
    // A look for what the drive has lost brings back no file that the user has cleared from this device.
    const books = ConfigService.getItem(FILES_DUE)
      ? tasks
      : tasks.filter(({ direction }) => direction === "up");
    const covers = await planCovers(drive);
    const total = covers.length + books.length;
    await runFileTasks(drive, covers, (completed) => onProgress?.(completed, total));
    if (covers.length > 0) await onArrived?.();
    await runFileTasks(drive, books, (completed) => onProgress?.(covers.length + completed, total));
    if (!isAnyAwaited) ConfigService.removeItem(FILES_DUE);
    ConfigService.setItem(FILES_COMPARED, String(Date.now()));
  };
  return withLibraryLock(() => drive.runBatch(run));
}

/**
 * Files can vanish from a drive without a word in any journal. A listing of few costs little; one of many, or where
 * requests are scarce, is made once a day.
 */
async function areFilesDue({ type }: SyncUtil): Promise<boolean> {
  if (ConfigService.getItem(FILES_DUE) || debtsIn("cover").size > 0) return true;
  const age = Date.now() - Number(ConfigService.getItem(FILES_COMPARED) ?? 0);
  if (type === "adrive" || ((await readKeys("books"))?.size ?? 0) > FEW_BOOKS) return Math.abs(age) > DAY;
  return true;
}

/** The next sync compares the files, whether or not books have changed. */
export const markFilesDue = (): void => ConfigService.setItem(FILES_DUE, "yes");
