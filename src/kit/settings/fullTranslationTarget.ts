// The languages in which services answer: that of the interface, unless the user has chosen another.

import { ConvertLangMap } from "../config/convertLangMap";
import { setting } from "./setting";

/** The languages to choose from for whole books, by name. */
export function getFullTransTargetLangValueList(): { label: string; value: string }[] {
  const codes = new Map<string, string>();
  for (const [code, name] of Object.entries(ConvertLangMap)) {
    if (!codes.has(name)) codes.set(name, code);
  }
  return [...codes]
    .map(([label, value]) => ({ label, value }))
    .sort((first, second) => first.label.localeCompare(second.label));
}

/** The English name of the interface's language. */
export const interfaceLanguage = (): string => ConvertLangMap[setting("lang")] ?? "English";

/** The English name of the language into which whole books are translated, and in which words are explained. */
export const getFullTranslationTarget = (): string =>
  ConvertLangMap[setting("fullTranslationTarget")] ?? interfaceLanguage();
