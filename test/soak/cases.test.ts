// Individual sync scenarios, on the simulated devices of the soak test.

import { describe, expect, test } from "vitest";
import type { Device } from "./device";
import { all, setUp } from "./setUp";
import { coverOf, fileOf, pathsOf, things } from "./things";

// Each pattern is matched against the text of an operation, such as "list config" or "upload
// config/sync.json", and makes the matching ones fail. The last row needs the account server,
// because there a table is read with "get" and not downloaded from the drive.
test.each([
  ["the listing", /^list config/, false],
  ["the journal", /^download.*sync/, false],
  ["a table", /^download.*notes/, false],
  ["the settings", /^download.*config.json/, false],
  ["a table of the account server", /^get notes/, true],
])("when %s cannot be read, a new phone stores and sends nothing", async (_name, fails, hasServer) => {
  const { a, b, make, sync, operations } = await setUp(hasServer);
  for (const kind of ["book", "note", "position"] as const) await make(a, kind, "1");
  await sync(a);

  await expect(sync(b, fails)).rejects.toThrow();

  // The log covers the latest sync alone, otherwise the uploads of `a` just before would show up
  // here.
  expect(operations.filter((operation) => operation.startsWith("up"))).toEqual([]);
  // Both halves must be untouched: neither an entry in the journal of `b` nor a book may remain
  // from the run that broke off.
  expect([b.app.ConfigService.getAllSyncRecord(), await all(b, "book")]).toEqual([{}, {}]);
});

// The cut text ends inside a string, so it is no valid JSON. With undefined the journal is deleted
// instead of replaced.
test.each([
  ["missing", undefined],
  ["cut", '{"database.sqlite.no'],
])(
  "if the journal is %s but there are other files, the cloud does not count as empty",
  async (_name, journal) => {
    const { a, b, make, sync, stored, put } = await setUp();
    for (const kind of ["note", "position"] as const) await make(a, kind, "1");
    await sync(a);
    if (journal) put("config/sync.json", journal);
    else stored.delete("config/sync.json");
    // The device has a note of its own, so the result shows a real merge: note 1 comes from the
    // cloud and note 2 from `b`. If the cloud counted as empty, note 1 and the position would be
    // missing.
    await make(b, "note", "2");

    await sync(b);

    expect([await all(b, "note"), await all(b, "position")]).toEqual([
      { 1: "text", 2: "text" },
      { 1: "text" },
    ]);
  },
);

// A journal that arrived before the tables would announce changes that the drive does not have
// yet. The test therefore breaks off the upload of the notes first and expects no journal at all,
// then lets a full run end with it.
test("the journal is uploaded last, and not after a failure", async () => {
  const { a, make, sync, stored, operations } = await setUp();
  await make(a, "note", "1");
  await expect(sync(a, /^upload.*notes/)).rejects.toThrow();
  expect(stored.has("config/sync.json")).toBe(false);
  await sync(a);
  expect(operations.findLast((operation) => operation.startsWith("up"))).toBe("upload config/sync.json");
  await sync(a);
  // Nothing has changed since the previous run, so this one must neither upload nor download a
  // table.
  expect(operations.join()).not.toContain(".db");
});

test("a deletion keeps its timestamp, and deletes the book's files on the other device", async () => {
  const { a, b, world, make, sync } = await setUp();
  const key = "database.sqlite.books.1";
  await make(a, "book", "1");
  // The key 12 begins with the key 1. If files were matched by the beginning of their names,
  // deleting book 1 would take the cover of book 12 along.
  await make(a, "book", "12");
  await sync(a);
  await sync(b);
  await world.finish(things.book.remove(a, "1"));
  await sync(a);
  await sync(b);

  // The whole entries are compared, including the time. If `b` stamped the deletion with the
  // moment at which it received it, the deletion would look newer than it is and could beat a
  // later change from elsewhere.
  expect(b.app.ConfigService.getAllSyncRecord()[key]).toEqual(a.app.ConfigService.getAllSyncRecord()[key]);
  expect([b.disk.has(pathsOf("1").cover), b.disk.has(pathsOf("12").cover)]).toEqual([false, true]);
});

test.each(["shelf", "note"] as const)("a %s that is made anew after its deletion stays", async (kind) => {
  const { a, b, world, make, sync } = await setUp();
  // The name has a dot and a space, whereas journal keys are themselves joined with dots, as in
  // "database.sqlite.books.1". Code that takes the part after the last dot as the key would find "
  // 1" here.
  await make(a, kind, "Vol. 1");
  // The removal need not return a promise for both kinds, so it is wrapped before `world.finish`
  // waits for it.
  await world.finish(Promise.resolve(things[kind].remove(a, "Vol. 1")));
  for (const device of [a, b]) await sync(device);
  await make(b, kind, "Vol. 1", "again");
  for (const device of [b, a]) await sync(device);
  expect(await all(a, kind)).toEqual({ "Vol. 1": "again" });
});

test.each(["note", "position"] as const)(
  "the last change of a %s wins, even if the devices' clocks are wrong",
  async (kind) => {
    const { a, b, world, make, sync } = await setUp();
    // The clock of `a` is one hour fast (3,600,000 ms), and the app is started again under the
    // changed clock before it writes anything.
    a.clockError = 3_600_000;
    await a.boot();
    for (const key of ["1", "2"]) await make(a, kind, key, "first");
    await make(a, kind, "1", "second");
    for (const device of [a, b]) await sync(device);

    // By the clock of `b` this change is older than "second", which `a` stamped about an hour
    // ahead. Comparing bare times would bring back "second" and undo the removal of item 2, so a
    // change has to count as later than what its device had already received.
    await make(b, kind, "1", "third");
    await world.finish(Promise.resolve(things[kind].remove(b, "2")));
    for (const device of [b, a]) await sync(device);

    for (const device of [a, b]) expect(await all(device, kind)).toEqual({ 1: "third" });
  },
);

test.each([
  ["position", "config/config.json"],
  ["note", "config/notes.db"],
] as const)(
  "a %s that is older in the cloud than its journal says, after two runs at once, is not taken for the newer one",
  async (kind, path) => {
    const { a, b, world, make, sync, stored } = await setUp();
    await make(a, kind, "1", "old");
    for (const device of [a, b]) await sync(device);
    // Two overlapping runs are imitated by putting the drive back to this state after the run of
    // `b`. The copy shares its byte arrays with the drive, which suffices as long as files are
    // replaced and not changed in place.
    const before = new Map(stored);
    await make(b, kind, "2");
    await sync(b);
    const fileOfB = stored.get(path) ?? new Uint8Array();
    // Now the drive looks as if `b` had not synced yet, so `a` sends "new" without having seen
    // item 2. The loop's `path` hides the parameter of the same name, which is needed again below.
    for (const [path, bytes] of before) stored.set(path, bytes);
    await world.finish(Promise.resolve(things[kind].write(a, "1", "new", false)));
    await sync(a);
    // The file of `b` lands last: it holds item 1 as "old" and item 2, while the journal is the
    // one from `a` and dates item 1 to the later change. The journal's time must not make "old"
    // pass for the newest text, and item 2 must survive although this journal does not name it.
    stored.set(path, fileOfB);
    for (const device of [b, a, b]) await sync(device);
    for (const device of [a, b]) expect(await all(device, kind)).toEqual({ 1: "new", 2: "text" });
  },
);

test("a cover that was replaced by one of another file type does not return from another device", async () => {
  const { a, b, make, sync, stored } = await setUp();
  await make(a, "book", "1");
  for (const device of [a, b]) await sync(device);
  const [old, chosen] = [pathsOf("1").cover, pathsOf("1").cover.replace(".png", ".webp")];
  // The files are exchanged directly on the disk of `a` and on the drive, without the app's own
  // functions. Device `b` still has the .png and must not upload it again when it syncs first.
  for (const [files, before, after] of [
    [a.disk, old, chosen],
    [stored, "cover/1.png", "cover/1.webp"],
  ] as const) {
    files.set(after, new TextEncoder().encode("chosen"));
    files.delete(before);
  }

  // With a new book, `b` has something to send in the next run, in which the old cover could go
  // along.
  await make(b, "book", "2");
  for (const device of [b, a]) await sync(device);

  expect([a.disk.has(old), a.disk.has(chosen), b.disk.has(chosen)]).toEqual([false, true, true]);
});

test("covers are transferred before books, and a retry continues where it stopped, also after a restart", async () => {
  const { a, b, make, sync, operations, put } = await setUp();
  for (const key of ["1", "2"]) await make(a, "book", key);
  await sync(a);
  // A file of the user's own, and files of deleted books.
  for (const path of ["cover/holiday.png", "book/notes.txt", "book/3.epub"]) put(path, "x");
  // With this setting a sync also downloads the files of books and not just their covers, as the
  // expected transfers below show.
  b.app.ConfigService.setReaderConfig("autoOffline", "yes");
  // A function rather than a list, because the log has other contents after each sync.
  const transfers = () => operations.filter((operation) => /^download (cover|book)/.test(operation));

  await expect(sync(b, /^download cover.2/)).rejects.toThrow();
  // After a restart, nothing that was merely held in memory can tell the device where it stopped.
  await b.boot();
  await sync(b);

  // The retry starts with cover 2, so cover 1 is not fetched a second time. After it come just the
  // files of books 1 and 2: the three files put on the drive above belong to no book in the
  // library and are left alone.
  expect(transfers()[0]).toBe("download cover/2.png");
  // Sorted, because the order among the books does not matter here, only that they come after the
  // cover.
  expect(transfers().slice(1).sort()).toEqual(["download book/1.epub", "download book/2.epub"]);
  await sync(b);
  expect(transfers()).toEqual([]);
});

describe("covers and files", () => {
  const bytesOf = (text: string) => new TextEncoder().encode(text);
  // Maps each cover's file name to its contents as text, for example { "1.png": "chosen" }, so
  // that a leftover file of another type shows up as an additional entry.
  const coversOn = ({ disk }: Device) =>
    Object.fromEntries(
      [...disk]
        .filter(([path]) => path.startsWith("file:///documents/cover/"))
        .map(([path, bytes]) => [path.slice(path.lastIndexOf("/") + 1), new TextDecoder().decode(bytes)]),
    );

  /** Both devices and the drive have books with covers. */
  async function setUpBooks(keys = ["1", "2"]) {
    // The calls for covers get no drive as an argument, unlike `syncLibrary`, so the default drive
    // must be set before they are used. Both devices are synced at the end: each test starts from
    // the same covers on both devices and on the drive.
    const setting = await setUp();
    const { a, b, world, make, sync, fail, stored } = setting;
    for (const { app, drive } of [a, b]) app.ConfigService.setItem("defaultSyncOption", drive.type);
    for (const key of keys) await make(a, "book", key);
    for (const device of [a, b]) await sync(device);
    // Without a pattern, every drive operation fails (/./ matches any text), so the chosen cover
    // stays on the device until a sync. With /^$/, which matches only an empty text, nothing fails
    // and the drive can receive the cover at once. A later `sync` replaces the pattern, so the
    // failures end there.
    const change = async (device: Device, key: string, text: string, type = "png", fails = /./) => {
      fail(fails);
      device.disk.set(`file:///picked.${type}`, bytesOf(text));
      await world.finish(device.app.CoverUtil.saveCoverUri(key, `file:///picked.${type}`));
    };
    // As with `change`, the drive does not learn of the deletion before a sync, unless a pattern
    // is passed that lets the operations through.
    const remove = async (device: Device, key: string, fails = /./) => {
      fail(fails);
      await world.finish(device.app.CoverUtil.deleteCover(key));
    };
    // Cuts off "cover/", which has six characters, so that "cover/1.png" becomes "1.png" and the
    // result can be compared with that of `coversOn`.
    const inCloud = () =>
      Object.fromEntries(
        [...stored]
          .filter(([path]) => path.startsWith("cover/"))
          .map(([path, bytes]) => [path.slice(6), new TextDecoder().decode(bytes)]),
      );
    return { ...setting, change, remove, inCloud };
  }
  // The tests expect a new book's cover to have the contents that `fileOf` gives for its key. In
  // most of these tests book 2 is not touched and shows that a change to book 1 leaves other
  // covers alone.
  const original = new TextDecoder().decode(fileOf("2"));

  // A new .png overwrites the file of the same name, whereas a .jpg leaves 1.png behind, which has
  // to disappear everywhere. Each type is tried with a drive that refuses everything and with one
  // that works.
  test.each([
    ["png", /./],
    ["png", /^$/],
    ["jpg", /./],
    ["jpg", /^$/],
  ])("a cover that is changed to a %s while %s fails is synced to all devices", async (type, fails) => {
    const { a, b, change, sync, inCloud } = await setUpBooks();
    await change(a, "1", "chosen", type, fails);
    // Device `b` goes first, so it syncs before `a` has reported the change and must not restore
    // the old cover. The second round passes on what the first one brought to the drive.
    for (const device of [b, a, b, a]) await sync(device);
    const wanted = { [`1.${type}`]: "chosen", "2.png": original };
    expect([coversOn(a), coversOn(b), inCloud()]).toEqual([wanted, wanted, wanted]);
  });

  test.each([[/./], [/^$/]])(
    "a cover that is deleted while %s fails stays deleted on all devices",
    async (fails) => {
      const { a, b, remove, sync, inCloud } = await setUpBooks();
      // With /./ the file is still on the drive when `b` syncs; with /^$/ it can be gone already
      // although `b` still has its copy.
      await remove(a, "1", fails);
      for (const device of [b, a, b, a]) await sync(device);
      expect([coversOn(a), coversOn(b), inCloud()]).toEqual(Array(3).fill({ "2.png": original }));
    },
  );

  test("the newer of two covers wins, whatever its type and size, and whoever syncs first", async () => {
    for (const [older, newer] of [
      ["png", "jpg"],
      ["jpg", "png"],
      ["png", "png"],
    ]) {
      // Six cases in all: three pairs of types, each with both orders. Every case has its own
      // devices, so that no cover of an earlier case can decide the result.
      for (const isFirst of [true, false]) {
        const { a, b, change, sync, inCloud } = await setUpBooks();
        // Both choices stay local at first, since `change` lets the drive fail by default. Only
        // the time of the choice makes the second one win, not the order in which the devices
        // sync.
        await change(a, "1", "older", older);
        await change(b, "1", "newer", newer);
        for (const device of isFirst ? [a, b, a, b] : [b, a, b, a]) await sync(device);
        const wanted = { [`1.${newer}`]: "newer", "2.png": original };
        expect([coversOn(a), coversOn(b), inCloud()]).toEqual([wanted, wanted, wanted]);
      }
    }
  });

  test("a restore brings back the cover from the backup on all devices", async () => {
    for (const chosenBefore of [false, true]) {
      const { a, b, world, change, sync, inCloud } = await setUpBooks();
      if (chosenBefore) await change(a, "1", "at the backup", "jpg", /^$/);
      const backup = await world.finish(a.backUp());
      // This cover is newer and larger than the one in the backup and is synced to both devices
      // before the restore. The restored cover must win nevertheless, so neither size nor the age
      // of the file may decide. If the backup holds 1.jpg, this 1.png has to vanish as well.
      await change(a, "1", `${original} that is larger than before`, "png", /^$/);
      for (const device of [a, b]) await sync(device);
      await world.finish(a.restore(backup));
      for (const device of [b, a, b, a]) await sync(device);
      const first = new TextDecoder().decode(fileOf("1"));
      const wanted = {
        ...(chosenBefore ? { "1.jpg": "at the backup" } : { "1.png": first }),
        "2.png": original,
      };
      expect([coversOn(a), coversOn(b), inCloud()]).toEqual([wanted, wanted, wanted]);
    }
  });

  test("a restored cover stays although another device has removed it, whoever syncs first", async () => {
    for (const order of ["ab", "ba"]) {
      const { a, b, world, change, remove, sync, inCloud } = await setUpBooks();
      await change(a, "1", "chosen", "jpg", /^$/);
      for (const device of [a, b]) await sync(device);
      const backup = await world.finish(b.backUp());
      // The removal is not on the drive yet, and the restore comes after it. Whoever syncs first,
      // the restore is the later decision.
      await remove(a, "1");
      await world.finish(b.restore(backup));
      // The order is repeated, so "ab" gives the runs a, b, a, b.
      for (const name of `${order}${order}`) await sync(name === "a" ? a : b);
      const wanted = { "1.jpg": "chosen", "2.png": original };
      expect([coversOn(a), coversOn(b), inCloud()]).toEqual([wanted, wanted, wanted]);
    }
  });

  test("a restore does not change the covers of books that are missing in the backup", async () => {
    const { a, b, world, change, make, remove, sync, inCloud } = await setUpBooks();
    // The backup is made before book 3 exists, so it says nothing about that book's cover. If the
    // restore renewed the entries of all covers, it would undo the removal that `a` makes
    // afterwards.
    const backup = await world.finish(b.backUp());
    await make(a, "book", "3");
    await change(a, "3", "chosen", "jpg", /^$/);
    for (const device of [a, b]) await sync(device);
    await remove(a, "3");
    await world.finish(b.restore(backup));
    for (const device of [a, b, a, b]) await sync(device);
    for (const covers of [coversOn(a), coversOn(b), inCloud()])
      expect(Object.keys(covers).sort()).toEqual(["1.png", "2.png"]);
  });

  test("an incompletely uploaded cover is uploaded again and replaced", async () => {
    const { a, b, sync, stored, inCloud } = await setUpBooks();
    // The first nine characters stand for an upload that was cut off. Both the drive and `b` have
    // this part, and only `a` still has the whole cover, so it must come from there although `b`
    // syncs first.
    const half = bytesOf(original.slice(0, 9));
    stored.set("cover/2.png", half);
    b.disk.set(pathsOf("2").cover, half);
    for (const device of [b, a, b]) await sync(device);
    expect([coversOn(a), coversOn(b), inCloud()].map((covers) => covers["2.png"])).toEqual(
      Array(3).fill(original),
    );
  });

  test("files that the drive failed to delete are deleted by the next sync, and not downloaded by any device", async () => {
    const { a, b, world, sync, stored, fail } = await setUpBooks();
    const answers: boolean[] = [];
    fail(/./);
    // The callback receives false, because the files could not be deleted from the drive. The book
    // is gone from the device all the same, so the device has to remember what it still owes the
    // drive.
    await world.finish(
      a.app.BookUtil.permenentDeleteBook({ key: "1" }, (areGone) => void answers.push(areGone)),
    );
    expect([answers, stored.has("book/1.epub")]).toEqual([[false], true]);
    // The restart checks that the pending deletion is stored and not just kept in memory.
    await a.boot();
    await sync(a);
    await sync(b);
    // The search for "/1." finds book/1.epub and cover/1.png, whatever the type, but not a name
    // such as book/21.epub.
    expect([...stored.keys()].filter((path) => path.includes("/1."))).toEqual([]);
    expect([coversOn(a), coversOn(b)]).toEqual([{ "2.png": original }, { "2.png": original }]);
  });

  test("a cover whose choice has not been synced yet stays on the drive, and a reset keeps it", async () => {
    for (const resets of [false, true]) {
      const { a, b, world, change, make, sync, inCloud } = await setUpBooks();
      await make(a, "book", "3");
      await change(a, "3", "first", "png", /^$/);
      await sync(a);
      // The file reaches the drive at once, but the record of the choice stays on `a` until its
      // next sync. "first" and "newer" have five letters each, so the size in a listing does not
      // reveal the change.
      await change(a, "3", "newer", "png", /^$/);
      await sync(b);
      expect(inCloud()["3.png"]).toBe("newer");
      // The reset declares the state of `b` to be the valid one. Even then the cover that `b` had
      // from before must not replace the newer one on the drive.
      if (resets) await world.finish(b.app.generateSyncRecord());
      for (const device of [b, a, b]) await sync(device);
      for (const covers of [coversOn(a), coversOn(b), inCloud()]) expect(covers["3.png"]).toBe("newer");
    }
  });

  test("a cover that is chosen for a book that the drive has lost stays there", async () => {
    const { a, b, change, make, sync, stored, inCloud } = await setUpBooks();
    // This table does not know book 3 yet. Putting it back later leaves a cover on the drive whose
    // book is in no table there, which `b` must not delete as a leftover.
    const table = stored.get("config/books.db") ?? new Uint8Array();
    await make(a, "book", "3");
    await change(a, "3", "chosen", "png", /^$/);
    await sync(a);
    // A run that began before has ended later.
    stored.set("config/books.db", table);
    await sync(b);
    expect(inCloud()["3.png"]).toBe("chosen");
  });

  test("a book that a reset brings back has its first cover if a later one was deleted with it", async () => {
    const { a, b, join, world, change, sync, inCloud } = await setUpBooks();
    const c = await join();
    // Device `c` gets the book with its first cover here and does not sync again before its reset.
    // It therefore knows neither the .webp nor the deletion, and its 2.png is the cover that can
    // return with the book.
    await sync(c);
    await change(b, "2", "chosen", "webp", /^$/);
    await world.finish(a.app.BookUtil.permenentDeleteBook({ key: "2" }));
    await world.finish(c.app.generateSyncRecord());
    for (const device of [b, a, b, c, a, b, c]) await sync(device);
    for (const covers of [coversOn(a), coversOn(b), coversOn(c), inCloud()])
      expect(covers["2.png"]).toBe(original);
  });

  test("a reset keeps a cover even if the drive has a different one of the same size", async () => {
    const { a, b, world, change, sync, inCloud } = await setUpBooks();
    await change(a, "1", "first", "png", /^$/);
    for (const device of [a, b]) await sync(device);
    // "other" is as long as "first" and is written to the same name on the drive, so a comparison
    // of sizes would find no difference. The reset on `a` comes later and must bring its own cover
    // back.
    await change(b, "1", "other", "png", /^$/);
    await world.finish(a.app.generateSyncRecord());
    for (const device of [a, b]) await sync(device);
    for (const covers of [coversOn(a), coversOn(b), inCloud()]) expect(covers["1.png"]).toBe("first");
  });

  test("a cover that comes late does not replace one that was chosen and sent meanwhile", async () => {
    const { a, b, world, make, sync } = await setUpBooks();
    await make(a, "book", "3");
    await sync(a);
    // Nothing in a listing tells it from the other one.
    const chosen = "x".repeat(fileOf("3").length);
    // Bound to the drive, because the method is replaced in the next step and the original is
    // still needed for the real download.
    const download = b.drive.downloadTo.bind(b.drive);
    b.drive.downloadTo = async (...wanted) => {
      const isDone = await download(...wanted);
      if (wanted[1] !== "cover") return isDone;
      // The old cover has already been fetched but not yet returned to the sync when the user
      // chooses another one.
      await things.cover.write(b, "3", chosen);
      const owed = () => Object.keys(b.app.ConfigService.getAllObjectConfig("driveDebts"));
      // Turns the simulated world until no debt to the drive is left, so the chosen cover has been
      // sent before the sync continues with the late one. If the sync then stored what it had
      // fetched, the choice would be lost on `b`.
      while (owed().length > 0) await world.turn(b.life);
      return isDone;
    };
    for (const device of [b, b, a]) await sync(device);
    expect([a, b].map((device) => coverOf(device, "3"))).toEqual([chosen, chosen]);
  });

  test("a file that has vanished from the drive is sent again by a device that has it", async () => {
    const { a, sync, stored } = await setUpBooks();
    a.app.ConfigService.setReaderConfig("autoOffline", "yes");
    await sync(a);
    for (const path of ["book/1.epub", "cover/2.png"]) stored.delete(path);
    // The user has deleted the local file to save space.
    a.disk.delete(pathsOf("2").book);
    await sync(a);
    // Even with automatic downloads switched on, the deleted local file does not return. The drive
    // still has this one, so nothing has to be repaired for book 2 but its cover.
    expect(a.disk.has(pathsOf("2").book)).toBe(false);
    expect([...stored.keys()]).toEqual(expect.arrayContaining(["book/1.epub", "cover/2.png"]));
  });
});

test("books that are deleted before their files are uploaded are skipped, even if a local file remains", async () => {
  const { a, make, sync, stored, meanwhile } = await setUp();
  const keys = Array.from({ length: 20 }, (_, at) => String(at + 1));
  for (const key of keys) await make(a, "book", key);
  // Runs in the middle of the sync, when the list of files to send may already be made. Book 19 is
  // removed together with its files, whereas for book 20 just the record goes and the file stays
  // on the disk.
  meanwhile.set("upload book/1.epub", () => {
    void things.book.remove(a, "19");
    void a.app.DatabaseService.deleteRecord("20", "books");
  });

  await sync(a);
  await make(a, "book", "21");
  await sync(a);

  const sent = (folder: string) => [...stored.keys()].filter((path) => path.startsWith(`${folder}/`)).length;
  expect([a.disk.has(pathsOf("19").book), a.disk.has(pathsOf("20").book)]).toEqual([false, true]);
  // The count is 20 books minus 19 and 20, plus the later book 21, which gives 19 files. Book 18
  // shows that the run went on up to the last remaining book.
  expect([sent("book"), stored.has("book/18.epub"), stored.has("book/21.epub")]).toEqual([19, true, true]);
});

test("a book whose file another device has yet to send is not invalid, and deleting it keeps the file", async () => {
  const { a, b, world, make, sync, stored } = await setUp();
  for (const { app, drive } of [a, b]) app.ConfigService.setItem("defaultSyncOption", drive.type);
  const invalidOn = async ({ app }: Device) =>
    (await world.finish(app.getInvalidBooks())).map((book) => book.key);
  // The keys are times in milliseconds, and the second lies one hour before the first. A book with
  // an earlier key can thus be added after one with a later key. The cast is needed because `map`
  // gives a list of unknown length.
  const [first, second] = [world.now(), world.now() - 3_600_000].map(String) as [string, string];
  await make(a, "book", first);
  // The drive has no room for books.
  await expect(sync(a, /^upload book/)).rejects.toThrow();
  await sync(b);
  expect([Object.keys(await all(b, "book")), await invalidOn(b)]).toEqual([[first], []]);

  // Device `b` deletes a book whose file was never uploaded, so `a` has the only copy. The book
  // disappears on `a` as well, but its file must remain on that disk.
  await world.finish(b.app.deleteBooks([first], () => {}));
  await sync(b);
  await make(a, "book", second);
  await sync(a);
  expect([Object.keys(await all(a, "book")), a.disk.has(pathsOf(first).book)]).toEqual([[second], true]);

  // The device has sent all its files, and afterwards the file is lost everywhere.
  await sync(a);
  await sync(b);
  // Only now is the file really lost: `a` has reported all its uploads, so `b` can no longer
  // expect it to arrive. Before that, a missing file just meant an upload that was still due.
  a.disk.delete(pathsOf(second).book);
  stored.delete(`book/${second}.epub`);
  expect(await invalidOn(b)).toEqual([second]);
});

test("books of a device whose first sync was cut off are not invalid", async () => {
  const { a, b, world, make, sync } = await setUp();
  b.app.ConfigService.setItem("defaultSyncOption", b.drive.type);
  await make(a, "book", "1");
  // The run ends before config.json is uploaded, so `b` finds the book on the drive without the
  // settings of the device it came from.
  await expect(sync(a, /^upload.*config.json/)).rejects.toThrow();
  await sync(b);
  const invalid = () => world.finish(b.app.getInvalidBooks());
  expect([await all(b, "book"), await invalid()]).toEqual([{ 1: "text" }, []]);
  const [book] = await b.app.DatabaseService.getAllRecords("books");
  // The edit makes `b` the last device to change the book. That must not be mistaken for `b`
  // having had its file.
  if (book) await world.finish(b.app.DatabaseService.updateRecord({ ...book, name: "edited" }, "books"));
  expect(await invalid()).toEqual([]);
  await sync(b);
  expect(await invalid()).toEqual([]);
});

test.each(["new", "known"])(
  "books of a %s device are not invalid when the app ends right after a sync has stored them",
  async (kind) => {
    const { a, b, world, make, sync } = await setUp();
    b.app.ConfigService.setItem("defaultSyncOption", b.drive.type);
    // For a "known" device, both have synced before, so `b` has met `a` earlier. Otherwise the
    // interrupted sync is their first contact.
    if (kind === "known") for (const device of [a, b]) await sync(device);
    a.clockError = 3_600_000;
    await a.boot();
    // The key comes from the fast clock of `a`, so for `b` it lies about one hour in the future.
    const key = String(world.now() + a.clockError);
    await make(a, "book", key);
    await expect(sync(a, /^upload book/)).rejects.toThrow();

    // Not awaited on purpose: the world is moved on step by step until the book is in the
    // database, and then the restart ends the sync right there. What protects the book from
    // counting as invalid must therefore be stored no later than the book itself.
    void b.app.syncLibrary({ drive: b.drive });
    while (!(key in (await all(b, "book")))) await world.step();
    await b.boot();

    expect([await all(b, "book"), await world.finish(b.app.getInvalidBooks())]).toEqual([
      { [key]: "text" },
      [],
    ]);
  },
);

test("books of a device that only the journal names are not invalid", async () => {
  const { a, b, world, make, sync, put } = await setUp();
  b.app.ConfigService.setItem("defaultSyncOption", b.drive.type);
  await make(a, "book", "1");
  await sync(a, /^upload book/).catch(() => {});
  // The text is no valid JSON, so the journal is the only document that still tells of `a`. The
  // second run checks that the verdict does not change once the book is already known.
  put("config/config.json", "{");
  for (let run = 0; run < 2; run++) await sync(b);
  expect([await all(b, "book"), await world.finish(b.app.getInvalidBooks())]).toEqual([{ 1: "text" }, []]);
});

test("a table that is lost on the device is restored; one that cannot be read does not change the cloud's", async () => {
  const { a, b, world, make, sync, stored } = await setUp();
  await make(a, "note", "1");
  await sync(a);
  // Writes the table out, so that there is an image on the drive and a file on the disk that can
  // be damaged.
  await world.finish(a.app.DatabaseService.dumpDatabase("notes", true));
  const image = stored.get("config/notes.db");

  // The file exists but is no database. That has to end the sync with an error that names the
  // table, since treating it as empty would look like the deletion of all notes.
  a.disk.set("file:///documents/config/notes.db", new Uint8Array(4_096).fill(7));
  await a.boot();
  await expect(sync(a)).rejects.toThrow("notes");
  // Compares the array itself and not its contents, so even an upload of an equal file would be
  // noticed.
  expect(stored.get("config/notes.db")).toBe(image);
  await sync(b);
  expect(await all(b, "note")).toEqual({ 1: "text" });

  // A missing file, unlike a damaged one, is filled again from the cloud, and its absence is not
  // passed on as a deletion.
  a.disk.delete("file:///documents/config/notes.db");
  await a.boot();
  await sync(a);
  expect(await all(a, "note")).toEqual({ 1: "text" });
});

test("only known settings of the right type are accepted, and secrets are neither accepted nor sent", async () => {
  const { a, make, sync, put, text } = await setUp();
  await make(a, "position", "1");
  const keys = [
    "objectConfig.recordLocation.1",
    "objectConfig.aiModelConfig.m",
    "objectConfig.customFonts.x",
    "listConfig.general.favoriteBooks",
    "listConfig.general.dataSourceList",
    "readerConfig.mobile.lang",
  ];
  const entries = keys.map((key) => [`config.${key}`, { operation: "update", time: 2e12 }]);
  // Each value breaks a rule in its own way: a position that is a text, a font without contents,
  // an object in place of a list, an unknown source, and a language under a key that the journal
  // names differently. Only the model is acceptable, apart from its key.
  const items = {
    recordLocation: { 1: "no position" },
    aiModelConfig: { m: { name: "model", apiKey: "theirs" } },
    customFonts: { x: {} },
    favoriteBooks: { not: "a list" },
    dataSourceList: ["ftp"],
    readerConfig: { lang: "de" },
  };
  put("config/sync.json", JSON.stringify(Object.fromEntries(entries)));
  // Each item is encoded twice: config.json is an object whose values are themselves JSON texts.
  const texts = Object.entries(items).map(([name, value]) => [name, JSON.stringify(value)]);
  put("config/config.json", JSON.stringify(Object.fromEntries(texts)));
  const { ConfigService, TokenService } = a.app;
  // Stores a password within the catalogue itself. The sync must still send the catalogue, so
  // "shop" has to appear in the uploaded file, but without this field.
  ConfigService.setObjectConfig("c", { url: "shop", password: "of an older version" }, "opdsCatalogs");

  await sync(a);

  expect(await all(a, "position")).toEqual({ 1: "text" });
  for (const name of ["customFonts", "favoriteBooks", "dataSourceList", "readerConfig"]) {
    expect(ConfigService.getItem(name), name).toBeUndefined();
  }
  // The model is taken over without its key, which is found in `TokenService` instead and does not
  // appear in the uploaded settings.
  expect(ConfigService.getAllObjectConfig("aiModelConfig")).toEqual({ m: { name: "model" } });
  expect(await TokenService.getToken("aiModelConfig.m.apiKey")).toBe("theirs");
  expect(text("config/config.json")).toContain("shop");
  expect(text("config/config.json")).not.toMatch(/theirs|older version/);
});

describe("the state after a restore or a reset", () => {
  // The backup is made while everything still exists. Then `b` deletes the book, the note and the
  // shelf without syncing, so each test can decide whether and when this reaches the drive and
  // `a`.
  async function setUpDeletion() {
    const setting = await setUp();
    const { a, b, world, make, sync } = setting;
    for (const device of [a, b]) device.app.ConfigService.setReaderConfig("autoOffline", "yes");
    await make(a, "book", "1");
    await make(a, "note", "1");
    a.app.ConfigService.setMapConfig("Sea", "1", "shelfList");
    for (const device of [a, b]) await sync(device);
    const backup = await world.finish(a.backUp());
    await world.finish(things.book.remove(b, "1"));
    await world.finish(things.note.remove(b, "1"));
    b.app.ConfigService.deleteMapConfig("Sea", "shelfList");
    return { ...setting, backup };
  }
  // The last value is true only if both the book's file and its cover are on the disk, so a record
  // that returns without its files is noticed.
  const state = async (device: Device) => [
    Object.keys(await all(device, "book")),
    await all(device, "note"),
    device.app.ConfigService.getAllMapConfig("shelfList"),
    device.disk.has(pathsOf("1").book) && device.disk.has(pathsOf("1").cover),
  ];

  // The last column names the devices that sync before the step, one letter each: "ba" sends the
  // deletion and lets it arrive, "b" only sends it, and an empty text leaves it on `b`.
  test.each([
    ["a restore after the deletion has come", "restore", "ba"],
    ["a restore before the deletion was sent", "restore", ""],
    ["a reset before the deletion was sent", "reset", ""],
    ["a reset after the deletion was sent", "reset", "b"],
    ["a reset, and the removal of the drive's settings", "resetAll", "b"],
  ])("%s", async (_name, step, syncedBefore) => {
    const { a, b, world, sync, backup, stored } = await setUpDeletion();
    for (const name of syncedBefore) await sync(name === "a" ? a : b);
    await world.finish(step === "restore" ? a.restore(backup) : a.app.generateSyncRecord());
    // Entries may be deleted from a map while its keys are walked through. Only "resetAll" does
    // so, which leaves the books and covers on the drive but none of the documents that describe
    // them.
    for (const path of stored.keys())
      if (step === "resetAll" && path.startsWith("config/")) stored.delete(path);
    for (const device of [a, b, a]) await sync(device);
    for (const device of [a, b])
      expect(await state(device)).toEqual([["1"], { 1: "text" }, { Sea: ["1"] }, true]);
  });
});

describe("lists", () => {
  const stars = ({ app }: Device) => app.ConfigService.getAllListConfig("favoriteBooks");
  const shelf = ({ app }: Device) => app.ConfigService.getAllMapConfig("shelfList").Sea;
  const star = ({ app }: Device, key: string) => app.ConfigService.setListConfig(key, "favoriteBooks");
  const unstar = ({ app }: Device, key: string) => app.ConfigService.deleteListConfig(key, "favoriteBooks");
  const shelve = ({ app }: Device, key: string) => app.ConfigService.setMapConfig("Sea", key, "shelfList");

  test("concurrent additions and removals on two devices are both kept, in the same order", async () => {
    const { a, b, sync } = await setUp();
    for (const key of ["1", "2", "3"]) star(a, key);
    shelve(a, "1");
    for (const device of [a, b]) await sync(device);
    // New entries go to the front, so both devices start with 3, 2, 1. Then `a` has 4, 3, 2 and
    // `b` has 5, 3, 1. Entry 3 is the only old one that neither has removed, and both new ones
    // come before it: 5, 4, 3.
    star(a, "4");
    unstar(a, "1");
    shelve(a, "2");
    star(b, "5");
    unstar(b, "2");
    shelve(b, "3");
    for (const device of [a, b, a]) await sync(device);
    for (const device of [a, b])
      expect([stars(device), shelf(device)]).toEqual([
        ["5", "4", "3"],
        ["3", "2", "1"],
      ]);
  });

  test("a new device that adds a favourite before its first sync does not remove others", async () => {
    const { a, b, sync } = await setUp();
    for (const key of ["1", "2"]) star(a, key);
    await sync(a);
    // The list of `b` is just "3", but it has never seen the others. Their absence must not be
    // read as a removal.
    star(b, "3");
    for (const device of [b, a]) await sync(device);
    expect([stars(a), stars(b)]).toEqual([
      ["3", "2", "1"],
      ["3", "2", "1"],
    ]);
  });

  // In the first row the drive keeps the old settings, in the second it has the new ones beside an
  // old journal. Then `b` may have received entry 3 without a record of its origin, and the
  // removal by `a` must still apply to it.
  test.each([
    ["did not arrive", /^upload.*config.json/],
    ["arrived without its journal", /^upload.*sync.json/],
  ])("an upload that %s neither removes list entries nor restores removed ones", async (_name, fails) => {
    const { a, b, sync } = await setUp();
    star(a, "1");
    for (const device of [a, b]) await sync(device);
    for (const key of ["2", "3"]) star(a, key);
    await expect(sync(a, fails)).rejects.toThrow();
    star(b, "4");
    await sync(b);
    unstar(a, "3");
    for (const device of [a, b]) await sync(device);
    for (const device of [a, b]) expect([...stars(device)].sort()).toEqual(["1", "2", "4"]);
  });

  test("a removal that was uploaded without its journal is not overwritten", async () => {
    const { a, b, join, sync } = await setUp();
    for (const key of ["1", "2"]) star(a, key);
    for (const device of [a, b]) await sync(device);
    unstar(a, "1");
    await expect(sync(a, /^upload.*sync.json/)).rejects.toThrow();
    const c = await join();
    // The new device reads the shortened list beside a journal that still has entry 1, and then
    // fails before it can send its settings. None of the three may bring entry 1 back from what
    // the journal says.
    await expect(sync(c, /^upload.*config.json/)).rejects.toThrow();
    for (const device of [b, c, a, b]) await sync(device);
    expect([a, b, c].map(stars)).toEqual([["2"], ["2"], ["2"]]);
  });

  test("a removal holds also for a device that knows the list only from a document that was damaged since", async () => {
    const { a, b, join, sync, put } = await setUp();
    const c = await join();
    star(b, "1");
    await sync(b);
    star(c, "2");
    for (const device of [c, b]) await sync(device);
    // The upload fails after the download, so `a` knows entry 2 although the drive has no trace of
    // this device. With the document damaged next, the removal by `c` must reach `a` without the
    // list it was based on.
    await expect(sync(a, /^upload.*config.json/)).rejects.toThrow();
    unstar(c, "2");
    put("config/config.json", "{");
    for (const device of [c, a, b, c]) await sync(device);
    expect([a, b, c].map(stars)).toEqual([["1"], ["1"], ["1"]]);
  });

  test("a removal holds also if an older version of the app has added the entry", async () => {
    const { a, b, join, sync, put, text } = await setUp();
    const c = await join();
    star(b, "1");
    for (const device of [b, a, c]) await sync(device);
    star(b, "2");
    await sync(b);
    for (const path of ["config/config.json", "config/sync.json"]) {
      // Drops the four fields that the older version does not write and puts the rest back, so
      // entry 2 is on the drive without any information about who added it.
      const { listOrigins, listJournal, tableSums, run, ...known } = JSON.parse(text(path));
      put(path, JSON.stringify(known));
    }
    await expect(sync(c, /^upload.*config.json/)).rejects.toThrow();
    await sync(a);
    unstar(c, "2");
    for (const device of [c, a, b]) await sync(device);
    expect([a, b, c].map(stars)).toEqual([["1"], ["1"], ["1"]]);
  });

  test("a removal after a reset holds also when it was sent without its journal", async () => {
    const { a, b, world, sync } = await setUp();
    for (const key of ["1", "2"]) star(a, key);
    for (const device of [a, b]) await sync(device);
    // Both devices reset, so each regards its own list as valid. The removal comes after both
    // resets and has to win although the drive has it only in the settings and not in the journal.
    for (const { app } of [a, b]) await world.finish(app.generateSyncRecord());
    unstar(b, "1");
    await expect(sync(b, /^upload.*sync.json/)).rejects.toThrow();
    for (const device of [a, b]) await sync(device);
    expect([a, b].map(stars)).toEqual([["2"], ["2"]]);
  });

  test("a shelf that is created again does not contain books that another device has removed", async () => {
    const { a, b, sync } = await setUp();
    // The shelf does not exist on `a` yet, so this deletion concerns nothing that `b` puts there
    // later. After the two additions, book 1 is removed, and the entry that `a` made for the shelf
    // must not bring it back.
    a.app.ConfigService.deleteMapConfig("Sea", "shelfList");
    shelve(b, "1");
    await sync(b);
    shelve(a, "2");
    await sync(a);
    b.app.ConfigService.deleteFromMapConfig("Sea", "1", "shelfList");
    for (const device of [b, a]) await sync(device);
    expect([shelf(a), shelf(b)]).toEqual([["2"], ["2"]]);
  });

  test("the state after a reset is kept although a device that does not know of the reset deletes a shelf", async () => {
    const { a, b, world, sync } = await setUp();
    shelve(a, "1");
    for (const device of [a, b]) await sync(device);
    await world.finish(a.app.generateSyncRecord());
    // Device `b` deletes the shelf and creates it again with book 2, unaware of the reset. Book 1
    // is kept because of the reset, and book 2 is added as usual.
    b.app.ConfigService.deleteMapConfig("Sea", "shelfList");
    shelve(b, "2");
    for (const device of [a, b, a]) await sync(device);
    expect([shelf(a)?.toSorted(), shelf(b)?.toSorted()]).toEqual([
      ["1", "2"],
      ["1", "2"],
    ]);
  });

  test("a deleted shelf does not return from a device whose earlier upload was lost", async () => {
    const { a, b, world, sync } = await setUp();
    star(a, "1");
    for (const device of [a, b, a]) await sync(device);
    // The results are dropped: the calls are made to let the simulated clock run on, so that what
    // follows is clearly later.
    for (let wait = 0; wait < 10_000; wait++) world.now();
    await sync(b);
    star(a, "2");
    await expect(sync(a, /^upload.*config.json/)).rejects.toThrow();
    unstar(a, "2");
    shelve(b, "1");
    for (const device of [b, a]) await sync(device);
    b.app.ConfigService.deleteMapConfig("Sea", "shelfList");
    for (const device of [b, a, b]) await sync(device);
    // The shelf must be missing altogether; an empty list would not pass.
    expect([shelf(a), shelf(b)]).toEqual([undefined, undefined]);
  });

  test("no addition is lost if another device syncs in the middle of a sync", async () => {
    const { a, b, world, sync, meanwhile } = await setUp();
    star(a, "1");
    for (const device of [a, b]) await sync(device);
    star(a, "2");
    star(b, "3");
    let overtaking: Promise<unknown> = Promise.resolve();
    meanwhile.set("upload config/config.json", () => {
      // Starts a whole sync of `a` just when `b` uploads its settings, which `b` has put together
      // before. Entry 2 can thus be missing in the file that arrives last, and the following runs
      // have to make up for it.
      overtaking = a.app.syncLibrary({ drive: a.drive });
    });
    await sync(b);
    // The overtaking run is awaited too, so that no two runs overlap in the ones that follow.
    await world.finish(overtaking);
    for (const device of [a, b, a]) await sync(device);
    for (const device of [a, b]) expect([...stars(device)].sort()).toEqual(["1", "2", "3"]);
  });
});

test.each(["note", "position"] as const)(
  "a %s that is edited during a sync keeps the edit, also where the clock is slow",
  async (kind) => {
    const { a, b, world, make, sync, meanwhile } = await setUp();
    // The clock of `b` is one hour slow, so its edit gets a lower time than the "older" text from
    // `a`, although it is made later.
    b.clockError = -3_600_000;
    await b.boot();
    await make(a, kind, "1");
    for (const device of [a, b]) await sync(device);
    for (let wait = 0; wait < 10_000; wait++) world.now();
    await make(a, kind, "1", "older");
    await sync(a);
    // The edit comes after the sync has begun to read the drive. If the run then stored the
    // downloaded text without looking again, "newer" would be lost.
    meanwhile.set("download config/config.json", () => things[kind].write(b, "1", "newer", false));
    for (const device of [b, a, b, a]) await sync(device);
    expect([await all(a, kind), await all(b, kind)]).toEqual([{ 1: "newer" }, { 1: "newer" }]);
  },
);

test("a Kindle device is synced together with its e-mail address", async () => {
  const { a, b, sync } = await setUp();
  const kindle = { label: "Mine", value: "me@kindle.com" };
  a.app.ConfigService.setObjectConfig("Mine", kindle, "kindleDevices");
  // The list entry and the object with the address are two separate settings. If only the entry
  // arrived, the other device would show a name without an address.
  a.app.ConfigService.setListConfig("Mine", "kindleDeviceList");
  for (const device of [a, b]) await sync(device);
  const { ConfigService } = b.app;
  expect(ConfigService.getAllListConfig("kindleDeviceList")).toEqual(["Mine"]);
  expect(ConfigService.getObjectConfig("Mine", "kindleDevices", null)).toEqual(kindle);
});

test("cleaning up the drive deletes only files of books that no device has, by their exact names", async () => {
  const { a, b, world, make, sync, stored, put, fail } = await setUp();
  await make(a, "book", "12");
  await sync(a);
  await make(b, "book", "13");
  await sync(b);
  for (const path of [
    "book/.DS_Store",
    "book/My book.epub",
    "book/cache-12.zip",
    "book/1.epub",
    "cover/1.png",
  ])
    put(path, "x");
  const before = [...stored.keys()];

  // If the library on the drive cannot be read, the search must fail. Taking it for empty would
  // make the file of book 13 look like a leftover, since `a` does not have that book itself.
  fail(/^download/);
  await expect(world.finish(a.app.findInvalidFiles(a.drive))).rejects.toThrow();
  // No sync comes between, so the pattern has to be replaced here by one that matches nothing.
  fail(/^$/);
  const invalid = await world.finish(a.app.findInvalidFiles(a.drive));
  await world.finish(a.app.deleteInvalidBooksAndCovers(invalid, a.drive));

  // Book 1 does not exist, although 12 and 13 begin with the same digit. Names that do not consist
  // of a key and a type are the user's own and stay, as does cache-12.zip, which merely contains a
  // key.
  expect(before.filter((path) => !stored.has(path))).toEqual(["book/1.epub", "cover/1.png"]);
  expect(a.disk.has(pathsOf("12").book)).toBe(true);
});

test("a new book's file on the drive is not invalid before its device has synced", async () => {
  const { a, b, world, make, sync, put } = await setUp();
  for (const device of [a, b]) await sync(device);
  // The key is created by the app, as for a real new book. At first the drive has just the file,
  // and no record tells `b` whom it belongs to.
  const key = a.app.createKey();
  await make(a, "book", key);
  put(`book/${key}.epub`, "x");
  const find = async () => (await world.finish(b.app.findInvalidFiles(b.drive))).book;
  expect(await find()).toEqual([]);

  await sync(a);
  // Once `a` has synced both the book and its deletion, nobody can still announce the file, and it
  // counts as invalid.
  await world.finish(a.app.DatabaseService.deleteRecord(key, "books"));
  await sync(a);
  expect(await find()).toEqual([`${key}.epub`]);
});

test("with Veldo Sync, files of a library that is only on the drive do not count as invalid", async () => {
  const { a, b, world, make, sync, serverOf } = await setUp(true);
  await make(a, "book", "12");
  // Called without a server, so the library of `a` gets only to the drive, while `b` syncs with
  // the account server. The search has to consider both places before it calls a file a leftover.
  await world.finish(a.app.syncLibrary({ drive: a.drive }));
  await make(b, "book", "13");
  await sync(b);

  const find = () => world.finish(b.app.findInvalidFiles(b.drive, serverOf?.(b)));
  expect(await find()).toEqual({ book: [], cover: [] });

  await sync(a);
  await world.finish(a.app.DatabaseService.deleteRecord("12", "books"));
  await sync(a);
  expect((await find()).book).toEqual(["12.epub"]);
});

describe("wrong clocks", () => {
  const HOUR = 3_600_000;
  const stars = ({ app }: Device) => app.ConfigService.getAllListConfig("favoriteBooks").toSorted();
  const star = ({ app }: Device, key: string) => app.ConfigService.setListConfig(key, "favoriteBooks");

  test.each(["sent", "not sent yet"])(
    "a reset on a device with a slow clock saves what another has deleted, its deletion being %s",
    async (state) => {
      const { a, b, world, make, sync } = await setUp();
      a.clockError = -HOUR;
      await a.boot();
      for (const key of ["1", "2"]) await make(a, "note", key);
      for (const device of [a, b]) await sync(device);
      await world.finish(Promise.resolve(things.note.remove(b, "1")));
      if (state === "sent") await sync(b);
      // By the slow clock of `a` the reset happens before the deletion, although it comes after
      // it. It must still save note 1, whether or not the drive knows of the deletion yet.
      await world.finish(a.app.generateSyncRecord());
      for (const device of [a, b, a]) await sync(device);
      for (const device of [a, b]) expect(await all(device, "note")).toEqual({ 1: "text", 2: "text" });

      // The reset protects only against what came before it: a new deletion of the same note
      // applies again.
      await world.finish(Promise.resolve(things.note.remove(b, "1")));
      for (const device of [b, a]) await sync(device);
      for (const device of [a, b]) expect(await all(device, "note")).toEqual({ 2: "text" });
    },
  );

  test("two devices that change the same text of a device with a fast clock agree on one", async () => {
    const { a, b, join, world, make, sync } = await setUp();
    const c = await join();
    a.clockError = HOUR;
    await a.boot();
    await make(a, "note", "1");
    for (const device of [a, b, c]) await sync(device);
    // Both edits are made without knowledge of each other, and both devices have clocks an hour
    // behind the time of the text they replace.
    for (const device of [b, c])
      await world.finish(Promise.resolve(things.note.write(device, "1", device.name, false)));
    for (const device of [b, c, a, b]) await sync(device);
    // Which text wins is left open. What counts is that no device ends up with a different one.
    const [first, ...others] = await Promise.all([a, b, c].map((device) => all(device, "note")));
    expect(others).toEqual([first, first]);
  });

  test("an edit of what a device with a fast clock has sent without its journal reaches that device", async () => {
    const { a, b, world, make, sync } = await setUp();
    a.clockError = HOUR;
    await a.boot();
    await make(a, "note", "1");
    await sync(a);
    await make(a, "note", "2");
    // The table on the drive is now newer than its journal, and `b` edits note 1 on this basis.
    // The edit must still count as later than the note's time from the fast clock.
    await expect(sync(a, /^upload.*sync.json/)).rejects.toThrow();
    await sync(b);
    await world.finish(Promise.resolve(things.note.write(b, "1", "edited", false)));
    for (const device of [b, a]) await sync(device);
    expect((await all(a, "note"))["1"]).toBe("edited");
  });

  test("what is starred after the clock was corrected and all data was cleared stays", async () => {
    const { a, b, world, sync } = await setUp();
    a.clockError = HOUR;
    await a.boot();
    star(a, "1");
    for (const device of [a, b]) await sync(device);
    // Entry 1 keeps its time from the fast clock, also on the drive, whereas entry 2 gets a time
    // about an hour earlier. The clearing itself must not be read as a removal, nor may the older
    // time hide the new entry.
    a.clockError = 0;
    await world.finish(a.app.clearAllData());
    await a.boot();
    await sync(a);
    star(a, "2");
    for (const device of [a, b, a]) await sync(device);
    for (const device of [a, b]) expect(stars(device)).toEqual(["1", "2"]);
  });

  test("a device and a copy of its data keep what either of them has starred or removed", async () => {
    const { a, b, join, sync } = await setUp();
    for (const key of ["1", "2"]) star(a, key);
    for (const device of [a, b]) await sync(device);
    // The new device starts with the data of `a`, including whatever identifies it there. Entries
    // of the two must not be confused: "3" and "4" are both additions made after the copy, on
    // different devices.
    const twin = await join(a);
    a.app.ConfigService.deleteListConfig("1", "favoriteBooks");
    star(a, "3");
    star(twin, "4");
    for (const device of [a, twin]) await sync(device);
    star(a, "5");
    await expect(sync(a, /^upload.*config.json/)).rejects.toThrow();
    star(twin, "6");
    for (const device of [twin, a, b, twin]) await sync(device);
    // Of the first two entries 1 is removed. Then 3 and 5 come from `a`, where 5 was held up by
    // the failed upload, and 4 and 6 from the copy.
    for (const device of [a, b, twin]) expect(stars(device)).toEqual(["2", "3", "4", "5", "6"]);
  });
});

test.each([
  ["a", "a new library"],
  ["b", "a new library"],
  ["a", "one that is older than its journal"],
])(
  "a book that %s takes out of the trash of %s stays, although the other deletes it for good",
  async (name, library) => {
    const { a, b, world, sync, stored } = await setUp();
    for (const { app, drive } of [a, b]) {
      app.ConfigService.setItem("defaultSyncOption", drive.type);
      app.ConfigService.setReaderConfig("autoOffline", "yes");
    }
    const [rescuer, other] = name === "a" ? [a, b] : [b, a];
    await world.finish(Promise.resolve(things.book.write(a, "1", "Sea", true)));
    const note = new a.app.Note("1", "", 0, "", "", "", "mine", "", "", []);
    await world.finish(a.app.DatabaseService.saveRecord(note, "notes"));
    a.app.ConfigService.setMapConfig("At sea", "1", "shelfList");
    // Empties the journal of `a`, so that the library has records without entries that say when
    // they were made.
    if (library !== "a new library") a.app.ConfigService.setItem("syncRecord", "{}");
    for (const list of ["favoriteBooks", "deletedBooks"]) a.app.ConfigService.setListConfig("1", list);
    for (const device of [a, b]) await sync(device);

    await world.finish(rescuer.app.rescueBook("1"));
    // In the rows for `a` the rescue is on the drive before the other device deletes the book; in
    // the row for `b` it is still unsent.
    if (name === "a") await sync(rescuer);
    // The result is obtained first and passed to the deletion, which otherwise would have no means
    // here to take the rescue into account.
    const findRescue = await world.finish(other.app.findRescue("1"));
    await world.finish(other.app.BookUtil.permenentDeleteBook({ key: "1" }, undefined, findRescue));
    for (const device of [other, rescuer, other]) await sync(device);

    for (const device of [a, b]) {
      expect([await all(device, "book"), Object.values(await all(device, "note"))]).toEqual([
        { 1: "Sea" },
        ["mine"],
      ]);
      expect(device.disk.has(pathsOf("1").book)).toBe(true);
      expect(device.app.ConfigService.getAllListConfig("deletedBooks")).toEqual([]);
      expect(device.app.ConfigService.getAllListConfig("favoriteBooks")).toEqual(["1"]);
      expect(device.app.ConfigService.getMapConfig("At sea", "shelfList")).toEqual(["1"]);
    }
    expect(stored.has("book/1.epub")).toBe(true);
  },
);

test.each(["ab", "ba"])("collections of one name become one, in the order %s", async (order) => {
  const { a, b, sync } = await setUp();
  const collect = ({ app }: Device, name: string, ...books: string[]) =>
    app.collectionUtil.createCollection(name, books);
  // Each device creates its own "SF", with book 1 in common and one book named after the device.
  // Joined, they hold 1, a and b, with book 1 just once.
  for (const device of [a, b]) collect(device, "SF", "1", device.name);
  collect(b, "Sea", "a", "2");
  // Stars the collection by the key that it has on `a`. If the joined collection has another key
  // in the end, the favourite has to follow it.
  a.app.ConfigService.setListConfig(a.app.collectionUtil.getCollectionKeys()[0] ?? "", "favoriteBooks");
  // Three rounds, for example a, b, a, b, a, b, so that both devices can also receive what the
  // joining itself has changed.
  for (const name of order.repeat(3)) await sync(name === "a" ? a : b);

  const [{ key } = { key: "" }] = a.app.collectionUtil
    .getCollectionList()
    .filter(({ name }) => name === "SF");
  for (const { app } of [a, b]) {
    const found = app.collectionUtil.getCollectionList().map(({ name, books }) => [name, books.toSorted()]);
    expect(Object.fromEntries(found)).toEqual({ SF: ["1", "a", "b"], Sea: ["2"] });
    // The object above has room for one collection per name, so a remaining second "SF" would go
    // unnoticed without this count.
    expect(found).toHaveLength(2);
    expect(app.collectionUtil.getCollection(key)?.name).toBe("SF");
    expect(app.ConfigService.getAllListConfig("favoriteBooks")).toEqual([key]);
  }
});
