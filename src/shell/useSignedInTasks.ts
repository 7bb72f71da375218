// Work for signed-in users: loads the user's record and the number of unread notifications, and checks for updates of
// the app's script.

import Constants, { ExecutionEnvironment } from "expo-constants";
import { useEffect } from "react";
import { openWhenFree } from "@/components/sheets/sheetRequests";
import { ConfigService } from "@/kit/settings/configService";
import { isOn } from "@/kit/settings/setting";
import { getNotification } from "@/services/account/publicServer";
import { UpdateService } from "@/services/app/updateService";
import { AppConfig } from "@/services/appConfig";
import { useManagerStore } from "@/stores/managerStore";

export function useSignedInTasks(): void {
  const isAuthed = useManagerStore((state) => state.isAuthed);
  useEffect(() => {
    if (!isAuthed) return;
    useManagerStore
      .getState()
      .fetchUserInfo()
      .catch((error) => console.error("The user's record could not be read", error));
    // A failure is not worth a message.
    if (isOn("isAllowNotification")) fetchUnreadCount().catch(() => {});
  }, [isAuthed]);

  useScriptUpdates();

  const changeLog = useManagerStore((state) => state.changeLog);
  useEffect(() => {
    const { currentSheet, setCurrentSheet } = useManagerStore.getState();
    // Already open if the user has checked for updates.
    if (!changeLog || currentSheet === "updateAppSheet") return;
    return openWhenFree(() => setCurrentSheet("updateAppSheet"));
  }, [changeLog]);
}

/** Checks for script updates after each sync, only in builds that support them. */
function useScriptUpdates(): void {
  const isDue = useManagerStore(
    (state) => state.allowHotUpdate && state.finishSyncCheck && !state.refreshing && state.isAuthed,
  );
  useEffect(() => {
    const isBare = Constants.executionEnvironment === ExecutionEnvironment.Bare;
    if (!isDue || isBare || AppConfig.distributionChannel !== "android-signed") return;
    const timer = setTimeout(() => void UpdateService.checkAndHandleUpdate(), 1_000);
    return () => clearTimeout(timer);
  }, [isDue]);
}

async function fetchUnreadCount(): Promise<void> {
  const reply = await getNotification();
  if (typeof reply !== "object" || reply === null || !("result" in reply) || !("unread" in reply)) return;
  const count = Number(reply.unread);
  if (reply.result !== "ok" || !(count > 0)) return;
  useManagerStore.getState().setUnreadNotificationCount(count);
  ConfigService.setReaderConfig("isAllowNotification", "no");
}
