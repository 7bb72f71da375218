// The codes and names under which others know a language.

import { ConfigService } from "../settings/configService";
import { languageCNMap, languageENMap } from "./languageNames/languageNames";

const interfaceLanguage = () => ConfigService.getReaderConfig("lang") ?? "";

/** A display name such as "English (United States)"; a tag without a name stays as it is. */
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

/** The tag that the system's text recognition takes for an interface language. */
export function getSystemOCRLang(uiLanguage: string): string {
  return ocrCodes.get(uiLanguage) ?? "en";
}
