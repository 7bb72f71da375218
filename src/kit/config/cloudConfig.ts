// The account server's addresses, and the app's client ids for sign-in providers and drives.

import { buildSettings } from "./buildSettings";

/** Selects the servers, websites and callback pages for this user: those for China or those for all other countries. */
export type ServerRegion = "china" | "global";

/** Any value except "production" shows a "TEST" badge in the header of the tabs. */
export const CloudMode: string = buildSettings.cloudMode;

export const CloudConfig = {
  cloudUrl: buildSettings.cloudUrl,
  cloudCNUrl: buildSettings.cloudCNUrl,
  testUrl: buildSettings.testUrl,
  devUrl: buildSettings.devUrl,
} as const;

/** Callback URLs and client ids for OAuth. */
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
