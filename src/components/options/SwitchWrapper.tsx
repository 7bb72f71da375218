// A row with a switch for a yes/no setting, which it reads and stores itself.

import { useState } from "react";
import type { SwitchKey } from "@/kit/settings/readerSettings";
import { isOn } from "@/kit/settings/setting";
import type { SettingRowTexts } from "../base/SettingRow";
import { storeSetting } from "./storeSetting";
import { Toggle } from "./Toggle";

interface SwitchWrapperProps extends SettingRowTexts {
  /** The setting's key. */
  mode: SwitchKey;
  /** The displayed state, if it differs from the stored one. */
  value?: boolean;
  /** Called with the new value before it is stored. Return `false` to cancel the change. */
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
