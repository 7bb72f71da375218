/*
 * Checks the phone implementation of the device layer against fake native modules: storage, sound,
 * permissions, imports and backups. The tests drive the app's own modules and then look at the
 * state behind them, which is either the temporary folder that stands for the phone's disk or the
 * sets in which the fakes record players, listeners and spoken texts. Modules are required inside
 * the tests, so that a test can restart the app by resetting the module registry while the disk
 * remains. Where Android and iOS differ, EXPO_OS selects the expected result or ends the test
 * early.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, it, jest } from "@jest/globals";
import { zipSync } from "fflate";
import { deviceContract } from "../deviceContract";
import { givenByOther } from "./native/expoModules";

/**
 * Requires the modules at each call, so after a reset of the module registry the caller gets the
 * new instances and not those loaded at the start.
 */
const storage = () => ({
  ...(require("../../src/device/storage/files") as typeof import("../../src/device/storage/files")),
  ...(require("../../src/device/storage/archives") as typeof import("../../src/device/storage/archives")),
  ...(require("../../src/device/storage/secureStore") as typeof import("../../src/device/storage/secureStore")),
});

// The tests share one disk, and many use this folder, so leftovers such as a file named "a" must
// not reach the next test.
beforeEach(() => storage().files.remove("file:///documents/contract"));

// Each entry of the contract becomes a test of its own, with its key as the title, and gets the
// phone's storage functions to check.
it.each(Object.entries(deviceContract))("%s", (_name, check) => check(storage()));

it("completes an interrupted file replacement at the next start", async () => {
  const { files } = storage();
  await files.write("file:///documents/contract/a", "old");
  const { File } = require("expo-file-system") as typeof import("expo-file-system");
  // The app is killed after the old file was deleted.
  jest.spyOn(File.prototype, "moveSync").mockImplementationOnce(function (
    this: InstanceType<typeof File>,
    place,
  ) {
    // The destination is deleted but the file being moved stays where it is, so the new content
    // exists only under its temporary place.
    new File(place as InstanceType<typeof File>).delete();
    throw new Error("The app has ended");
  });
  await expect(files.write("file:///documents/contract/a", "new")).rejects.toThrow("ended");
  // Makes sure that the interruption really left a gap: neither "old" nor "new" is at the
  // destination before the writes are finished.
  expect((await files.info("file:///documents/contract/a")).exists).toBe(false);

  require("../../src/device/storage/wholeFiles.native").finishWrites();
  expect(await files.readText("file:///documents/contract/a")).toBe("new");
});

it("starts even if a file cannot be replaced, and never overwrites a newer file with an older one", async () => {
  const { files } = storage();
  const path = "file:///documents/contract/a";
  await files.write(path, "old");
  const { File, Paths } = require("expo-file-system") as typeof import("expo-file-system");
  const { finishWrites } =
    require("../../src/device/storage/wholeFiles.native") as typeof import("../../src/device/storage/wholeFiles.native");
  // Fails just the next move. Later moves work again, so the spy has to be set anew before each
  // step that should fail.
  const fillDisk = () =>
    jest.spyOn(File.prototype, "moveSync").mockImplementationOnce(() => {
      throw new Error("No space left");
    });
  fillDisk();
  // The native error has to arrive as an error with the code "full". The content "lost" stays
  // behind as an unfinished write, which the following steps depend on.
  await expect(files.write(path, "lost")).rejects.toMatchObject({ code: "full" });
  fillDisk();
  // Silences the expected message and counts it. The second failed move must be reported once and
  // must not throw, or the app could not start.
  const report = jest.spyOn(console, "error").mockImplementation(() => {});
  finishWrites();
  expect(report).toHaveBeenCalledTimes(1);
  report.mockRestore();
  // This newer write succeeds while "lost" may still be waiting. Finishing the writes below must
  // not put "lost" over "new".
  await files.write(path, "new");
  // The app was killed before it had written the file's destination.
  for (const name of ["9", "9.for"]) new File(Paths.document, "parts", name).write("");
  finishWrites();
  expect(await files.readText(path)).toBe("new");
});

it("stops playing when a sound is replaced or released", async () => {
  const { createSound } =
    require("../../src/device/sound/sound") as typeof import("../../src/device/sound/sound");
  const { heard } = (globalThis.expo.modules as typeof import("./native/expoModules").expoModules).ExpoAudio
    .AudioPlayer;
  const sound = createSound({});
  // The first round replaces the sound with another one, the second releases it with null. Both
  // must silence a.mp3.
  for (const next of ["file:///documents/b.mp3", null]) {
    sound.load("file:///documents/a.mp3");
    await sound.play();
    expect(heard.size).toBe(1);
    sound.load(next);
    // The fake player goes on playing when its sound is replaced, so the set is empty only if load
    // has paused the player itself.
    expect(heard.size).toBe(0);
  }
});

it("shows on the lock screen what is read, until reading aloud ends, and hears its button", async () => {
  const { audioPlayer } =
    require("../../src/device/sound/audioPlayer") as typeof import("../../src/device/sound/audioPlayer");
  const { onLockScreen } = (globalThis.expo.modules as typeof import("./native/expoModules").expoModules)
    .ExpoAudio.AudioPlayer;
  const heard: string[] = [];
  audioPlayer.registerPlaybackService(async () => {});
  audioPlayer.addEventListener("RemotePause", () => heard.push("pause"));
  audioPlayer.addEventListener("RemotePlay", () => heard.push("play"));
  audioPlayer.showToSystem({ title: "Chapter 1", artist: "A book" }, true);
  const [panel] = onLockScreen;
  // Tells the app that the panel's player is playing. This first status is no press of a button,
  // which the empty list of heard events confirms below.
  panel?.emit("playbackStatusUpdate", { playing: true });
  audioPlayer.addMediaItem({ mediaId: "1", url: "file:///documents/a.mp3" });
  await audioPlayer.play();
  // Clearing the queue between two chapters must not remove the panel, since the reading goes on.
  // The second call then updates the panel instead of adding another player.
  audioPlayer.clear();
  audioPlayer.showToSystem({ title: "Chapter 2", artist: "A book" }, true);
  expect([...onLockScreen]).toEqual([panel]);
  expect(heard).toEqual([]);
  // A status that differs from the last one stands for a press on the lock screen: false is heard
  // as "pause", and true after it as "play".
  for (const playing of [false, true]) panel?.emit("playbackStatusUpdate", { playing });
  expect(heard).toEqual(["pause", "play"]);
  audioPlayer.release();
  // With false as the second argument nothing is being read any more, so after the release the
  // call must not bring the panel back.
  audioPlayer.showToSystem({ title: "Chapter 2", artist: "A book" }, false);
  expect(onLockScreen.size).toBe(0);
});

it("pauses on Android when the headphones are gone, but only what is being read", () => {
  if (process.env.EXPO_OS !== "android") return;
  const { audioPlayer } =
    require("../../src/device/sound/audioPlayer") as typeof import("../../src/device/sound/audioPlayer");
  const { hearing } = (globalThis.expo.modules as typeof import("./native/expoModules").expoModules)
    .Headphones;
  let pauses = 0;
  audioPlayer.registerPlaybackService(async () => {});
  audioPlayer.addEventListener("RemotePause", () => {
    pauses += 1;
    // Answers the pause as the app would, by telling the system that nothing is playing. The
    // listener runs only later, so it can use item, which is declared below it.
    audioPlayer.showToSystem(item, false);
  });
  const item = { title: "Chapter 1", artist: "A book" };
  audioPlayer.showToSystem(item, true);
  // The headphones are lost twice. The first time something is being read and a pause is heard;
  // the second time the reading is paused already, so the count stays 1.
  for (const _time of ["playing", "paused"]) for (const hear of hearing) hear();
  expect(pauses).toBe(1);
  audioPlayer.release();
  // Release must also end the listening to the headphones, not only the playback.
  expect(hearing.size).toBe(0);
});

it("hears Android's volume keys until the book is left", () => {
  if (process.env.EXPO_OS !== "android") return;
  const { takeVolumeKeys } =
    require("../../src/device/sound/volume") as typeof import("../../src/device/sound/volume");
  const { hearing } = (globalThis.expo.modules as typeof import("./native/expoModules").expoModules)
    .VolumeKeys;
  const pressed: string[] = [];
  // Returns the function that gives the keys back. Until it is called, each press is passed on by
  // its name, here "down".
  const stop = takeVolumeKeys((key) => pressed.push(key));
  for (const hear of hearing) hear({ key: "down" });
  expect(pressed).toEqual(["down"]);
  stop();
  expect(hearing.size).toBe(0);
});

it("finds books in a folder that was picked on Android", async () => {
  const { files, archives } = storage();
  // The umlaut, space, brackets and number sign all need care in an address, so a step that
  // encodes them twice or not at all would miss the file.
  await files.write(files.join("file:///documents/contract", "Über [2]", "A #1.epub"), "a book");
  const { depthSearchDirSAF } =
    require("../../src/services/import/folderScan") as typeof import("../../src/services/import/folderScan");
  const [book = ""] = await depthSearchDirSAF("content://storage/tree/primary%3Adocument%2Fcontract/");
  expect(decodeURIComponent(book)).toMatch(/contract\/Über \[2\]\/A #1\.epub$/);
  const own = "file:///documents/contract/own.epub";
  await files.copy(book, own);
  const { md5 } = await files.info(own, { md5: true });
  // The size is 6, the bytes of "a book". The equal checksum shows that info and copy read the
  // content behind a content address.
  expect(await files.info(book, { md5: true })).toMatchObject({ size: 6, md5 });

  const picture = zipSync({ "1.png": new Uint8Array(100) });
  await files.write("file:///documents/contract/comic.cbz", picture);
  // The archive is written under its file address but opened under its content address, so both
  // list and extractAll have to cope with the latter.
  const comic = files.join("content://storage/tree/primary%3Adocument%2Fcontract", "comic.cbz");
  expect(await archives.list(comic)).toEqual([{ name: "1.png", size: 100 }]);
  expect(
    await archives.extractAll(comic, [{ name: "1.png", to: "file:///documents/contract/1.png" }]),
  ).toEqual(["1.png"]);
});

it("imports a file that another app opens with this one, and deletes the temporary copy", async () => {
  const { files } = storage();
  const isAndroid = process.env.EXPO_OS === "android";
  const name = "Über 100%.epub";
  const { Paths } = require("expo-file-system") as typeof import("expo-file-system");
  const inbox = "file:///documents/Inbox";
  await files.write(files.join(inbox, name), "a book");
  // Android passes on a content address without the file's name in it, iOS a file address in the
  // app's Inbox folder.
  const address = isAndroid ? givenByOther(name, "a book") : files.join(`${Paths.document.uri}Inbox`, name);
  const { importFiles } =
    require("../../src/shell/importFiles") as typeof import("../../src/shell/importFiles");
  const { useManagerStore } =
    require("../../src/stores/managerStore") as typeof import("../../src/stores/managerStore");
  // An address of the app's own provider is passed along with the book. It must yield no book, so
  // others is empty below.
  const own = "content://com.veldoreader.app.FileSystemFileProvider/expo_files/config/secret.txt";
  await importFiles([own, address]);
  const [book, ...others] = useManagerStore.getState().addBookConfigs ?? [];
  expect(others).toEqual([]);
  expect(book).toMatchObject({ bookName: name, size: 6, extension: "epub" });
  expect(await files.readText(book?.path ?? "")).toBe("a book");
  // On iOS the file in the inbox was the one passed on, so it is deleted after the import. On
  // Android the book came from elsewhere, and the file in the inbox has to stay.
  expect(await files.names(inbox)).toEqual(isAndroid ? [name] : []);
});

it("finds books on an Android phone if the user grants the permission", async () => {
  if (process.env.EXPO_OS !== "android") return;
  mkdirSync(join(globalThis.phoneFolder ?? "", "shared/Books"), { recursive: true });
  writeFileSync(join(globalThis.phoneFolder ?? "", "shared/Books/A #1.epub"), "a book");
  const { hasManageExternalStoragePermission } =
    require("../../src/device/system/permissions") as typeof import("../../src/device/system/permissions");
  const { scanStorage } =
    require("../../src/device/storage/folders") as typeof import("../../src/device/storage/folders");
  expect(await hasManageExternalStoragePermission()).toBe(true);
  const { signal } = new AbortController();
  const found = await scanStorage(["epub", "txt"], 0, signal);
  expect(found).toMatchObject([{ name: "A #1.epub", folder: "/storage/emulated/0/Books/" }]);
  // Passing the found path back to info shows that it is usable as it is, even with a space and a
  // number sign in the name.
  expect(await storage().files.info(found[0]?.path ?? "")).toMatchObject({ size: 6 });
});

it("saves a backup to the folder picked on Android, and deletes the temporary copy", async () => {
  const { files } = storage();
  const { backupToLocal } =
    require("../../src/services/backup/backupToLocal") as typeof import("../../src/services/backup/backupToLocal");
  // Creates the folder that the fake picker returns, which is the folder "picked" among the
  // documents.
  await files.write("file:///documents/picked/older.txt", "");
  expect(await backupToLocal()).toBe(true);
  const saved = (await files.list("file:///documents/picked")).map(({ name }) => name);
  const cached = (await files.list("file:///cache")).map(({ name }) => name);
  const archives = (names: string[]) => names.filter((name) => /^VeldoReader-Backup-.*\.zip$/.test(name));
  const isAndroid = process.env.EXPO_OS === "android";
  // On Android the archive ends in the picked folder and the cache is empty of archives: [1, 0].
  // On iOS no folder is picked and the archive stays in the cache: [0, 1].
  expect([archives(saved).length, archives(cached).length]).toEqual(isAndroid ? [1, 0] : [0, 1]);
});

it("reaches a server in the local network after iOS has asked for the permission", async () => {
  const { askingForNetwork } =
    require("../../src/device/network/localNetwork.native") as typeof import("../../src/device/network/localNetwork.native");
  const { DeviceError } =
    require("../../src/device/deviceError") as typeof import("../../src/device/deviceError");
  const { AppState } = require("react-native") as typeof import("react-native");
  const offline = new DeviceError({ code: "unreachable", message: "The connection appears to be offline" });
  // Fails at the first attempt and answers "here" at the second, so the result tells whether it
  // was tried again.
  const reach = jest.fn(async () => "here").mockRejectedValueOnce(offline);
  // The app counts as inactive while the system's question covers it. The listener then reports
  // "active" in a later task, after addEventListener has returned its subscription.
  Reflect.set(AppState, "currentState", "inactive");
  const answered = jest.spyOn(AppState, "addEventListener").mockImplementationOnce((_event, hear) => {
    setTimeout(() => hear("active"), 0);
    return { remove() {} } as ReturnType<typeof AppState.addEventListener>;
  });
  const reached = askingForNetwork(reach);
  // iOS tries again after the question is answered. Elsewhere there is no such question, and the
  // first error has to come through unchanged.
  if (process.env.EXPO_OS === "ios") expect(await reached).toBe("here");
  else await expect(reached).rejects.toBe(offline);
  answered.mockRestore();
});

it("falls back to another voice if the selected one is missing on this phone", async () => {
  const { speech } =
    require("../../src/device/sound/speech") as typeof import("../../src/device/sound/speech");
  const { said } = (globalThis.expo.modules as typeof import("./native/expoModules").expoModules).ExpoSpeech;
  // The fake for iOS throws on any given voice, the one for Android accepts it. In both cases the
  // text must be spoken exactly once.
  speech.speak([{ text: "Hello.", voiceId: "gone", language: "en", rate: 1, pitch: 1 }], () => {});
  expect(await speech.isSpeaking()).toBe(true);
  expect(said).toEqual(["Hello."]);
});

it("keeps settings and records when the app is killed", async () => {
  // Stands for a start of the app: the reset makes the next require build new modules, so whatever
  // they held in memory is gone and only stored data can return.
  const open = async () => {
    jest.resetModules();
    const {
      keyValue,
    }: typeof import("../../src/device/storage/keyValue") = require("../../src/device/storage/keyValue");
    const {
      Database,
    }: typeof import("../../src/device/storage/database") = require("../../src/device/storage/database");
    const database = await Database.open("words");
    database.run("CREATE TABLE words (key TEXT PRIMARY KEY, word TEXT)");
    return { keyValue, database };
  };
  const { keyValue, database } = await open();
  keyValue.setText("lang", "de");
  keyValue.setEntry("readings", "1", '{"a":1}');
  const entry = { name: "readings", key: "2", json: "2" };
  // Stores the row and the entry with key "2" in one call. The entry must then appear beside the
  // one that setEntry stored.
  await database.runSafely("INSERT INTO words VALUES ($key, $word)", { $key: "1", $word: "Größe" }, [entry]);
  // The key '1' is taken, so the primary key refuses the row. The failure must reach the caller
  // and leave the first word in place.
  await expect(database.runSafely("INSERT INTO words VALUES ('1', 'again')")).rejects.toThrow();

  const next = await open();
  expect(next.keyValue.getText("lang")).toBe("de");
  expect(next.keyValue.getEntries("readings")).toEqual({ 1: '{"a":1}', 2: "2" });
  // The row is looked up after catchUp, which has to answer true before the new database is
  // expected to hold what the last start stored.
  expect(await next.database.catchUp()).toBe(true);
  expect(next.database.all("SELECT word FROM words")).toEqual([{ word: "Größe" }]);
});
