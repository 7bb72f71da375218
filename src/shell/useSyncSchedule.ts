// Syncs once the user's record is loaded, and then on schedule.

import { useEffect } from "react";
import { hasDataSource } from "@/services/library/libraryFolders";
import { useManagerStore } from "@/stores/managerStore";
import { runSyncTask, setupScheduledSync } from "./syncSchedule";

export function useSyncSchedule(): void {
  const isAuthed = useManagerStore((state) => state.isAuthed);
  // Only its presence counts: each sync reloads the record, which must not start another sync.
  const hasUserInfo = useManagerStore((state) => state.userInfo !== null);
  useEffect(() => {
    const isSyncing = isAuthed && hasUserInfo && hasDataSource();
    if (isSyncing) runSyncTask();
    useManagerStore.getState().setFinishSyncCheck(true);
    return isSyncing ? setupScheduledSync() : undefined;
  }, [isAuthed, hasUserInfo]);
}
