// Offers to turn on Veldo Sync. Shown once, after this device's first sync.

import { BottomSheetScrollView } from "@gorhom/bottom-sheet";
import { useState } from "react";
import { StyleSheet } from "react-native";
import { useT } from "@/locales/i18n";
import { requestSync } from "@/stores/requestSync";
import { Button } from "../base/Button";
import { Illustration } from "../base/Illustration";
import { Text } from "../base/Text";
import { AppSheet } from "../sheets/AppSheet";
import { SheetButtons } from "../sheets/SheetButtons";
import { useNamedSheet } from "../sheets/sheetRequests";
import { switchVeldoSync } from "./sourceActions";

/**
 * Explains Veldo Sync and turns it on if the user agrees. Visibility comes from the named sheet
 * request, so cancelling, dismissing and a finished activation all end in the same `close`.
 * Enabling switches the setting first and requests a sync afterwards, so that this sync already
 * runs with the new setting.
 */
export function VeldoSyncSheet() {
  const t = useT();
  const { isShown, close } = useNamedSheet("veldoSyncSheet");
  const [isBusy, setBusy] = useState(false);
  // This return must stay below the hooks, because React needs the same hooks in the same order on
  // every render.
  if (!isShown) return null;

  const enable = async () => {
    setBusy(true);
    // `finally` releases the button after a failure too. The error still propagates and skips the
    // two lines below, so the sheet stays open for another try.
    await switchVeldoSync("yes").finally(() => setBusy(false));
    requestSync();
    close();
  };
  return (
    <AppSheet title={t("Enable Veldo Sync")} height={480} onDismiss={close}>
      <BottomSheetScrollView contentContainerStyle={styles.content}>
        <Illustration icon="refresh-cw" size={130} />
        <Text isBold style={styles.headline}>
          {t("A faster and seamless synchronization experience")}
        </Text>
        <Text style={styles.text}>
          {t(
            "Your reading progress, notes, highlights, bookmarks, and other data will be stored and synced through our cloud service. Your books and covers will still be synced by your added data sources. All your data will be encrypted and stored securely in our cloud too. You can disable this feature anytime in the settings.",
          )}
        </Text>
      </BottomSheetScrollView>
      <SheetButtons>
        <Button label={t("Cancel")} onPress={close} />
        <Button kind="primary" label={t("Enable")} isBusy={isBusy} onPress={enable} />
      </SheetButtons>
    </AppSheet>
  );
}

const styles = StyleSheet.create({
  content: { paddingHorizontal: 20, paddingVertical: 8, gap: 12 },
  headline: { fontSize: 16 },
  text: { fontSize: 15 },
});
