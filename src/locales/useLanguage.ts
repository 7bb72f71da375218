import { i18n, useT } from "./i18n";
import { languages } from "./languages";

/** The interface language as a hook: re-renders the component when it changes. */
export function useLanguage(): { code: string; tag: string; isFromRight: boolean } {
  // Re-renders when the language changes.
  useT();
  const { code, tag } = languages.find((known) => known.code === i18n.language) ?? { code: "en", tag: "en" };
  return { code, tag, isFromRight: code === "ar" };
}
