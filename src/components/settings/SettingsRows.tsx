// Renders the rows of a settings page from a table: menus, switches, and links to other screens.

import { useRouter } from "expo-router";
import { useTheme } from "expo-router/react-navigation";
import { StyleSheet } from "react-native";
import type { SettingKey, SwitchKey } from "@/kit/settings/readerSettings";
import { Chevron } from "../base/Chevron";
import { SettingRow } from "../base/SettingRow";
import { Text } from "../base/Text";
import { OptionMenu } from "../options/OptionMenu";
import { SwitchWrapper } from "../options/SwitchWrapper";
import type { LinkRow, SettingsRow } from "./rows";
import { shownLabel } from "./shownLabel";

interface SettingsRowsProps {
  rows: readonly SettingsRow[];
  /** Called with the setting's key and the new value when an option is chosen in a menu row. */
  onSelect?: (mode: SettingKey, value: string) => void;
  /** Called with the setting's key before a switch is stored. Return `false` to cancel the change. */
  onSwitch?: (mode: SwitchKey, value: "yes" | "no") => unknown;
}

export function SettingsRows({ rows, onSelect = () => {}, onSwitch }: SettingsRowsProps) {
  return rows.map((row) => {
    if ("optionTitle" in row) {
      const { optionTitle, subtitle, mode, value } = row;
      return (
        <SwitchWrapper
          key={mode}
          title={optionTitle}
          {...{ subtitle, mode, value }}
          handleSwitch={(wanted) => onSwitch?.(mode, wanted)}
        />
      );
    }
    if ("valueList" in row) {
      return <OptionMenu key={row.mode} {...row} defaultValue={shownLabel(row)} handleSelect={onSelect} />;
    }
    return <LinkSetting key={row.title} row={row} />;
  });
}

function LinkSetting({ row }: { row: LinkRow }) {
  const router = useRouter();
  const { colors } = useTheme();
  const { title, subtitle, value, href, onPress } = row;
  const open = () => (href ? router.push(href) : onPress?.());
  return (
    <SettingRow {...{ title, subtitle, value }} role={href ? "link" : "button"} onPress={open}>
      {value ? (
        <Text numberOfLines={1} style={[styles.value, row.isDimmed && styles.dimmed]}>
          {value}
        </Text>
      ) : null}
      <Chevron color={colors.text} />
    </SettingRow>
  );
}

const styles = StyleSheet.create({
  value: { fontSize: 15, flexShrink: 1 },
  dimmed: { opacity: 0.6 },
});
