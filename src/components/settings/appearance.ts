// What choices on the appearance page do, besides being stored.

import { PresetThemeList } from "@/kit/config/presetThemeList";
import { ConfigService } from "@/kit/settings/configService";
import type { SettingKey } from "@/kit/settings/readerSettings";
import { isOn } from "@/kit/settings/setting";
import { i18n } from "@/locales/i18n";
import { registerFont } from "@/services/display/customFont";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";

const effects = new Map<SettingKey, () => void>([
  ["appSkin", applySkin],
  ["theme", () => useManagerStore.getState().fetchTheme()],
  ["systemFontSize", () => useManagerStore.getState().fetchSystemFontSize()],
]);

export function selectAppearance(mode: SettingKey, value: string): void {
  ConfigService.setReaderConfig(mode, value);
  effects.get(mode)?.();
  // In the new look.
  setTimeout(reportSuccess, 500);
}

/** A new skin also gives the pages of books its colours. */
function applySkin(): void {
  const skin = ConfigService.getReaderConfig("appSkin");
  const isNight = skin === "night" || (skin === "system" && isOn("isOSNight"));
  const colors = PresetThemeList.find(({ key }) => key === (isNight ? "night" : "light"));
  ConfigService.setReaderConfig("backgroundColor", colors?.backgroundColor);
  ConfigService.setReaderConfig("textColor", colors?.textColor);
  useManagerStore.getState().fetchDarkMode();
  useReaderStore.getState().fetchBackgroundColor();
  useReaderStore.getState().fetchTextColor();
}

/** `id` is that of one of the user's fonts; empty for the device's own font. */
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
