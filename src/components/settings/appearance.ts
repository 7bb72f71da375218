// The actions of the appearance settings page.

import { ConfigService } from "@/kit/settings/configService";
import type { SettingKey } from "@/kit/settings/readerSettings";
import { i18n } from "@/locales/i18n";
import { registerFont } from "@/services/display/customFont";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { storeSetting } from "../options/storeSetting";

export function selectAppearance(mode: SettingKey, value: string): void {
  storeSetting(mode, value);
  // Delayed, so that the toast appears with the new theme.
  setTimeout(reportSuccess, 500);
}

/** `id` is the id of one of the user's fonts, or "" for the device's default font. */
export async function selectSystemFont(id: string): Promise<void> {
  ConfigService.setReaderConfig("systemFont", id);
  try {
    if (id && !(await registerFont(id))) {
      toast.error(i18n.t("Font file not found"));
      return;
    }
  } catch (error) {
    console.error("The font could not be loaded", error);
    toast.error(i18n.t("Operation failed"));
    return;
  }
  useManagerStore.getState().fetchSystemFont();
  reportSuccess();
}

function reportSuccess(): void {
  toast.success(i18n.t("Modification successful"));
}
