// Offers a new version: as a download, or through its web page.

import Feather from "@expo/vector-icons/Feather";
import { BottomSheetScrollView } from "@gorhom/bottom-sheet";
import { Linking, StyleSheet, View } from "react-native";
import { Button } from "@/components/base/Button";
import { Text } from "@/components/base/Text";
import { useAccent } from "@/components/base/themes";
import { AppSheet } from "@/components/sheets/AppSheet";
import { ConfigService } from "@/kit/settings/configService";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { websitePage } from "@/services/account/serverRegion";
import { AppConfig } from "@/services/appConfig";
import { type UpdateRecord, useManagerStore } from "@/stores/managerStore";

import { cancelPackage, downloadPackage, packageAddress } from "./packageDownload";

/**
 * The value of currentSheet that opens this sheet. close() compares with it as well.
 */
const sheetName = "updateAppSheet";

/**
 * Mounts the sheet only while the store names it and holds a change log, so UpdateSheet can rely
 * on having a record.
 */
export function UpdateAppSheet() {
  const isShown = useManagerStore((state) => state.currentSheet === sheetName);
  const changeLog = useManagerStore((state) => state.changeLog);
  // The store installs new versions itself.
  const isOffered = AppConfig.distributionChannel !== "play-store";
  return isShown && isOffered && changeLog ? <UpdateSheet changeLog={changeLog} /> : null;
}

function UpdateSheet({ changeLog }: { changeLog: UpdateRecord }) {
  const t = useT();
  const accent = useAccent();
  const { version } = changeLog;
  // Decides which button leads. With an address, Download is there as the primary button and the
  // browser is the plain alternative. With null, Download is missing and the browser button
  // becomes the primary one.
  const address = packageAddress(changeLog);
  // Stops a running download too. Skip and onDismiss only close the sheet, so a download goes on
  // behind them and keeps reporting through its toasts.
  const cancel = () => {
    cancelPackage();
    close();
  };
  const skip = () => {
    ConfigService.setReaderConfig("skipVersion", version);
    close();
  };
  // Skip and Cancel depend on the string "yes" in the record. Any other value, even true, hides
  // both.
  return (
    <AppSheet
      title={t("Always keep the App updated")}
      height={480}
      canDrag={false}
      isScreenUsable
      onDismiss={close}
    >
      <BottomSheetScrollView contentContainerStyle={styles.content}>
        <Feather name="gift" size={72} color={accent.text} style={styles.picture} />
        <View style={styles.version}>
          <Text isBold style={styles.heading}>
            {t("Update to", { version })}
          </Text>
          <Badge isStable={changeLog.stable === "yes"} />
        </View>
        <Changes title="New features" list={changeLog.new} />
        <Changes title="Fixes" list={changeLog.fix} />
      </BottomSheetScrollView>
      <View style={styles.buttons}>
        <Button
          kind={address ? "plain" : "primary"}
          label={t("Use browser")}
          onPress={() => Linking.openURL(downloadPage(changeLog))}
        />
        <View style={styles.space} />
        {changeLog.skippable === "yes" && (
          <>
            <Button label={t("Skip")} onPress={skip} />
            <Button label={t("Cancel")} onPress={cancel} />
          </>
        )}
        {address && <Button kind="primary" label={t("Download")} onPress={() => downloadPackage(address)} />}
      </View>
    </AppSheet>
  );
}

/**
 * Reads the store at the moment of the call instead of using a value from rendering, which could
 * be out of date by then. If it is called twice, the second call finds another name and changes
 * nothing.
 */
function close(): void {
  const { currentSheet, setCurrentSheet } = useManagerStore.getState();
  // Another sheet may have opened during the closing animation.
  if (currentSheet === sheetName) setCurrentSheet("");
}

/** The download page from the update feed, if it is secured by HTTPS. */
function downloadPage({ download }: UpdateRecord): string {
  // On this channel the website's page is used, whatever the feed names.
  const isOwnPage = AppConfig.distributionChannel === "android-signed";
  // The shape of `download` is not certain, so it is probed as unknown. The page is found under
  // "ios", while packageAddress reads the packages under "android" in the same object.
  const named: unknown = typeof download === "object" && download ? Reflect.get(download, "ios") : undefined;
  const isSafe = typeof named === "string" && named.startsWith("https://");
  return isSafe && !isOwnPage ? named : websitePage("/download");
}

/**
 * The caller passes true only for the value "yes", so a record without that field is labelled as a
 * developer version.
 */
function Badge({ isStable }: { isStable: boolean }) {
  const t = useT();
  return (
    <View style={[styles.badge, { backgroundColor: isStable ? "#15803d" : "#1d4ed8" }]}>
      <Text style={styles.badgeLabel}>{t(isStable ? "Stable version" : "Developer version")}</Text>
    </View>
  );
}

/**
 * Anything but a filled array shows nothing, not even the heading. The list ["Faster start", "New
 * fonts"] becomes the lines "1. Faster start" and "2. New fonts".
 */
function Changes({ title, list }: { title: TextKey; list: unknown }) {
  const t = useT();
  if (!Array.isArray(list) || list.length === 0) return null;
  return (
    <View style={styles.changes}>
      <Text isBold style={styles.heading}>
        {t(title)}
      </Text>
      <Text>{list.map((change, index) => `${index + 1}. ${change}`).join("\n")}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  content: { paddingHorizontal: 20, paddingBottom: 16, gap: 16 },
  picture: { textAlign: "center", paddingVertical: 8 },
  version: { flexDirection: "row", flexWrap: "wrap", alignItems: "center", gap: 10 },
  heading: { fontSize: 16 },
  badge: { borderRadius: 6, paddingHorizontal: 8, paddingVertical: 3 },
  badgeLabel: { color: "#ffffff", fontSize: 12 },
  changes: { gap: 6 },
  buttons: { flexDirection: "row", gap: 8, paddingHorizontal: 20, paddingVertical: 10 },
  space: { flex: 1 },
});
