// The session's client for drives: their credentials are stored encrypted, their tokens come through the server.
// Failures are shown here.

import type { ServerReply } from "@/kit/account/serverReply";
import { type SyncToken, ThirdpartyRequest } from "@/kit/account/thirdpartyRequest";
import { getDriveCallbackUrl } from "@/kit/config/authRequests";
import type { OAuthDrive } from "@/kit/config/oauthConfig";
import { ConfigService } from "@/kit/settings/configService";
import { i18n } from "@/locales/i18n";
import { toast } from "../toast";
import { TokenService } from "../tokenService";
import { getServerRegion } from "./serverRegion";
import { reported, sessionClient } from "./sessionClient";

/** A reply, or an empty record where there is none to pass on. */
export type MaybeReply<Data = unknown> = Partial<ServerReply<Data>>;

export const { get: getThirdpartyRequest, reset: resetThirdpartyRequest } = sessionClient(ThirdpartyRequest);

const adding = { id: "adding" };

/** For how many milliseconds the first access token of these drives is used; the others begin with a renewal. */
const firstTokenTime: Partial<Record<OAuthDrive, number>> = { yiyiwu: 1_800_000, dubox: 2_592_000_000 };

const yiyiwuWarning =
  "115 网盘只推荐 115 会员使用，非会员基本上无法使用，并且由于 115 网盘严格的API限制，请务必启用 Veldo Sync，并且 1 小时内不要导入超过5本书以防止被 115 风控。如果出现了风控，请等待至少半小时再使用。";

/** Stores a source's credential. */
export async function encryptToken(source: string, credential: object) {
  const reply = await getThirdpartyRequest().encryptToken({ token: JSON.stringify(credential) });
  if (reply.code === 200 && reply.data) {
    await TokenService.setToken(`${source}_token`, reply.data.encrypted_token);
  }
  return reported(reply, "Encryption failed, error code", adding);
}

/** A source's credential as JSON text; an empty record when none is stored. */
export async function decryptToken(source: string): Promise<MaybeReply<{ token: string }>> {
  const stored = await TokenService.getToken(`${source}_token`);
  if (!stored || stored === "{}") return {};
  const reply = await getThirdpartyRequest().decryptToken({ encrypted_token: stored });
  return reported(reply, "Decryption failed, error code");
}

/** The data source that the account knows. */
export async function getCloudSyncToken(): Promise<MaybeReply<SyncToken>> {
  const reply = reported(await getThirdpartyRequest().getSyncToken(), "Fetch failed, error code");
  return reply.code === 200 ? reply : {};
}

export async function authThirdToken(provider: string, code: string, redirectUri: string) {
  const wanted = { provider: serverName(provider), redirect_uri: redirectUri, code };
  return reported(await getThirdpartyRequest().authThirdToken(wanted), "Authorization failed", adding);
}

export async function refreshThirdToken(provider: string, refreshToken: string) {
  const wanted = { provider: serverName(provider), refresh_token: refreshToken };
  return reported(await getThirdpartyRequest().refreshThirdToken(wanted), "Authorization failed");
}

/** Binds a drive with the code that its sign-in page gave. The default data source is the caller's matter. */
export async function onSyncCallback(service: OAuthDrive, code: string): Promise<MaybeReply> {
  toast.loading(i18n.t("Adding..."), adding);
  const answer = await authThirdToken(service, code, getDriveCallbackUrl(service, getServerRegion()));
  if (answer.code !== 200) return {};
  const { data } = answer;
  if (!data?.refresh_token) {
    toast.error(i18n.t("Authorization failed"), adding);
    return {};
  }
  const lifetime = firstTokenTime[service];
  const reply = await encryptToken(service, {
    refresh_token: data.refresh_token,
    ...(lifetime && { access_token: data.access_token, expires_at: Date.now() + lifetime }),
    region: (service === "pcloud" && code.split("$")[1]) || "0",
    auth_date: Date.now(),
    service,
    version: 1,
  });
  if (reply.code === 200) {
    ConfigService.setListConfig(service, "dataSourceList");
    toast.success(i18n.t("Binding successful"), adding);
  }
  if (service === "yiyiwu") toast.plain(yiyiwuWarning, { duration: 10_000 });
  return reply;
}

const serverName = (provider: string): string => (provider === "microsoft_exp" ? "microsoft" : provider);
