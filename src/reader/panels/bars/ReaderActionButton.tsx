// The action bar's row of buttons, one for each page of the menu sheet.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import { StyleSheet, View } from "react-native";
import { Text } from "@/components/base/Text";
import { Touchable } from "@/components/base/Touchable";
import { useT } from "@/locales/i18n";
import { useReaderStore } from "@/stores/readerStore";
import { toggleMenuPage } from "../../session/controls";
import { ReaderActionConfig } from "./actionBar";

/**
 * Draws a button for each menu page that the reader can offer, and marks the open one. The store's
 * `actionMode` decides which button is lit, and a press hands the button's key to toggleMenuPage.
 * Without the engine the entries that need it are left out.
 */
export function ReaderActionButton({ hasEngine }: { hasEngine: boolean }) {
  const t = useT();
  const { colors } = useTheme();
  const page = useReaderStore((state) => state.actionMode);
  return (
    <View style={styles.row}>
      {ReaderActionConfig.filter(({ needsEngine }) => hasEngine || !needsEngine).map(
        ({ key, title, icon }) => {
          // With no page open all buttons are at full strength. With "theme" open, the others fade
          // and "theme" stays clear.
          const isDimmed = page !== "" && page !== key;
          return (
            <Touchable
              key={key}
              aria-label={t(title)}
              aria-expanded={page === key}
              onPress={() => toggleMenuPage(key)}
              style={styles.button}
            >
              <Feather name={icon} size={22} color={colors.text} style={{ opacity: isDimmed ? 0.4 : 1 }} />
              <Text
                numberOfLines={1}
                maxFontSize={12}
                style={[styles.title, { opacity: isDimmed ? 0.5 : 1 }]}
              >
                {t(title)}
              </Text>
            </Touchable>
          );
        },
      )}
    </View>
  );
}

/**
 * Five buttons of 20% fill the row. Without the engine three remain, and the free 40% is spread
 * evenly around them.
 */
const styles = StyleSheet.create({
  row: { flex: 1, flexDirection: "row", justifyContent: "space-evenly", paddingTop: 8 },
  button: { width: "20%", alignItems: "center", justifyContent: "center", gap: 5 },
  title: { fontSize: 12, maxWidth: "100%" },
});
