// The settings page for backups and storage use.

import { useFocusEffect } from "expo-router";
import { useCallback, useState } from "react";
import { StyleSheet, View } from "react-native";
import { formatFileSize } from "@/kit/util/formatting";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { getAppAllDataSize, getAppCacheSize, getTTSCacheSize } from "@/services/app/appSizes";
import { backupToLocal } from "@/services/backup/backupToLocal";
import { Text } from "../../base/Text";
import { StepSlider } from "../../options/StepSlider";
import { AppSheet } from "../../sheets/AppSheet";
import type { LinkRow } from "../rows";
import { SettingsPage } from "../SettingsPage";
import { SettingsRows } from "../SettingsRows";
import { storedThreshold, thresholdRange } from "./cacheThreshold";
import {
  clearEverything,
  clearSpeechCache,
  clearTemporaryCache,
  restoreLibrary,
  storeThreshold,
} from "./dataActions";

/**
 * Shows the actions for backups and for clearing data, with the size of what each clearing would
 * remove. This table ties each title to the function that measures and the one that clears; the
 * title is also the key under which the size is kept. Sizes are measured when the page gains focus
 * and again after a restore or a clearing. The cache threshold is set in a sheet, which shares the
 * `threshold` state with its row.
 */
const clearings = [
  { title: "Clear temporary cache", measure: getAppCacheSize, clear: clearTemporaryCache },
  { title: "Clear TTS cache", measure: getTTSCacheSize, clear: clearSpeechCache },
  { title: "Clear all data", measure: getAppAllDataSize, clear: clearEverything },
] as const;
const thresholdTitle: TextKey = "Auto clean temporary cache threshold";

export function DataManagement() {
  const t = useT();
  const [sizes, setSizes] = useState<Record<string, number>>({});
  const [threshold, setThreshold] = useState(storedThreshold);
  const [isSheetOpen, setSheetOpen] = useState(false);

  // Starts all measurements at once, and each size appears as soon as it is known. The function
  // must stay the same between renders: useFocusEffect would run a new one again, and since every
  // result causes a render, the measuring would never end.
  const measureAll = useCallback(() => {
    // Results arrive in any order, so each is added to the latest state. Spreading `sizes` from
    // the closure would lose those that came in meanwhile.
    for (const { title, measure } of clearings)
      void measure().then((size) => setSizes((known) => ({ ...known, [title]: size })));
  }, []);
  useFocusEffect(measureAll);

  // Rebuilt on each render to pick up new sizes. Until a size is known its value is empty, and
  // SettingsRows then shows none.
  const rows: LinkRow[] = [
    { title: "Backup library", onPress: backupToLocal },
    { title: "Restore library", onPress: () => restoreLibrary().then(measureAll) },
    ...clearings.map(({ title, clear }) => ({
      title,
      value: sizes[title] === undefined ? "" : formatFileSize(sizes[title]),
      // Measures after the promise resolves, whatever came of it; if the user declines to clear
      // all data, the sizes are simply read again.
      onPress: () => clear().then(measureAll),
    })),
    {
      title: thresholdTitle,
      subtitle:
        "After this option is set and when the app starts, the temporary cache will be cleared automatically if its size exceeds this threshold",
      value: `${threshold}GB`,
      onPress: () => setSheetOpen(true),
    },
  ];
  return (
    <>
      <SettingsPage title="Data management">
        <SettingsRows rows={rows} />
      </SettingsPage>
      {isSheetOpen && (
        <AppSheet title={t(thresholdTitle)} height={240} onDismiss={() => setSheetOpen(false)}>
          <Text isBold style={styles.threshold}>{`${threshold}GB`}</Text>
          <View style={styles.slider}>
            <StepSlider
              {...thresholdRange}
              label={t(thresholdTitle)}
              value={threshold}
              unit="GB"
              followsPress
              isValueHidden
              onDrag={setThreshold}
              onCommit={(value) => {
                // Dragging changes only the number on display. Storing waits for the commit,
                // because storeThreshold may clear the cache, which shouldn't happen for values
                // passed on the way.
                setThreshold(value);
                void storeThreshold(value);
              }}
            />
          </View>
        </AppSheet>
      )}
    </>
  );
}

const styles = StyleSheet.create({
  threshold: { fontSize: 32, textAlign: "center", marginTop: 12, marginBottom: 24 },
  slider: { flexDirection: "row", paddingHorizontal: 16 },
});
