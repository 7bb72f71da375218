// What the switches set off besides storing "yes" or "no".

import { ConfigService } from "@/kit/settings/configService";
import type { SwitchKey } from "@/kit/settings/readerSettings";
import { i18n } from "@/locales/i18n";
import { openReader } from "@/services/library/openReader";
import { navigation } from "@/services/navigation";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";

/** They show what their caller says, not what is stored. */
export const shownByCaller: ReadonlySet<SwitchKey> = new Set<SwitchKey>([
  "isMultiRoleSpeech",
  "isSeperateStyle",
  "isShowFloatingButtonAI",
  "isShowFloatingButtonTTS",
  "isShowFloatingButtonBookmark",
  "isShowFloatingButtonExit",
]);

/** They begin with what is stored and then follow their caller, who switches one off for another. */
export const followsCaller: ReadonlySet<SwitchKey> = new Set<SwitchKey>([
  ...shownByCaller,
  "isParagraphMode",
  "isReadingRuler",
  "isSpeedReading",
]);

/** Their caller asks for credentials first, and stores "yes" when these are good. */
export const waitsForCredentials: ReadonlySet<SwitchKey> = new Set<SwitchKey>([
  "isEnableNotionSync",
  "isEnableKoReaderSync",
  "isEnableReadwiseSync",
  "isEnableSiYuanSync",
  "isEnableEudicSync",
  "isEnableAnkiSync",
  "isEnableMaiMemoSync",
  "isEnableYuqueSync",
]);

/** Says why a switch cannot be turned on now, and whether that is so. */
export function isRefused(mode: SwitchKey): boolean {
  if (mode !== "isBionic") return false;
  const book = useManagerStore.getState().currentBook.key;
  const isTaken = ConfigService.getAllListConfig("wordDefinitionBooks").includes(book);
  if (isTaken) {
    toast.plain(i18n.t("Word definitions and fast reading mode cannot be enabled at the same time"));
  }
  return isTaken;
}

export function afterSwitch(mode: SwitchKey, isReading: boolean): void {
  const app = useManagerStore.getState();
  if (mode === "isEnableEinkMode") app.fetchIsEinkMode();
  if (mode === "isHideShelfBook") app.fetchIsHideShelfBook();

  const reader = openReader();
  if (reader?.route === "/pdf-reader") {
    // Unless the reader has been left by then.
    setTimeout(() => openReader() === reader && navigation.replace(reader.route), 1_500);
    return;
  }
  if (mode === "isSeperateStyle") {
    useReaderStore.getState().fetchTextColor();
    useReaderStore.getState().fetchBackgroundColor();
  }
  if (isReading) setTimeout(() => openReader()?.engine?.render(), 1_000);
}
