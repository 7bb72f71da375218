// The reading progress as text and as a bar.

import { useTheme } from "expo-router/react-navigation";
import { type ColorValue, StyleSheet, View } from "react-native";
import { useT } from "@/locales/i18n";
import { Text } from "../base/Text";

interface ProgressLineProps {
  /** From 0 to 1. */
  progress: number;
  color: ColorValue;
}

export function ProgressLine({ progress, color }: ProgressLineProps) {
  const t = useT();
  const { colors } = useTheme();
  const percent = (progress * 100).toFixed(2);
  return (
    <>
      <View style={styles.words}>
        <View style={styles.label}>
          <Text numberOfLines={1} style={[styles.shrinking, { color }]}>
            {t("Reading progress")}
          </Text>
          {/* A separate element, so that it is placed correctly in left-to-right and right-to-left languages. */}
          <Text style={[styles.colon, { color }]}>:</Text>
        </View>
        <Text style={{ color }}>{`${percent}%`}</Text>
      </View>
      <View style={[styles.track, { backgroundColor: colors.background }]}>
        <View style={[styles.bar, { backgroundColor: color, width: `${progress * 100}%` }]} />
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  // If the line is too short, the number wraps to the next one.
  words: { flexDirection: "row", flexWrap: "wrap", opacity: 0.5 },
  label: { flexDirection: "row", maxWidth: "100%" },
  shrinking: { flexShrink: 1 },
  colon: { flexShrink: 0, marginEnd: 4 },
  track: { height: 3, borderRadius: 1.5, overflow: "hidden" },
  bar: { height: 3 },
});
