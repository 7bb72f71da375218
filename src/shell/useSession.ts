// What follows from being signed in: the user's record, the count of unread notices, updates of the app's script.

import { useEffect } from "react";
import { ConfigService } from "@/kit/configService";
import { getNotification } from "@/services/publicServer";
import { useManagerStore } from "@/stores/managerStore";

export function useSession(): void {
  const isAuthed = useManagerStore((state) => state.isAuthed);
  useEffect(() => {
    if (!isAuthed) return;
    useManagerStore
      .getState()
      .fetchUserInfo()
      .catch((error) => console.error("The user's record could not be read", error));
    // Nobody misses a notice that the server could not tell of.
    if (ConfigService.getReaderConfig("isAllowNotification") === "yes") fetchUnreadCount().catch(() => {});
  }, [isAuthed]);

  const changeLog = useManagerStore((state) => state.changeLog);
  useEffect(() => {
    if (changeLog) useManagerStore.getState().setCurrentSheet("updateAppSheet");
  }, [changeLog]);
}

async function fetchUnreadCount(): Promise<void> {
  const reply = await getNotification();
  if (typeof reply !== "object" || reply === null || !("result" in reply) || !("unread" in reply)) return;
  const count = Number(reply.unread);
  if (reply.result !== "ok" || !(count > 0)) return;
  useManagerStore.getState().setUnreadNotificationCount(count);
  ConfigService.setReaderConfig("isAllowNotification", "no");
}
