// A row with a switch. This is a controlled component: the parent keeps the value.

import { useTheme } from "expo-router/react-navigation";
import { Platform, StyleSheet, Switch, View } from "react-native";
import { SettingRow, type SettingRowTexts } from "../base/SettingRow";
import { useAccent } from "../base/themes";

interface ToggleProps extends SettingRowTexts {
  value: boolean;
  onChange: (value: boolean) => void;
}

// In browsers, the switch would have a default thumb colour when it is on, and would be focusable in addition to its
// row.
const browserLook = Platform.OS === "web" && { activeThumbColor: "#ffffff", disabled: true };

export function Toggle({ value, onChange, ...texts }: ToggleProps) {
  const accent = useAccent();
  const { colors } = useTheme();
  return (
    <SettingRow {...texts} role="switch" aria-checked={value} onPress={() => onChange(!value)}>
      <View aria-hidden style={styles.face}>
        <Switch
          value={value}
          trackColor={{ false: colors.notification, true: accent.text }}
          thumbColor="#ffffff"
          {...browserLook}
        />
      </View>
    </SettingRow>
  );
}

const styles = StyleSheet.create({ face: { pointerEvents: "none" } });
