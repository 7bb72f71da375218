// Tiles for choosing the app's icon, on devices that support alternate icons.

import Feather from "@expo/vector-icons/Feather";
import { supportsAlternateIcons } from "expo-alternate-app-icons";
import { useTheme } from "expo-router/react-navigation";
import { Image, type ImageSourcePropType, StyleSheet, View } from "react-native";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import cartoon from "../../../assets/icons/cartoon.png";
import cosmic from "../../../assets/icons/cosmic.png";
import cute from "../../../assets/icons/cute.png";
import glass from "../../../assets/icons/glass.png";
import standard from "../../../assets/icons/icon.png";
import neon from "../../../assets/icons/neon.png";
import nostalgia from "../../../assets/icons/nostalgia.png";
import pink from "../../../assets/icons/pink.png";
import technology from "../../../assets/icons/technology.png";
import vintage from "../../../assets/icons/vintage.png";
import { Text } from "../base/Text";
import { Touchable } from "../base/Touchable";
import { useAppIcon } from "./useAppIcon";

/**
 * Each name does three jobs: it is the translated label, the React key, and the value that is
 * compared with `active` and passed to `change`. Names must therefore be unique and agree with
 * those `useAppIcon` works with.
 */
const icons: readonly (readonly [name: TextKey, picture: ImageSourcePropType])[] = [
  ["Default", standard],
  ["Cute", cute],
  ["Neon", neon],
  ["Glass", glass],
  ["Nostalgia", nostalgia],
  ["Technology", technology],
  ["Vintage", vintage],
  ["Pink", pink],
  ["Cosmic", cosmic],
  ["Cartoon", cartoon],
];

/**
 * Shows nothing, not even the heading, where alternate icons are unsupported, so a settings page
 * can include it unconditionally.
 */
export function AppIconPicker() {
  const t = useT();
  const { colors } = useTheme();
  const { active, isBusy, change } = useAppIcon();
  // Stays below the hooks, because React needs the same hooks in the same order on each render.
  if (!supportsAlternateIcons) return null;
  return (
    <>
      <Text isBold role="heading" style={styles.title}>
        {t("App icon")}
      </Text>
      <View style={styles.tiles}>
        {icons.map(([name, picture]) => {
          // Compares the untranslated names, so the mark does not depend on the language.
          const isActive = name === active;
          // While a change is running all tiles are disabled, not just the pressed one, so a
          // second change cannot start from here in the meantime. The active state appears as
          // border colour and badge, and as `aria-selected` for screen readers.
          return (
            <Touchable
              key={name}
              aria-label={t(name)}
              aria-selected={isActive}
              disabled={isBusy}
              onPress={() => change(name)}
              style={styles.tile}
            >
              <View style={[styles.frame, { borderColor: isActive ? colors.primary : colors.border }]}>
                <Image source={picture} style={styles.picture} />
                {isActive && (
                  <View style={[styles.badge, { backgroundColor: colors.primary }]}>
                    <Feather name="check" size={12} color={colors.background} />
                  </View>
                )}
              </View>
              <Text numberOfLines={1} style={styles.name}>
                {t(name)}
              </Text>
            </Touchable>
          );
        })}
      </View>
    </>
  );
}

/**
 * The measures depend on each other. The frame's radius of 18 is the picture's 14 plus 2 padding
 * and 2 border, which keeps both curves parallel. Its width is 60 + 4 + 4 = 68 and fits the tile's
 * 76. The border is equally wide in both states, so selecting moves nothing. The badge's radius is
 * half its size, making a circle, and `end` puts it on the left in right-to-left layouts.
 */
const styles = StyleSheet.create({
  title: { fontSize: 16, marginTop: 16, marginBottom: 12 },
  tiles: { flexDirection: "row", flexWrap: "wrap", gap: 12 },
  tile: { width: 76, alignItems: "center", gap: 6 },
  frame: { borderWidth: 2, borderRadius: 18, padding: 2 },
  picture: { width: 60, height: 60, borderRadius: 14 },
  badge: {
    position: "absolute",
    end: -6,
    bottom: -6,
    width: 20,
    height: 20,
    borderRadius: 10,
    alignItems: "center",
    justifyContent: "center",
  },
  name: { fontSize: 12, textAlign: "center" },
});
