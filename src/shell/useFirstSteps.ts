// What begins when the first screen shows. None of it holds the screen up.

import { useRouter } from "expo-router";
import { useEffect } from "react";
import { onOpenedFiles, onStorageTrouble } from "@/device/hostChannel";
import { i18n } from "@/locales/i18n";
import { setNavigator } from "@/services/navigation";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { checkRateApp } from "./checkRateApp";
import { importFiles } from "./importFiles";
import { linkingWorkaround } from "./incomingLinks";
import { prefetchTokenStorage, prepareStorage } from "./startUp";

export function useFirstSteps(): void {
  const router = useRouter();
  useEffect(() => {
    setNavigator({
      push: (pathname, params) => router.push({ pathname, params }),
      replace: (pathname, params) => router.replace({ pathname, params }),
      back: () => router.back(),
    });
  }, [router]);

  useEffect(() => {
    void prepareStorage();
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
        toast.error(`${i18n.t("Your changes cannot be saved at the moment")}: ${reason}`, { id: "storage" }),
      ),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, []);
}
