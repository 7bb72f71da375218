// A text field in a bottom sheet: the sheet makes room for the keyboard.

import { BottomSheetTextInput } from "@gorhom/bottom-sheet";
import { useTheme } from "expo-router/react-navigation";
import type { ComponentProps } from "react";
import { StyleSheet } from "react-native";
import { useManagerStore } from "@/stores/managerStore";

type SheetTextFieldProps = ComponentProps<typeof BottomSheetTextInput>;

/** `placeholder`, in the user's language, is the field's name too. */
export function SheetTextField({ style, ...rest }: SheetTextFieldProps) {
  const { colors } = useTheme();
  const systemFont = useManagerStore((state) => state.systemFont);
  const scale = useManagerStore((state) => state.systemFontSize);
  const own = {
    color: colors.text,
    backgroundColor: colors.background,
    borderColor: colors.border,
    fontFamily: systemFont || "System",
    fontSize: 16 * scale,
  };
  return (
    <BottomSheetTextInput
      aria-label={rest.placeholder}
      placeholderTextColor={colors.notification}
      autoCapitalize="none"
      {...rest}
      style={[styles.field, own, style]}
    />
  );
}

const styles = StyleSheet.create({
  field: { borderWidth: 1, borderRadius: 8, minHeight: 44, paddingHorizontal: 12, paddingVertical: 10 },
});
