// A row that shows the current value and opens a popup menu with the alternatives.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { useT } from "@/locales/i18n";
import { type PopupEntry, PopupMenu, usePopup } from "./PopupMenu";
import { SettingRow, type SettingRowTexts } from "./SettingRow";

interface DropDownProps extends SettingRowTexts {
  /** The current value, translated. */
  value?: string;
  face: ReactNode;
  /** The menu's entries. The menu closes before an entry's `onPress` is called. */
  entries?: readonly PopupEntry[];
  /** Menu content other than a list of entries, such as a slider. */
  children?: (close: () => void) => ReactNode;
}

export function DropDown({ value, face, entries, children, ...texts }: DropDownProps) {
  const t = useT();
  const { colors } = useTheme();
  const { anchor, place, open, close } = usePopup();
  return (
    <>
      <SettingRow {...texts} value={value} aria-expanded={place !== null} onPress={open}>
        <View ref={anchor} style={styles.anchor}>
          {face}
          <Feather name="chevron-down" size={18} color={colors.text} />
        </View>
      </SettingRow>
      {place && (
        <PopupMenu title={t(texts.title)} anchor={place} entries={entries} onClose={close}>
          {children?.(close)}
        </PopupMenu>
      )}
    </>
  );
}

const styles = StyleSheet.create({
  anchor: { flexDirection: "row", alignItems: "center", minHeight: 44, gap: 6 },
});
