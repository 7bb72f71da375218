// Start-up work that does not delay the first screen.

import { router } from "expo-router";
import { useEffect } from "react";
import { clearLegacyPageColors } from "@/components/settings/skinColors";
import { onOpenedFiles } from "@/device/exchange/openedFiles";
import { keyValue } from "@/device/storage/keyValue";
import { onStorageTrouble } from "@/device/storage/libraryAccess";
import { i18n, translateIfKnown } from "@/locales/i18n";
import { setNavigator } from "@/services/navigation";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { checkRateApp } from "./checkRateApp";
import { importFiles } from "./importFiles";
import { linkingWorkaround } from "./incomingLinks";
import { prefetchTokenStorage, prepareStorage } from "./startUp";

// Set before any screen renders, as the first one may already navigate.
setNavigator({
  push: (pathname, params) => router.push({ pathname, params }),
  replace: (pathname, params) => {
    // The tabs are already at the bottom of the stack.
    if (pathname === "/" || pathname === "/setting") router.dismissTo({ pathname, params });
    else router.replace({ pathname, params });
  },
  back: () => router.back(),
});

export function useStartTasks(): void {
  useEffect(() => {
    // Large settings load after the first books. Code that needs one earlier requests it itself.
    void prepareStorage()
      .then(keyValue.bringAll)
      .then(clearLegacyPageColors)
      .catch(() => {});
    prefetchTokenStorage();
    const { fetchIsAuthed, fetchChangeLog } = useManagerStore.getState();
    void fetchIsAuthed();
    // If the feed cannot be reached, no update is offered.
    fetchChangeLog().catch(() => {});
    // A failure only means that the user is not asked.
    checkRateApp().catch(() => {});
    linkingWorkaround();

    const stops = [
      onOpenedFiles((addresses) => void importFiles(addresses)),
      onStorageTrouble((reason) =>
        toast.error(`${i18n.t("Your changes cannot be saved at the moment")}: ${translateIfKnown(reason)}`, {
          id: "storage",
        }),
      ),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, []);
}
