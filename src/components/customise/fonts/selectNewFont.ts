// Selects a font that was just added, if the user came to the screen for fonts to choose one.

import { ConfigService } from "@/kit/settings/configService";
import { i18n } from "@/locales/i18n";
import { currentReader } from "@/services/library/currentReader";
import { toast } from "@/services/toast";
import { useReaderStore } from "@/stores/readerStore";
import { selectSystemFont } from "../../settings/appearance";

/** The parameters of the screens for fonts. Without a target, a new font is only added. */
export type FontPurpose = {
  /** The screen that shows the font. */
  targetPath?: string;
  /** For "/reader": the setting, "fontFamily" unless it is given. */
  operation?: string;
};

export async function selectNewFont(id: string, { targetPath, operation }: FontPurpose): Promise<void> {
  if (targetPath === "/setting/appearance") await selectSystemFont(id);
  if (targetPath !== "/reader") return;
  ConfigService.setReaderConfig(operation === "subFontFamily" ? operation : "fontFamily", id);
  currentReader()?.engine?.render();
  useReaderStore.getState().fetchSettings();
  toast.success(i18n.t("Modification successful"));
}
