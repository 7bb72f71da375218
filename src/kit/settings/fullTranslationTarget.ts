// The target language for translations and AI answers: the interface language, unless the user has chosen another.

import type { TextKey } from "@/locales/textKey";
import { ConvertLangMap } from "../config/convertLangMap";
import { setting } from "./setting";

/** The target languages for translating whole books, sorted by name. */
export function getFullTransTargetLangValueList(): { label: TextKey; value: string }[] {
  const codes = new Map<TextKey, string>();
  for (const [code, name] of Object.entries(ConvertLangMap)) {
    if (!codes.has(name)) codes.set(name, code);
  }
  return [...codes]
    .map(([label, value]) => ({ label, value }))
    .sort((first, second) => first.label.localeCompare(second.label));
}

/** The interface language's English name. */
export const interfaceLanguage = (): TextKey => ConvertLangMap[setting("lang")] ?? "English";

/** The English name of the language that whole books are translated into and words are explained in. */
export const getFullTranslationTarget = (): TextKey =>
  ConvertLangMap[setting("fullTranslationTarget")] ?? interfaceLanguage();
