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
      <Text
        numberOfLines={1}
        style={[styles.text, { color }]}
      >{`${t("Reading progress")}: ${percent}%`}</Text>
      <View style={[styles.track, { backgroundColor: colors.background }]}>
        <View style={[styles.bar, { backgroundColor: color, width: `${progress * 100}%` }]} />
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  text: { opacity: 0.5 },
  track: { height: 3, borderRadius: 1.5, overflow: "hidden" },
  bar: { height: 3 },
});
