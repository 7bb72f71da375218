// The signed-in user's record, as the account server has it or as it was last seen.

import { ConfigService } from "@/kit/settings/configService";
import { TokenService } from "../tokenService";
import { handleExitApp } from "./session";
import { getUserRequest } from "./userApi";

export interface UserInfo {
  is_enable_veldo_sync?: string;
  default_sync_option?: string;
  default_sync_token?: string;
  time_created?: number;
  [field: string]: unknown;
}

export async function loadUserInfo(): Promise<UserInfo> {
  const { code, data } = await getUserRequest().getUserInfo();
  if (code === 401 || code === 10002) {
    await handleExitApp();
    return {};
  }
  if (code !== 200 || !isRecord(data)) return readRecord((await TokenService.getToken("user_info")) || "{}");
  await TokenService.setToken("user_info", JSON.stringify(data));
  ConfigService.setReaderConfig("isEnableVeldoSync", data.is_enable_veldo_sync || "no");
  await adoptSyncToken(data);
  return data;
}

export async function loadLoginOptions(): Promise<readonly unknown[]> {
  const { code, data } = await getUserRequest().getLoginsV2();
  if (code === 401) await handleExitApp();
  return code === 200 && Array.isArray(data) ? data : [];
}

/** With the account's own sync, all devices use one credential for the drive that they share. */
async function adoptSyncToken(user: UserInfo): Promise<void> {
  const { is_enable_veldo_sync: isEnabled, default_sync_option: source, default_sync_token: token } = user;
  if (isEnabled !== "yes" || !source || !token) return;
  if (ConfigService.getItem("defaultSyncOption") !== source) return;
  if ((await TokenService.getToken(`${source}_token`)) !== token) {
    await TokenService.setToken(`${source}_token`, token);
  }
}

function readRecord(text: string): UserInfo {
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) ? value : {};
  } catch {
    return {};
  }
}

function isRecord(value: unknown): value is UserInfo {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}
