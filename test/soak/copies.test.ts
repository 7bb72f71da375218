// Copies of a book that two devices have imported each for itself, and different books with the same key.

import { describe, expect, test } from "vitest";
import { bookKeyOf } from "@/kit/sync/fileTasks";
import { type Device, md5Of } from "./device";
import { all, setUp } from "./setUp";
import { coverOf, pathsOf, things } from "./things";

/**
 * Both have 13 digits, so they sort alike as texts and as numbers. When two living copies are
 * joined, the tests expect the book to stay under the lower key.
 */
const [low, high] = ["1700000000001", "1700000000002"];
const bytesOf = (text: string) => new TextEncoder().encode(text);
/**
 * A missing file gives an empty text instead of an error, so it shows up as a difference in the
 * comparison of libraries.
 */
const textAt = ({ disk }: Device, path: string) => new TextDecoder().decode(disk.get(path));

/**
 * Extends setUp with helpers for books, and makes both devices sync with their own drive and keep
 * the files of books offline. The arguments go to setUp unchanged.
 */
async function setUpBooks(...way: Parameters<typeof setUp>) {
  const setting = await setUp(...way);
  const { a, b, world } = setting;
  const finish = <Result>(work: Promise<Result>) => world.finish(work);
  for (const { app, drive } of [a, b]) {
    app.ConfigService.setItem("defaultSyncOption", drive.type);
    app.ConfigService.setReaderConfig("autoOffline", "yes");
  }

  /** Imports a file as a book, and writes a note in it. */
  async function add(device: Device, key: string, text: string) {
    const { app, disk } = device;
    // The MD5 comes from the text, so the same text under two keys makes copies, and different
    // texts under one key make different books. The size below equals the number of bytes because
    // the texts are plain ASCII.
    const md5 = md5Of(bytesOf(text));
    const book = new app.Book(key, text, "", "", md5, "", "EPUB", "", text.length, 0, "", "");
    disk.set(pathsOf(key).book, bytesOf(text));
    disk.set(pathsOf(key).cover, bytesOf(`cover of ${text}`));
    await finish(app.DatabaseService.saveRecord(book, "books"));
    // The note names its device and the text it was written for, for example "a in Sea", so a test
    // can tell where it came from after books were joined or got new keys.
    await note(device, key, `${device.name} in ${text}`);
  }
  async function note({ app }: Device, bookKey: string, text: string) {
    const made = new app.Note(bookKey, "", 0, "", "", "", text, "", "", []);
    await finish(app.DatabaseService.saveRecord(made, "notes"));
  }
  // The changes are laid over the stored record, so fields that are not named keep their values.
  // The journal flag is passed on to updateRecord.
  async function edit({ app }: Device, key: string, changes: object, journal = true) {
    const book = await app.DatabaseService.getRecord(key, "books");
    if (!book) throw new Error("The book is missing");
    await finish(app.DatabaseService.updateRecord({ ...book, ...changes }, "books", journal));
  }
  /** Each book by its key, with its title, the text of its file, and its notes. */
  async function libraryOf(device: Device) {
    const notes = await device.app.DatabaseService.getAllRecords("notes");
    return Object.fromEntries(
      Object.entries(await all(device, "book")).map(([key, name]) => {
        const own = notes.filter(({ bookKey }) => bookKey === key).map(({ notes }) => notes);
        // The notes are sorted because their order in the database may depend on who synced first.
        // A book reads like "Sea | Sea | a in Sea | b in Sea": title, file, then notes.
        return [key, [name, textAt(device, pathsOf(key).book), ...own.sort()].join(" | ")];
      }),
    );
  }
  return { ...setting, finish, add, note, edit, libraryOf };
}

describe("copies of one book", () => {
  const joined = { [low]: "Sea | Sea | a in Sea | b in Sea" };

  test.each(["a", "b"])("become one when two libraries are joined, and %s syncs first", async (first) => {
    const { a, b, add, sync, libraryOf, stored } = await setUpBooks();
    await add(a, high, "Sea");
    await add(b, low, "Sea");
    const order = first === "a" ? [a, b] : [b, a];
    // Two rounds are needed: in the first one, the device that starts cannot know yet what the
    // other will send.
    for (const device of [...order, ...order]) await sync(device);
    for (const device of order) expect(await libraryOf(device)).toEqual(joined);
    await sync(a);
    // The files under config/ stay out of the comparison. What remains must be one book and one
    // cover, so the files of the higher key have to be gone from the drive.
    const files = [...stored.keys()].filter((path) => !path.startsWith("config/"));
    expect(files.sort()).toEqual([`book/${low}.epub`, `cover/${low}.png`]);
  });

  test.each([
    [low, high],
    [high, low],
  ])("bring back the notes of %s, which was deleted before the first sync of %s", async (kept, added) => {
    const { a, b, add, sync, finish, libraryOf } = await setUpBooks();
    await add(a, kept, "Sea");
    await finish(a.app.deleteBooks([kept], () => {}));
    await sync(a);
    await add(b, added, "Sea");
    for (const device of [b, a]) await sync(device);
    const book = "Sea | Sea | a in Sea | b in Sea";
    // Here the book stays under the added key even if that is the higher one, since the other copy
    // was deleted before and only its notes come back.
    for (const device of [a, b]) expect(await libraryOf(device)).toEqual({ [added]: book });

    // All of it is kept once more.
    await finish(b.app.deleteBooks([added], () => {}));
    const md5 = md5Of(bytesOf("Sea"));
    // Looks up the keys under which a deleted book with this content is still kept. The size 3 is
    // the length of "Sea".
    const keys = (await finish(b.app.findKeptKeys([{ md5, size: 3 }]))).get(md5) ?? [];
    const [again = ""] = keys;
    // The book is imported again under the first of the kept keys, and joinKept then gets the
    // whole list, so that what is kept under any of them returns.
    await add(b, again, "Sea");
    await finish(b.app.joinKept(keys, md5));
    for (const device of [b, a, b]) await sync(device);
    // The second import by b writes its own note, so "b in Sea" stands there twice. Both must
    // stay, because equal text does not make two notes the same.
    for (const device of [a, b]) expect(await libraryOf(device)).toEqual({ [again]: `${book} | b in Sea` });
  });

  /** Both devices and the cloud have both copies, as after a join by an earlier version of the app. */
  async function setUpDoubles() {
    const setting = await setUpBooks();
    const { a, b, add, sync, finish, text, put, stored } = setting;
    await add(a, low, "Sea");
    await add(b, high, "Other");
    // The texts still differ at this point, so the syncs spread both books instead of joining
    // them. The third sync brings b's book to a.
    for (const device of [a, b, a]) await sync(device);
    for (const { app, disk } of [a, b]) {
      // Now the higher key gets the content of the lower one on each device: the file here, the
      // MD5 and size in the record below. Title and notes stay as they were.
      disk.set(pathsOf(high).book, bytesOf("Sea"));
      const book = await app.DatabaseService.getRecord(high, "books");
      const twin = await app.DatabaseService.getRecord(low, "books");
      if (!book || !twin) throw new Error("A book is missing");
      await finish(app.DatabaseService.updateRecord({ ...book, md5: twin.md5, size: 3 }, "books", false));
      await finish(app.DatabaseService.dumpDatabase("books", true));
      // The changed table goes straight to the cloud, without a sync that could notice the copies
      // and join them. The table of b comes last and stays.
      stored.set("config/books.db", disk.get("file:///documents/config/books.db") ?? new Uint8Array());
    }
    // Earlier versions do not say which book a key stands for.
    put("config/sync.json", text("config/sync.json").replaceAll(/,"apart":"\d+"/g, ""));
    return setting;
  }
  // The title is that of the lower key. The note of the other copy still says "Other", as only the
  // file and the record were changed, and this shows that it came from there.
  const doubled = { [low]: "Sea | Sea | a in Sea | b in Other" };

  test("are cleaned up on both devices at once, and the book stays with all that belonged to either", async () => {
    const { a, b, sync, finish, libraryOf } = await setUpDoubles();
    const { ConfigService } = b.app;
    // Favorite, shelf, reading position and cover are set on b alone and for the higher key alone.
    // Each has to turn up under the lower key on both devices.
    ConfigService.setListConfig(high, "favoriteBooks");
    ConfigService.setMapConfig("Shelf", high, "shelfList");
    ConfigService.setObjectConfig(high, { bookKey: high, text: "far" }, "recordLocation");
    b.disk.set("file:///picked.webp", bytesOf("chosen"));
    await finish(b.app.CoverUtil.saveCoverUri(high, "file:///picked.webp"));
    for (const { app } of [a, b]) {
      // The list names the copy that is to go, not the book that stays.
      expect((await finish(app.getDuplicateBooks())).map(({ key }) => key)).toEqual([high]);
      // Each device joins the copies before it hears of the other's clean-up, so the same join
      // reaches the cloud from two sides and must not lose or double anything.
      await finish(app.joinCopies([high]));
    }
    for (const device of [a, b, a, b]) await sync(device);

    for (const device of [a, b]) {
      expect(await libraryOf(device)).toEqual(doubled);
      expect(coverOf(device, low)).toBe("chosen");
      const { ConfigService } = device.app;
      expect(ConfigService.getAllListConfig("favoriteBooks")).toEqual([low]);
      expect(ConfigService.getMapConfig("Shelf", "shelfList")).toEqual([low]);
      // The key inside the saved position has to change as well, not just the one it is stored
      // under.
      expect(ConfigService.getObjectConfig(low, "recordLocation", {})).toEqual({ bookKey: low, text: "far" });
    }
  });

  test("get what another device adds to the copy before it hears of the clean-up", async () => {
    const { a, b, note, sync, finish, libraryOf } = await setUpDoubles();
    await finish(a.app.joinCopies([high]));
    // For b, the higher key is still a book of its own here, while a has already given it up. The
    // note and the position must follow to the lower key.
    await note(b, high, "late");
    b.app.ConfigService.setObjectConfig(high, { text: "later" }, "recordLocation");
    for (const device of [a, b, a, b]) await sync(device);

    for (const device of [a, b]) {
      expect(await libraryOf(device)).toEqual({ [low]: `${doubled[low]} | late` });
      expect(device.app.ConfigService.getObjectConfig(low, "recordLocation", {})).toEqual({ text: "later" });
    }
  });

  test.each(["a", "b"])(
    "leave one, although another device deletes just that one by hand, and %s syncs first",
    async (first) => {
      const { a, b, sync, finish, libraryOf } = await setUpDoubles();
      await finish(a.app.joinCopies([high]));
      // On b there are still two copies, so deleting one by hand means that the other should stay.
      // On a, that other one has just gone into the deleted one; taken together without care, the
      // two actions would leave no book.
      await finish(b.app.BookUtil.permenentDeleteBook({ key: low }));
      const order = first === "a" ? [a, b] : [b, a];
      for (const device of [...order, ...order, ...order]) await sync(device);

      for (const device of [a, b]) {
        const library = await libraryOf(device);
        expect(Object.keys(library)).toEqual([low]);
        // The title, the file and the note of the surviving copy are checked. Whether a's note
        // returns is left open, since it belonged to the book that was deleted by hand.
        expect(library[low]).toContain("Sea | Sea");
        expect(library[low]).toContain("b in Other");
      }
    },
  );

  test.each(["a", "b"])(
    "stay in the library, although another device moves just the one that is kept to the trash, and %s syncs first",
    async (first) => {
      const { a, b, sync, finish, libraryOf } = await setUpDoubles();
      await finish(a.app.joinCopies([high]));
      // The trash is a list of keys, and the record stays in the database. The key has to leave
      // that list again on both devices, as the copy that was joined into it was not in the trash.
      b.app.ConfigService.setListConfig(low, "deletedBooks");
      const order = first === "a" ? [a, b] : [b, a];
      for (const device of [...order, ...order, ...order]) await sync(device);

      for (const device of [a, b]) {
        expect(await libraryOf(device)).toEqual(doubled);
        expect(device.app.ConfigService.getAllListConfig("deletedBooks")).toEqual([]);
      }
    },
  );

  test("lose nothing when the app is killed at any step of the clean-up", async () => {
    // Each round builds everything anew and stops the clean-up one step later than the round
    // before, from 0 to 39 steps.
    for (let steps = 0; steps < 40; steps++) {
      const { a, b, world, sync, finish, libraryOf } = await setUpDoubles();
      // It is not awaited, because the restart may end it halfway. The empty catch keeps its
      // failure from being reported as an unhandled rejection, which would fail the test run.
      void a.app.joinCopies([high]).catch(() => {});
      for (let step = 0; step < steps; step++) await world.step();
      await a.boot();
      // The half-finished state goes through a sync before the clean-up is repeated, so it may
      // also reach the cloud.
      await sync(a);
      await finish(a.app.joinCopies());
      for (const device of [a, b, a, b]) await sync(device);
      for (const device of [a, b]) expect(await libraryOf(device), `killed after ${steps}`).toEqual(doubled);
    }
  });
});

describe("copies that are joined", () => {
  type Setting = Awaited<ReturnType<typeof setUpChoices>>;

  /** The first device has the copy that stays, the second the one that goes into it. */
  async function setUpChoices(...way: Parameters<typeof setUp>) {
    const setting = await setUpBooks(...way);
    const { a, b, add, finish, sync } = setting;
    // Nothing is synced here, so the join happens only when a device first meets the other's copy.
    // Each case decides by its order of syncs when that is.
    await add(a, low, "Sea");
    await add(b, high, "Sea");
    // The write may answer with or without a promise, and Promise.resolve makes both fit finish.
    const pick = (device: Device, key: string, text: string) =>
      finish(Promise.resolve(things.cover.write(device, key, text)));
    const syncAll = async (...order: Device[]) => {
      for (const device of order) await sync(device);
    };
    return {
      ...setting,
      pick,
      syncAll,
      remove: ({ app }: Device) => finish(app.CoverUtil.deleteCover(high)),
    };
  }

  // Each case has a name, the cover that must be shown in the end, and the steps that lead there.
  // The steps choose the order of picks and syncs; the body then adds a third device and compares
  // all of them with the drive.
  test.each<[string, string | undefined, (setting: Setting) => Promise<unknown>]>([
    [
      "for the copy, before the join",
      "b",
      async ({ a, b, pick, syncAll }) => {
        await pick(b, high, "b");
        await syncAll(b, a);
      },
    ],
    [
      "for the copy, while its picture cannot reach the drive yet",
      "b",
      async ({ a, b, pick, sync }) => {
        await sync(b);
        await pick(b, high, "b");
        // The pattern makes the upload of covers fail, so the sync rejects. When a joins the
        // copies next, the drive does not have the picture that was picked.
        await expect(sync(b, /^upload cover/)).rejects.toThrow();
        await sync(a);
      },
    ],
    [
      "for the copy, before its device has heard of the join",
      "b",
      async ({ a, b, pick, syncAll }) => {
        await syncAll(b, a);
        // The pick is for a key that a has already joined into the other, which b has not heard of
        // yet.
        await pick(b, high, "b");
      },
    ],
    [
      "for the book that stays",
      "a",
      async ({ a, b, pick, syncAll }) => {
        await pick(b, high, "b");
        // The later pick wins, although b's cover is the first to reach the drive. In the next
        // case, the picks are the other way round, and so is the result.
        await pick(a, low, "a");
        await syncAll(b, a);
      },
    ],
    [
      "for the copy, although the other book had one, too",
      "b",
      async ({ a, b, pick, syncAll }) => {
        await pick(a, low, "a");
        await pick(b, high, "b");
        await syncAll(a, b);
      },
    ],
    [
      "none, after it was deleted",
      undefined,
      async ({ a, b, pick, remove, syncAll }) => {
        await pick(a, low, "a");
        await pick(b, high, "b");
        // The deletion is the last choice, so it also has to beat the older cover of the book that
        // stays, and no cover may come back.
        await remove(b);
        await syncAll(b, a);
      },
    ],
    [
      "for the copy, on a device that is lost after the join",
      "b",
      async ({ a, b, pick, syncAll }) => {
        await pick(b, high, "b");
        await syncAll(b, a);
        // The empty disk also serves as the mark by which the body leaves b out of the further
        // syncs.
        b.disk.clear();
      },
    ],
  ])("keep the cover that was picked last: %s", async (_when, wanted, act) => {
    const ways: Parameters<typeof setUp>[] = [[], [true], [false, "adrive"]];
    for (const way of ways) {
      const setting = await setUpChoices(...way);
      await act(setting);
      const { a, b, stored, join, syncAll } = setting;
      // The third device starts without any of the books, so whatever it shows must have come
      // through the cloud. It needs its sync option set here, because setUpBooks does this for the
      // first two only.
      const c = await join();
      c.app.ConfigService.setItem("defaultSyncOption", c.drive.type);
      const devices = b.disk.size === 0 ? [a, c] : [a, b, c];
      await syncAll(...devices, ...devices);
      // Aliyun Drive allows so few requests that a new device gets a cover only with its book.
      const shown = devices.filter((device) => device !== c || c.drive.type !== "adrive");
      for (const device of shown) expect(coverOf(device, low), device.name).toBe(wanted);
      // Takes the six characters of "cover/" off each path and leaves out other files. The
      // comparison below then allows just one cover, under the lower key, or none at all if none
      // is wanted.
      const covers = [...stored].flatMap(([path, bytes]) =>
        path.startsWith("cover/") ? [[bookKeyOf(path.slice(6)), new TextDecoder().decode(bytes)]] : [],
      );
      expect(covers).toEqual(wanted ? [[low, wanted]] : []);
    }
  });

  test("keep a cover that is picked for the copy while they are joined", async () => {
    for (let steps = 0; steps < 8; steps++) {
      const { a, add, pick, world, finish, sync } = await setUpChoices();
      await add(a, high, "Sea");
      await pick(a, high, "first");
      // The join is left running, so that the pick for the copy can fall between its start and
      // finishJoins. After 0 to 7 steps, different parts of it are done, and "other" must replace
      // "first" each time.
      void a.app.joinCopies();
      for (let step = 0; step < steps; step++) await world.step();
      await world.settle();
      await pick(a, high, "other");
      await finish(a.app.finishJoins());
      await sync(a);
      expect(coverOf(a, low), `picked after ${steps}`).toBe("other");
    }
  });

  const password = "protected PDF: #open#";

  // Each case has a name, the fields that the one remaining record must have, and the steps before
  // the last two rounds of syncs.
  test.each<[string, object, (setting: Setting) => Promise<unknown>]>([
    [
      "of the copy, if only these were edited",
      { name: "b" },
      async ({ a, b, edit, syncAll }) => {
        // The lower key decides which book stays, but not whose details do: a's record was never
        // edited, so the edited one prevails.
        await edit(b, high, { name: "b" });
        await syncAll(b, a);
      },
    ],
    [
      "that were edited before their device had heard of the join",
      { name: "b" },
      async ({ a, b, edit, syncAll }) => {
        await edit(a, low, { name: "a" });
        await syncAll(b, a);
        // This edit is the later one, so it wins even though it was made under a key that a no
        // longer has.
        await edit(b, high, { name: "b" });
      },
    ],
    [
      "that were edited last",
      { name: "a" },
      async ({ a, b, edit, syncAll }) => {
        await edit(b, high, { name: "b" });
        await edit(a, low, { name: "a" });
        await syncAll(a, b);
      },
    ],
    [
      "that were edited after the join, although another device joins later",
      { name: "a" },
      async ({ a, b, edit, sync, syncAll }) => {
        await edit(b, high, { name: "b" });
        await syncAll(b, a);
        await edit(a, low, { name: "a" });
        // When b joins the copies itself now, its edit is older than the one a made after the
        // join, and must not come back with it.
        await sync(b);
      },
    ],
    [
      "that were edited last, with the password that a PDF needs",
      { name: "a", description: password },
      async ({ a, b, edit, syncAll }) => {
        // The description is a field of its own here: the name comes from the later edit, but this
        // text has to survive, as a's edit does not replace it with another one.
        await edit(b, high, { name: "b", description: password });
        await edit(a, low, { name: "a" });
        await syncAll(b, a);
      },
    ],
    [
      "of the copy, if the other book has only been brought back since",
      { name: "b" },
      async ({ a, b, edit, finish, syncAll }) => {
        await edit(b, high, { name: "b" });
        // Writing the sync record anew is no edit, so it must not make a's untouched details look
        // newer than b's name.
        await finish(a.app.generateSyncRecord());
        await syncAll(a, b);
      },
    ],
    [
      "of the copy, if the drive has lost the other book before their device hears of the join",
      { name: "b" },
      async ({ a, b, edit, sync, stored }) => {
        await sync(b);
        // The table is saved while it holds just b's unedited book. Put back after a's sync, it
        // hides the joined book from b, which then has to bring its own edit through.
        const table = stored.get("config/books.db") ?? new Uint8Array();
        await edit(b, high, { name: "b" });
        await sync(a);
        // A run that began before the join has ended later.
        stored.set("config/books.db", table);
        await sync(b);
      },
    ],
  ])("keep the details %s", async (_which, wanted, act) => {
    const setting = await setUpChoices();
    await act(setting);
    const { a, b, syncAll } = setting;
    await syncAll(a, b, a, b);
    // The match also compares the length of the list, so a second book would fail it. Fields that
    // are not named are ignored.
    for (const { app } of [a, b])
      expect(await app.DatabaseService.getAllRecords("books")).toMatchObject([{ key: low, ...wanted }]);
  });

  type Change = (setting: Awaited<ReturnType<typeof setUpBooks>>, key: string) => Promise<unknown>;

  // Each change touches the record or file of the newer copy without a user editing its details.
  // None of them may count as an edit that beats the name given on a.
  test.each<[string, Change]>([
    [
      "was added again",
      async ({ b, add, finish }, key) => {
        await finish(b.app.deleteBooks([key], () => {}));
        await add(b, key, "Sea");
      },
    ],
    [
      "has got a file of another size",
      async ({ b, finish }, key) => {
        // The new file has 13 bytes while the record says 3, so the check for an offline file
        // meets a size that does not fit.
        b.disk.set(pathsOf(key).book, bytesOf("Sea, abridged"));
        await finish(b.app.BookUtil.isBookOffline({ key, format: "EPUB", size: 3 }));
      },
    ],
    [
      "has got its missing MD5",
      async ({ b, edit, finish }, key) => {
        // The MD5 is removed without a journal entry, and completeMd5s then has to fill the gap.
        await edit(b, key, { md5: "" }, false);
        await finish(b.app.BookUtil.completeMd5s());
      },
    ],
  ])("keep edited details beside those of a newer copy that %s", async (_what, change) => {
    // Both directions are tried, so the edited name has to win once on the key that stays and once
    // on the key that goes.
    for (const [edited, newer] of [
      [low, high],
      [high, low],
    ] as const) {
      const setting = await setUpBooks();
      const { a, b, add, edit, sync } = setting;
      await add(a, edited, "Sea");
      await edit(a, edited, { name: "a" });
      await add(b, newer, "Sea");
      await change(setting, newer);
      for (const device of [b, a, b, a]) await sync(device);
      for (const { app } of [a, b])
        expect(await app.DatabaseService.getAllRecords("books")).toMatchObject([{ key: low, name: "a" }]);
    }
  });

  test("leave nothing to a book that is made from the same file after theirs was deleted", async () => {
    const { a, b, add, pick, finish, syncAll } = await setUpChoices();
    await pick(b, high, "b");
    b.app.ConfigService.setObjectConfig(high, { text: "far" }, "recordLocation");
    // First the cover and the position of the copy move to the lower key, which is then deleted.
    // This leaves traces under two old keys with the same MD5.
    await syncAll(b, a, b);
    await finish(b.app.BookUtil.permenentDeleteBook({ key: low }));
    await syncAll(b, a);
    const key = a.app.createKey();
    await add(a, key, "Sea");
    await syncAll(a, b, a);
    for (const device of [a, b]) {
      const { ConfigService } = device.app;
      // The new book shows the cover from its own import, not the one picked for the deleted copy.
      // The default null below proves that no setting was carried over.
      expect(coverOf(device, key)).toBe("cover of Sea");
      for (const name of ["recordLocation", "bookCovers"])
        expect(ConfigService.getObjectConfig(key, name, null)).toBeNull();
    }
  });

  test("offer the way back from a jump once, and only from the place that the book has now", async () => {
    const { a, b, syncAll } = await setUpChoices();
    const { ConfigService } = b.app;
    const wayBack = () => ConfigService.getObjectConfig(low, "returnLocation", null);
    ConfigService.setObjectConfig(high, { text: "far" }, "recordLocation");
    // The way back is stored for the copy, and the first three syncs must move it to the lower key
    // together with the position.
    ConfigService.setObjectConfig(high, { text: "near" }, "returnLocation", false);
    await syncAll(b, a, b);
    expect(wayBack()).toEqual({ text: "near" });
    // As when the reader moves on.
    ConfigService.deleteObjectConfig(low, "returnLocation", false);
    // After it was used up, neither the old key nor the cloud may supply it a second time.
    await syncAll(b, a, b);
    expect(wayBack()).toBeNull();
  });
});

test.each(["a", "b"])("two books with the same key become two, and %s syncs first", async (first) => {
  const { a, b, add, sync, libraryOf, stored } = await setUpBooks();
  await add(a, low, "Sea");
  await add(b, low, "Hills");
  // Both devices mark the same key, but mean different books. After the split, the list must hold
  // both keys, not just the one that was kept.
  for (const { app } of [a, b]) app.ConfigService.setListConfig(low, "favoriteBooks");
  const order = first === "a" ? [a, b] : [b, a];
  for (const device of [...order, ...order]) await sync(device);

  for (const device of [a, b]) {
    const library = await libraryOf(device);
    // Which book gets the new key is not fixed here, so the values are compared without their
    // keys. The loop below then checks that each key has the cover and the file that fit its
    // title.
    expect(Object.values(library).sort()).toEqual(["Hills | Hills | b in Hills", "Sea | Sea | a in Sea"]);
    for (const [key, book] of Object.entries(library)) {
      expect(coverOf(device, key)).toBe(`cover of ${book.split(" ")[0]}`);
      expect(new TextDecoder().decode(stored.get(`book/${key}.epub`))).toBe(book.split(" ")[0]);
    }
    expect([...device.app.ConfigService.getAllListConfig("favoriteBooks")].sort()).toEqual(
      Object.keys(library).sort(),
    );
  }
});

test("a book whose key another one had replaces that one's file on the drive, also if nobody downloads it", async () => {
  const { a, b, add, sync, stored } = await setUpBooks();
  // Without automatic downloads, the files cannot be put right as a side effect of fetching them;
  // a has to send its own under the new key.
  for (const { app } of [a, b]) app.ConfigService.setReaderConfig("autoOffline", "no");
  await add(a, low, "Sea");
  await add(b, low, "Hills");
  await sync(a);
  // Another run has replaced a's records, but not its file.
  for (const path of [...stored.keys()]) if (path.startsWith("config/")) stored.delete(path);
  for (const device of [b, a, b, a]) await sync(device);
  const files = [...stored].filter(([path]) => path.startsWith("book/"));
  // A path with a 13-digit key has 5 + 13 + 5 = 23 characters. A length over 25 thus shows the
  // longer new key, which "Sea" must have got, while "Hills" keeps the old one.
  expect(files.map(([path, bytes]) => [path.length > 25, new TextDecoder().decode(bytes)]).sort()).toEqual([
    [false, "Hills"],
    [true, "Sea"],
  ]);
});

test("two books that had the same key get their own files back when these were mixed up", async () => {
  const { a, b, add, sync, libraryOf, stored } = await setUpBooks();
  await add(a, low, "Sea");
  await add(b, low, "Hills");
  for (const device of [a, b, a, b]) await sync(device);
  const library = await libraryOf(b);
  const [one = "", other = ""] = Object.keys(library);
  // The files are exchanged on a's disk and in the cloud, while b's disk and all records stay
  // correct. Both are read before either is written, or one would be lost.
  for (const [place, pathOf] of [
    [a.disk, (key: string) => pathsOf(key).book],
    [stored, (key: string) => `book/${key}.epub`],
  ] as const) {
    const [first, second] = [place.get(pathOf(one)), place.get(pathOf(other))];
    if (!first || !second) throw new Error("A file is missing");
    place.set(pathOf(one), second).set(pathOf(other), first);
  }
  for (const device of [a, b, a, b]) await sync(device);
  // The library was read from b before the exchange, so this demands the same keys, titles, files
  // and notes as before.
  for (const device of [a, b]) expect(await libraryOf(device)).toEqual(library);
  expect(new TextDecoder().decode(stored.get(`book/${one}.epub`))).toBe(library[one]?.split(" ")[0]);
});

test("a book stays when another device deletes a different one that had its key", async () => {
  const { a, b, add, sync, finish, libraryOf, stored } = await setUpBooks();
  await add(a, low, "Sea");
  await add(b, low, "Hills");
  await sync(b);
  // Another run has replaced what b has sent.
  stored.clear();
  await sync(a);
  // The deletion names a key that stands for "Sea" on a, but for "Hills" on b. It must reach the
  // book that was meant and not the other one that shares its key.
  await finish(a.app.BookUtil.permenentDeleteBook({ key: low }));
  for (const device of [a, b, a]) await sync(device);
  for (const device of [a, b])
    expect(Object.values(await libraryOf(device))).toEqual(["Hills | Hills | b in Hills"]);
});

test("a book that is getting a key of its own is no copy of itself", async () => {
  const { a, b, world, add, sync, finish, libraryOf } = await setUpBooks();
  await add(a, low, "Sea");
  await add(b, low, "Hills");
  await sync(a);
  const run = b.app.syncLibrary({ drive: b.drive });
  // A new clean-up starts after each step of the sync, so it can meet the book at any stage of its
  // move to the new key. It must not take the two states for copies and join them.
  for (let step = 0; step < 200 && (await world.step()); step++) void b.app.joinCopies();
  await finish(run);
  for (const device of [a, b]) await sync(device);
  for (const device of [a, b])
    expect(Object.values(await libraryOf(device)).sort()).toEqual([
      "Hills | Hills | b in Hills",
      "Sea | Sea | a in Sea",
    ]);
});

test("a book is not invalid when the app ends while it gets a key of its own", async () => {
  // Ends the sync after 0 to 11 steps, each time with new devices. After the restart, no record
  // may be left that the app counts as invalid, such as one whose move was only half done.
  for (let steps = 0; steps < 12; steps++) {
    const { a, b, world, add, sync, finish } = await setUpBooks();
    await add(a, low, "Sea");
    await add(b, low, "Hills");
    await sync(a);
    void b.app.syncLibrary({ drive: b.drive });
    for (let step = 0; step < steps; step++) await world.step();
    await world.settle();
    await b.boot();
    expect(await finish(b.app.getInvalidBooks()), `ended after ${steps}`).toEqual([]);
  }
});

test("a book that is open gets a key of its own once it is closed", async () => {
  const { a, b, add, note, sync, libraryOf } = await setUpBooks();
  await add(a, low, "Sea");
  await add(b, low, "Hills");
  await sync(a);
  b.app.ConfigService.currentBookKey = low;
  // An open book cannot change its key, so the sync stops with an error instead of moving it under
  // the reader.
  await expect(sync(b)).rejects.toThrow("open");
  // Written under the old key after the failed sync, this note has to move along when the book
  // gets its new key.
  await note(b, low, "late");
  b.app.ConfigService.currentBookKey = "";
  await sync(b);
  expect(Object.values(await libraryOf(b)).sort()).toEqual([
    "Hills | Hills | b in Hills | late",
    "Sea | Sea | a in Sea",
  ]);
});

describe("what arrives before its book, beside another one with the same key,", () => {
  /** Of b's first sync, only the notes have arrived. Then the cloud forgets a's first sync, as if b's had replaced it. */
  async function meet(...titles: string[]) {
    const setting = await setUpBooks();
    const { a, b, add, sync, stored } = setting;
    // The first title goes to the higher key and a second one to the lower key. The book that b
    // adds next therefore shares its key with a's first one.
    for (const [at, title] of titles.entries()) await add(a, [high, low][at] ?? "", title);
    await add(b, high, "Hills");
    // The dot also matches the slash, so the uploads of the book table, the settings and the sync
    // record fail. The notes get through, and the cloud has a note without its book.
    await expect(sync(b, /^upload config.(books|config|sync)/)).rejects.toThrow();
    const before = new Map(stored);
    await sync(a);
    // The map is emptied and filled again rather than replaced, because the drive holds this very
    // object.
    stored.clear();
    for (const [path, bytes] of before) stored.set(path, bytes);
    return setting;
  }

  test("stays with its book when the other gets a key of its own", async () => {
    const { a, b, sync, libraryOf } = await meet("Sea");
    for (const device of [b, a, b, a]) await sync(device);
    // The note of "Hills" reached a under a key that means "Sea" there. It has to end up with
    // "Hills" and must not stay with the book it first met.
    for (const device of [a, b])
      expect(Object.values(await libraryOf(device)).sort()).toEqual([
        "Hills | Hills | b in Hills",
        "Sea | Sea | a in Sea",
      ]);
  });

  test("goes with its book when that comes later and is joined with a copy", async () => {
    const { a, b, add, sync, libraryOf } = await setUpBooks();
    await add(a, high, "Sea");
    await add(b, low, "Sea");
    // Now a's note arrives at b before the book with the higher key does. Once that book comes and
    // is joined into the lower one, the note must follow it there.
    await expect(sync(a, /^upload config.(books|config|sync)/)).rejects.toThrow();
    for (const device of [b, a, b]) await sync(device);
    expect(await libraryOf(b)).toEqual({ [low]: "Sea | Sea | a in Sea | b in Sea" });
  });

  test("stays with its book when the other is joined with a copy", async () => {
    const { a, b, sync, finish, libraryOf } = await meet("Sea", "Sea");
    // The join moves a's own note from the higher key to the lower one, which gives "a in Sea"
    // twice. The note from b has the same higher key, but must wait there for "Hills".
    await finish(a.app.joinCopies());
    for (const device of [b, a, b, a]) await sync(device);
    for (const device of [a, b])
      expect(Object.values(await libraryOf(device)).sort()).toEqual([
        "Hills | Hills | b in Hills",
        "Sea | Sea | a in Sea | a in Sea",
      ]);
  });
});
