// A row with the switch of one yes/no setting, which it stores itself.

import { useState } from "react";
import type { SwitchKey } from "@/kit/settings/readerSettings";
import { isOn } from "@/kit/settings/setting";
import type { SettingRowTexts } from "../base/SettingRow";
import { storeSetting } from "./storeSetting";
import { Toggle } from "./Toggle";

interface SwitchWrapperProps extends SettingRowTexts {
  mode: SwitchKey;
  /** What it shows, where that is not what is stored. */
  value?: boolean;
  /** Called with the new value before it is stored. `false` leaves all as it is. */
  handleSwitch?: (value: "yes" | "no") => unknown;
}

export function SwitchWrapper({ mode, value, handleSwitch, ...texts }: SwitchWrapperProps) {
  const [stored, setStored] = useState(() => isOn(mode));
  const change = (isWanted: boolean) => {
    const next = isWanted ? "yes" : "no";
    if (handleSwitch?.(next) === false) return;
    setStored(isWanted);
    storeSetting(mode, next);
  };
  return <Toggle {...texts} value={value ?? stored} onChange={change} />;
}
