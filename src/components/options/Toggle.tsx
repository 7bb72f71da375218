// The app's switch. Whoever shows it keeps its value.

import { Switch } from "react-native";
import { useAccent } from "../base/themes";
import { useControlColors } from "./useControlColors";

interface ToggleProps {
  /** The control's name, in the user's language. */
  label: string;
  value: boolean;
  onChange: (value: boolean) => void;
  isReaderSheet?: boolean;
}

// The browser's switch has a thumb colour of its own for "on".
const activeThumb = { activeThumbColor: "#ffffff" };

export function Toggle({ label, value, onChange, isReaderSheet }: ToggleProps) {
  const accent = useAccent();
  const colors = useControlColors(isReaderSheet);
  return (
    <Switch
      aria-label={label}
      value={value}
      onValueChange={onChange}
      trackColor={{ false: colors.faint, true: accent.text }}
      thumbColor="#ffffff"
      {...activeThumb}
    />
  );
}
