// The data sources' credentials: decrypted once, kept in memory only, and renewed shortly before they expire.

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
/** These get a new refresh token with every renewal. The old one is spent, or ends after some months. */
const rotating = ["adrive", "boxnet", "dubox", "microsoft", "microsoft_exp", "yandex", "yiyiwu"];
const renewed = [...rotating, "dropbox", "google", "google_exp"];
const credential = v.record(
  v.string(),
  v.fallback(v.optional(v.union([v.string(), v.number(), v.boolean()])), undefined),
);

/** With the stored text that each came from: binding anew, or another device's renewal, replaces that text. */
const memo = new Map<string, { stored: string; record: CloudToken; isUnsaved?: boolean }>();

const storedOf = (type: string) => TokenService.getToken(`${type}_token`);

/** Null when there is none, or it cannot be had now. Callers take turns, or a token would be renewed twice. */
export async function getCloudConfig(type: string): Promise<CloudToken | null> {
  let record = await getCloudToken(type);
  if (record && isTokenExpired(type, record) && isShared(type)) {
    // Another device may have renewed it, and spent the refresh token that is known here.
    await loadUserInfo();
    record = await getCloudToken(type);
  }
  if (record && isTokenExpired(type, record)) return renew(type, record);
  if (record && memo.get(type)?.isUnsaved) await store(type, record);
  return record;
}

export function removeCloudConfig(type: string): void {
  memo.delete(type);
}

export function removeAllCloudConfig(): void {
  memo.clear();
}

/** Forgets a data source on this device. The account goes on knowing it, for its other devices. */
export async function unbindSource(type: string): Promise<void> {
  await TokenService.setToken(`${type}_token`, "");
  removeCloudConfig(type);
  ConfigService.deleteListConfig(type, "dataSourceList");
  if (ConfigService.getItem("defaultSyncOption") === type) ConfigService.removeItem("defaultSyncOption");
}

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
  // The old refresh token may be spent: until the new one is stored, it is kept here and offered again.
  memo.set(type, { stored, record, isUnsaved: true });
  await store(type, record);
  return record;
}

async function store(type: string, record: CloudToken): Promise<void> {
  if ((await encryptToken(type, record)).code !== 200) return;
  memo.set(type, { stored: await storedOf(type), record });
  if (isShared(type)) await tellServer("yes");
}

/** With all devices of the account. */
const isShared = (type: string): boolean =>
  isOn("isEnableVeldoSync") && ConfigService.getItem("defaultSyncOption") === type;
