// From which language into which: two controls with an arrow between them.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { useLanguage } from "@/locales/useLanguage";

/**
 * Places the source control, an arrow and the target control in one centred row. Both controls
 * come ready made from the caller, so no state is held here. The arrow is picked by reading
 * direction, because mirroring a row does not turn the icon drawn in it.
 */
export function LanguageRow({ source, target }: { source: ReactNode; target: ReactNode }) {
  const { colors } = useTheme();
  const { isFromRight } = useLanguage();
  return (
    <View style={styles.row}>
      {source}
      <Feather name={isFromRight ? "arrow-left" : "arrow-right"} size={18} color={colors.text} />
      {target}
    </View>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: "row",
    alignItems: "center",
    justifyContent: "center",
    gap: 12,
    paddingHorizontal: 12,
  },
});
