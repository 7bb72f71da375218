/*
 * Tests importing and deleting fonts through the public functions, and compares the manager store,
 * the settings and the font folder afterwards. A fake picker takes the place of the system's
 * dialog and writes its content into the folder it is given.
 */
import { expect, it } from "vitest";
import { documentDirectory, files } from "@/device/storage/files";
import { ConfigService } from "@/kit/settings/configService";
import { setting } from "@/kit/settings/setting";
import { useManagerStore } from "@/stores/managerStore";
import { doDeleteFont, handleAddLocalFont } from "./ownFonts";

/**
 * The default content begins with a font signature, so only the name decides whether the import
 * succeeds.
 */
const add = (name: string, content = `wOFF${name}`) =>
  handleAddLocalFont(async () => ({
    name,
    mimeType: "",
    isFromFolder: false,
    async copyInto(folder) {
      await files.write(files.join(folder, name), content);
      return files.join(folder, name);
    },
  }));

const stored = async () =>
  (await files.list(files.join(documentDirectory, "font"))).map(({ name }) => name).sort();

it("keeps one file for each font, rejects other file types, and resets settings that use a deleted font", async () => {
  const key = "My_Font_Bold_Italic";
  for (const name of [
    "My Font-Bold.Italic.otf",
    "宋#1.woff",
    "a.woff2",
    "ttf",
    ".ttf",
    "My Font-Bold.Italic.TTF",
  ])
    await add(name);
  // The first and last names give the same key. The later import replaces the .otf file and moves
  // the key to the front; the names without a base or with "woff2" add nothing.
  expect(useManagerStore.getState().fontList).toEqual([key, "宋#1"]);
  expect(await stored()).toEqual([`${key}.TTF`, "宋#1.woff"]);

  ConfigService.setReaderConfig("systemFont", key);
  ConfigService.setReaderConfig("fontFamily", key);
  ConfigService.setReaderConfig("subFontFamily", "宋#1");
  await doDeleteFont(key);
  expect([setting("systemFont"), setting("fontFamily"), setting("subFontFamily")]).toEqual(["", "", "宋#1"]);
  expect(await stored()).toEqual(["宋#1.woff"]);
});

// The content is checked on a temporary copy, before the stored file could be overwritten.
it("takes no other file for a font, and keeps the font of its name", async () => {
  await add("Kept.ttf", "\0\x01\0\0Kept");
  expect(await add("Kept.ttf", "<!DOCTYPE html>")).toBeUndefined();
  expect(await add("Empty.otf", "")).toBeUndefined();
  expect(useManagerStore.getState().fontList).not.toContain("Empty");
  expect(await files.readText(files.join(documentDirectory, "font", "Kept.ttf"))).toContain("Kept");
});
