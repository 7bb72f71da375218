/*
 * Checks the journal that a reset and a restore produce, using the settings and database services
 * themselves. The first test builds up a journal through ordinary saves and deletions, runs the
 * reset, and reads the journal back from the settings. The second sets a journal by hand, passes
 * in a small backup, and parses the journal text that is returned.
 */
import { expect, test } from "vitest";
import { ConfigService } from "@/kit/settings/configService";
import { testBookmark } from "../../../test/testRecords";
import { DatabaseService } from "../records/databaseService";
import { generateSyncRecord, syncItemsOfRestore } from "./resetJournal";

/**
 * Matches any number, so the comparisons below prove only that a time is there. Where its size
 * matters, a separate check follows.
 */
const now = expect.any(Number);

test("a reset names all that is here as made anew, and what was deleted here", async () => {
  await DatabaseService.saveRecord(testBookmark({ bookKey: "7", key: "1" }), "bookmarks");
  await DatabaseService.deleteRecord("2", "bookmarks");
  for (const shelf of ["Vol. 1", "Gone"]) ConfigService.setMapConfig(shelf, "7", "shelfList");
  ConfigService.deleteMapConfig("Gone", "shelfList");
  ConfigService.setListConfig("7", "recentBooks");
  ConfigService.setObjectConfig("shop", { url: "here" }, "opdsCatalogs");
  // One day in milliseconds. An entry from a clock that runs ahead must not outrank the reset.
  const dayAhead = Date.now() + 86_400_000;
  const ofFastClock = { type: "config", catergory: "listConfig", name: "general", key: "recentBooks" };
  ConfigService.setSyncRecord(ofFastClock, { operation: "update", time: dayAhead });

  await generateSyncRecord();

  const anew = { operation: "update", time: now, revives: now };
  expect(ConfigService.getAllSyncRecord()).toEqual({
    "database.sqlite.bookmarks.1": anew,
    "database.sqlite.bookmarks.2": { operation: "delete", time: now },
    "config.listConfig.general.recentBooks": anew,
    "config.mapConfig.shelfList.Vol. 1": anew,
    "config.mapConfig.shelfList.Gone": { operation: "delete", time: now },
    "config.objectConfig.opdsCatalogs.shop": anew,
  });
  const { time, revives } = ConfigService.getSyncRecord(ofFastClock);
  // The smaller of the two is compared, so both must be later than the entry from the future; a
  // missing `revives` counts as 0 and fails.
  expect(Math.min(time, revives ?? 0)).toBeGreaterThan(dayAhead);
});

test("a restore makes an edit of what it changes here, and none of what this device never knew", async () => {
  const note = (key: string) => `database.sqlite.notes.${key}`;
  const shelf = (key: string) => `config.mapConfig.shelfList.${key}`;
  const word = "database.sqlite.words.1";
  const at = (time: number, operation = "update") => ({ operation, time });
  ConfigService.setAllSyncRecord({
    [note("same")]: at(1),
    [note("edited")]: at(5),
    [note("deleted")]: at(6, "delete"),
    [note("since")]: at(7),
    [shelf("Since")]: at(8),
    [word]: at(9),
  });

  // Only notes and the shelf list are replaced, so the entry of the word keeps its time 9 and gets
  // no `revives`.
  const items = await syncItemsOfRestore({
    tables: new Map([["notes", new Set(["same", "edited", "deleted", "unknown"])]]),
    items: new Map([["shelfList", '{"Old":["7"]}']]),
    journal: { [note("same")]: at(1), [note("edited")]: at(2), [note("unknown")]: at(3, "save") },
  });

  const journal = JSON.parse(items.get("syncRecord") ?? "");
  expect(journal).toEqual({
    [note("same")]: { ...at(1), revives: now },
    [note("edited")]: { ...at(now), revives: now },
    [note("deleted")]: { ...at(now), revives: now },
    [note("unknown")]: { ...at(3), revives: now },
    [shelf("Old")]: { ...at(0), revives: now },
    [shelf("Since")]: { ...at(now, "delete"), revives: now },
    [word]: at(9),
  });
  // Rules out the small times 5 and 2 of the two journals: the edit must carry the clock's time in
  // milliseconds.
  expect(journal[note("edited")].time).toBeGreaterThan(1e12);
});
