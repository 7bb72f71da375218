// Fills every place in which the app keeps something, also with kinds of data that it does not know yet.

import { expect, it } from "vitest";
import { cacheDirectory, documentDirectory, files } from "@/device/storage/files";
import { keyValue } from "@/device/storage/keyValue";
import { databaseList } from "@/kit/records/databaseList";
import { ConfigService } from "@/kit/settings/configService";
import { readerSettings } from "@/kit/settings/readerSettings";
import { fillLibrary } from "../../../test/libraryState";
import { storeSettings } from "../../../test/settings";
import { testBookmark, testPlugin } from "../../../test/testRecords";
import { entriesOf } from "../library/libraryFolders";
import { DatabaseService } from "../records/databaseService";
import { TokenService } from "../tokenService";
import { clearAllData } from "./clearData";

const word = {
  key: "1",
  bookKey: "1",
  date: { year: 1, month: 1, day: 1 },
  word: "a",
  sentence: "",
  chapter: "",
};

// Saves with one sample for each way in which the clearing finds things, clears once, then looks
// at folders, settings items, reader settings, tables and secrets in turn.
it("clears all data, and leaves the session and how the app looks and works", async () => {
  await fillLibrary("saved");
  await DatabaseService.saveRecord(testBookmark({ bookKey: "1" }), "bookmarks");
  await DatabaseService.saveRecord(testPlugin({ key: "own" }), "plugins");
  await DatabaseService.saveRecord(word, "words");
  // The last name of this list and of the next is in no list of the app. Both must go all the
  // same, because the clearing removes whatever it is not told to keep.
  for (const name of ["aiAskHistory", "kindleDevices", "textRules", "customBackgrounds", "ofALaterVersion"])
    ConfigService.setObjectConfig("key", { own: "words" }, name);
  for (const name of ["dataSourceList", "backgroundColorList", "listOfALaterVersion"])
    ConfigService.setListConfig("webdav", name);
  ConfigService.setItem("serverRegion", "china");
  ConfigService.setListConfig("note", "sortedTabList");
  const settings = Object.entries(readerSettings);
  // Every reader setting gets a value, whatever its kind, so that `readerConfig` holds entries of
  // both sorts: those that stay and those that go.
  storeSettings(Object.fromEntries(settings.map(([key]) => [key, "1"])));
  // The plugin's key is found only through the record "own" saved above, and the two drive tokens
  // through the drive kinds. Neither way leads to `access_token`, which belongs to the session.
  for (const name of ["webdav_token", "dropbox_token", "plugins.own.apiKey", "access_token"])
    await TokenService.setToken(name, "secret");
  for (const folder of [documentDirectory, cacheDirectory])
    await files.write(files.join(folder, "ofALaterVersion", "file"), "text");

  await clearAllData();

  const left = [await entriesOf(documentDirectory), await entriesOf(cacheDirectory)];
  expect(left).toEqual([[], []]);
  expect(keyValue.names().sort()).toEqual(["readerConfig", "serverRegion", "sortedTabList"]);
  // `readerConfig` survives as an item but loses its entries of kind "own": for these the empty
  // array adds nothing to the expected keys.
  expect(Object.keys(ConfigService.getAllObjectConfig("readerConfig")).sort()).toEqual(
    settings.flatMap(([key, { kind }]) => (kind === "own" ? [] : key)).sort(),
  );
  for (const table of databaseList) expect(await DatabaseService.getAllRecordKeys(table)).toEqual([]);
  const names = ["webdav_token", "dropbox_token", "plugins.own.apiKey", "access_token"];
  // A deleted token reads as an empty string, and the answers keep the order of `names`, so only
  // the last is left.
  expect(await Promise.all(names.map(TokenService.getToken))).toEqual(["", "", "", "secret"]);
});
