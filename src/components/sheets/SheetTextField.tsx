// A text field for forms, with the theme's colours and the app's font.

import { useTheme } from "expo-router/react-navigation";
import type { Ref } from "react";
import { StyleSheet, TextInput, type TextInputProps, type TextStyle } from "react-native";
import { fontFamily } from "@/device/screen/fontFamily";
import { useLanguage } from "@/locales/useLanguage";
import { useManagerStore } from "@/stores/managerStore";

/** The translated `placeholder` is also the field's accessible name. */
export function SheetTextField({ style, ...rest }: TextInputProps & { ref?: Ref<TextInput> }) {
  const { colors } = useTheme();
  const systemFont = useManagerStore((state) => state.systemFont);
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  const scale = useManagerStore((state) => state.systemFontSize);
  const { isFromRight } = useLanguage();
  const own: TextStyle = {
    // Without this, browsers align the placeholder to the left even in right-to-left languages.
    textAlign: isFromRight ? "right" : "left",
    color: colors.text,
    backgroundColor: colors.background,
    borderColor: isEinkMode ? colors.text : colors.border,
    fontFamily: fontFamily(systemFont),
    fontSize: 16 * scale,
  };
  return (
    <TextInput
      aria-label={rest.placeholder}
      placeholderTextColor={colors.notification}
      autoCapitalize="none"
      blurOnSubmit={false}
      {...rest}
      style={[styles.field, own, style]}
    />
  );
}

const styles = StyleSheet.create({
  field: { borderWidth: 1, borderRadius: 8, minHeight: 44, paddingHorizontal: 12, paddingVertical: 10 },
});
