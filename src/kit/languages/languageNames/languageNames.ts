// Names of languages and territories in English and Simplified Chinese, from the Unicode CLDR 47. Its licence is in
// this folder.

import chinese from "./languageCNMap.json";
import english from "./languageENMap.json";

export interface LanguageNames {
  languages: Readonly<Record<string, string>>;
  territories: Readonly<Record<string, string>>;
}

export const languageENMap: LanguageNames = english;
export const languageCNMap: LanguageNames = chinese;
