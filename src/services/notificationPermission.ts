// Playing is controlled from a notification, which some systems show only with their user's leave.

import { askToNotify } from "@/device/system/permissions";
import { i18n } from "@/locales/i18n";
import { toast } from "./toast";

let isGranted = false;
let isHintShown = false;

/** To be called before something plays. */
export async function ensureNotificationPermission(): Promise<boolean> {
  try {
    isGranted ||= await askToNotify();
    if (isGranted || isHintShown) return isGranted;
    isHintShown = true;
    toast.error(
      i18n.t("Please enable notification permission to control playback from the notification bar"),
      { id: "notification-permission", duration: 4_000 },
    );
  } catch (error) {
    console.error("Error requesting notification permission:", error);
  }
  return isGranted;
}
