// The first sync of a signed-in user, once their record has arrived, and those that follow on schedule.

import { useEffect } from "react";
import { ConfigService } from "@/kit/settings/configService";
import { useManagerStore } from "@/stores/managerStore";
import { runSyncTask, setupScheduledSync } from "./syncSchedule";

export function useSyncSchedule(): void {
  const isAuthed = useManagerStore((state) => state.isAuthed);
  // A fresh copy of the record, as each sync brings one, starts nothing.
  const hasUserInfo = useManagerStore((state) => state.userInfo !== null);
  useEffect(() => {
    const isSyncing = isAuthed && hasUserInfo && !!ConfigService.getItem("defaultSyncOption");
    if (isSyncing) runSyncTask();
    useManagerStore.getState().setFinishSyncCheck(true);
    return isSyncing ? setupScheduledSync() : undefined;
  }, [isAuthed, hasUserInfo]);
}
