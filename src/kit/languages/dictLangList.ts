// The languages that the dictionary service supports, with the service's language codes.

import type { TextKey } from "@/locales/textKey";

/**
 * Each `label` is a key for the translated text, not the text itself, and `TextKey` lets the
 * compiler reject an unknown one. `value` is what identifies the language to the service, so it
 * must not be translated.
 */
export const DictLangList: readonly Readonly<{ value: string; label: TextKey }>[] = [
  { value: "auto", label: "Automatic" },
  { value: "eng", label: "English" },
  { value: "chs", label: "Simplified Chinese" },
  { value: "cht", label: "Traditional Chinese" },
  { value: "jpn", label: "Japanese" },
  { value: "kor", label: "Korean" },
  { value: "fra", label: "French" },
  { value: "deu", label: "German" },
  { value: "spa", label: "Spanish" },
  { value: "ita", label: "Italian" },
  { value: "rus", label: "Russian" },
  { value: "por", label: "Portuguese" },
  { value: "ancient", label: "Classical Chinese" },
];
