/*
 * Checks the list of target languages and the fallback from the chosen target to the interface
 * language. The tests write settings through the shared `ConfigService`, so each sets the values
 * it depends on first.
 */
import { expect, test } from "vitest";
import { languages } from "@/locales/languages";
import { ExtraTransLangList, TransLangList } from "../languages/transLangList";
import { ConfigService } from "./configService";
import {
  getFullTranslationTarget,
  getFullTransTargetLangValueList,
  interfaceLanguage,
} from "./fullTranslationTarget";

test("each language is offered once, with its first code", () => {
  const list = getFullTransTargetLangValueList();

  // A set drops repeated labels, so the sizes match only if no name occurs twice.
  expect(new Set(list.map(({ label }) => label)).size).toBe(list.length);
  expect(list).toContainEqual({ label: "Traditional Chinese", value: "zhTW" });
  expect(list).toContainEqual({ label: "Portuguese", value: "ptBR" });
});

test("every interface language can be chosen, and is the default target for its users", () => {
  const offered = [...TransLangList, ...ExtraTransLangList].map(({ value }) => value);
  // Without a chosen target, `getFullTranslationTarget` falls through to the interface language,
  // which the loop then changes.
  ConfigService.setReaderConfig("fullTranslationTarget", undefined);
  for (const { code, label } of languages) {
    ConfigService.setReaderConfig("lang", code);
    expect(interfaceLanguage()).toBe(label);
    expect(getFullTranslationTarget()).toBe(label);
    expect(getFullTransTargetLangValueList().map((row) => row.label)).toContain(label);
    expect(offered).toContain(label);
  }
});

test.each([
  ["ptBR", "Portuguese"],
  ["xx", "German"],
])("with a German interface, the setting %s gives %s", (chosen, name) => {
  // "xx" has no entry in `ConvertLangMap`, so the lookup falls back to German.
  ConfigService.setReaderConfig("fullTranslationTarget", chosen);
  ConfigService.setReaderConfig("lang", "de");

  expect(getFullTranslationTarget()).toBe(name);
});
