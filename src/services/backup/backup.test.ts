/*
 * Fills a library, packs it with writeBackup, restores it with restoreFrom and compares snapshots
 * from libraryState. Two sample libraries, "saved" and "present", usually serve as the content of
 * the archive and the content of the device. The tests share one host, one archive path and the
 * `backup` made before the first test, so those that depend on the library's content fill it
 * themselves. The last test copies the data folder during a restore and starts a new host on each
 * copy.
 */
import { execFileSync } from "node:child_process";
import { strToU8, unzipSync, type Zippable, zipSync } from "fflate";
import { afterEach, beforeAll, describe, expect, it, vi } from "vitest";
import { archives } from "@/device/storage/archives";
import { Database } from "@/device/storage/database";
import { documentDirectory, files } from "@/device/storage/files";
import { databaseList } from "@/kit/records/databaseList";
import { ConfigService } from "@/kit/settings/configService";
import { DataStore } from "../../../host/dataStore";
import { programOf } from "../../../scripts/debianPackages.mjs";
import { endlessSchema } from "../../../test/endlessTable";
import { fillLibrary, type LibraryVersion, libraryState } from "../../../test/libraryState";
import { copyOfData, endTestHost, enterHost, startTestHost } from "../../../test/testHost";
import { testPlugin } from "../../../test/testRecords";
import { deviceHost } from "../../../test/withHost";
import { BookUtil } from "../library/bookUtil";
import { DatabaseService } from "../records/databaseService";
import { readPlugins } from "../records/pluginRecords";
import { imagePath } from "../records/tables";
import { setToastDisplay, type Toast } from "../toast";
import { TokenService } from "../tokenService";
import { writeBackup } from "./backupToLocal";
import { clearAllData } from "./clearData";
import { restoreFrom } from "./restoreFromLocal";

const path = "file:///cache/test.zip";
let lastToast: Toast | undefined;
let backup: Uint8Array;

async function backUp(): Promise<Uint8Array> {
  await writeBackup(path, () => {});
  return files.readBytes(path);
}

/**
 * restoreFrom takes an object whose copyInto puts the archive into a given folder and returns its
 * path. Here that takes the place of the user's choice of a file.
 */
function restore(archive: Uint8Array): Promise<boolean> {
  return restoreFrom({
    async copyInto(folder) {
      await files.write(files.join(folder, "picked.zip"), new Uint8Array(archive));
      return files.join(folder, "picked.zip");
    },
  });
}

async function only(version: LibraryVersion) {
  await clearAllData();
  await fillLibrary(version);
  return libraryState();
}

/** The journal tells of the restore itself. */
async function restoredState() {
  const state = await libraryState();
  return { ...state, items: { ...state.items, syncRecord: "" } };
}

/**
 * Entries of the same name replace those of `backup`, others are added.
 */
const changed = (entries: Zippable) => zipSync({ ...unzipSync(backup), ...entries }, { level: 0 });
const config = (members: object) => ({ "config/config.json": strToU8(JSON.stringify(members)) });

beforeAll(async () => {
  setToastDisplay({ show: (toast) => (lastToast = toast), hide: () => {} });
  await only("saved");
  backup = await backUp();
});
afterEach(() => vi.restoreAllMocks());

it("brings a cleared library back, also from an archive that was packed anew inside a folder", async () => {
  await only("saved");
  const saved = await restoredState();
  const archive = await backUp();
  // The second archive has its entries below "My backup/", as when a user unpacks a backup and
  // zips the folder.
  for (const given of [archive, zipSync({ "My backup": unzipSync(archive) })]) {
    await clearAllData();
    expect(await libraryState()).toMatchObject({ books: [], notes: [], files: {} });
    expect([...(await BookUtil.getBookNameList())]).toEqual([]);
    expect(await restore(given)).toBe(true);
    // The names were read above while the library was empty, so a list kept from then would differ
    // from the files here.
    expect([...(await BookUtil.getBookNameList())]).toEqual(await BookUtil.getLocalBookList());
    expect(await restoredState()).toEqual(saved);
  }
});

it("leaves nothing on the lists that came there since, nor a cover that was replaced", async () => {
  await only("saved");
  const { items } = await restoredState();
  const archive = await backUp();
  await fillLibrary("present");
  // These entries are newer than the archive, so equal `items` at the end mean that the restore
  // has removed them.
  for (const name of ["deletedBooks", "topBooks"]) ConfigService.setListConfig("saved", name);
  ConfigService.setMapConfig("Since", "saved", "shelfList");
  expect(await restore(archive)).toBe(true);
  const restored = await restoredState();
  expect(restored.items).toEqual(items);
  expect(Object.keys(restored.files).filter((path) => path.includes("both"))).toEqual(["cover/both.png"]);
});

it("takes from an older backup what it knew, and leaves the rest alone", async () => {
  await only("present");
  const { items } = await restoredState();
  const recentBooks = '["old"]';
  const older = config({ recentBooks, kindleDeviceList: '["without an address"]' });
  expect(await restore(changed(older))).toBe(true);
  // Both are missing from the older settings, yet the restore empties them, while other missing
  // settings keep their present values. The entry in kindleDeviceList is not taken over.
  const emptied = { favoriteBooks: "", recordLocation: "" };
  expect((await restoredState()).items).toEqual({ ...items, ...emptied, recentBooks });
});

it.skipIf(!programOf("unzip"))("writes what unzip reads", async () => {
  await backUp();
  const told = execFileSync("unzip", ["-t", `${deviceHost.dataFolder}/cache/test.zip`]);
  expect(String(told)).toMatch(/book\/shared\.txt +OK.*No errors detected/s);
});

it("is packed anew when a book is deleted meanwhile", async () => {
  await only("saved");
  const { pack } = archives;
  // The deletion falls between the listing of the files and the packing. The first attempt fails
  // on the missing file, writeBackup finds that the listing has changed and starts over, and the
  // second call reaches the real pack, since the mock applies once.
  vi.spyOn(archives, "pack").mockImplementationOnce(async (...packed) => {
    await DatabaseService.deleteRecord("saved", "books");
    await files.remove(files.join(documentDirectory, "book", "shared.txt"));
    return pack(...packed);
  });
  const archive = await backUp();
  const left = await restoredState();
  await clearAllData();
  expect(await restore(archive)).toBe(true);
  expect(await restoredState()).toEqual(left);
});

it("lets no key into a backup, and none outlive the clearing of its record", async () => {
  await only("saved");
  const config = { apiKey: "SECRET".repeat(2_000), url: "here" };
  await DatabaseService.saveRecord(testPlugin({ key: "moved", config }), "plugins");
  // Only the first plugin has been through readPlugins when the backup is made; the second is
  // saved after it.
  await readPlugins();
  await DatabaseService.saveRecord(testPlugin({ key: "fresh", config: { token: "SECRET" } }), "plugins");
  ConfigService.setObjectConfig("model", { config: { apiKey: "SECRET" } }, "aiModelConfig");
  ConfigService.setObjectConfig("older", { config: '{"apiKey":"SECRET"}' }, "aiModelConfig");
  ConfigService.setObjectConfig("catalog", { password: "SECRET" }, "opdsCatalogs");
  await TokenService.setToken("aiModelConfig.model.apiKey", "SECRET");
  await TokenService.setToken("access_token", "signed in");

  const entries = unzipSync(await backUp());
  // Looks through the unpacked bytes of each entry, not through rows, so that a deleted value
  // still lying in a database file would be found.
  expect(Object.keys(entries).filter((name) => Buffer.from(entries[name] ?? []).includes("SECRET"))).toEqual(
    [],
  );
  const image = await Database.open("copy", entries["config/plugins.db"]);
  expect(image.all("SELECT config FROM plugins")).toEqual([{ config: '{"url":"here"}' }, { config: "{}" }]);

  await clearAllData();
  const names = ["plugins.moved.apiKey", "aiModelConfig.model.apiKey", "access_token"];
  // Clearing takes the tokens that belong to the cleared records. The sign-in belongs to none of
  // them, so it stays.
  expect(await Promise.all(names.map(TokenService.getToken))).toEqual(["", "", "signed in"]);
});

it("takes only settings of the right kind and files of the library's folders", async () => {
  await only("present");
  const before = await restoredState();
  const readerConfig = ConfigService.getItem("readerConfig");
  // The archive has settings but no tables, so the present books and notes have to survive. A
  // wrong value is dropped on its own: "Bad" goes while "Good" stays, and the rest of the archive
  // is still accepted.
  const archive = zipSync({
    ...config({
      readerConfig: '{"appSkin":"night"}',
      recentBooks: "{}",
      favoriteBooks: "[1]",
      recordLocation: 7,
      shelfList: '{"Good":["1"],"Bad":5}',
      txtParsers: '{"Mine":{"regex":"^#"}}',
      opdsCatalogs: '{"c":{"url":"u","password":"theirs"}}',
    }),
    "book/../../outside.txt": strToU8("no"),
    "website/index.html": strToU8("no"),
  });
  expect(await restore(archive)).toBe(true);
  expect(await restoredState()).toEqual({
    ...before,
    items: {
      ...before.items,
      shelfList: '{"Good":["1"]}',
      txtParsers: '{"Mine":{"regex":"^#"}}',
      opdsCatalogs: '{"c":{"url":"u"}}',
    },
  });
  expect(ConfigService.getItem("readerConfig")).toBe(readerConfig);
  expect(ConfigService.getAllListConfig("txtParserList")).toEqual(["Mine"]);
  expect(await TokenService.getToken("opdsCatalogs.c.password")).toBe("theirs");
  expect((await files.list(documentDirectory)).map(({ name }) => name)).toEqual([
    "book",
    "config",
    "cover",
    "font",
  ]);
});

describe("an archive that is refused changes nothing", () => {
  // Books are packed without compression, so the text can be found in the archive's bytes. "saved
  // text" becomes "!aved text": the lengths stay right, and the checksum no longer fits the
  // content.
  const flipped = () => {
    const bytes = Buffer.from(backup);
    return bytes.fill("!", bytes.indexOf("saved text"), bytes.indexOf("saved text") + 1);
  };
  // Functions, because `backup` is still undefined when the cases are collected; beforeAll fills
  // it later. The oversized settings have 300 << 20 = 314,572,800 bytes.
  const cases: Record<string, () => Uint8Array | Promise<Uint8Array>> = {
    "half of it": () => backup.slice(0, backup.length / 2),
    "a changed byte in a book": flipped,
    "another program's": () => zipSync({ "word/document.xml": strToU8("<a/>") }),
    "settings that are no object": () => changed(config([])),
    "a journal that is cut off": () => changed({ "config/sync.json": strToU8('{"a":') }),
    "a table that is no database": () => changed({ "config/words.db": strToU8("x".repeat(5_000)) }),
    "a table that never ends": () => changed({ "config/words.db": endlessSchema() }),
    "another table's image": async () =>
      changed({ "config/notes.db": await files.readBytes(imagePath("books")) }),
    "settings that would fill the memory": () => changed({ "config/config.json": new Uint8Array(300 << 20) }),
    "a link": () => changed({ "book/link": [strToU8("/etc/passwd"), { os: 3, attrs: 0o120777 << 16 }] }),
    "a name that leads out": () => changed({ "book/..": strToU8("x") }),
  };
  it.each(Object.entries(cases))("%s", async (_, make) => {
    vi.spyOn(console, "error").mockImplementation(() => {});
    const before = await only("present");
    // Writes the image file of the books table, which one of the cases reads and passes off as
    // that of the notes.
    await DatabaseService.dumpDatabase("books", true);
    expect(await restore(await make())).toBe(false);
    expect(lastToast).toMatchObject({ kind: "error", text: "Invalid backup file" });
    expect(await libraryState()).toEqual(before);
  });
});

it("has the old library again when the last file cannot be put in its place", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const before = await only("present");
  const { moveAll } = files;
  // Removing the source of the last move makes moveAll fail at the end of its list. The condition
  // on the folder leaves other moves alone, so the old files can still be put back.
  vi.spyOn(files, "moveAll").mockImplementation(async (moves) => {
    const last = moves.at(-1)?.from;
    if (last?.includes("/unpacked/")) await files.remove(last);
    return moveAll(moves);
  });
  expect(await restore(backup)).toBe(false);
  expect(lastToast?.kind).toBe("error");
  expect(await libraryState()).toEqual(before);
});

// Last: it leaves the modules with other hosts.
it("leaves the library before it or after it, wherever a restore is killed", async () => {
  const before = await only("present");
  // No timer is to write while a folder is copied.
  await DatabaseService.dumpDatabase("books", true);
  await DatabaseService.dumpDatabase("notes", true);
  const corpses: string[] = [];
  // Each copy holds the data folder as a process killed at that moment would leave it.
  const kill = () => corpses.push(copyOfData(deviceHost));
  // Between any two files and any two settings.
  const { moveAll } = files;
  // Passes the moves on one by one, since a single call would leave no moment for a copy between
  // them.
  vi.spyOn(files, "moveAll").mockImplementation(async (moves) => {
    for (const move of moves) {
      kill();
      await moveAll([move]);
    }
  });
  const { apply } = DataStore.prototype;
  // A function with its own `this`, because apply has to run on the store it was called on. The
  // copy is made after the change, so it contains it.
  vi.spyOn(DataStore.prototype, "apply").mockImplementation(function (this: DataStore, change) {
    const number = apply.call(this, change);
    kill();
    return number;
  });
  expect(await restore(backup)).toBe(true);
  vi.restoreAllMocks();
  const after = await libraryState();
  expect(after).not.toEqual(before);

  const outcomes = new Set<string>();
  for (const folder of corpses) {
    const next = await startTestHost(folder);
    // Loaded modules keep the state of their host, so each copy gets fresh ones. The dynamic
    // imports below are needed for the same reason: the names imported at the top still belong to
    // the first host.
    vi.resetModules();
    await enterHost(next);
    (await import("@/device/host/hostChannel")).startHostChannel();
    // Has to come before the state is read, because it turns a half-replaced library back into the
    // old one.
    const isUndone = await (await import("./replaceLibrary")).undoUnfinishedRestore();
    const state = await (await import("../../../test/libraryState")).libraryState();
    expect([before, after]).toContainEqual(state);
    outcomes.add(`${isUndone ? "undone" : "untouched"}, ${state.books[0]?.name}`);
    // Their timers would write to the next host.
    await (await import("../records/tables")).withTablesClosed(databaseList, async () => {});
    await endTestHost(next);
  }
  // A set keeps the order in which its members came, so this also checks the course of the
  // restore: at first there is nothing to undo, then a kill is undone to the old library, and at
  // the end the new one stays.
  expect([...outcomes]).toEqual(["untouched, present", "undone, present", "untouched, saved"]);
});
