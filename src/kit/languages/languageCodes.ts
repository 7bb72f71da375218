// Converts language codes to display names and to the codes of other systems.

import { ConfigService } from "../settings/configService";
import { languageCNMap, languageENMap } from "./languageNames/languageNames";

const interfaceLanguage = () => ConfigService.getReaderConfig("lang") ?? "";

/** The display name for a language tag, such as "English (United States)"; an unknown tag is returned as it is. */
export function langToName(tag: string): string {
  const parts = tag.split("-");
  const language = parts[0] ?? "";
  const territory = parts.at(-1) ?? "";
  const names = interfaceLanguage().startsWith("zh") ? languageCNMap : languageENMap;
  const name = names.languages[language];
  if (!languageENMap.languages[language] || !name) return tag;
  const place = names.territories[territory];
  return place ? `${name} (${place})` : name;
}

const sameOcrCode = "en ja ko fr de es it pt ru ar hi id tr vi th nl pl sv ms".split(" ");
const ocrCodes = new Map([
  ["zhCN", "zh-Hans"],
  ["zhTW", "zh-Hant"],
  ["slSI", "sl"],
  ...sameOcrCode.map((code) => [code, code] as const),
]);

/** The language code that the phone's text recognition (OCR) needs for an interface language. */
export function getSystemOCRLang(uiLanguage: string): string {
  return ocrCodes.get(uiLanguage) ?? "en";
}
