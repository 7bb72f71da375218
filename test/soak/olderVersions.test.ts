// Libraries that an older version of the app has synced, or that such a version has left on a device.

import { expect, test } from "vitest";
import { md5Of } from "./device";
import { setUp } from "./setUp";
import { readFor, secondsOfDay, secondsRead } from "./things";

// The list holds a's total, a's day, b's total and b's day, so one wrong counter on either device
// fails the comparison.
test("what was read with an older version stays, and what is read after its update is added", async () => {
  const { a, b, sync, put, text } = await setUp();
  const times = () => [a, b].flatMap((device) => [secondsRead(device, "1"), secondsOfDay(device, "1")]);
  readFor(a, "1", 10);
  await sync(a);
  // That version notes no shares, and the journal of its lists has no books' totals.
  const withoutShares = (journal: string) =>
    JSON.stringify(JSON.parse(journal), (name, value) => (name === "shares" ? undefined : value));
  // The journal of the lists is JSON text inside the JSON of config.json. It has to be parsed on
  // its own and put back as text.
  const { listJournal, ...config } = JSON.parse(text("config/config.json"));
  // The match ends at the first closing brace, so it takes out a whole entry only while that entry
  // holds no nested object. That is why the shares are removed before.
  const totals = /"config\.objectConfig\.readingTime[^}]*\},?/;
  const lists = withoutShares(listJournal).replace(totals, "");
  put("config/config.json", JSON.stringify({ ...config, listJournal: lists }));
  put("config/sync.json", withoutShares(text("config/sync.json")));
  const { ConfigService } = a.app;
  // The device's own record must lose its shares too, or only the drive would look like the older
  // version's.
  ConfigService.setItem("syncRecord", withoutShares(ConfigService.getItem("syncRecord") ?? ""));

  await sync(b);
  expect(times()).toEqual([10, 10, 10, 10]);
  // Both devices now read from 10 without knowing of each other: b gets to 13 and a to 15. The
  // merge has to give 10 + 3 + 5 = 18; taking either device's number would lose seconds.
  readFor(b, "1", 3);
  readFor(a, "1", 5);
  for (const device of [b, a, b]) await sync(device);

  expect(times()).toEqual([18, 18, 18, 18]);
});

test("a total that an older version has sent stays, also when its journal has not arrived yet", async () => {
  const { a, b, sync, put, text } = await setUp();
  readFor(a, "1", 10);
  await sync(a);
  const { listJournal, ...config } = JSON.parse(text("config/config.json"));
  // Drops the entries for the books' totals, while the readingTime values in the rest of the
  // config stay. So b finds a total that no entry in this journal explains.
  const days = Object.entries<object>(JSON.parse(listJournal)).filter(
    ([key]) => !key.includes(".readingTime."),
  );
  // An undefined value is left out by JSON.stringify, so the entries arrive without any shares
  // field.
  const lists = Object.fromEntries(days.map(([key, entry]) => [key, { ...entry, shares: undefined }]));
  put("config/config.json", JSON.stringify({ ...config, listJournal: JSON.stringify(lists), run: "a 9" }));

  await sync(b);
  readFor(b, "1", 3);
  await sync(b);

  // 10 seconds from a and 3 from b. A total of 3 would mean that b had dropped what a sent.
  expect([secondsRead(b, "1"), secondsOfDay(b, "1")]).toEqual([13, 13]);
});

test("the device that takes a book from an older version says which book its key stands for", async () => {
  const { a, b, world, sync, text, put } = await setUp();
  const book = new a.app.Book("1700000000001", "Sea", "", "", md5Of(), "", "EPUB", "", 0, 0, "", "");
  await world.finish(a.app.DatabaseService.saveRecord(book, "books"));
  await sync(a);
  // The answer is null when no entry has the field, which the check after the removal relies on.
  const names = () => text("config/sync.json").match(/,"apart":"\d+"/g);
  const [name = ""] = names() ?? [];
  put("config/sync.json", text("config/sync.json").replace(name, ""));
  expect(names()).toBeNull();

  await sync(b);

  // The digits must equal those that a wrote, so b may not make up a name of its own.
  expect(names()).toEqual([name]);
});

test("what is read for the first time during a sync counts once, also when the journal is lost", async () => {
  const { a, b, make, sync, stored, meanwhile } = await setUp();
  await make(a, "note", "1");
  // The callback runs once, at the moment the notes are uploaded, so the reading falls into the
  // middle of a's sync.
  meanwhile.set("upload config/notes.db", () => readFor(a, "1", 10));
  await sync(a);
  stored.delete("config/sync.json");
  for (const device of [b, a, b]) await sync(device);
  for (const device of [a, b])
    expect([secondsRead(device, "1"), secondsOfDay(device, "1")]).toEqual([10, 10]);
});
