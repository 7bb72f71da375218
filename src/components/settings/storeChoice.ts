import { ConfigService } from "@/kit/settings/configService";
import type { SettingKey } from "@/kit/settings/readerSettings";
import { i18n } from "@/locales/i18n";
import { toast } from "@/services/toast";

/** Stores what was chosen on a settings page, and says so. */
export function storeChoice(mode: SettingKey, value: string): void {
  ConfigService.setReaderConfig(mode, value);
  toast.success(i18n.t("Modification successful"));
}
