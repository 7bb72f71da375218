// Warns the user if the device's web view is too old for the reader engine, and offers an update.

import { Linking } from "react-native";
import { ConfigService } from "@/kit/settings/configService";
import { isOn } from "@/kit/settings/setting";
import { i18n } from "@/locales/i18n";
import { toast } from "@/services/toast";
import { openListSheet } from "../sheets/sheetRequests";

const MIN_WEB_VIEW_VERSION = 92;

export async function checkWebView(userAgent: string): Promise<void> {
  const version = /Chrome\/(\d+)/.exec(userAgent)?.[1];
  if (!version) return;
  // Not journaled, because the value concerns only this device and must not be synced.
  ConfigService.setReaderConfig("webViewVersion", version, false);
  const isIgnored = isOn("ignoreWebViewVersion");
  if (Number(version) >= MIN_WEB_VIEW_VERSION || isIgnored) return;
  const { t } = i18n;
  const answer = await openListSheet({
    title: `${t("Your Webivew is too old, please update it from Google Play Store")} (${t("Current WebView")}: ${version})`,
    list: [
      { label: "Don't show again", value: "never" },
      { label: "Cancel", value: "cancel" },
      { label: "Download", value: "download" },
    ],
    target: "webViewVersion",
    height: 260,
  });
  if (answer?.value === "never") ConfigService.setReaderConfig("ignoreWebViewVersion", "yes");
  if (answer?.value !== "download") return;
  await Linking.openURL("market://details?id=com.google.android.webview").catch(() =>
    toast.error(t("Failed to open Google Play Store")),
  );
}
