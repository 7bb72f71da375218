// Which of a service's language codes is sent.

import { ExtraTransLangList } from "@/kit/languages/transLangList";
import type { PluginRecord } from "@/kit/records/records";
import { interfaceLanguage } from "@/kit/settings/fullTranslationTarget";
import { textAt } from "@/kit/util/dig";

/** A record holds its languages as an object of codes and labels, or as a list. */
export function getPluginLangEntries(langList: unknown): { code: string; label: string }[] {
  if (Array.isArray(langList)) {
    return langList.map((entry) => ({
      code: textAt(entry, "code"),
      label: textAt(entry, "nativeLang") || textAt(entry, "lang"),
    }));
  }
  if (typeof langList !== "object" || !langList) return [];
  return Object.keys(langList).map((code) => ({ code, label: textAt(langList, code) }));
}

/** The interface's language where the service has it, else English. */
export function getPluginDefaultTargetCode(langList: unknown): string {
  const entries = getPluginLangEntries(langList);
  const name = interfaceLanguage();
  // Services write "Chinese (Traditional)" or, when they know one kind only, "Chinese".
  const words = name.toLowerCase().split(" ");
  const holds = (label: string, wanted: readonly string[]) =>
    wanted.every((word) => label.toLowerCase().includes(word));
  const found =
    entries.find(({ label }) => label === name) ??
    entries.find(({ label }) => holds(label, words)) ??
    entries.find(({ label }) => holds(label, words.slice(-1))) ??
    entries.find(({ label }) => label === "English");
  return found?.code ?? "";
}

export function resolvePluginLangCode(
  record: Pick<PluginRecord, "autoValue" | "langList">,
  chosenCode: string,
  isSource: boolean,
): string {
  return chosenCode || (isSource ? (record.autoValue ?? "") : getPluginDefaultTargetCode(record.langList));
}

export const SYSTEM_LANG_CODE_MAP: ReadonlyMap<string, string> = new Map([
  ...Object.entries({
    English: "en",
    "Simplified Chinese": "zh",
    "Traditional Chinese": "zh",
    Japanese: "ja",
    Korean: "ko",
    French: "fr",
    German: "de",
    Spanish: "es",
    Italian: "it",
    Russian: "ru",
    Portuguese: "pt",
  }),
  ...ExtraTransLangList.map(({ value, code }) => [value, code] as const),
]);

/** @public */
export const resolveSystemLangCode = (name: string): string => SYSTEM_LANG_CODE_MAP.get(name) ?? "";
