// A switch for one yes/no setting, which it stores itself.

import { useState } from "react";
import { Switch } from "react-native";
import { ConfigService } from "@/kit/settings/configService";
import type { SwitchKey } from "@/kit/settings/readerSettings";
import { useT } from "@/locales/i18n";
import { useAccent } from "../base/themes";
import { afterSwitch, followsCaller, isRefused, shownByCaller, waitsForCredentials } from "./switchEffects";
import { useControlColors } from "./useControlColors";

type YesNo = "yes" | "no";

interface SwitchWrapperProps {
  /** What is switched, as a text key: the control's name. */
  title: string;
  mode: SwitchKey;
  defaultValue: YesNo;
  /** The setting changes how the open book is laid out. */
  isReading?: boolean;
  isReaderSheet?: boolean;
  /** Called with the new value before it is stored. */
  handleSwitch?: (value: YesNo) => void;
}

export function SwitchWrapper(props: SwitchWrapperProps) {
  const { title, mode, defaultValue, isReading = false, isReaderSheet, handleSwitch } = props;
  const t = useT();
  const accent = useAccent();
  const colors = useControlColors(isReaderSheet);
  const [shown, setShown] = useState(() => {
    const stored = shownByCaller.has(mode) ? undefined : ConfigService.getReaderConfig(mode);
    return { value: stored || defaultValue, defaultValue };
  });
  if (followsCaller.has(mode) && shown.defaultValue !== defaultValue) {
    setShown({ value: defaultValue, defaultValue });
  }

  const toggle = () => {
    const value = shown.value === "yes" ? "no" : "yes";
    if (value === "yes" && isRefused(mode)) return;
    handleSwitch?.(value);
    if (value === "yes" && waitsForCredentials.has(mode)) return;
    setShown({ value, defaultValue });
    ConfigService.setReaderConfig(mode, value);
    afterSwitch(mode, isReading);
  };

  // The browser's switch has a thumb colour of its own for "on".
  const activeThumb = { activeThumbColor: "#ffffff" };
  return (
    <Switch
      aria-label={t(title)}
      value={shown.value === "yes"}
      onValueChange={toggle}
      trackColor={{ false: colors.faint, true: accent.text }}
      thumbColor="#ffffff"
      {...activeThumb}
    />
  );
}
