// The user's own text and background colours, which are offered as swatches.

import { ConfigService } from "@/kit/settings/configService";
import { blendWithBackground } from "@/kit/util/colors";
import { i18n } from "@/locales/i18n";
import { toast } from "@/services/toast";
import { useReaderStore } from "@/stores/readerStore";
import { BackgroundColorConfig, FontColorConfig } from "../../options/optionTables";
import { openConfirmSheet } from "../../sheets/sheetRequests";

export const colorRows = {
  backgroundColor: {
    title: "Background color",
    builtIn: BackgroundColorConfig,
    question: "confirmRemoveBackgroundColor",
  },
  textColor: { title: "Text color", builtIn: FontColorConfig, question: "confirmRemoveTextColor" },
} as const;

export type ColorTarget = keyof typeof colorRows;

/** Converts a colour to the stored form: opaque, "#" and six upper-case hex digits. */
export const toOpaqueHex = (color: string): string => blendWithBackground(color, "#ffffff");

export function fetchOwnColors(): void {
  useReaderStore.getState().fetchBackgroundColorList();
  useReaderStore.getState().fetchTextColorList();
}

/** Adds a swatch. An existing one keeps its position. */
export function addSwatch(target: ColorTarget, hex: string): void {
  const isBuiltIn = colorRows[target].builtIn.some(({ hexColor }) => hexColor === hex);
  if (isBuiltIn || ConfigService.getAllListConfig(`${target}List`).includes(hex)) return;
  ConfigService.setListConfig(hex, `${target}List`);
  fetchOwnColors();
}

export async function removeColor(target: ColorTarget, color: string): Promise<void> {
  if (!(await openConfirmSheet(i18n.t("Confirm deletion"), colorRows[target].question))) return;
  ConfigService.deleteListConfig(color, `${target}List`);
  fetchOwnColors();
  toast.success(i18n.t("Deletion successful"));
}
