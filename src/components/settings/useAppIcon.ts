// Reads and changes the app's launcher icon.

import { getAppIconName, setAlternateAppIcon, supportsAlternateIcons } from "expo-alternate-app-icons";
import { useEffect, useRef, useState } from "react";
import { ConfigService } from "@/kit/settings/configService";
import { i18n } from "@/locales/i18n";
import { toast } from "@/services/toast";

/**
 * Names outside this list, including the default one, are never passed to the device as an icon
 * name.
 */
const alternateIcons: readonly string[] = [
  "Cute",
  "Neon",
  "Glass",
  "Nostalgia",
  "Technology",
  "Vintage",
  "Pink",
  "Cosmic",
  "Cartoon",
];

/** The device reports the app's original icon as having no name. */
const firstIcon = "Default";

export function useAppIcon() {
  const [active, setActive] = useState(firstIcon);
  // Starts as true, so no change is accepted until the effect below has read the active icon.
  const [isBusy, setBusy] = useState(true);
  // A ref, because it takes effect immediately, before the disabled tiles are rendered.
  const isChanging = useRef(false);

  useEffect(() => {
    if (supportsAlternateIcons) setActive(readActiveIcon());
    setBusy(false);
  }, []);

  const change = async (name: string) => {
    // Choosing the icon that is already active does nothing, not even a toast.
    if (!supportsAlternateIcons || isBusy || isChanging.current || name === active) return;
    isChanging.current = true;
    setBusy(true);
    try {
      // For the default icon this gives null, which asks the device for its original icon.
      const target = alternateIcons.includes(name) ? name : null;
      const reported = await setAlternateAppIcon(target);
      // Throwing here skips the lines below, so neither the shown nor the stored name changes
      // after a mismatch.
      if (reported !== target) throw new Error("The active app icon does not match the selection");
      setActive(reported ?? firstIcon);
      // Kept as a fallback for readActiveIcon, for when the device cannot be asked.
      ConfigService.setItem("appIconName", name);
      toast.success(i18n.t("Modification successful"));
    } catch (error) {
      console.error("Failed to change the app icon", error);
      toast.error(i18n.t("Operation failed"));
    } finally {
      // Runs after success and failure alike, otherwise one failed attempt would block all later
      // ones.
      isChanging.current = false;
      setBusy(false);
    }
  };
  return { active, isBusy, change };
}

function readActiveIcon(): string {
  try {
    const name = getAppIconName();
    // An unknown name is logged but still returned, so no tile is wrongly marked as active.
    if (name && !alternateIcons.includes(name)) console.error(`Unknown app icon: ${name}`);
    return name || firstIcon;
  } catch (error) {
    console.error("Failed to get the current app icon", error);
    return ConfigService.getItem("appIconName") || firstIcon;
  }
}
