// The switches of the services that get positions, notes and words.

import { useState } from "react";
import { i18n } from "@/locales/i18n";
import { toast } from "@/services/toast";
import { SettingsRows } from "../SettingsRows";
import { askCredentials } from "./credentials";
import { ThirdpartySyncSwitchConfig } from "./thirdpartyTable";

export function ServiceSwitches() {
  // A switch reads its setting when it is made.
  const [accepted, setAccepted] = useState(0);
  const onSwitch = (mode: string, value: string) => {
    const row = ThirdpartySyncSwitchConfig.find((other) => other.mode === mode);
    if (row && value === "yes") {
      // "yes" is stored when they are good.
      void askCredentials(row, () => setAccepted((count) => count + 1));
      return false;
    }
    toast.success(i18n.t("Change successful"));
  };
  return <SettingsRows key={accepted} rows={ThirdpartySyncSwitchConfig} onSwitch={onSwitch} />;
}
