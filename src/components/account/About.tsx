// The app's name and version, its web pages, and what helps whoever is asked for help.

import { setStringAsync } from "expo-clipboard";
import { Image, Linking, StyleSheet, View } from "react-native";
import { shareFile } from "@/device/exchange/sharing";
import { documentDirectory, files } from "@/device/storage/files";
import { buildSettings } from "@/kit/config/buildSettings";
import { setting } from "@/kit/settings/setting";
import { compareVersions } from "@/kit/util/formatting";
import { i18n, useT } from "@/locales/i18n";
import { getUpdateInfo } from "@/services/account/publicServer";
import { getPublicUrl, websitePage } from "@/services/account/serverRegion";
import { AppConfig } from "@/services/appConfig";
import { explainOutage } from "@/services/explainFailure";
import { toast } from "@/services/toast";
import { TokenService } from "@/services/tokenService";
import { useManagerStore } from "@/stores/managerStore";
import { readUpdateFeed } from "@/stores/updateDecision";
import appIcon from "../../../assets/icons/icon.png";
import { Text } from "../base/Text";
import { deviceFacts } from "../settings/entryActions";
import { aboutConfig } from "../settings/entryTable";
import { SettingsPage } from "../settings/SettingsPage";
import { SettingsRows } from "../settings/SettingsRows";
import { openInApp } from "./openInApp";

/**
 * Shows the app's icon, name and version above the rows of aboutConfig, and runs what a pressed
 * row stands for. A key found in actions runs that function; a row without one is opened as a link
 * inside the app. The functions announce their own results by toast, while open catches whatever
 * they reject with, logs it and shows one general message. The update check reads the public feed
 * and, for a newer version, leaves the change log in the manager store together with the name of
 * the sheet to show.
 */
type Entry = (typeof aboutConfig)[number];

/**
 * Partial, because a key that is missing here is handled as a link by open. An entry has to return
 * a promise, since open attaches its catch to the result.
 */
const actions: Partial<Record<Entry["key"], () => Promise<unknown>>> = {
  website: () => Linking.openURL(websitePage("/")),
  "check-update": checkForUpdate,
  async "device-info"() {
    const id = await TokenService.getFingerprint();
    // Nothing is put between deviceFacts() and the word Fingerprint, so a line break there has to
    // come from deviceFacts itself.
    const facts = `${deviceFacts()}Fingerprint: ${id}\nWebview Version: ${setting("webViewVersion")}\n`;
    // The clipboard reports a refusal as false and not as an error. Throwing turns it into one, so
    // that open shows the failure and the success toast is not reached.
    if (!(await setStringAsync(facts))) throw new Error("The clipboard was refused");
    toast.success(i18n.t("Copied to clipboard"));
  },
  async "error-log"() {
    const log = files.join(documentDirectory, "error.txt");
    // The log need not exist, so that case gets its own message. The sharing is awaited, which
    // lets its failure reach the catch in open.
    if ((await files.info(log)).exists)
      await shareFile(log, { title: i18n.t("Get error log"), mimeType: "text/plain" });
    else toast.error(i18n.t("No error log found"));
  },
};

export function About() {
  const t = useT();
  // There the store brings new versions itself.
  const entries = aboutConfig.filter(
    ({ key }) => key !== "check-update" || AppConfig.distributionChannel !== "play-store",
  );
  return (
    <SettingsPage title="About us">
      <View style={styles.head}>
        <Image aria-hidden source={appIcon} style={styles.icon} />
        <Text isBold style={styles.name}>
          Veldo Reader
        </Text>
        <Text style={styles.quiet}>{`${t("Version")} ${AppConfig.version}`}</Text>
      </View>
      <SettingsRows rows={entries.map((entry) => ({ title: entry.label, onPress: () => open(entry) }))} />
      <View style={styles.footer}>
        {setting("lang").startsWith("zh") && !!buildSettings.filingNumber && (
          <Text style={[styles.quiet, styles.small]}>{buildSettings.filingNumber}</Text>
        )}
        <Text style={[styles.quiet, styles.small]}>{`© ${new Date().getFullYear()} Veldo Reader`}</Text>
      </View>
    </SettingsPage>
  );
}

/**
 * A link without a query gets the referer added, so "/faq" would be opened as "/faq?referer=app".
 * One that already has a "?" is passed on as it is, because a second "?" would not start a new
 * parameter.
 */
function open({ key, link }: Entry): void {
  const action = actions[key];
  if (!action) {
    openInApp(link.includes("?") ? link : `${link}?referer=app`);
    return;
  }
  action().catch((error) => {
    console.error(`The entry ${key} failed`, error);
    toast.error(i18n.t("Operation failed"));
  });
}

async function checkForUpdate(): Promise<void> {
  // One id serves the whole check, so the loading toast and its outcome are the same toast.
  const checking = { id: "check-update" };
  toast.loading(i18n.t("Checking for updates..."), checking);
  let failure: unknown;
  const changeLog = await getUpdateInfo()
    .then(readUpdateFeed)
    .catch((error) => {
      // The catch returns nothing, so a failed request leaves changeLog undefined and control goes
      // on to the outage message. The error is kept outside the chain because that message is
      // worked out from it.
      failure = error;
    });
  if (!changeLog) {
    toast.error(explainOutage(getPublicUrl(), failure), checking);
  } else if (compareVersions(changeLog.version, AppConfig.version) > 0) {
    // The sheet takes over from here, so the loading toast is removed without a closing message.
    // An equal or older version in the feed does not get this far: compareVersions must give more
    // than 0.
    toast.dismiss(checking.id);
    useManagerStore.setState({ changeLog, currentSheet: "updateAppSheet" });
  } else {
    toast.success(i18n.t("You're using the latest version"), checking);
  }
}

const styles = StyleSheet.create({
  head: { alignItems: "center", gap: 6, paddingVertical: 16 },
  icon: { width: 72, height: 72, borderRadius: 16 },
  name: { fontSize: 22 },
  quiet: { opacity: 0.6, textAlign: "center" },
  footer: { gap: 4, marginTop: 24 },
  small: { fontSize: 12 },
});
