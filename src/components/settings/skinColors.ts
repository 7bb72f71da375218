// The colours that the app's skin gives to the pages of books.

import { PresetThemeList } from "@/kit/config/presetThemeList";
import { ConfigService } from "@/kit/settings/configService";
import type { SettingKey } from "@/kit/settings/readerSettings";
import { setting } from "@/kit/settings/setting";
import { currentReader } from "@/services/library/currentReader";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";

/** A new skin also gives the pages of books its colours. Without any they follow the app, which follows the system. */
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
 * "Follow OS" once stored the colours that the system had at that moment. They are known by their time in the journal, which
 * is that of the skin's choice: colours that the user has chosen since stay.
 */
export function releasePageColors(): void {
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
