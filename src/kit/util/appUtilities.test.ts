/*
 * Checks small helpers from several folders: versions, sizes, dates, text escaping and cleanup,
 * audio cache keys, colours, the website language, import folders and device brands. Most are pure
 * functions and are tested by tables. The website and folder tests instead write to the shared
 * ConfigService first and then read the result back through the helper.
 */
import { createHash } from "node:crypto";
import { expect, test } from "vitest";
import { getWebsiteLang } from "../config/website";
import {
  addAutoImportFolder,
  loadAutoImportFolders,
  removeAutoImportFolder,
} from "../library/autoImportFolders";
import { ConfigService } from "../settings/configService";
import { escapeString, formatTextAsPlainText, htmlToPlainText } from "../text/textConversion";
import { getContrastRatio, textColorsOn } from "./colors";
import { compareVersions, formatDateToDay, formatFileSize } from "./formatting";
import { getDeviceBrandInfo } from "./getDeviceBrandInfo";
import { getTTSAudioKey } from "./getTTSAudioKey";

// Parts compare as numbers, so 10 is above 9. "8b" is not a number and counts as 0, which makes
// "2.4.8b" equal to "2.4.0".
test.each([
  ["2.4.8", "2.4.8", 0],
  ["2.4", "2.4.0", 0],
  ["2.4.10", "2.4.9", 1],
  ["2.5", "2.4.9", 1],
  ["2.4.8", "2.4.8.1", -1],
  ["2.4.8b", "2.4.0", 0],
])("version %s against %s gives %i", (first, second, expected) => {
  expect(compareVersions(first, second)).toBe(expected);
});

// One byte below a gigabyte still counts in megabytes and rounds up to 1024.
test.each([
  [0, "0MB"],
  [1_073_741_823, "1024MB"],
  [1_073_741_824, "1.0GB"],
  [1_610_612_736, "1.5GB"],
])("%i bytes are %s", (bytes, size) => {
  expect(formatFileSize(bytes)).toBe(size);
});

test("a date with a time is shortened to the date", () => {
  expect(["2023/7/5 10:00", "2023-12-31T10:00Z", "July 2023", ""].map(formatDateToDay)).toEqual([
    "2023-07-05",
    "2023-12-31",
    "July 2023",
    "",
  ]);
});

test("an escaped text evaluates to the original text in a script", () => {
  // Holds both a real line break and a backslash followed by "n". They stay distinct only if
  // backslashes are escaped first; otherwise the backslash added for the line break would be
  // doubled.
  const text = "\\\" ' \n\r\t\f \\n $& done";

  expect(new Function(`return "${escapeString(text)}"`)()).toBe(text);
  expect(new Function(`return '${escapeString(text)}'`)()).toBe(text);
});

// The soft hyphen vanishes without leaving a space. A line break after a Chinese character is
// dropped, but the wide blank, which is no line break, becomes a normal space.
test.each([
  ["one  two", "one two"],
  ["one    two", "one two"],
  ["the end.\n\nThe next", "the end. The next"],
  ["left\r\nright\tthere", "left right there"],
  [" so\u00adcalled \n", "socalled"],
  ["第一行\n第二行　完", "第一行第二行 完"],
])("%j as plain text is %j", (text, plain) => {
  expect(formatTextAsPlainText(text)).toBe(plain);
});

// "&amp;" is decoded before "&lt;", so "&amp;lt;" ends as "<". Texts without any ">" skip the tag
// search, which keeps the long last case fast.
test.each([
  ["<p class='x'>a&nbsp;b</p>", "a b"],
  ["&amp;lt;", "<"],
  ["1 < 2", "1 < 2"],
  ["<".repeat(200_000), "<".repeat(200_000)],
])("the HTML %.20s loses its tags", (html, plain) => {
  expect(htmlToPlainText(html)).toBe(plain);
});

test("a TTS cache key depends on the voice and is a plain MD5", () => {
  // The order of the properties and the empty voiceName are part of the key: any change to this
  // string gives another hash. The Chinese character checks that its UTF-8 bytes are hashed.
  const json = '{"text":"世","speed":1,"voiceIdentifier":"azure","voiceName":""}';

  expect(getTTSAudioKey("世", 1, { voiceIdentifier: "azure" })).toBe(
    createHash("md5").update(json).digest("hex"),
  );
});

test("text colours have enough contrast", () => {
  expect(getContrastRatio("#FFFFFF", "000000")).toBeCloseTo(21);
  expect(getContrastRatio("#228B22", "#228B22")).toBe(1);
  // On a strong red, white is the usual choice, but black has the better contrast.
  expect(textColorsOn("#FF0000")).toEqual({ textColor: "#FFFFFF", accessibleTextColor: "#000000" });
});

// Regions are dropped, as in "pt-BR" and "zhTW"; languages the website lacks, and an empty
// setting, give English.
test("the website opens in the interface language if it has that language", () => {
  const languages = ["pt-BR", "zhTW", "it", "slSI", ""].map((lang) => {
    ConfigService.setReaderConfig("lang", lang);
    return getWebsiteLang();
  });

  expect(languages).toEqual(["pt", "zh", "en", "en", "en"]);
});

test("auto-import folders are listed last added first, without removed ones", () => {
  for (const id of ["1", "2", "3"]) addAutoImportFolder({ id, name: `Folder ${id}`, uri: "" });
  removeAutoImportFolder("2");
  // Folder 3 loses its stored entry directly, not through removeAutoImportFolder, and must still
  // be missing from the list.
  ConfigService.deleteObjectConfig("3", "autoImportFolders");

  expect(loadAutoImportFolders()).toEqual([{ id: "1", name: "Folder 1", uri: "" }]);
});

// Descriptions may be null, case does not matter, and one device can match several brands.
test("finds the brand in any of the device's descriptions", () => {
  expect(getDeviceBrandInfo([null, "一加 12", "OPPO"])).toEqual({
    isOPPO: true,
    isOnePlus: true,
    isMotorola: false,
    isVivo: false,
  });
});
