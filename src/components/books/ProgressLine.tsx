// How far a book has been read, in words and as a bar.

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
        <Text numberOfLines={1} style={[styles.label, { color }]}>
          {t("Reading progress")}
        </Text>
        {/* Alone, it stands beside the words in either direction. */}
        <Text style={[styles.number, { color }]}>:</Text>
        <Text style={[styles.number, styles.percent, { color }]}>{`${percent}%`}</Text>
      </View>
      <View style={[styles.track, { backgroundColor: colors.background }]}>
        <View style={[styles.bar, { backgroundColor: color, width: `${progress * 100}%` }]} />
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  words: { flexDirection: "row", opacity: 0.5 },
  // Where the line is too short, the words give way and the number stays.
  label: { flexShrink: 1 },
  number: { flexShrink: 0 },
  percent: { marginStart: 4 },
  track: { height: 3, borderRadius: 1.5, overflow: "hidden" },
  bar: { height: 3 },
});
