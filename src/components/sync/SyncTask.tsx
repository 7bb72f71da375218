// Runs a sync whenever the store's `refreshing` becomes true.

import { useEffect } from "react";
import { useManagerStore } from "@/stores/managerStore";
import { runRequestedSync } from "./syncRunner";

export function SyncTask(): null {
  const isWanted = useManagerStore((state) => state.refreshing);
  useEffect(() => {
    if (isWanted) void runRequestedSync();
  }, [isWanted]);
  return null;
}
