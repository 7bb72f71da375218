// Converts language codes to display names and to the codes of other systems.

import { ConfigService } from "../settings/configService";
import { languageCNMap, languageENMap } from "./languageNames/languageNames";

const interfaceLanguage = () => ConfigService.getReaderConfig("lang") ?? "";

/** Dialects that speech services mark like countries: "SC" would be the Seychelles. In English and Chinese. */
const dialects = new Map([
  ["zh-BJ", ["Chinese (Beijing)", "中文 (北京)"]],
  ["zh-SC", ["Chinese (Sichuan)", "中文 (四川)"]],
  ["zh-SH", ["Chinese (Shanghai)", "中文 (上海)"]],
  ["zh-YUE", ["Cantonese", "粤语"]],
]);

/** The display name for a language tag, such as "English (United States)"; an unknown tag is returned as it is. */
export function langToName(tag: string): string {
  const parts = tag.split("-");
  const language = parts[0] ?? "";
  const territory = parts.at(-1) ?? "";
  const isChinese = interfaceLanguage().startsWith("zh");
  const dialect = dialects.get(tag)?.[isChinese ? 1 : 0];
  if (dialect) return dialect;
  const names = isChinese ? languageCNMap : languageENMap;
  const name = names.languages[language];
  if (!languageENMap.languages[language] || !name) return tag;
  const place = names.territories[territory];
  return place ? `${name} (${place})` : name;
}

/** The English name of the language that a book states, such as "de-AT"; empty if it is unknown. */
export function languageOfTag(tag: string): string {
  const [language = ""] = tag.trim().toLowerCase().split(/[-_]/);
  return languageENMap.languages[language] ?? "";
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
