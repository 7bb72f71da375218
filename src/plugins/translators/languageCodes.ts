// Which of a service's language codes is sent.

import { ConvertLangMap } from "@/kit/config/convertLangMap";
import { ExtraTransLangList } from "@/kit/languages/transLangList";
import type { PluginRecord } from "@/kit/records/records";
import { setting } from "@/kit/settings/setting";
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
  const codes = new Map(getPluginLangEntries(langList).map(({ code, label }) => [label, code]));
  const name = ConvertLangMap[setting("lang")];
  const label = name && [...codes.keys()].find((other) => other.includes(name));
  return codes.get(label || "English") ?? "";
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

export const resolveSystemLangCode = (name: string): string => SYSTEM_LANG_CODE_MAP.get(name) ?? "";
