import { expect, it } from "vitest";
import { ConfigService } from "@/kit/configService";
import { i18n } from "./i18n";

const journaled = () =>
  ConfigService.getSyncRecord({ type: "config", catergory: "readerConfig", name: "mobile", key: "lang" });

it("tells the user's other devices of a chosen language, not of one that was found out", async () => {
  await i18n.changeLanguage();
  expect(ConfigService.getReaderConfig("lang")).toBeTruthy();
  expect(journaled().operation).toBe("");
  await i18n.changeLanguage("de");
  expect(i18n.t("Cancel")).toBe("Abbrechen");
  expect(journaled().operation).toBe("update");
});

it("falls back to English, then to the key, and fills in values as they are", async () => {
  await i18n.changeLanguage("en");
  expect(i18n.t("Setting")).toBe("Settings");
  expect(i18n.t("Total books", { count: 12 })).toBe("Total 12 books");
  expect(i18n.t("Nobody wrote this: {{name}}.", { name: "$& {{name}}" })).toBe(
    "Nobody wrote this: $& {{name}}.",
  );
});
