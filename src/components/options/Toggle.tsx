// The app's switch. Whoever shows it keeps its value.

import { useTheme } from "expo-router/react-navigation";
import { Switch } from "react-native";
import { useAccent } from "../base/themes";

interface ToggleProps {
  /** The control's name, in the user's language. */
  label: string;
  value: boolean;
  onChange: (value: boolean) => void;
}

// The browser's switch has a thumb colour of its own for "on".
const activeThumb = { activeThumbColor: "#ffffff" };

export function Toggle({ label, value, onChange }: ToggleProps) {
  const accent = useAccent();
  const { colors } = useTheme();
  return (
    <Switch
      aria-label={label}
      value={value}
      onValueChange={onChange}
      trackColor={{ false: colors.notification, true: accent.text }}
      thumbColor="#ffffff"
      {...activeThumb}
    />
  );
}
