// Starts a sync.

import { ConfigService } from "@/kit/settings/configService";
import { isOn } from "@/kit/settings/setting";
import { useManagerStore } from "./managerStore";

export function requestSync(): void {
  useManagerStore.setState({ autoRefreshing: true, refreshing: true });
}

/** Syncs after changes, unless automatic sync is off. */
export function syncChanges(): void {
  const { isAuthed } = useManagerStore.getState();
  if (isOn("disableAutoSync") || !isAuthed || !ConfigService.getItem("defaultSyncOption")) return;
  console.info("Running scheduled sync task...");
  requestSync();
}
