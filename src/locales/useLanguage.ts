import { i18n, useT } from "./i18n";
import { languages } from "./languages";

/** The interface's language; drawn again when it changes. */
export function useLanguage(): { code: string; tag: string; isFromRight: boolean } {
  // What changes with the language.
  useT();
  const { code, tag } = languages.find((known) => known.code === i18n.language) ?? { code: "en", tag: "en" };
  return { code, tag, isFromRight: code === "ar" };
}
