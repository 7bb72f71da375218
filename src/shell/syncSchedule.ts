// Asks the sync runner for syncs that nobody started by hand.

import { isOn, setting } from "@/kit/settings/setting";
import { useManagerStore } from "@/stores/managerStore";
import { requestSync } from "@/stores/requestSync";

/** A timer can hold little more than three weeks; beyond that it would never rest. */
const longestInterval = 30_000;
const isOff = (): boolean => isOn("disableAutoSync");

export function runSyncTask(): void {
  if (!isOff()) requestSync();
}

/** Returns the way to end the schedule. A changed interval counts from the next start. */
export function setupScheduledSync(): () => void {
  const minutes = readInterval();
  if (isOff() || minutes === 0) return () => {};
  const timer = setInterval(() => {
    if (isOff() || readInterval() === 0) clearInterval(timer);
    else if (!useManagerStore.getState().refreshing) runSyncTask();
  }, minutes * 60_000);
  return () => clearInterval(timer);
}

/** In minutes; 0 when there is no schedule. */
function readInterval(): number {
  const minutes = Math.trunc(setting("scheduledSyncInterval"));
  return Math.min(Math.max(minutes, 0), longestInterval);
}
