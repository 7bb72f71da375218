// A row of a list or menu. The selected row is bold and has a check mark.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import type { ReactElement, ReactNode } from "react";
import { type ColorValue, StyleSheet, View } from "react-native";
import type { IconName } from "./Button";
import { Chevron } from "./Chevron";
import { Text } from "./Text";
import { Touchable, type TouchableProps } from "./Touchable";

export interface ListRowProps extends TouchableProps {
  /** The translated text. */
  label: string;
  /** A smaller line below the label. */
  detail?: string;
  icon?: IconName | ReactElement;
  isChosen?: boolean;
  /** The row opens another screen or list, and shows an arrow. */
  leadsOn?: boolean;
  /** The text colour, for rows on a background that is not the theme's. */
  color?: ColorValue;
  /** Shown at the end of the row. */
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
