// A row that shows the selected option and opens a menu with the others. The caller stores the choice.

import { useTheme } from "expo-router/react-navigation";
import { useState } from "react";
import { StyleSheet, useWindowDimensions } from "react-native";
import { textEnd } from "@/device/screen/textStart";
import { labelText, useT } from "@/locales/i18n";
import { DropDown } from "../base/DropDown";
import type { PopupEntry } from "../base/PopupMenu";
import type { SettingRowTexts } from "../base/SettingRow";
import { Text } from "../base/Text";
import type { Choice } from "../settings/rows";
import { addKindleDevice } from "./addKindleDevice";

interface OptionMenuProps<Mode> extends SettingRowTexts {
  valueList?: readonly (Choice | null | undefined)[];
  /**
   * The label of the selected option, or another text, already translated. It replaces the user's choice whenever it
   * changes.
   */
  defaultValue: string;
  /** The setting's key, or the name of an action. It is passed to `handleSelect`. */
  mode: Mode;
  handleSelect: (mode: Mode, value: string) => void;
  /** Adds an entry for adding a Kindle device. */
  isAddKindle?: boolean;
}

export function OptionMenu<Mode extends string>(props: OptionMenuProps<Mode>) {
  const { valueList = [], defaultValue, mode, handleSelect, isAddKindle, ...texts } = props;
  const t = useT();
  const window = useWindowDimensions();
  const { colors } = useTheme();
  const [shown, setShown] = useState({ label: defaultValue, defaultValue });
  if (shown.defaultValue !== defaultValue) setShown({ label: defaultValue, defaultValue });
  const chosen = valueList.find((choice) => choice?.label === shown.label);
  const shownLabel = chosen ? labelText(chosen) : shown.label;

  const choose = ({ label, value }: Choice) => {
    handleSelect(mode, value);
    setShown({ label, defaultValue });
  };

  const entries: PopupEntry[] = valueList
    .filter((choice) => !!choice)
    .map((choice) => ({
      key: choice.value,
      label: labelText(choice),
      isCurrent: choice.label === shown.label,
      onPress: () => choose(choice),
    }));
  if (isAddKindle) {
    entries.push({
      key: "add device",
      label: t("Add device"),
      icon: "plus",
      onPress: addKindleDevice,
    });
  }

  return (
    <DropDown
      {...texts}
      value={shownLabel}
      face={
        <Text
          numberOfLines={2}
          style={[styles.label, textEnd, { color: colors.text, maxWidth: window.width * 0.5 }]}
        >
          {shownLabel}
        </Text>
      }
      entries={entries}
    />
  );
}

const styles = StyleSheet.create({ label: { fontSize: 15, flexShrink: 1 } });
