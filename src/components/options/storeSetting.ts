// Stores a reader setting and applies the effect that `readerSettings` defines for it.

import { ConfigService } from "@/kit/settings/configService";
import { effectOf, readerSettings, type SettingEffect, type SettingKey } from "@/kit/settings/readerSettings";
import { setting } from "@/kit/settings/setting";
import { i18n } from "@/locales/i18n";
import { applyOrientation } from "@/services/display/orientation";
import { applyReaderBrightness } from "@/services/display/readerBrightness";
import { currentReader } from "@/services/library/currentReader";
import { navigation } from "@/services/navigation";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { applySkin } from "../settings/skinColors";
import { closeSheet } from "../sheets/sheetRequests";

const render = () => currentReader()?.engine?.render();

function reopen(): void {
  const reader = currentReader();
  if (reader) navigation.replace(reader.route);
}

function renderAndReopen(): void {
  render();
  closeSheet();
  useReaderStore.getState().setActionMode("");
  reopen();
}

/** Copies the brightness to `systemBrightness`, so that a manually chosen value also applies to the next books. */
function holdBrightness(): void {
  ConfigService.setReaderConfig("systemBrightness", ConfigService.getReaderConfig("brightness"));
  void applyReaderBrightness(false);
}

const effects: Record<SettingEffect, () => void> = {
  restyle: () => currentReader()?.engine?.setStyle(),
  render,
  // Delayed until the switch's animation has ended, because rendering would interrupt it.
  renderSoon: () => setTimeout(render, 1_000),
  reopen,
  renderAndReopen,

  appSkin: applySkin,
  theme: () => useManagerStore.getState().fetchTheme(),
  systemFontSize: () => useManagerStore.getState().fetchSystemFontSize(),
  einkMode: () => useManagerStore.getState().fetchIsEinkMode(),
  shelfBooks: () => useManagerStore.getState().fetchIsHideShelfBook(),
  orientation: () => void applyOrientation(setting("lockOrientation")),

  brightness: holdBrightness,
  autoBrightness: () => void applyReaderBrightness(),
  pageMargin() {
    useReaderStore.getState().fetchMobileMargin();
    renderAndReopen();
  },
  footerMargin: () => useReaderStore.getState().fetchFooterMargin(),
  ownStyle() {
    useReaderStore.getState().fetchSettings();
    effects.renderSoon();
  },
  volumeKeys: () => toast.success(i18n.t("Please close the book and reopen it")),
};

export function storeSetting(key: SettingKey, value: string): void {
  ConfigService.setReaderConfig(key, value);
  const effect = effectOf(key);
  if (effect) effects[effect]();
  if (readerSettings[key].kind === "switch") reopenPdf();
}

/** The plain PDF view reads its settings only when it opens. */
function reopenPdf(): void {
  const reader = currentReader();
  // The reader may have been closed by then.
  if (reader?.reopen) setTimeout(() => currentReader() === reader && reader.reopen?.(), 1_500);
}
