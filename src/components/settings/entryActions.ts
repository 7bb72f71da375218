// What the entries of the settings tab open.

import { Linking } from "react-native";
import { deviceModel, systemFacts } from "@/device/system";
import { buildSettings } from "@/kit/config/buildSettings";
import { getWebsiteLang, getWebsiteUrl } from "@/kit/config/website";
import { i18n } from "@/locales/i18n";
import { getServerRegion } from "@/services/account/serverRegion";
import { handleClearToken } from "@/services/account/session";
import { AppConfig } from "@/services/appConfig";
import { navigation } from "@/services/navigation";
import { toast } from "@/services/toast";
import { TokenService } from "@/services/tokenService";
import { useManagerStore } from "@/stores/managerStore";
import { type SettingId, SettingOptionConfig } from "./entryTable";

const actions: Partial<Record<SettingId, () => void | Promise<void>>> = {
  email: () => Linking.openURL(feedbackMail()),
  support: () => openWebsite("/support"),
  "upgrade-signature": () => openWebsite("/upgrade-signature"),
  async feedback() {
    useManagerStore.getState().setUnreadNotificationCount(0);
    openWebsite("/faq", `&device=${await TokenService.getFingerprint()}`);
  },
};

export async function openEntry(id: SettingId): Promise<void> {
  const action = actions[id];
  if (!action) return navigation.push(SettingOptionConfig[id].href);
  try {
    await action();
  } catch (error) {
    console.error(id === "email" ? "Error opening email client" : `The entry ${id} did not open`, error);
  }
}

export function feedbackMail(): string {
  const { os, osVersion } = systemFacts();
  const body = [
    `OS: ${os} ${osVersion}`,
    `App Version: ${AppConfig.version}`,
    `Brand: ${deviceModel.brand}`,
    `Device: ${deviceModel.name}`,
  ];
  const lines = body.map((line) => `${line}\n`).join("");
  return `mailto:${buildSettings.feedbackEmail}?subject=&body=${encodeURIComponent(lines)}`;
}

/** Shows a page of the makers' website inside the app. */
function openWebsite(path: string, more = ""): void {
  const facts = `?referer=app&version=${AppConfig.version}&client=mobile&model=${deviceModel.name}`;
  const address = getWebsiteUrl(getServerRegion()) + getWebsiteLang() + path + facts + more;
  useManagerStore.getState().setBrowserUrl(address);
  navigation.push("/browser");
}

export async function logOut(): Promise<void> {
  const { fetchIsAuthed, setUserInfo } = useManagerStore.getState();
  toast.loading(i18n.t("Logging out..."), { id: "logout" });
  try {
    await handleClearToken();
    await fetchIsAuthed();
    setUserInfo(null);
    toast.success(i18n.t("Logout successful"), { id: "logout" });
  } catch (error) {
    console.error("Logging out failed", error);
    toast.error(i18n.t("Operation failed"), { id: "logout" });
  }
}
