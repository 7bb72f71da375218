// One row of a list to choose from or to go on from. The chosen one is bold and has a tick.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import type { ReactElement, ReactNode } from "react";
import { type ColorValue, StyleSheet, View } from "react-native";
import type { IconName } from "./Button";
import { Chevron } from "./Chevron";
import { Text } from "./Text";
import { Touchable, type TouchableProps } from "./Touchable";

export interface ListRowProps extends TouchableProps {
  /** As it is shown, in the user's language. */
  label: string;
  /** A smaller line below the label. */
  detail?: string;
  icon?: IconName | ReactElement;
  isChosen?: boolean;
  /** It opens another screen or list. */
  leadsOn?: boolean;
  /** Of its text, where the row stands on other colours than the theme's. */
  color?: ColorValue;
  /** Stands at its end. */
  children?: ReactNode;
}

export function ListRow({
  label,
  detail,
  icon,
  isChosen,
  leadsOn,
  color,
  children,
  style,
  ...props
}: ListRowProps) {
  const { colors } = useTheme();
  const ink = color ?? colors.text;
  return (
    <Touchable
      aria-label={detail ? `${label}, ${detail}` : label}
      aria-current={isChosen}
      {...props}
      style={[styles.row, style]}
    >
      {typeof icon === "string" ? <Feather name={icon} size={20} color={ink} /> : icon}
      <View style={styles.texts}>
        <Text isBold={isChosen} style={[styles.label, { color: ink }]}>
          {label}
        </Text>
        {detail ? <Text style={[styles.detail, { color: ink }]}>{detail}</Text> : null}
      </View>
      {children}
      {isChosen && <Feather name="check" size={20} color={ink} />}
      {leadsOn && <Chevron color={colors.notification} />}
    </Touchable>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: "row",
    alignItems: "center",
    gap: 12,
    minHeight: 48,
    paddingHorizontal: 20,
    paddingVertical: 8,
  },
  texts: { flexGrow: 1, flexShrink: 1, gap: 2 },
  label: { fontSize: 16 },
  detail: { fontSize: 13, opacity: 0.7 },
});
