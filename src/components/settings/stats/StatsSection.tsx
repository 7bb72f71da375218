// A card of the statistics page, with a title and the period that it covers.

import { useTheme } from "expo-router/react-navigation";
import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { Text } from "../../base/Text";
import { SectionTitle } from "../SectionTitle";

/**
 * Draws only the frame; the chart comes as `children` and lies below the head.
 */
export function StatsSection({
  title,
  span,
  children,
}: {
  title: TextKey;
  span: TextKey;
  children: ReactNode;
}) {
  const t = useT();
  const { colors } = useTheme();
  // The title is handed on as a key, whereas the period is translated here. The badge takes the
  // page's background colour to stand out from the card.
  return (
    <View style={[styles.card, { backgroundColor: colors.card }]}>
      <View style={styles.head}>
        <SectionTitle title={title} />
        <Text style={[styles.badge, { backgroundColor: colors.background }]}>{t(span)}</Text>
      </View>
      {children}
    </View>
  );
}

/**
 * `overflow: "hidden"` makes the rounded corners clip the badge's background, which a text on iOS
 * does not do by itself. `flexWrap` moves the badge below a long title.
 */
const styles = StyleSheet.create({
  card: { marginTop: 12, padding: 16, paddingTop: 6, borderRadius: 12 },
  head: { flexDirection: "row", flexWrap: "wrap", alignItems: "center", justifyContent: "space-between" },
  badge: { fontSize: 12, paddingHorizontal: 10, paddingVertical: 4, borderRadius: 12, overflow: "hidden" },
});
