// Books that were deleted with their files and notes kept, and are added again, on several devices.

import { expect, test } from "vitest";
import { type Device, md5Of } from "./device";
import { all, setUp } from "./setUp";
import { pathsOf } from "./things";

const [first, second] = ["17000000000010000001", "17000000000020000002"];
const sea = new TextEncoder().encode("A book about the sea");
/**
 * Every book here is made from the same bytes, so kept books with different keys are all found
 * under this one md5.
 */
const file = { md5: md5Of(sea), size: sea.length };

/**
 * Each call sets up its own devices, so the tests share no state. Writes go through `finish`,
 * which lets the simulated world run until they are done.
 */
async function setUpBook() {
  const setting = await setUp();
  const { a, b, world } = setting;
  const finish = <Result>(work: Promise<Result>) => world.finish(work);
  for (const { app, drive } of [a, b]) app.ConfigService.setItem("defaultSyncOption", drive.type);
  const add = async ({ app, disk }: Device, key: string) => {
    disk.set(pathsOf(key).book, sea);
    const book = new app.Book(key, "Sea", "", "", file.md5, "", "EPUB", "", file.size, 0, "", "");
    await finish(app.DatabaseService.saveRecord(book, "books"));
  };
  const write = ({ app }: Device, bookKey: string, text: string) =>
    finish(
      app.DatabaseService.saveRecord(new app.Note(bookKey, "", 0, "", "", "", text, "", "", []), "notes"),
    );
  // Gives undefined, not an empty list, when nothing is kept for the file.
  const keptKeys = async ({ app }: Device) => (await finish(app.findKeptKeys([file]))).get(file.md5);
  // Sorted, so that the order in which the records are stored does not matter.
  const notesOf = async ({ app }: Device, key: string) =>
    (await app.DatabaseService.getRecordsByBookKey(key, "notes")).map(({ notes }) => notes).sort();
  return { ...setting, finish, add, write, keptKeys, notesOf };
}

// With "here", neither condition below applies and the file stays as the deletion left it.
test.each(["here", "only on the drive", "damaged"])(
  "a book that another device has deleted comes back with its notes everywhere; its file is %s",
  async (place) => {
    const { a, b, add, write, sync, finish, keptKeys, notesOf } = await setUpBook();
    await add(a, first);
    await write(a, first, "a note");
    a.app.ConfigService.setObjectConfig(first, { text: "a place" }, "recordLocation");
    // The order matters: `a` has to send the book before `b` can receive and delete it. Afterwards
    // `b` syncs first, to pass the deletion on.
    for (const device of [a, b]) await sync(device);
    await finish(b.app.deleteBooks([first], () => {}));
    for (const device of [b, a]) await sync(device);
    expect(await all(a, "book")).toEqual({});
    expect(a.disk.has(pathsOf(first).book)).toBe(true);
    if (place === "only on the drive") a.disk.delete(pathsOf(first).book);
    // Without its first byte the file has 19 bytes instead of 20, so neither size nor md5 match.
    if (place === "damaged") a.disk.set(pathsOf(first).book, sea.slice(1));

    expect(await keptKeys(a)).toEqual([first]);
    await add(a, first);
    for (const device of [a, b, a]) await sync(device);
    for (const device of [a, b]) {
      expect(await all(device, "book")).toEqual({ [first]: "Sea" });
      expect(await notesOf(device, first)).toEqual(["a note"]);
      expect(await all(device, "position")).toEqual({ [first]: "a place" });
      expect(await keptKeys(device)).toBeUndefined();
    }
  },
);

test("the notes of a book that was deleted twice come back together, and those of a joined copy with its book", async () => {
  const { a, b, add, write, sync, finish, keptKeys, notesOf } = await setUpBook();
  // Each book is deleted before the next is added, so the two copies are never in the library
  // together.
  for (const key of [first, second]) {
    await add(a, key);
    await write(a, key, `in ${key}`);
    await finish(a.app.deleteBooks([key], () => {}));
  }
  // Asked for before the book is added again, while both keys still count as kept.
  const keys = await keptKeys(a);
  expect(keys).toEqual([first, second]);
  await add(a, first);
  await finish(a.app.joinKept(keys ?? [], file.md5));
  // `b` has done nothing itself, so both notes can only have reached it through the sync.
  for (const device of [a, b]) {
    await sync(device);
    expect(await notesOf(device, first)).toEqual([`in ${first}`, `in ${second}`]);
  }
  await finish(a.app.deleteBooks([first], () => {}));
  // The second key is no longer listed, as its note now belongs to the first.
  expect(await keptKeys(a)).toEqual([first]);
});
