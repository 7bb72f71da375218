/*
 * Checks that a synced chapter parser also reaches the separate list that the app shows, by
 * passing an addition, an edit and a deletion through `takeSetting`.
 */
import { expect, test } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { openSyncStorage } from "./syncStorage";

test("another device's chapter parsers come and go in the list that shows them", async () => {
  ConfigService.setListConfig("Mine", "txtParserList");
  const storage = await openSyncStorage();
  const take = async (value: object | undefined, time: number) => {
    const journalKey = "config.objectConfig.txtParsers.Theirs";
    // Has to be the entry that the journal holds now, or `takeSetting` takes the change for
    // outdated and answers false.
    const seen = (await storage.readJournal()).get(journalKey);
    const entry = { operation: value ? "update" : "delete", time };
    const address = { kind: "objectConfig", item: "txtParsers", key: "Theirs" } as const;
    expect(await storage.takeSetting(address, { journalKey, value, entry, seen })).toBe(true);
    return ConfigService.getAllListConfig("txtParserList");
  };

  expect(await take({ label: "Theirs", value: "Theirs", regex: "^Act" }, 1)).toEqual(["Theirs", "Mine"]);
  // An edit keeps the name listed once and in its place; only a new name goes to the front.
  expect(await take({ label: "Theirs", value: "Theirs", regex: "^Scene" }, 2)).toEqual(["Theirs", "Mine"]);
  expect(await take(undefined, 3)).toEqual(["Mine"]);
});
