// The row and the sheet for the language that whole books are translated into.

import { getFullTranslationTarget } from "@/kit/settings/fullTranslationTarget";
import { i18n } from "@/locales/i18n";
import { currentReader } from "@/services/library/currentReader";
import { BatchTransTargetLangConfig } from "./settingTables";
import { storeChoice } from "./storeChoice";

export function translationTargetPicker() {
  const { title, mode, valueList } = BatchTransTargetLangConfig;
  const name = getFullTranslationTarget();
  const sheet = {
    title: i18n.t(title),
    rows: valueList.map(({ value, label }) => ({ value, label: i18n.t(label) })),
    current: valueList.find(({ label }) => label === name)?.value ?? "",
    onPick(code: string) {
      storeChoice(mode, code);
      // Translations into the language before leave the page.
      currentReader()?.engine?.render();
    },
  };
  return { title, value: name ? i18n.t(name) : "", sheet };
}
