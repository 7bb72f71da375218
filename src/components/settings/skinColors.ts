// Applies the app's light or dark mode to the colours of books.

import { PresetThemeList } from "@/kit/config/presetThemeList";
import { ConfigService } from "@/kit/settings/configService";
import type { SettingKey } from "@/kit/settings/readerSettings";
import { setting } from "@/kit/settings/setting";
import { currentReader } from "@/services/library/currentReader";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";

/**
 * Applies the setting `appSkin`. Light and dark mode also set the colours of books; "system" clears them, so that books
 * follow the device's mode.
 */
export function applySkin(): void {
  const skin = setting("appSkin");
  const colors = PresetThemeList.find(({ key }) => key === skin);
  storePageColors(colors?.backgroundColor ?? "", colors?.textColor ?? "");
  useManagerStore.getState().fetchDarkMode();
}

function storePageColors(backgroundColor: string, textColor: string): void {
  ConfigService.setReaderConfig("backgroundColor", backgroundColor);
  ConfigService.setReaderConfig("textColor", textColor);
  useReaderStore.getState().fetchBackgroundColor();
  useReaderStore.getState().fetchTextColor();
}

/**
 * Older versions stored fixed colours for books when "Follow OS" was chosen. This removes them. Colours that the user
 * has chosen are kept: their journal entries have a different time than that of `appSkin`.
 */
export function clearLegacyPageColors(): void {
  const [backgroundColor, textColor] = [setting("backgroundColor"), setting("textColor")];
  const isPreset = PresetThemeList.some(
    (theme) =>
      ["light", "night"].includes(theme.key) &&
      theme.backgroundColor === backgroundColor &&
      theme.textColor === textColor,
  );
  if (!isPreset || setting("appSkin") !== "system") return;
  const [skin, ...colors] = (["appSkin", "backgroundColor", "textColor"] as const).map(timeOfChoice);
  if (!skin || colors.some((time) => Math.abs(time - skin) > 1_000)) return;
  storePageColors("", "");
  currentReader()?.engine?.render();
}

const timeOfChoice = (key: SettingKey) =>
  ConfigService.getSyncRecord({ type: "config", catergory: "readerConfig", name: "mobile", key }).time;
