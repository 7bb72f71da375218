// Keeps the store's `appState` up to date, and reacts when the app goes to the background or comes back.

import { useEffect } from "react";
import { AppState, type AppStateStatus } from "react-native";
import { onClosing } from "@/device/system/closing";
import { SyncService } from "@/services/sync/syncService";
import { useManagerStore } from "@/stores/managerStore";
import { prefetchTokenStorage } from "./startUp";

export function useAppState(): void {
  useEffect(() => {
    const subscription = AppState.addEventListener("change", follow);
    // When a window closes, a browser reports it as hidden only after it is too late to save anything.
    const stop = onClosing(() => follow("background"));
    return () => {
      subscription.remove();
      stop();
    };
  }, []);
}

function follow(next: AppStateStatus): void {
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
}
