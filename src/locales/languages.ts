// The 22 interface languages, in the order in which the language list shows them. Their labels are also keys of the
// text catalogues.

export const languages = [
  { code: "zhCN", label: "Simplified Chinese", tag: "zh-Hans" },
  { code: "en", label: "English", tag: "en" },
  { code: "slSI", label: "Slovenian", tag: "sl" },
  { code: "zhTW", label: "Traditional Chinese", tag: "zh-Hant" },
  { code: "ja", label: "Japanese", tag: "ja" },
  { code: "ko", label: "Korean", tag: "ko" },
  { code: "fr", label: "French", tag: "fr" },
  { code: "de", label: "German", tag: "de" },
  { code: "es", label: "Spanish", tag: "es" },
  { code: "it", label: "Italian", tag: "it" },
  { code: "pt", label: "Portuguese", tag: "pt" },
  { code: "ru", label: "Russian", tag: "ru" },
  { code: "ar", label: "Arabic", tag: "ar" },
  { code: "hi", label: "Hindi", tag: "hi" },
  { code: "id", label: "Indonesian", tag: "id" },
  { code: "tr", label: "Turkish", tag: "tr" },
  { code: "vi", label: "Vietnamese", tag: "vi" },
  { code: "th", label: "Thai", tag: "th" },
  { code: "nl", label: "Dutch", tag: "nl" },
  { code: "pl", label: "Polish", tag: "pl" },
  { code: "sv", label: "Swedish", tag: "sv" },
  { code: "ms", label: "Malay", tag: "ms" },
] as const;

export type LanguageCode = (typeof languages)[number]["code"];

/** The interface language for a device with this locale. */
export function languageOfLocale(language: string | null, region: string | null): LanguageCode {
  if (language === "zh") return region && ["TW", "HK", "MO"].includes(region) ? "zhTW" : "zhCN";
  if (language === "sl") return "slSI";
  return languages.find(({ code }) => code === language)?.code ?? "en";
}
