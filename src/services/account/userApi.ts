// The session's client for the user's account, and the sign-in that starts a session.

import { getLocales } from "expo-localization";
import { deviceModel, deviceType, systemFacts } from "@/device/system/system";
import { otherFailure } from "@/kit/account/serverReply";
import { type LoginProof, type UserConfig, UserRequest } from "@/kit/account/userRequest";
import { getLoginCallbackUrl } from "@/kit/config/authRequests";
import { LoginAuthRequest, type LoginProvider } from "@/kit/config/oauthConfig";
import { ConfigService } from "@/kit/settings/configService";
import { AppConfig } from "../appConfig";
import { TokenService } from "../tokenService";
import { getServerRegion } from "./serverRegion";
import { reported, sessionClient } from "./sessionClient";

export const { get: getUserRequest, reset: resetUserRequest } = sessionClient(UserRequest);

export function loginProof(provider: LoginProvider, code: string): LoginProof {
  const { scope } = LoginAuthRequest[provider].extraParams;
  return { code, provider, scope, redirect_uri: getLoginCallbackUrl(provider, getServerRegion()) };
}

/** With too many devices (20010) only a token for removing some is stored; the user signs in again afterwards. */
export async function loginRegister(provider: LoginProvider, code: string) {
  const { os, osVersion, deviceName } = systemFacts();
  const reply = await getUserRequest().loginRegister({
    ...loginProof(provider, code),
    device_name: deviceName || deviceModel.name || deviceModel.brand || "Unknown",
    device_type: deviceType,
    device_os: os,
    locale: getLocales()[0]?.languageTag ?? "",
    os_version: osVersion,
    device_uuid: await TokenService.getFingerprint(),
    app_version: AppConfig.version,
  });
  if (reply.code === 10007) {
    const msg =
      "This version of Veldo Reader is too old. Please update Veldo Reader to the latest version and try again.";
    return { ...reply, msg };
  }
  if (!reply.data || (reply.code !== 200 && reply.code !== 20010)) return reply;
  try {
    // That of an earlier session says nothing about these tokens.
    await TokenService.deleteToken("expires_at");
    await TokenService.setToken("access_token", reply.data.access_token);
    ConfigService.setItem("serverRegion", getServerRegion());
    if (reply.code !== 200) return reply;
    await TokenService.setToken("refresh_token", reply.data.refresh_token);
    await TokenService.setToken("is_authed", "yes");
    return reply;
  } catch (error) {
    console.error("error", error);
    return { ...reply, ...otherFailure("The tokens were not stored") };
  }
}

/** Tells whether the server has it; a failure has been shown. */
export async function updateUserConfig(config: UserConfig): Promise<boolean> {
  return reported(await getUserRequest().updateUserConfig(config), "Setup failed, error code").code === 200;
}
