/*
 * Checks how stored settings become a reading mode, tap zones and the engine's open options. Each
 * test stores raw settings, calls the function and compares the result. Besides plain choices, the
 * cases cover settings that override each other and stored values that make no sense.
 */
import { beforeEach, expect, it } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { clearSettings, storeSettings } from "../../../test/settings";
import { testBook } from "../../../test/testRecords";
import { getOpenOptions } from "./openOptions";
import { getReadingMode, getTapZones } from "./readingMode";

const now = { isPaginated: false, isEink: false, isWide: false, isAutoReading: false };
// Stored settings outlive a test, so without this one case would alter the next.
beforeEach(() => {
  clearSettings();
});

// Each row holds settings, circumstances and the expected mode, animation and drawn turn. With
// "overlay" and "scroll" the animation stays "overlay", but nothing is drawn by the app. Unknown
// values such as "sideways" fall back to the defaults.
it.each([
  [{}, {}, ["single", "sliding", null]],
  [{}, { isPaginated: true }, ["scroll", "sliding", null]],
  [{ isAutoDoublePage: "yes" }, { isWide: true }, ["double", "sliding", null]],
  [{ readerMode: "double" }, { isAutoReading: true }, ["scroll", "sliding", null]],
  [{ animation: "overlay" }, {}, ["single", "overlay", "overlay"]],
  [{ animation: "overlay", readerMode: "scroll" }, {}, ["scroll", "overlay", null]],
  [{ animation: "overlay", isParagraphMode: "yes" }, {}, ["single", "none", null]],
  [{ animation: "mimical" }, { isEink: true }, ["single", "none", null]],
  [{ readerMode: "sideways", animation: "explode" }, {}, ["single", "sliding", null]],
])("with %o in %o a book is read as %j", (settings, circumstances, expected) => {
  storeSettings(settings);
  const { mode, animation, drawnTurn } = getReadingMode({ ...now, ...circumstances });
  expect([mode, animation, drawnTurn]).toEqual(expected);
});

it("divides the page as the user chose", () => {
  expect(getTapZones()).toMatchObject({ touchControlA: "left", layout: { B: { area: [2, 5, 8] } } });
  // No layout has the id "9", so the result has no `layout` key.
  storeSettings({ defaultTouch: "9", touchControlA: "right" });
  expect(getTapZones()).toEqual({ touchControlA: "right", touchControlB: "center", touchControlC: "right" });
});

it("tells the engine what is stored, and only what makes sense", () => {
  const book = testBook({ key: "7" });
  ConfigService.setAllListConfig(["7"], "fullTranslationBooks");
  // Neither "0" nor "abc" counts as a crop, so pdfCrop is left out below.
  ConfigService.setObjectConfig("7", { top: "0", left: "abc" }, "pdfCrop");
  storeSettings({ animation: "overlay", fullTranslationMode: "both", readingRulerLineHeight: "abc" });
  // A function, so that the second crop, stored further down, is read by a new call.
  const open = (isAuthed: boolean) =>
    getOpenOptions(book, {
      reading: getReadingMode(now),
      isAuthed,
      backgroundColor: "",
      bookLocation: {},
      pdfPageCount: 0,
    });
  const options = open(false);
  expect(options).toMatchObject({
    animation: "overlay",
    fullTranslationMode: "no",
    readingRulerLineHeight: 3,
  });
  expect(options).not.toHaveProperty("pdfCrop");
  expect(open(true).fullTranslationMode).toBe("both");
  ConfigService.setObjectConfig("7", { top: "5" }, "pdfCrop");
  // The stored "5" arrives as a number, and the sides that were not stored as 0.
  expect(open(true).pdfCrop).toEqual({ top: 5, bottom: 0, left: 0, right: 0 });
});
