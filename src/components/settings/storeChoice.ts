import type { SettingKey } from "@/kit/settings/readerSettings";
import { i18n } from "@/locales/i18n";
import { toast } from "@/services/toast";
import { storeSetting } from "../options/storeSetting";

/** Stores what was chosen on a settings page, and says so. */
export function storeChoice(mode: SettingKey, value: string): void {
  storeSetting(mode, value);
  toast.success(i18n.t("Modification successful"));
}
