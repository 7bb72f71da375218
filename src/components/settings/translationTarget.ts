// The setting for the language into which whole books are translated.

import { getFullTranslationTarget } from "@/kit/settings/fullTranslationTarget";
import { i18n, labelText } from "@/locales/i18n";
import { currentReader } from "@/services/library/currentReader";
import { BatchTransTargetLangConfig } from "./settingTables";
import { storeChoice } from "./storeChoice";

export function translationTargetPicker() {
  const { title, mode, valueList } = BatchTransTargetLangConfig;
  const name = getFullTranslationTarget();
  const sheet = {
    title: i18n.t(title),
    rows: valueList.map((row) => ({ value: row.value, label: labelText(row) })),
    current: valueList.find(({ label }) => label === name)?.value ?? "",
    onPick(code: string) {
      storeChoice(mode, code);
      // Removes translations into the previous language from the page.
      currentReader()?.engine?.render();
    },
  };
  return { title, value: name ? i18n.t(name) : "", sheet };
}
