// The app's button. Kinds: "primary" for the main action of a screen or sheet, "dangerous" for deleting, "plain" for
// other actions, and "icon" for a button without text, whose label is only its accessible name.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import type { ComponentProps, ReactElement } from "react";
import { ActivityIndicator, type ColorValue, StyleSheet } from "react-native";
import { Text } from "./Text";
import { Touchable, type TouchableProps } from "./Touchable";
import { dangerColor, useAccent } from "./themes";

export type IconName = ComponentProps<typeof Feather>["name"];

export interface ButtonProps extends Omit<TouchableProps, "children"> {
  kind?: "plain" | "primary" | "dangerous" | "icon";
  /** The translated text. */
  label: string;
  icon?: IconName | ReactElement;
  /** The button's action is still running. The button keeps the focus but ignores presses. */
  isBusy?: boolean;
  /** The colour of label and icon, for buttons on a background that is not the theme's. */
  color?: ColorValue;
}

export function Button({
  kind = "plain",
  label,
  icon,
  isBusy,
  color,
  style,
  onPress,
  ...props
}: ButtonProps) {
  const { colors } = useTheme();
  const accent = useAccent();
  const { text, fill } = {
    plain: { text: accent.text, fill: undefined },
    primary: { text: colors.card, fill: colors.text },
    dangerous: { text: "#ffffff", fill: dangerColor },
    icon: { text: colors.text, fill: undefined },
  }[kind];
  const ink = color ?? text;
  const isIcon = kind === "icon";
  const picture = typeof icon === "string" ? <Feather name={icon} size={20} color={ink} /> : icon;
  return (
    <Touchable
      aria-label={label}
      aria-busy={isBusy}
      {...props}
      onPress={isBusy ? undefined : onPress}
      style={[
        styles.button,
        !isIcon && styles.labelled,
        !!fill && styles.filled,
        { backgroundColor: fill },
        style,
      ]}
    >
      {isBusy ? <ActivityIndicator aria-hidden size="small" color={ink} /> : picture}
      {!isIcon && (
        <Text isBold={!!fill} numberOfLines={2} style={[styles.label, { color: ink }]}>
          {label}
        </Text>
      )}
    </Touchable>
  );
}

const styles = StyleSheet.create({
  button: {
    flexDirection: "row",
    alignItems: "center",
    justifyContent: "center",
    gap: 8,
    minWidth: 44,
    minHeight: 44,
    borderRadius: 22,
  },
  labelled: { paddingHorizontal: 14, paddingVertical: 4 },
  filled: { paddingHorizontal: 22 },
  label: { flexShrink: 1, fontSize: 15, textAlign: "center" },
});
