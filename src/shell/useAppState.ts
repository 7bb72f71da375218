// Follows the app into the background and back.

import { useEffect } from "react";
import { AppState } from "react-native";
import { SyncService } from "@/services/sync/syncService";
import { useManagerStore } from "@/stores/managerStore";
import { prefetchTokenStorage } from "./startUp";

export function useAppState(): void {
  useEffect(() => {
    const subscription = AppState.addEventListener("change", (next) => {
      const { appState: previous, setAppState } = useManagerStore.getState();
      const wasInFront = previous === "active" || previous === "inactive";
      if (next === "background" && wasInFront) {
        console.info("Saving reading state before background...");
        SyncService.closeClients();
      }
      if (next === "active" && !wasInFront) {
        console.info("App returned to foreground");
        prefetchTokenStorage();
      }
      setAppState(next);
    });
    return () => subscription.remove();
  }, []);
}
