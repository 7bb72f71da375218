// The signed-in user's record, as the account server has it or as it was last seen.

import * as v from "valibot";
import { type AccountLogin, type UserInfo, userRecord } from "@/kit/account/userRequest";
import { ConfigService } from "@/kit/settings/configService";
import { TokenService } from "../tokenService";
import { handleExitApp } from "./session";
import { reported } from "./sessionClient";
import { getUserRequest } from "./userApi";

export type { UserInfo };

/** Null when the session is over. */
export async function loadUserInfo(): Promise<UserInfo | null> {
  const credential = await sourceCredential();
  const { code, data } = await getUserRequest().getUserInfo();
  // The user has signed out meanwhile.
  if ((await TokenService.getToken("is_authed")) !== "yes") return null;
  if (code === 401 || code === 10002) {
    await handleExitApp();
    return null;
  }
  if (code !== 200 || !data) return storedRecord();
  await TokenService.setToken("user_info", JSON.stringify(data));
  ConfigService.setReaderConfig("isEnableVeldoSync", data.is_enable_veldo_sync || "no");
  // One that was renewed or bound meanwhile is newer than the reply's.
  if ((await sourceCredential()) === credential) await adoptSyncToken(data);
  return data;
}

/** Null when the request failed; the error has been shown. */
export async function loadLoginOptions(): Promise<readonly AccountLogin[] | null> {
  const { code, data } = reported(await getUserRequest().getLoginsV2(), "Fetch failed, error code");
  return code === 200 ? (data ?? []) : null;
}

/** Tells accounts apart. A server that gives no ids still tells when an account was made. */
export async function currentAccount(): Promise<string> {
  const { account_id, time_created } = await storedRecord();
  return account_id ?? String(time_created ?? "");
}

const storedRecord = async () => readRecord((await TokenService.getToken("user_info")) || "{}");
const sourceCredential = () => TokenService.getToken(`${ConfigService.getItem("defaultSyncOption")}_token`);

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
    return v.parse(userRecord, JSON.parse(text));
  } catch {
    return {};
  }
}
