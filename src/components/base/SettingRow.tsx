// A row of a settings page: title, optional description, and a value or control at the end.

import { type ReactNode, useId } from "react";
import { StyleSheet, View } from "react-native";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { Text } from "./Text";
import { Touchable, type TouchableProps } from "./Touchable";

export interface SettingRowTexts {
  title: TextKey;
  subtitle?: TextKey;
  /** Shows only the control; the title is its accessible name. For places where the title is visible already. */
  isTitleHidden?: boolean;
}

interface SettingRowProps extends SettingRowTexts, Omit<TouchableProps, "style" | "children"> {
  /** The current value, translated. It is part of the control's accessible name. */
  value?: string;
  /** Shown at the end of the row. If `onPress` is set, it is only an indicator, and the whole row is the control. */
  children?: ReactNode;
}

export function SettingRow({ title, subtitle, isTitleHidden, value, children, ...control }: SettingRowProps) {
  const t = useT();
  const subtitleId = useId();
  const content = isTitleHidden ? (
    children
  ) : (
    <>
      <View style={styles.line}>
        <Text style={styles.title}>{t(title)}</Text>
        <View style={styles.end}>{children}</View>
      </View>
      {subtitle ? (
        <Text id={subtitleId} style={styles.subtitle}>
          {t(subtitle)}
        </Text>
      ) : null}
    </>
  );
  const style = isTitleHidden ? styles.alone : styles.row;
  if (!control.onPress) return <View style={style}>{content}</View>;
  return (
    <Touchable
      aria-label={value ? `${t(title)}: ${value}` : t(title)}
      {...(subtitle && { "aria-describedby": subtitleId, accessibilityHint: t(subtitle) })}
      {...control}
      style={style}
    >
      {content}
    </Touchable>
  );
}

const styles = StyleSheet.create({
  // Keeps the focus outline away from the text.
  row: {
    minHeight: 55,
    justifyContent: "center",
    marginHorizontal: -8,
    paddingHorizontal: 8,
    borderRadius: 8,
  },
  alone: { minHeight: 44, justifyContent: "center" },
  // If a long word leaves no room for the control, it wraps to the next line.
  line: {
    flexDirection: "row",
    flexWrap: "wrap",
    alignContent: "center",
    alignItems: "center",
    columnGap: 16,
    minHeight: 55,
    paddingVertical: 6,
  },
  title: { flex: 1, minWidth: "auto", maxWidth: "100%", fontSize: 16 },
  end: {
    flexDirection: "row",
    alignItems: "center",
    gap: 6,
    flexShrink: 0,
    maxWidth: "65%",
    marginStart: "auto",
  },
  subtitle: { fontSize: 13, opacity: 0.6, paddingBottom: 12, marginTop: -4 },
});
