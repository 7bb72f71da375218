// Starts a sync.

import { isOn } from "@/kit/settings/setting";
import { hasDataSource } from "@/services/library/libraryFolders";
import { useManagerStore } from "./managerStore";

/** Whether a sync was asked for during another one, which may have read the library before its latest changes. */
let isAskedAgain = false;

/** For the user's own requests. When a sync is running, another one follows it. */
export function startSync(flags: { autoRefreshing?: true } = {}): void {
  isAskedAgain = useManagerStore.getState().refreshing;
  useManagerStore.setState({ ...flags, refreshing: true });
}

/** For requests by the app itself. */
export const requestSync = (): void => startSync({ autoRefreshing: true });

/** To be called at the end of a sync. Answers whether another one has to follow. */
export function takeRepeat(): boolean {
  const isWanted = isAskedAgain;
  isAskedAgain = false;
  return isWanted;
}

/** Syncs after changes, unless automatic sync is off. */
export function syncChanges(): void {
  const { isAuthed } = useManagerStore.getState();
  if (isOn("disableAutoSync") || !isAuthed || !hasDataSource()) return;
  console.info("Running scheduled sync task...");
  requestSync();
}
