// What a slider's value sets off besides being stored.

import { ConfigService } from "@/kit/settings/configService";
import type { NumberKey } from "@/kit/settings/readerSettings";
import { applyReaderBrightness } from "@/services/display/readerBrightness";
import { openReader } from "@/services/library/openReader";
import { navigation } from "@/services/navigation";
import { useReaderStore } from "@/stores/readerStore";
import { closeSheet } from "../sheets/sheetRequests";

const render = () => openReader()?.engine?.render();

/** The reader takes up the setting only when its screen opens again. */
function reopen(): void {
  const reader = openReader();
  if (reader) navigation.replace(reader.route);
}

function renderAndReopen(): void {
  render();
  closeSheet();
  useReaderStore.getState().setActionMode("");
  reopen();
}

/** What was chosen by hand holds from now on, also in the next book. */
function holdBrightness(): void {
  ConfigService.setReaderConfig("systemBrightness", ConfigService.getReaderConfig("brightness"));
  void applyReaderBrightness(false);
}

const effects = new Map<NumberKey, () => void>([
  ["brightness", holdBrightness],
  [
    "mobileMargin",
    () => {
      useReaderStore.getState().fetchMobileMargin();
      renderAndReopen();
    },
  ],
  ["pageGap", renderAndReopen],
  ["footerMargin", () => useReaderStore.getState().fetchFooterMargin()],
  ["pdfPageSpacing", reopen],
  ["readingRulerLineHeight", render],
  ["readingRulerBackgroundOpacity", render],
  ["speedReadingSpeed", render],
]);

export function afterSlide(mode: NumberKey): void {
  const effect = effects.get(mode) ?? (() => openReader()?.engine?.setStyle());
  effect();
}
