// A sheet of a settings page with rows to pick from. It closes first and then hands over what was picked.

import Feather from "@expo/vector-icons/Feather";
import { BottomSheetScrollView } from "@gorhom/bottom-sheet";
import { useTheme } from "expo-router/react-navigation";
import { Pressable, StyleSheet } from "react-native";
import { Text } from "../base/Text";
import { AppSheet } from "./AppSheet";

interface PickerRow {
  value: string;
  /** As it is shown. */
  label: string;
}

interface PickerSheetProps {
  /** As it is shown. */
  title: string;
  rows: readonly PickerRow[];
  current: string;
  onPick: (value: string) => void;
  /** The sheet has gone, or is to go. */
  onClose: () => void;
}

export function PickerSheet({ title, rows, current, onPick, onClose }: PickerSheetProps) {
  const { colors } = useTheme();
  return (
    <AppSheet title={title} height={Math.min(500, 150 + (rows.length + 1) * 55)} onDismiss={onClose}>
      <BottomSheetScrollView>
        {rows.map(({ value, label }) => (
          <Pressable
            key={value}
            role="button"
            aria-label={label}
            aria-current={value === current}
            onPress={() => {
              onClose();
              onPick(value);
            }}
            style={styles.row}
          >
            <Text isBold={value === current} style={styles.label}>
              {label}
            </Text>
            {value === current && <Feather name="check" size={20} color={colors.text} />}
          </Pressable>
        ))}
      </BottomSheetScrollView>
    </AppSheet>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center", minHeight: 55, gap: 10, paddingHorizontal: 20 },
  label: { flex: 1, fontSize: 16 },
});
