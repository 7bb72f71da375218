// Starts the automatic syncs.

import { isOn, setting } from "@/kit/settings/setting";
import { useManagerStore } from "@/stores/managerStore";
import { requestSync } from "@/stores/requestSync";

/** In minutes. JavaScript timers overflow after little more than three weeks, and would fire without pause. */
const longestInterval = 30_000;
const isOff = (): boolean => isOn("disableAutoSync");

export function runSyncTask(): void {
  if (!isOff()) requestSync();
}

/** Returns a function that stops the schedule. A changed interval applies from the next start of the app. */
export function setupScheduledSync(): () => void {
  const minutes = readInterval();
  if (isOff() || minutes === 0) return () => {};
  const timer = setInterval(() => {
    if (isOff() || readInterval() === 0) clearInterval(timer);
    else if (!useManagerStore.getState().refreshing) runSyncTask();
  }, minutes * 60_000);
  return () => clearInterval(timer);
}

/** In minutes; 0 if there is no schedule. */
function readInterval(): number {
  const minutes = Math.trunc(setting("scheduledSyncInterval"));
  return Math.min(Math.max(minutes, 0), longestInterval);
}
