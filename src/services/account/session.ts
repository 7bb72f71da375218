// The end of a session: signing out, and what happens when the account server no longer accepts this device.

import { ConfigService } from "@/kit/settings/configService";
import { i18n } from "@/locales/i18n";
import { navigation } from "../navigation";
import { toast } from "../toast";
import { TokenService } from "../tokenService";

const exitCallbacks = new Set<() => void>();

/** For whoever keeps something that belongs to a session, such as a client of the account server. */
export function registerExitAppCallback(callback: () => void): void {
  exitCallbacks.add(callback);
}

/** The account server has refused this session. */
export async function handleExitApp(): Promise<void> {
  toast.error(i18n.t("Authorization failed, please login again"));
  await handleClearToken();
  for (const callback of exitCallbacks) callback();
  navigation.push("/login");
}

/** Forgets the account and the credentials of its drives on this device. */
export async function handleClearToken(): Promise<void> {
  for (const key of ["is_authed", "access_token", "refresh_token", "user_info"]) {
    await TokenService.deleteToken(key);
  }
  for (const source of ConfigService.getAllListConfig("dataSourceList")) {
    await TokenService.setToken(`${source}_token`, "");
  }
  ConfigService.removeItem("defaultSyncOption");
  ConfigService.removeItem("dataSourceList");
}
