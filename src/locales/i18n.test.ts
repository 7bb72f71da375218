/*
 * Runs the i18n module with the real ConfigService and a simulated list of device locales. Most
 * checks call changeLanguage and then look at the active language, the stored setting or its sync
 * record. The module's active language outlasts each test, while the stored one is cleared before
 * the next.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { catalogueLoaders } from "./catalogues";
import { i18n, translateIfKnown } from "./i18n";

/**
 * vi.mock is moved above the imports, so its factory can only use a variable that vi.hoisted
 * creates just as early. The locales are read at each call, which lets a test change them midway.
 */
const device = vi.hoisted(() => ({ locales: [] as { languageCode: string; regionCode?: string }[] }));
vi.mock("expo-localization", () => ({ getLocales: () => device.locales }));

/** Simulates a device with these preferred languages. */
function setDevice(...tags: string[]): void {
  device.locales = tags.map((tag) => {
    const { language, region } = new Intl.Locale(tag);
    return { languageCode: language, regionCode: region };
  });
}

const journaled = () =>
  ConfigService.getSyncRecord({ type: "config", catergory: "readerConfig", name: "mobile", key: "lang" });

// Clears the stored language, so that detect() asks the device again; false marks this as no
// choice of the user.
beforeEach(() => ConfigService.setReaderConfig("lang", "", false));
afterEach(() => vi.restoreAllMocks());

// For Chinese the region decides, not the script: zh-Hans-HK gives zhTW, while zh-Hant without a
// region gives zhCN. A language without a catalogue, such as uk, gives en.
it.each([
  ["zh-Hant-TW", "zhTW"],
  ["zh-Hans-HK", "zhTW"],
  ["zh-MO", "zhTW"],
  ["zh-Hant", "zhCN"],
  ["zh-SG", "zhCN"],
  ["sl-SI", "slSI"],
  ["pt-BR", "pt"],
  ["es-419", "es"],
  ["uk-UA", "en"],
])("for the device language %s, the interface language is %s", async (tag, code) => {
  setDevice(tag);
  await i18n.changeLanguage();
  expect(i18n.language).toBe(code);
});

// Norwegian is not offered, so the result is English; the German in second place is not
// considered. The stored "en" then outranks the Italian device.
it("uses the device's first language until the user has chosen one", async () => {
  setDevice("nb-NO", "de-DE");
  await i18n.changeLanguage();
  expect(ConfigService.getReaderConfig("lang")).toBe("en");
  setDevice("it-IT");
  await i18n.changeLanguage();
  expect(i18n.language).toBe("en");
});

it("syncs a chosen language, but not a detected one", async () => {
  setDevice("fr-FR");
  await i18n.changeLanguage();
  expect(ConfigService.getReaderConfig("lang")).toBe("fr");
  expect(journaled().operation).toBe("");
  await i18n.changeLanguage("de");
  expect(i18n.t("Cancel")).toBe("Abbrechen");
  expect(journaled().operation).toBe("update");
});

it("shows English on a device without a language, and stores none", async () => {
  // Makes English active first, because the call without a device language changes nothing and
  // would leave the previous test's language.
  await i18n.changeLanguage("en");
  ConfigService.setReaderConfig("lang", "", false);
  const logged = vi.spyOn(console, "error").mockReturnValue();
  // With an empty list, destructuring the first locale throws. detect() catches that and
  // changeLanguage returns before it stores anything.
  setDevice();
  await i18n.changeLanguage();
  expect(logged).toHaveBeenCalledWith("Error reading language", expect.anything());
  expect(ConfigService.getReaderConfig("lang")).toBe("");
  expect(i18n.t("Setting")).toBe("Settings");
});

it("adds the app's own texts, falls back to the key, and inserts values unescaped", async () => {
  await i18n.changeLanguage("zhTW");
  expect(i18n.t("Cancel")).toBe("取消");
  expect(i18n.t("Collection name already exists")).toBe("已有同名合集");
  await i18n.changeLanguage("en");
  expect(i18n.t("Total books", { count: 12 })).toBe("Total 12 books");
  // Values are inserted by a replacer function, so `$&` has no special meaning, and a placeholder
  // inside a value is not filled in again.
  expect(i18n.t("Add {{name}}", { name: "$& {{name}}" })).toBe("Add $& {{name}}");
  expect(translateIfKnown("Nobody wrote this")).toBe("Nobody wrote this");
});

it("uses the language that was chosen last, even if another one finishes loading later", async () => {
  // Each call notes its language before it first waits, so "nl" is already the last choice when
  // any catalogue arrives; the other two calls then return without effect.
  await Promise.all([i18n.changeLanguage("sv"), i18n.changeLanguage("en"), i18n.changeLanguage("nl")]);
  expect(i18n.t("Cancel")).toBe("Annuleren");
});

it("keeps the current language if another one's texts cannot be loaded", async () => {
  await i18n.changeLanguage("de");
  vi.spyOn(catalogueLoaders, "fr").mockRejectedValue(new Error("The host is gone"));
  await expect(i18n.changeLanguage("fr")).rejects.toThrow("gone");
  // The catalogue is awaited before the setting and the active language change, so a failed load
  // leaves both at "de".
  expect([i18n.language, ConfigService.getReaderConfig("lang")]).toEqual(["de", "de"]);
});
