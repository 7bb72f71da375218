// The credentials of the data sources. They are decrypted once, kept in memory only, and renewed before they expire.

import * as v from "valibot";
import { type CloudToken, fieldOf } from "@/kit/drives/driveClient";
import { ConfigService } from "@/kit/settings/configService";
import { isOn } from "@/kit/settings/setting";
import { parseJson } from "@/kit/util/json";
import { i18n } from "@/locales/i18n";
import { decryptToken, encryptToken, refreshThirdToken } from "../account/thirdpartyApi";
import { loadUserInfo } from "../account/userInfo";
import { toast } from "../toast";
import { TokenService } from "../tokenService";
import { tellServer } from "./veldoSync";

const RENEWAL_MARGIN = 900_000;
/** These issue a new refresh token with every renewal. The old one becomes invalid, at once or after some months. */
const rotating = ["adrive", "boxnet", "dubox", "microsoft", "microsoft_exp", "yandex", "yiyiwu"];
const renewed = [...rotating, "dropbox", "google", "google_exp"];
const credential = v.record(
  v.string(),
  v.fallback(v.optional(v.union([v.string(), v.number(), v.boolean()])), undefined),
);

/** Each credential with the stored text that it came from. If that text has changed, the credential is out of date. */
const memo = new Map<string, { stored: string; record: CloudToken; isUnsaved?: boolean }>();

const storedOf = (type: string) => TokenService.getToken(`${type}_token`);

/**
 * Reads a data source's credential, with a valid access token; it has nothing to do with the settings document. Null
 * when there is none, or it cannot be decrypted or renewed now. Call it through `SyncService`, which lets only one call
 * run at a time: two renewals at once would make each other's tokens invalid.
 */
export async function getCloudConfig(type: string): Promise<CloudToken | null> {
  let record = await getCloudToken(type);
  if (record && isTokenExpired(type, record) && isShared(type)) {
    // Another device may have renewed it. Then the refresh token that is stored here is no longer valid.
    await loadUserInfo();
    record = await getCloudToken(type);
  }
  if (record && isTokenExpired(type, record)) return renew(type, record);
  if (record && memo.get(type)?.isUnsaved) await store(type, record);
  return record;
}

/** Forgets a credential that is kept in memory. */
export function removeCloudConfig(type: string): void {
  memo.delete(type);
}

export function removeAllCloudConfig(): void {
  memo.clear();
}

/** Removes a data source from this device only. The account's other devices keep it. */
export async function unbindSource(type: string): Promise<void> {
  await TokenService.setToken(`${type}_token`, "");
  removeCloudConfig(type);
  ConfigService.deleteListConfig(type, "dataSourceList");
  if (ConfigService.getItem("defaultSyncOption") === type) ConfigService.removeItem("defaultSyncOption");
}

/** The decrypted credential as it is stored, even if its token has expired. */
async function getCloudToken(type: string): Promise<CloudToken | null> {
  const stored = await storedOf(type);
  const known = memo.get(type);
  if (known?.stored === stored) return known.record;
  const { code, data } = await decryptToken(type);
  const read = v.safeParse(credential, parseJson(data?.token ?? ""));
  // The user may have signed out meanwhile.
  if (code !== 200 || !read.success || (await storedOf(type)) !== stored) return null;
  memo.set(type, { stored, record: read.output });
  return read.output;
}

function isTokenExpired(type: string, record: CloudToken): boolean {
  return (
    renewed.includes(type) &&
    !(record.access_token && Number(record.expires_at) > Date.now() + RENEWAL_MARGIN)
  );
}

async function renew(type: string, old: CloudToken): Promise<CloudToken | null> {
  const stored = await storedOf(type);
  const { code, data } = await refreshThirdToken(type, fieldOf(old, "refresh_token"));
  if ((await storedOf(type)) !== stored) return null;
  if (code === 400) {
    const text =
      "The authentication token for your data source is no longer valid, please reauthorize in the settings";
    toast.error(i18n.t(text), { id: "syncing", duration: 6_000 });
    await unbindSource(type);
  }
  if (code !== 200 || !data?.access_token) return null;
  const record = {
    ...old,
    ...(rotating.includes(type) && data.refresh_token && { refresh_token: data.refresh_token }),
    access_token: data.access_token,
    expires_at: Date.now() + data.expires_in * 1_000,
  };
  // The old refresh token may be invalid now. Until the new one is stored, keep it in memory and try to store it again.
  memo.set(type, { stored, record, isUnsaved: true });
  await store(type, record);
  return record;
}

async function store(type: string, record: CloudToken): Promise<void> {
  if ((await encryptToken(type, record)).code !== 200) return;
  memo.set(type, { stored: await storedOf(type), record });
  if (isShared(type)) await tellServer("yes");
}

/** Whether the account's other devices use this credential too. */
const isShared = (type: string): boolean =>
  isOn("isEnableVeldoSync") && ConfigService.getItem("defaultSyncOption") === type;
