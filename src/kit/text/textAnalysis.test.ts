/*
 * Checks language guesses, trimming, the quota message, language names and the joining of
 * recognised lines into paragraphs. The language names depend on the interface language in
 * ConfigService, which is shared state, so that test sets it before each group of lookups. The
 * recognised pages are built from simple boxes, whose positions and widths decide where lines
 * join.
 */
import { expect, test } from "vitest";
import { getSystemOCRLang, langToName } from "../languages/languageCodes";
import { ConfigService } from "../settings/configService";
import { convertOcrResultToPlainText } from "./ocrText";
import { detectLocalLanguage, isRateLimitedResult, trimSpecialCharacters } from "./textAnalysis";

// "Hello 世界" stays English because 2 of 8 characters is 0.25, not above 0.3. Ties go to Chinese,
// then Japanese. The empty text needs its own check: 0 / 0 is NaN, which would pass the threshold
// and end as "zh".
test.each([
  ["Hello 世界", "en"],
  ["世界你好", "zh"],
  ["世界こん", "zh"],
  ["こん안녕", "ja"],
  ["안녕하세요", "ko"],
  ["", "en"],
])("%j is detected as %s", (text, language) => {
  expect(detectLocalLanguage(text)).toBe(language);
});

// Marks between letters stay, as the comma in "Hello, World" does. Half of a surrogate pair is no
// letter, so it goes too.
test.each([
  ["《三体》", "三体"],
  ["--Hello, World!--", "Hello, World"],
  ["!!!", ""],
  ["\ud83dx ", "x"],
])("%j is trimmed to %j", (text, trimmed) => {
  expect(trimSpecialCharacters(text)).toBe(trimmed);
});

test("recognises the message that the daily limit is reached", () => {
  expect(isRateLimitedResult("抱歉，您已达到今日使用上限。")).toBe(true);
  expect(isRateLimitedResult("")).toBe(false);
});

test("language names follow the interface", () => {
  ConfigService.setReaderConfig("lang", "en");
  expect(["en-US", "zh-Hans", "xx-YY", "fr", "zh-SC"].map(langToName)).toEqual([
    "English (United States)",
    "Chinese",
    "xx-YY",
    "French",
    "Chinese (Sichuan)",
  ]);

  // The same code now gets a Chinese name, so names must follow the current setting and not be
  // kept from the first call. For OCR, an unknown code falls back to "en".
  ConfigService.setReaderConfig("lang", "zhTW");
  expect(langToName("en-US")).toBe("英语 (美国)");
  expect(["zhTW", "ms", "xx"].map(getSystemOCRLang)).toEqual(["zh-Hant", "ms", "en"]);
});

// Each line is [text, top, right edge]; all lines start at x = 0 and are 10 high.
const page = (...lines: [text: string, y: number, right: number][]) => ({
  text: "whole",
  lines: lines.map(([text, y, width]) => ({ text, boundingBox: { x: 0, y, width, height: 10 } })),
});

test.each([
  [
    "a short line ends its paragraph",
    page(
      ["The quick brown fox jumps over the lazy", 0, 100],
      ["dog. Next", 12, 60],
      ["Chapter two", 24, 100],
    ),
    "The quick brown fox jumps over the lazy dog. Next\nChapter two",
  ],
  ["a hyphen at the end joins", page(["exam-", 0, 100], ["ple", 12, 100]), "example"],
  ["a gap separates", page(["one", 0, 100], ["two", 20, 100]), "one\ntwo"],
  ["Chinese lines join without a blank", page(["世界", 0, 100], ["你好", 12, 100]), "世界你好"],
  ["blank lines do not count", page(["one", 0, 100], [" ", 6, 10], ["two", 12, 100]), "one two"],
  ["without boxes each line stands alone", { lines: [{ text: "one" }, { text: "two" }] }, "one\ntwo"],
  ["without lines the whole text counts", { text: "whole", lines: [] }, "whole"],
])("recognised text: %s", (_, result, text) => {
  expect(convertOcrResultToPlainText(result)).toBe(text);
});
