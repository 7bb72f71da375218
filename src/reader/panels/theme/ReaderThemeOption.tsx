// The menu page for colours and brightness.

import { StyleSheet, View } from "react-native";
import { Text } from "@/components/base/Text";
import { Touchable } from "@/components/base/Touchable";
import { switchRow } from "@/components/settings/rows";
import { SettingsRows } from "@/components/settings/SettingsRows";
import { type PresetTheme, PresetThemeList } from "@/kit/config/presetThemeList";
import { useT } from "@/locales/i18n";
import { useLanguage } from "@/locales/useLanguage";
import { AppConfig } from "@/services/appConfig";
import { useReaderStore } from "@/stores/readerStore";
import { hexOf } from "../../readerColors";
import { openOverReader } from "../../session/controls";
import { SliderRow, sliderOf } from "../style/SliderRow";
import { chooseTheme } from "./pageColors";
import { ThemeMenu } from "./ThemeMenu";

/**
 * Lets the reader change text colour, background colour, background image and, outside the
 * "play-store" channel, brightness, and offers the preset themes as a grid of tiles. The menus and
 * tiles pass a choice on to the page colour functions and read the result back from the reader
 * store, so no choice is held here. The brightness slider gets the system's brightness as its
 * value for when none is set.
 */
export function ReaderThemeOption() {
  const t = useT();
  const systemBrightness = useReaderStore((state) => state.systemBrightness);
  return (
    <>
      <ThemeMenu mode="textColor" />
      <ThemeMenu mode="backgroundColor" />
      <SettingsRows rows={[{ title: "Background image", onPress: () => openOverReader("/custom-bg") }]} />
      {AppConfig.distributionChannel !== "play-store" && (
        <>
          <SliderRow {...sliderOf("brightness")} unsetValue={systemBrightness} />
          <SettingsRows rows={[switchRow("isAutoBrightness", "Auto adjust screen brightness")]} />
        </>
      )}
      <Text role="heading" style={styles.heading}>
        {t("Theme")}
      </Text>
      <View style={styles.grid}>
        {PresetThemeList.map((theme) => (
          <Tile key={theme.key} theme={theme} />
        ))}
      </View>
    </>
  );
}

/**
 * Previews a preset by wearing its colours: its background fills the tile, and its text colour
 * draws both the border and the sample.
 */
function Tile({ theme }: { theme: PresetTheme }) {
  const t = useT();
  const { code } = useLanguage();
  const { textColor, backgroundColor } = theme;
  // Both colours have to match as strings, so the same colour in another notation does not mark
  // the tile.
  const isChosen = useReaderStore(
    (state) => state.backgroundColor === backgroundColor && state.textColor === textColor,
  );
  // Presets are named only when the language code starts with "zh". Otherwise the tile shows "A",
  // and its label gives the background in hex.
  const name = code.startsWith("zh") ? theme.title : undefined;
  return (
    <View style={styles.cell}>
      <Touchable
        aria-label={`${t("Theme")}: ${name ?? hexOf(backgroundColor)}`}
        aria-current={isChosen}
        onPress={() => chooseTheme(theme)}
        style={[styles.tile, { backgroundColor, borderColor: textColor, borderWidth: isChosen ? 3 : 1 }]}
      >
        <Text isBold={isChosen} style={[styles.sample, { color: textColor }]}>
          {name ?? "A"}
        </Text>
      </Touchable>
    </View>
  );
}

/**
 * Cells of 25% make four tiles to a row. The grid's margin of -5 cancels the cells' padding of 5
 * at the outer edges, which leaves 10 between tiles.
 */
const styles = StyleSheet.create({
  heading: { fontSize: 16, marginTop: 14, marginBottom: 8 },
  grid: { flexDirection: "row", flexWrap: "wrap", marginHorizontal: -5 },
  cell: { width: "25%", padding: 5 },
  tile: { height: 44, borderRadius: 10, alignItems: "center", justifyContent: "center" },
  sample: { fontSize: 16 },
});
