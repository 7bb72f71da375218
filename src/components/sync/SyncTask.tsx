// Runs a sync whenever the store's `refreshing` becomes true.

import { useEffect } from "react";
import { useManagerStore } from "@/stores/managerStore";
import { answerSyncRequest } from "./syncRunner";

export function SyncTask(): null {
  const isWanted = useManagerStore((state) => state.refreshing);
  useEffect(() => {
    if (isWanted) void answerSyncRequest();
  }, [isWanted]);
  return null;
}
