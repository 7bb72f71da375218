/*
 * Checks the generated CSS by storing settings, building the style text from them and searching it
 * for fragments. Most cases look at the declarations for body text or headings; the others build
 * the whole sheet, to test hostile values and the translation modes. All cases share one settings
 * store, which is emptied after each.
 */
import { afterEach, describe, expect, it } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { clearSettings, storeSettings } from "../../../test/settings";
import { getReaderCss, StyleHelper } from "./styleHelper";

// Without this, a setting stored by one case would change the CSS of the next.
afterEach(() => {
  clearSettings();
});

const black = "rgba(0,0,0,1)";

// The end of a fragment matters as much as its start. "color: rgba(0,0,0,1); " would not match if
// "!important" followed the colour, and "hyphens: auto !important; word-wrap" shows that no
// justification was added in between.
it.each([
  [{}, "writing-mode: horizontal-tb !important; word-wrap: break-word; overflow: visible !important;"],
  [{ fontSize: "18" }, "font-size: 18px !important; "],
  [{ textColor: black }, `color: ${black}; `],
  [{ textColor: black, isOverwriteText: "yes" }, `color: ${black} !important; `],
  [{ backgroundColor: "rgba(44,47,49,1)" }, "color: white !important; "],
  [{ backgroundColor: "#14281E", textColor: "#C8DCC8" }, "color: #C8DCC8 !important; "],
  [{ backgroundColor: "rgba(240, 230, 250,1)", appSkin: "night", textColor: black }, `color: ${black}; `],
  [{ isOverwriteText: "yes" }, "color: black !important; "],
  // This background image is light.
  [{ backgroundImage: "3.jpg", appSkin: "night", textColor: black }, `color: ${black}; `],
  [{ appSkin: "night", isShadow: "yes" }, "text-shadow: 2px 2px 2px #555555 "],
  [{ isHyphenation: "yes" }, "text-align: justify !important; "],
  [{ isHyphenation: "yes", textAlign: "left" }, "text-align: left !important; writing-mode"],
  [{ isHyphenation: "yes", textAlign: "left" }, "hyphens: auto !important; word-wrap"],
  // The page has followed the system's dark mode, and the chosen colour is unreadable on it.
  [{ appSkin: "system", isOSNight: "yes", textColor: black }, "color: white !important; "],
  [
    { fontFamily: "Source Regular", subFontFamily: "Bold" },
    "Source Regular, Bold !important; font-weight: 400 ",
  ],
  [{ fontFamily: "Noto-ExtraLight" }, "font-family: Noto-ExtraLight !important; font-weight: 200 "],
  [{ subFontFamily: "Inter SemiBold" }, "font-family: Inter SemiBold !important; font-weight: 700 "],
  [{ fontFamily: "1942 报告" }, 'font-family: "1942 报告" !important; '],
])("%o styles the text", (settings, expected) => {
  storeSettings(settings);
  expect(StyleHelper.getCustomCss(ConfigService)).toContain(expected);
});

// 17 times 1.25 is 21.25, rounded to 21; 18 times 1.25 is 22.5, rounded to 23. Without a size the
// heading is relative to its surroundings.
it.each([
  ["", "font-size: 1.25em; "],
  ["17", "font-size: 21px; "],
  ["18", "font-size: 23px; "],
])("makes headings larger than a text of size %s", (fontSize, expected) => {
  storeSettings({ fontSize });
  expect(StyleHelper.getCustomCss(ConfigService, true)).toContain(expected);
});

it("lets no stored value end a declaration", () => {
  // The sheet without any settings is the yardstick: rejected values must leave exactly this text.
  const before = getReaderCss(ConfigService, "");
  const attack = `0;} body{display:none} /* " ' \\`;
  const keys = ["fontSize", "lineHeight", "letterSpacing", "paraSpacing", "margin", "textAlign", "textColor"];
  storeSettings(Object.fromEntries(keys.map((key) => [key, attack])));
  expect(getReaderCss(ConfigService, "")).toBe(before);
  // A font name is kept but quoted. The double quote becomes \22 and the backslash \5c, each
  // followed by a space that ends the escape.
  storeSettings({ fontFamily: attack });
  expect(StyleHelper.getCustomCss(ConfigService)).toContain(
    `font-family: "0;} body{display:none} /* \\22  ' \\5c " !important; `,
  );
});

describe("full-text translation", () => {
  it.each([
    ["both", true, false],
    ["target", true, true],
    ["no", false, false],
  ])("%s", (fullTranslationMode, isShown, isAlone) => {
    storeSettings({ fullTranslationMode });
    // Only book "1" is listed for translation, so book "2" must hide its translations in every
    // mode.
    ConfigService.setAllListConfig(["1"], "fullTranslationBooks");
    const css = StyleHelper.getDefaultCss(ConfigService, "1");
    expect(css.includes("pavrik-spin")).toBe(isShown);
    expect(css.includes("text-indent: 2rem")).toBe(isAlone);
    expect(StyleHelper.getDefaultCss(ConfigService, "2")).toContain("display:block;display:none; }");
  });
});
