// What choices on the general page do, besides being stored.

import type { SettingKey } from "@/kit/settings/readerSettings";
import { i18n } from "@/locales/i18n";
import { holdOrientation } from "@/services/display/orientation";
import { toast } from "@/services/toast";
import { storeChoice } from "./storeChoice";

export function selectGeneral(mode: SettingKey, value: string): void {
  // The result is not awaited, so the choice is stored without waiting for the screen to turn.
  if (mode === "lockOrientation") void holdOrientation(value);
  storeChoice(mode, value);
}

export async function selectLanguage(code: string): Promise<void> {
  try {
    await i18n.changeLanguage(code);
    // Translated only after the change has finished, so that the message appears in the new
    // language. A failed change skips it and goes to the `catch`.
    toast.success(i18n.t("Modification successful"));
  } catch (error) {
    console.error("The texts could not be loaded", error);
    toast.error(i18n.t("Operation failed"));
  }
}
