// Runs a sync each time the store's `refreshing` turns true.

import { useEffect } from "react";
import { i18n } from "@/locales/i18n";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";

export function SyncTask(): null {
  const isWanted = useManagerStore((state) => state.refreshing);
  useEffect(() => {
    if (!isWanted) return;
    const { autoRefreshing, isAuthed } = useManagerStore.getState();
    // No data source can be added yet, so there is nothing to sync with.
    useManagerStore.setState({ refreshing: false, autoRefreshing: false });
    if (isAuthed && !autoRefreshing) toast.error(i18n.t("Please add data source in the setting"));
  }, [isWanted]);
  return null;
}
