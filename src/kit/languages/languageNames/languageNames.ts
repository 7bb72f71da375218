// Names of languages and territories in English and in Simplified Chinese: the display names of the
// Unicode CLDR 47, under the licence beside this file.

import chinese from "./languageCNMap.json";
import english from "./languageENMap.json";

export interface LanguageNames {
  languages: Readonly<Record<string, string>>;
  territories: Readonly<Record<string, string>>;
}

export const languageENMap: LanguageNames = english;
export const languageCNMap: LanguageNames = chinese;
