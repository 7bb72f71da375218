// The switches for external services that receive reading progress, notes and words.

import { useState } from "react";
import { isOn } from "@/kit/settings/setting";
import { i18n } from "@/locales/i18n";
import { toast } from "@/services/toast";
import { useAsyncValue } from "../../base/useAsyncValue";
import { SettingsRows } from "../SettingsRows";
import { askCredentials, servicesWithoutKey } from "./credentials";
import { ThirdpartySyncSwitchConfig } from "./thirdpartyTable";

const missing = {
  on: "The key is missing on this device. To enter it, switch this off and on again.",
  off: "The key is missing on this device. To enter it, switch this on.",
} as const;

export function ServiceSwitches() {
  // Used as React key: a switch reads its setting only when it is mounted.
  const [accepted, setAccepted] = useState(0);
  const onSwitch = (mode: string, value: string) => {
    const row = ThirdpartySyncSwitchConfig.find((other) => other.mode === mode);
    if (row && value === "yes") {
      // "yes" is stored only after the credentials have been accepted.
      void askCredentials(row, () => setAccepted((count) => count + 1));
      return false;
    }
    toast.success(i18n.t("Change successful"));
  };
  const keyless = useAsyncValue(servicesWithoutKey, [accepted]);
  const rows = ThirdpartySyncSwitchConfig.map((row) =>
    keyless?.has(row.mode) ? { ...row, subtitle: isOn(row.mode) ? missing.on : missing.off } : row,
  );
  return <SettingsRows key={accepted} rows={rows} onSwitch={onSwitch} />;
}
