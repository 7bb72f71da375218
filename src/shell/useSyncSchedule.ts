// Asks for a sync when a signed-in user's record has arrived, and then again after each interval of the settings.

import { useEffect } from "react";
import { ConfigService } from "@/kit/configService";
import { useManagerStore } from "@/stores/managerStore";

/** A timer can hold little more than three weeks; beyond that it would never rest. */
const longestInterval = 30_000;
const reader = (key: string) => ConfigService.getReaderConfig(key);

export function useSyncSchedule(): void {
  const isAuthed = useManagerStore((state) => state.isAuthed);
  // A fresh copy of the record, as each sync brings one, starts nothing.
  const hasUserInfo = useManagerStore((state) => state.userInfo !== null);
  useEffect(() => {
    const isBound = !!ConfigService.getItem("defaultSyncOption");
    const isSyncing = isAuthed && hasUserInfo && isBound;
    if (isSyncing) runSyncTask();
    useManagerStore.getState().setFinishSyncCheck(true);
    return isSyncing ? setupScheduledSync() : undefined;
  }, [isAuthed, hasUserInfo]);
}

function runSyncTask(): void {
  if (reader("disableAutoSync") === "yes") return;
  useManagerStore.setState({ autoRefreshing: true, refreshing: true });
}

/** Returns the way to end the schedule. A changed interval counts from the next start. */
function setupScheduledSync(): (() => void) | undefined {
  const minutes = readInterval();
  if (reader("disableAutoSync") === "yes" || minutes === 0) return undefined;
  const timer = setInterval(() => {
    if (reader("disableAutoSync") === "yes" || readInterval() === 0) clearInterval(timer);
    else if (!useManagerStore.getState().refreshing) runSyncTask();
  }, minutes * 60_000);
  return () => clearInterval(timer);
}

/** In minutes; 0 when there is no schedule. */
function readInterval(): number {
  const minutes = Number.parseInt(reader("scheduledSyncInterval") ?? "", 10) || 0;
  return Math.min(Math.max(minutes, 0), longestInterval);
}
