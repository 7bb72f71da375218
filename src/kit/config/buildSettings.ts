// Build-time settings: server addresses, and client ids for sign-in providers and drives. They come from EXPO_PUBLIC_
// environment variables. Each `process.env` expression is written out because the bundler only replaces complete
// expressions.
//
// A server address that the build does not set falls back to the server that the app was started with. The final
// defaults end in `.example`, which never resolves. If a provider has no client id here, the account server supplies
// one.

import { givenServer } from "@/device/network/givenServer";

const server = givenServer() || process.env.EXPO_PUBLIC_SERVER_URL;
const hostOf = (name: string): string => server || `https://${name}.veldo-reader.example`;

export const buildSettings = {
  cloudMode: process.env.EXPO_PUBLIC_CLOUD_MODE || "production",
  cloudUrl: process.env.EXPO_PUBLIC_CLOUD_URL || hostOf("cloud"),
  cloudCNUrl: process.env.EXPO_PUBLIC_CLOUD_CN_URL || hostOf("cloud-cn"),
  testUrl: process.env.EXPO_PUBLIC_TEST_URL || "https://test.veldo-reader.example",
  devUrl: process.env.EXPO_PUBLIC_DEV_URL || "http://localhost:3000",

  publicUrl: process.env.EXPO_PUBLIC_API_URL || hostOf("api"),
  publicCNUrl: process.env.EXPO_PUBLIC_API_CN_URL || hostOf("api-cn"),

  websiteUrl: process.env.EXPO_PUBLIC_WEBSITE_URL || `${hostOf("www")}/`,
  websiteCNUrl: process.env.EXPO_PUBLIC_WEBSITE_CN_URL || `${hostOf("www-cn")}/`,

  /** Base URL of the recorded samples of the server's voices. */
  sampleUrl: process.env.EXPO_PUBLIC_SAMPLE_URL || hostOf("storage"),
  sampleCNUrl: process.env.EXPO_PUBLIC_SAMPLE_CN_URL || hostOf("storage-cn"),

  /** Base URL of the featured fonts and backgrounds, which are in `/fonts` and `/backgrounds`. */
  storageUrl: process.env.EXPO_PUBLIC_STORAGE_URL || hostOf("storage"),
  storageCNUrl: process.env.EXPO_PUBLIC_STORAGE_CN_URL || hostOf("storage-cn"),

  /** Where crash reports are sent; empty turns them off. */
  crashReportUrl: process.env.EXPO_PUBLIC_CRASH_REPORT_URL || "",

  /** Where a phone's native crashes are sent: a DSN as Sentry's clients use it. */
  nativeCrashUrl: process.env.EXPO_PUBLIC_NATIVE_CRASH_URL || "",

  feedbackEmail: process.env.EXPO_PUBLIC_FEEDBACK_EMAIL || "feedback@veldo-reader.example",

  /** The app's registration number (ICP filing) with the Chinese authorities, shown on the Chinese "about" pages. */
  filingNumber: process.env.EXPO_PUBLIC_FILING_NUMBER || "",

  /** The app's page in the platform's app store, where users write reviews. */
  storeListingUrl: process.env.EXPO_PUBLIC_STORE_LISTING_URL || "https://www.veldo-reader.example/store",

  callbackUrl: process.env.EXPO_PUBLIC_CALLBACK_URL || `${hostOf("www")}/callback/`,
  cnCallbackUrl: process.env.EXPO_PUBLIC_CN_CALLBACK_URL || `${hostOf("www-cn")}/callback/`,

  dropboxClientId: process.env.EXPO_PUBLIC_DROPBOX_CLIENT_ID || "",
  yandexClientId: process.env.EXPO_PUBLIC_YANDEX_CLIENT_ID || "",
  pcloudClientId: process.env.EXPO_PUBLIC_PCLOUD_CLIENT_ID || "",
  boxClientId: process.env.EXPO_PUBLIC_BOX_CLIENT_ID || "",
  duboxClientId: process.env.EXPO_PUBLIC_DUBOX_CLIENT_ID || "",
  duboxDeviceId: process.env.EXPO_PUBLIC_DUBOX_DEVICE_ID || "",
  yiyiwuClientId: process.env.EXPO_PUBLIC_YIYIWU_CLIENT_ID || "",
  microsoftClientId: process.env.EXPO_PUBLIC_MICROSOFT_CLIENT_ID || "",
  googleClientId: process.env.EXPO_PUBLIC_GOOGLE_CLIENT_ID || "",
  appleClientId: process.env.EXPO_PUBLIC_APPLE_CLIENT_ID || "",
  facebookClientId: process.env.EXPO_PUBLIC_FACEBOOK_CLIENT_ID || "",
  githubClientId: process.env.EXPO_PUBLIC_GITHUB_CLIENT_ID || "",
  adriveClientId: process.env.EXPO_PUBLIC_ADRIVE_CLIENT_ID || "",
} as const;
