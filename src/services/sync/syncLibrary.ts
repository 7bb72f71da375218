// One whole sync: records and settings first, so that the library shows at once, then covers, then book files.

import type { SyncUtil } from "@/kit/drives/syncUtil";
import { ConfigService } from "@/kit/settings/configService";
import { syncConfig } from "@/kit/sync/syncConfig";
import { withLibraryLock } from "../libraryLock";
import { driveCloud, type SyncServer, serverCloud } from "./syncClouds";
import { type OnProgress, planBooks, planCovers, runFileTasks } from "./syncFiles";
import { openSyncStorage } from "./syncStorage";

/** Set from the moment books come or go up until a run has moved all their files, across restarts. */
export const FILES_DUE = "syncFilesDue";

export interface SyncRequest {
  /** The one client of this run, whatever happens to the credential meanwhile. */
  drive: SyncUtil;
  /** Takes the records and settings in the place of the drive. */
  server?: SyncServer;
  /** Records, settings or covers have come. */
  onArrived?: () => Promise<void>;
  onProgress?: OnProgress;
}

/** Rejects unless everything was done. What was done stays, and the next run goes on from there. */
export function syncLibrary({ drive, server, onArrived, onProgress }: SyncRequest): Promise<void> {
  const run = async () => {
    const unreadable = await syncConfig({
      storage: await openSyncStorage(),
      cloud: server ? serverCloud(server) : driveCloud(drive),
      now: Date.now,
      onCompared: ({ books }) => {
        if (books.save.length > 0 || books.upload.length > 0) markFilesDue();
      },
      onApplied: onArrived,
    });
    if (unreadable.length > 0) throw new Error(`These tables cannot be read: ${unreadable.join(", ")}`);
    if (!ConfigService.getItem(FILES_DUE)) return;

    // Looked at in this order: where another device's book has come up, its cover is there already.
    const { tasks: books, isAnyAwaited } = await planBooks(drive);
    const covers = await planCovers(drive);
    const total = covers.length + books.length;
    await runFileTasks(drive, covers, (completed) => onProgress?.(completed, total));
    if (covers.length > 0) await onArrived?.();
    await runFileTasks(drive, books, (completed) => onProgress?.(covers.length + completed, total));
    if (!isAnyAwaited) ConfigService.removeItem(FILES_DUE);
  };
  return withLibraryLock(() => drive.runBatch(run));
}

/** The next sync compares the files, whether or not books have changed. */
export const markFilesDue = (): void => ConfigService.setItem(FILES_DUE, "yes");
