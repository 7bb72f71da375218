// Draws the rows of a settings page from their tables: menus, switches, and links to other screens.

import { useRouter } from "expo-router";
import { useTheme } from "expo-router/react-navigation";
import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import type { SettingKey, SwitchKey } from "@/kit/settings/readerSettings";
import { useT } from "@/locales/i18n";
import { Chevron } from "../base/Chevron";
import { Text } from "../base/Text";
import { Touchable } from "../base/Touchable";
import { OptionMenu } from "../options/OptionMenu";
import { SwitchWrapper } from "../options/SwitchWrapper";
import type { LinkRow, MenuRow, SwitchRow } from "./rows";
import { shownLabel } from "./shownLabel";

interface SettingsRowsProps {
  rows: readonly (MenuRow | SwitchRow | LinkRow)[];
  /** Stores what is chosen in a menu row. */
  onSelect?: (mode: SettingKey, value: string) => void;
  onSwitch?: (mode: SwitchKey, value: "yes" | "no") => void;
}

export function SettingsRows({ rows, onSelect = () => {}, onSwitch }: SettingsRowsProps) {
  return rows.map((row) => {
    if ("optionTitle" in row) {
      const { optionTitle, subtitle, ...control } = row;
      return (
        <SettingRow key={row.mode} title={optionTitle} subtitle={subtitle}>
          <SwitchWrapper
            {...control}
            title={optionTitle}
            handleSwitch={(value) => onSwitch?.(row.mode, value)}
          />
        </SettingRow>
      );
    }
    if ("valueList" in row) {
      const { title, subtitle, mode, valueList } = row;
      return (
        <SettingRow key={mode} title={title} subtitle={subtitle}>
          <OptionMenu
            {...{ title, mode, valueList }}
            defaultValue={shownLabel(row)}
            handleSelect={onSelect}
          />
        </SettingRow>
      );
    }
    return <LinkSetting key={row.title} row={row} />;
  });
}

function LinkSetting({ row }: { row: LinkRow }) {
  const t = useT();
  const router = useRouter();
  const { colors } = useTheme();
  const { title, subtitle, value, href, onPress } = row;
  const open = () => (href ? router.push(href) : onPress?.());
  return (
    <Touchable
      role={href ? "link" : "button"}
      aria-label={value ? `${t(title)}: ${value}` : t(title)}
      onPress={open}
    >
      <SettingRow title={title} subtitle={subtitle}>
        {value ? (
          <Text numberOfLines={1} style={[styles.value, row.isDimmed && styles.dimmed]}>
            {value}
          </Text>
        ) : null}
        <Chevron color={colors.text} />
      </SettingRow>
    </Touchable>
  );
}

interface SettingRowProps {
  title: string;
  subtitle?: string;
  /** The control at the end of the row. */
  children: ReactNode;
}

/** For a row whose control is none of the three. */
export function SettingRow({ title, subtitle, children }: SettingRowProps) {
  const t = useT();
  return (
    <View style={styles.row}>
      <View style={styles.line}>
        <Text style={styles.title}>{t(title)}</Text>
        <View style={styles.control}>{children}</View>
      </View>
      {subtitle ? <Text style={styles.subtitle}>{t(subtitle)}</Text> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { minHeight: 55, justifyContent: "center" },
  // Where a long word and the control have no room beside each other, the control stands below.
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
  control: {
    flexDirection: "row",
    alignItems: "center",
    gap: 6,
    flexShrink: 0,
    maxWidth: "65%",
    marginStart: "auto",
  },
  value: { fontSize: 15, flexShrink: 1 },
  dimmed: { opacity: 0.6 },
  subtitle: { fontSize: 13, opacity: 0.6, paddingBottom: 12, marginTop: -4 },
});
