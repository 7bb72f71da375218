// The way out of a reader.

import { ConfigService } from "@/kit/settings/configService";
import { isOn } from "@/kit/settings/setting";
import { navigation } from "@/services/navigation";
import { useManagerStore } from "@/stores/managerStore";

export function leaveReader(): void {
  useManagerStore.getState().setCurrentSheet("");
  navigation.back();
}

/** What was read goes to the other devices, unless the user syncs by hand. */
export function syncAfterReading(): void {
  const { isAuthed } = useManagerStore.getState();
  if (isOn("disableAutoSync")) return;
  if (!isAuthed || !ConfigService.getItem("defaultSyncOption")) return;
  console.info("Running scheduled sync task...");
  startSync();
}

export function startSync(): void {
  useManagerStore.setState({ autoRefreshing: true, refreshing: true });
}
