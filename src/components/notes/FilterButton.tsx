// A button that opens a filter's options. It is coloured while the filter is active.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import { StyleSheet } from "react-native";
import { Text } from "../base/Text";
import { Touchable } from "../base/Touchable";
import { useAccent } from "../base/themes";

/**
 * Shows a label with a chevron and hands taps to `onPress`; opening the options is up to the
 * parent. It keeps no state, so the parent tells it through `isSet` whether the filter is active.
 */
interface FilterButtonProps {
  /** The translated text. */
  label: string;
  /**
   * If left out, the button keeps its resting look. NoteScreen does this and puts the chosen
   * book's name in the label instead.
   */
  isSet?: boolean;
  onPress: () => void;
}

export function FilterButton({ label, isSet, onPress }: FilterButtonProps) {
  const { colors } = useTheme();
  const accent = useAccent();
  // Shared by the text and the chevron, so that both change together.
  const color = isSet ? accent.text : colors.text;
  return (
    <Touchable aria-label={label} onPress={onPress} style={styles.button}>
      <Text isBold={isSet} numberOfLines={2} style={[styles.label, { color }]}>
        {label}
      </Text>
      <Feather name="chevron-down" size={18} color={color} />
    </Touchable>
  );
}

const styles = StyleSheet.create({
  button: {
    flexShrink: 1,
    flexDirection: "row",
    alignItems: "center",
    gap: 4,
    minHeight: 44,
    paddingHorizontal: 8,
  },
  label: { flexShrink: 1, fontSize: 15 },
});
