// The font families on the storage server. Expanding a family shows its styles for download.

import Feather from "@expo/vector-icons/Feather";
import { useLocalSearchParams } from "expo-router";
import { useTheme } from "expo-router/react-navigation";
import { useEffect, useState } from "react";
import { ActivityIndicator, Image, StyleSheet, View } from "react-native";
import { type FeaturedFontEntry, featuredFamilies } from "@/kit/config/fonts/featuredFonts";
import { ConfigService } from "@/kit/settings/configService";
import { translateIfKnown, useT } from "@/locales/i18n";
import { useManagerStore } from "@/stores/managerStore";
import { Button } from "../../base/Button";
import { ListRow } from "../../base/ListRow";
import { useGoBack } from "../../base/ScreenHeader";
import { Touchable } from "../../base/Touchable";
import { AppLightTheme, useAccent } from "../../base/themes";
import { SettingsPage } from "../../settings/SettingsPage";
import { downloadOrCancel, labelOf, useFontDownload } from "./fontDownload";
import { previewOf } from "./fontPreviews";
import { fetchFonts } from "./ownFonts";
import type { FontPurpose } from "./selectNewFont";

/**
 * Shows featured font families as tiles, of which at most one is expanded into a row for each
 * style. A press on a row goes to `downloadOrCancel`, together with the route's parameters, which
 * decide where the finished font gets selected. The rows receive nothing back from that call: they
 * read the manager store for what is downloaded and the download store for what is running. This
 * is why a download that began before the screen was opened appears in its row again.
 */
export function FeaturedFontScreen() {
  const t = useT();
  const goBack = useGoBack();
  const { colors } = useTheme();
  // With no parameters in the route, a downloaded font is added but not selected anywhere.
  const purpose = useLocalSearchParams<FontPurpose>();
  // The name of the expanded family; "" when all are collapsed. Expanding another family replaces
  // the name and so collapses the former one.
  const [open, setOpen] = useState("");
  // Fills the manager store's `fontList`, by which the rows tell whether a style is already
  // downloaded.
  useEffect(fetchFonts, []);
  return (
    <SettingsPage title="Featured fonts" action={<Button label={t("Exit")} onPress={goBack} />}>
      {featuredFamilies(ConfigService.getReaderConfig("lang")).map(({ name, rows }) => (
        <View key={name} style={[styles.family, { backgroundColor: colors.card }]}>
          <Touchable
            aria-label={translateIfKnown(name)}
            aria-expanded={name === open}
            onPress={() => setOpen(name === open ? "" : name)}
            style={styles.tile}
          >
            <Image source={previewOf(name)} resizeMode="contain" style={styles.preview} alt="" />
            <Feather
              name={name === open ? "chevron-up" : "chevron-down"}
              size={20}
              color={AppLightTheme.colors.text}
              style={styles.chevron}
            />
          </Touchable>
          {name === open &&
            rows.map((entry) => (
              <StyleRow key={entry.id} entry={entry} onPress={() => downloadOrCancel(entry, purpose)} />
            ))}
        </View>
      ))}
    </SettingsPage>
  );
}

/**
 * One style of a family. While any download runs, a press on any row cancels that download, not
 * only a press on the row that shows its progress.
 */
function StyleRow({ entry, onPress }: { entry: FeaturedFontEntry; onPress: () => void }) {
  const { colors } = useTheme();
  const accent = useAccent();
  const isDownloaded = useManagerStore((state) => state.fontList.includes(entry.id));
  // Null unless this row's font is the one being downloaded. The comparison with null below
  // matters because 0 is a valid progress: the row must already show the spinner and the "x"
  // before the first bytes are counted. At 0.25 the bar is 25% wide.
  const progress = useFontDownload((state) => (state.id === entry.id ? state.progress : null));
  const isRunning = progress !== null;
  return (
    <View>
      {isRunning && (
        <View style={[styles.bar, { width: `${progress * 100}%`, backgroundColor: accent.card }]} />
      )}
      <ListRow label={labelOf(entry)} isChosen={isDownloaded} aria-busy={isRunning} onPress={onPress}>
        {/* The server may first have to fetch the font itself, so the download does not start at once. */}
        {progress === 0 && <ActivityIndicator size="small" color={colors.text} />}
        {!isDownloaded && <Feather name={isRunning ? "x" : "download"} size={20} color={colors.text} />}
      </ListRow>
    </View>
  );
}

/**
 * The tile stays white in every theme, so the chevron takes its colour from the light theme to
 * remain visible. `overflow` clips the tile and the progress bar to the rounded corners of the
 * family.
 */
const styles = StyleSheet.create({
  family: {
    marginBottom: 12,
    overflow: "hidden",
    borderRadius: 12,
    borderWidth: 1,
    borderColor: "rgba(128,128,128,0.2)",
  },
  tile: { paddingVertical: 14, paddingHorizontal: 34, backgroundColor: "#ffffff" },
  preview: { width: "100%", height: 52 },
  chevron: { position: "absolute", top: 10, end: 12 },
  bar: { position: "absolute", height: "100%" },
});
