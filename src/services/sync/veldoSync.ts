// Veldo Sync: the account server keeps the records and settings, and knows the drive that holds the files.

import type { ServerReply } from "@/kit/account/serverReply";
import { ConfigService } from "@/kit/settings/configService";
import { isOn } from "@/kit/settings/setting";
import { SyncOptions } from "@/kit/sync/syncOptions";
import { handleExitApp } from "../account/session";
import { ServerRefusal } from "../account/sessionClient";
import { getCloudSyncToken, getThirdpartyRequest } from "../account/thirdpartyApi";
import { updateUserConfig } from "../account/userApi";
import { TokenService } from "../tokenService";
import type { SyncServer } from "./syncClouds";

/** Undefined while records and settings go to the drive. */
export const syncServer = (): SyncServer | undefined =>
  isOn("isEnableVeldoSync") ? accountServer : undefined;

const accountServer: SyncServer = {
  getSyncData: async (type) => (await dataOf(getThirdpartyRequest().getSyncDataByType({ type }))) ?? "",
  updateSyncData: async (texts) => void (await dataOf(getThirdpartyRequest().updateSyncData(texts))),
};

async function dataOf<Data>(request: Promise<ServerReply<Data>>) {
  const reply = await request;
  if (reply.code === 401) await handleExitApp();
  if (reply.code !== 200) throw new ServerRefusal(reply);
  return reply.data;
}

/**
 * Switches it on the server, and names the default source there. Answers whether that happened. "no" deletes what the
 * server keeps, which may be the only copy: it is for a user who has asked for just that.
 */
export async function tellServer(isEnabled: "yes" | "no"): Promise<boolean> {
  const source = ConfigService.getItem("defaultSyncOption") || null;
  return updateUserConfig({
    is_enable_veldo_sync: isEnabled,
    default_sync_option: source,
    default_sync_token: source ? await TokenService.getToken(`${source}_token`) : "",
  });
}

/** After a sign-in: takes over the data source that the account knows. Answers whether there was one. */
export async function handleAutoCloudSync(): Promise<boolean> {
  const { data } = await getCloudSyncToken();
  const source = data?.default_sync_option ?? "";
  const isUsable = source !== "icloud" && SyncOptions.some(({ value }) => value === source);
  if (!data?.default_sync_token || !isUsable) return false;
  await TokenService.setToken(`${source}_token`, data.default_sync_token);
  ConfigService.setListConfig(source, "dataSourceList");
  ConfigService.setItem("defaultSyncOption", source);
  ConfigService.setReaderConfig("isEnableVeldoSync", "yes");
  return true;
}
