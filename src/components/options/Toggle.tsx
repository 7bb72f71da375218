// A row with the app's switch. Whoever shows it keeps its value.

import { useTheme } from "expo-router/react-navigation";
import { Platform, StyleSheet, Switch, View } from "react-native";
import { SettingRow, type SettingRowTexts } from "../base/SettingRow";
import { useAccent } from "../base/themes";

interface ToggleProps extends SettingRowTexts {
  value: boolean;
  onChange: (value: boolean) => void;
}

// The browser's switch has a thumb colour of its own for "on", and would take the focus beside its row.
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
