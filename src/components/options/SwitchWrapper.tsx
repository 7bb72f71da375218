// A row with the switch of one yes/no setting, which it stores itself.

import { useState } from "react";
import { ConfigService } from "@/kit/settings/configService";
import type { SwitchKey } from "@/kit/settings/readerSettings";
import type { SettingRowTexts } from "../base/SettingRow";
import { afterSwitch, followsCaller, isRefused, shownByCaller, waitsForCredentials } from "./switchEffects";
import { Toggle } from "./Toggle";

type YesNo = "yes" | "no";

interface SwitchWrapperProps extends SettingRowTexts {
  mode: SwitchKey;
  defaultValue: YesNo;
  /** The setting changes how the open book is laid out. */
  isReading?: boolean;
  /** Called with the new value before it is stored. */
  handleSwitch?: (value: YesNo) => void;
}

export function SwitchWrapper(props: SwitchWrapperProps) {
  const { mode, defaultValue, isReading = false, handleSwitch, ...texts } = props;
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

  return <Toggle {...texts} value={shown.value === "yes"} onChange={toggle} />;
}
