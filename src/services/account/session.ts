// The end of a session: signing out, and what happens when the account server no longer accepts this device.

import { ConfigService } from "@/kit/settings/configService";
import { i18n } from "@/locales/i18n";
import { navigation } from "../navigation";
import { toast } from "../toast";
import { TokenService } from "../tokenService";

const exitCallbacks = new Set<() => void>();

/** Called when a session ends, for objects that belong to it, such as clients of the account server. */
export function registerExitAppCallback(callback: () => void): void {
  exitCallbacks.add(callback);
}

let exit: Promise<void> | null = null;

/** Ends a session that the account server no longer accepts. Several requests can report it; it ends only once. */
export function handleExitApp(): Promise<void> {
  exit ??= leaveSession().finally(() => {
    exit = null;
  });
  return exit;
}

async function leaveSession(): Promise<void> {
  toast.error(i18n.t("Authorization failed, please login again"), { id: "session" });
  await handleClearToken();
  navigation.push("/login");
}

/** Opens the login page for a feature that needs an account. Returns the message that is shown. */
export function leadToLogin(): string {
  const reason = i18n.t("Please sign in to use this feature");
  toast.plain(reason, { id: "session" });
  navigation.push("/login");
  return reason;
}

/** Drops everything that depends on the session's user or region. */
export function resetSession(): void {
  for (const callback of exitCallbacks) callback();
}

/** Forgets the account and the credentials of its drives on this device. Every way out of a session leads here. */
export async function handleClearToken(): Promise<void> {
  for (const key of ["is_authed", "access_token", "refresh_token", "user_info", "auth_request"]) {
    await TokenService.deleteToken(key);
  }
  for (const source of ConfigService.getAllListConfig("dataSourceList")) {
    await TokenService.setToken(`${source}_token`, "");
  }
  ConfigService.removeItem("defaultSyncOption");
  ConfigService.removeItem("dataSourceList");
  // The next account may not have it.
  ConfigService.setReaderConfig("isEnableVeldoSync", "no");
  resetSession();
}
