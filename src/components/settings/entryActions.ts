// The actions of the entries in the settings tab.

import { Linking } from "react-native";
import { deviceModel, systemFacts } from "@/device/system/system";
import { buildSettings } from "@/kit/config/buildSettings";
import { AppConfig } from "@/services/appConfig";
import { navigation } from "@/services/navigation";
import { TokenService } from "@/services/tokenService";
import { useManagerStore } from "@/stores/managerStore";
import { openInApp } from "../account/openInApp";
import { type SettingId, SettingOptionConfig } from "./entryTable";

/**
 * Entries missing here are plain links, for which `openEntry` uses the table's `href`. The four
 * keys here are the ones whose `href` is "", so a new entry without a path needs an action too, or
 * "" would be pushed as a route.
 */
const actions: Partial<Record<SettingId, () => void | Promise<void>>> = {
  email: () => Linking.openURL(feedbackMail()),
  support: () => openWebsite("/support"),
  "upgrade-signature": () => openWebsite("/upgrade-signature"),
  // The count is reset before the fingerprint is awaited, so it is cleared even if that request
  // fails and no page opens.
  async feedback() {
    useManagerStore.getState().setUnreadNotificationCount(0);
    openWebsite("/faq", `&device=${await TokenService.getFingerprint()}`);
  },
};

export async function openEntry(id: SettingId): Promise<void> {
  const action = actions[id];
  if (!action) return navigation.push(SettingOptionConfig[id].href);
  try {
    // `await` brings a rejected promise, such as that of `Linking.openURL`, into the `catch`.
    // Without it, only errors thrown at once would be logged.
    await action();
  } catch (error) {
    console.error(id === "email" ? "Error opening email client" : `The entry ${id} did not open`, error);
  }
}

function feedbackMail(): string {
  // The facts contain spaces and line breaks, which have to be encoded inside a `mailto:` link.
  return `mailto:${buildSettings.feedbackEmail}?subject=&body=${encodeURIComponent(deviceFacts())}`;
}

/** Device information for support requests. */
export function deviceFacts(): string {
  const { os, osVersion } = systemFacts();
  const body = [
    `OS: ${os} ${osVersion}`,
    `App Version: ${AppConfig.version}`,
    `Brand: ${deviceModel.brand}`,
    `Device: ${deviceModel.name}`,
  ];
  return body.map((line) => `${line}\n`).join("");
}

/**
 * `more` has to start with "&", because it is joined to a query that already has parameters.
 */
function openWebsite(path: string, more = ""): void {
  openInApp(
    `${path}?referer=app&version=${AppConfig.version}&client=mobile&model=${deviceModel.name}${more}`,
  );
}
