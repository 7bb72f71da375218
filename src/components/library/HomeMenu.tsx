// The four buttons on the home tab that lead to lists of the library.

import Feather from "@expo/vector-icons/Feather";
import { StyleSheet, useWindowDimensions, View } from "react-native";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { navigation } from "@/services/navigation";
import { useManagerStore } from "@/stores/managerStore";
import type { IconName } from "../base/Button";
import { Text } from "../base/Text";
import { Touchable } from "../base/Touchable";
import { type ThemeName, themes } from "../base/themes";

interface HomeMenuEntry {
  /**
   * Serves as the React key and as the `mode` for "/book-list". It must match a key of
   * `storedLists` in `BookListScreen`, or the opened screen would have the search title and no
   * books.
   */
  key: string;
  title: TextKey;
  theme: ThemeName;
  icon: IconName;
}

/**
 * The buttons appear in this order.
 */
export const HomeMenusConfigs: readonly HomeMenuEntry[] = [
  { key: "favorite", title: "Favorites", theme: "default", icon: "heart" },
  { key: "recentAdd", title: "Recently added", theme: "blue", icon: "compass" },
  { key: "recentRead", title: "Recently read", theme: "green", icon: "trending-up" },
  { key: "trash", title: "Trash", theme: "yellow", icon: "trash-2" },
];

export function HomeMenu() {
  const t = useT();
  const isDark = useManagerStore((state) => state.isDarkMode);
  const { width, height } = useWindowDimensions();
  // The shorter side decides, so turning the device does not change the result: a window of 400 by
  // 850 counts as a phone both ways, one of 800 by 1200 as a tablet.
  const isTablet = Math.min(width, height) >= 600;
  // `justifyContent` only matters once the entries have reached their `maxWidth`. Four entries of
  // 100 and the two margins of 20 make 440; in a narrower window the entries share the whole row,
  // and no space is left to distribute.
  return (
    <View style={[styles.row, { justifyContent: isTablet ? "space-evenly" : "space-between" }]}>
      {HomeMenusConfigs.map(({ key, title, theme, icon }) => {
        // Each theme holds the colours for light and dark mode, so the circle and its icon must
        // both be chosen by `isDark`.
        const { background, darkBackground, text, darkText } = themes[theme];
        return (
          <Touchable
            key={key}
            role="link"
            onPress={() => navigation.push("/book-list", { mode: key })}
            style={styles.entry}
          >
            <View style={[styles.circle, { backgroundColor: isDark ? darkBackground : background }]}>
              <Feather name={icon} size={25} color={isDark ? darkText : text} />
            </View>
            {/* With larger text, long words would be broken. */}
            <Text numberOfLines={2} maxFontSize={15.6} style={styles.title}>
              {t(title)}
            </Text>
          </Touchable>
        );
      })}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", marginHorizontal: 20, marginVertical: 16 },
  entry: { flex: 1, maxWidth: 100, alignItems: "center", gap: 8 },
  circle: { width: 60, height: 60, borderRadius: 30, alignItems: "center", justifyContent: "center" },
  // On narrow phones there is no space between the entries.
  title: { fontSize: 13, textAlign: "center", paddingHorizontal: 3 },
});
