// The account server's addresses and the app's registrations with sign-in providers and drives.

import { buildSettings } from "./buildSettings";

/** Which of the two sets of servers, websites and callback pages serves this user. */
export type ServerRegion = "china" | "global";

/** Anything but "production" puts a "TEST" badge into the tabs' header. */
export const CloudMode: string = buildSettings.cloudMode;

export const CloudConfig = {
  cloudUrl: buildSettings.cloudUrl,
  cloudCNUrl: buildSettings.cloudCNUrl,
  testUrl: buildSettings.testUrl,
  devUrl: buildSettings.devUrl,
} as const;

export const ThirdpartyConfig = {
  callbackUrl: buildSettings.callbackUrl,
  cnCallbackUrl: buildSettings.cnCallbackUrl,
  dropboxClientId: buildSettings.dropboxClientId,
  yandexClientId: buildSettings.yandexClientId,
  pcloudClientId: buildSettings.pcloudClientId,
  boxClientId: buildSettings.boxClientId,
  duboxClientId: buildSettings.duboxClientId,
  yiyiwuClientId: buildSettings.yiyiwuClientId,
  microsoftClientId: buildSettings.microsoftClientId,
  googleClientId: buildSettings.googleClientId,
  appleClientId: buildSettings.appleClientId,
  facebookClientId: buildSettings.facebookClientId,
  githubClientId: buildSettings.githubClientId,
  adriveClientId: buildSettings.adriveClientId,
} as const;
