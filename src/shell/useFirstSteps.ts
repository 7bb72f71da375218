// What begins when the first screen shows. None of it holds the screen up.

import { router } from "expo-router";
import { useEffect } from "react";
import { releasePageColors } from "@/components/settings/skinColors";
import { onOpenedFiles } from "@/device/exchange/openedFiles";
import { keyValue } from "@/device/storage/keyValue";
import { onStorageTrouble } from "@/device/storage/libraryAccess";
import { i18n } from "@/locales/i18n";
import { setNavigator } from "@/services/navigation";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { checkRateApp } from "./checkRateApp";
import { importFiles } from "./importFiles";
import { linkingWorkaround } from "./incomingLinks";
import { prefetchTokenStorage, prepareStorage } from "./startUp";

// Before any screen, since the first one may already lead to another.
setNavigator({
  push: (pathname, params) => router.push({ pathname, params }),
  replace: (pathname, params) => {
    // The tabs lie at the bottom of the stack already.
    if (pathname === "/" || pathname === "/setting") router.dismissTo({ pathname, params });
    else router.replace({ pathname, params });
  },
  back: () => router.back(),
});

export function useFirstSteps(): void {
  useEffect(() => {
    // The first books need no large setting. Whoever needs one that has not come asks for it.
    void prepareStorage()
      .then(keyValue.bringAll)
      .then(releasePageColors)
      .catch(() => {});
    prefetchTokenStorage();
    const { fetchIsAuthed, fetchChangeLog } = useManagerStore.getState();
    void fetchIsAuthed();
    // Without an answer there is no update to offer.
    fetchChangeLog().catch(() => {});
    // Whoever cannot be asked is not asked.
    checkRateApp().catch(() => {});
    linkingWorkaround();

    const stops = [
      onOpenedFiles((addresses) => void importFiles(addresses)),
      onStorageTrouble((reason) =>
        toast.error(`${i18n.t("Your changes cannot be saved at the moment")}: ${i18n.t(reason)}`, {
          id: "storage",
        }),
      ),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, []);
}
