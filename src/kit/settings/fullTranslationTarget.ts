// The language into which whole books are translated.

import { ConvertLangMap } from "../config/convertLangMap";
import { ConfigService } from "./configService";

/** The languages to choose from, by name. */
export function getFullTransTargetLangValueList(): { label: string; value: string }[] {
  const codes = new Map<string, string>();
  for (const [code, name] of Object.entries(ConvertLangMap)) {
    if (!codes.has(name)) codes.set(name, code);
  }
  return [...codes]
    .map(([label, value]) => ({ label, value }))
    .sort((first, second) => first.label.localeCompare(second.label));
}

// Interface languages that are no choice of the list above, but still what their readers want.
const otherInterfaceLanguages: Readonly<Record<string, string>> = { slSI: "Slovenian", ms: "Malay" };

/** Its English name: the chosen language, else that of the interface. */
export function getFullTranslationTarget(): string | undefined {
  const code =
    ConfigService.getReaderConfig("fullTranslationTarget") || ConfigService.getReaderConfig("lang") || "zhCN";
  return ConvertLangMap[code] ?? otherInterfaceLanguages[code];
}
