import { expect, test } from "vitest";
import { ConfigService } from "./configService";
import { getFullTranslationTarget, getFullTransTargetLangValueList } from "./fullTranslationTarget";

test("each language is offered once, under its first code", () => {
  const list = getFullTransTargetLangValueList();

  expect(list).toHaveLength(38);
  expect([list[0]?.label, list[37]?.label]).toEqual(["Amharic", "Vietnamese"]);
  expect(list).toContainEqual({ label: "Chinese", value: "zhCN" });
  expect(list).toContainEqual({ label: "Portuguese", value: "ptBR" });
});

test.each([
  [undefined, undefined, "Chinese"],
  [undefined, "zhTW", "Chinese"],
  ["ptBR", "de", "Portuguese"],
  [undefined, "ms", "Malay"],
  ["xx", "de", undefined],
])("chosen %s in an interface in %s gives %s", (chosen, lang, name) => {
  ConfigService.setReaderConfig("fullTranslationTarget", chosen);
  ConfigService.setReaderConfig("lang", lang);

  expect(getFullTranslationTarget()).toBe(name);
});
