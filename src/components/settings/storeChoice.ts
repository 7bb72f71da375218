/*
 * Runs the two steps that follow a choice in order, so the toast appears only if storing did not
 * throw.
 */
import type { SettingKey } from "@/kit/settings/readerSettings";
import { i18n } from "@/locales/i18n";
import { toast } from "@/services/toast";
import { storeSetting } from "../options/storeSetting";

/** Stores a setting and shows a confirmation. */
export function storeChoice(mode: SettingKey, value: string): void {
  storeSetting(mode, value);
  toast.success(i18n.t("Modification successful"));
}
