// A page of a comic: its picture, or that it is on its way, or why there is none.

import { engineErrorTexts } from "@engine/protocol";
import { useTheme } from "expo-router/react-navigation";
import { ActivityIndicator, StyleSheet, View } from "react-native";
import { useStore } from "zustand";
import { Text } from "@/components/base/Text";
import { WholePicture } from "@/device/pictures/picture";
import { files } from "@/device/storage/files";
import { useT } from "@/locales/i18n";
import type { ComicFile } from "./comicFile";

interface ComicPictureProps {
  file: ComicFile;
  index: number;
  /**
   * Gets width divided by height once the picture has loaded, so a page of 800 by 1200 reports
   * about 0.67.
   */
  onAspect: (aspect: number) => void;
}

export function ComicPicture({ file, index, onAspect }: ComicPictureProps) {
  const t = useT();
  const { colors } = useTheme();
  // Subscribes to this page's entry alone, so work on other pages doesn't redraw this one as long
  // as the entry stays the same object.
  const state = useStore(file.states, (states) => states[index]);
  const page = file.pages[index];
  // A page without a state has not been taken out of the archive yet. Drawing is checked before
  // failure, so a new attempt shows the spinner and not the old error.
  if (!state || !page || state.isBeingDrawn)
    return <ActivityIndicator aria-label={t("Loading")} color={colors.text} style={styles.middle} />;
  if (state.hasFailed) {
    return (
      <View style={styles.middle}>
        <Text style={styles.reason}>
          {t(/\.heic$/i.test(page.entry) ? engineErrorTexts.pageUnsupported : engineErrorTexts.pageDamaged)}
        </Text>
      </View>
    );
  }
  // The version is part of the key: when it rises, React mounts a new picture instead of keeping
  // the one that failed to load. A load error asks the file for the page again.
  return (
    <WholePicture
      key={`page-${index}-v${state.version}`}
      source={files.pageAddress(page.path)}
      label={`${index + 1} / ${file.pages.length}`}
      onLoad={({ width, height }) => onAspect(width / height)}
      onError={() => void file.drawAnew(index)}
    />
  );
}

const styles = StyleSheet.create({
  middle: { flex: 1, alignItems: "center", justifyContent: "center", padding: 30 },
  reason: { fontSize: 16, textAlign: "center" },
});
