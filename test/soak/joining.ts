// Schedules in which devices fill their libraries each for itself, in part from the same files, before and after they
// meet. Copies have to become one book, and different books with the same key two. Users clean up meanwhile, but delete
// nothing that exists, so every file and every note must be in its book at the end, on all devices.

import { type Faults, memoryDrive, memoryServer, randomFaults } from "./clouds";
import { Device, md5Of } from "./device";
import type { Verdict } from "./schedule";
import { pathsOf } from "./things";
import { World } from "./world";

const ACTS = 40;
const CLEAN_ROUNDS = 4;
const files = ["Sea", "Hills", "Desert", "Forest", "River"].map((title) => title.repeat(30));
/** Earlier versions of the app could choose the same key on two devices. */
const oldKeys = ["1700000000001", "1700000000002", "1700000000003"];

const bytesOf = (text: string) => new TextEncoder().encode(text);

export async function runJoining(seed: number): Promise<Verdict> {
  const world = new World(seed);
  const faults: Faults = { fault: randomFaults(world, world.pick([0, 0.05, 0.2]) ?? 0) };
  const drive = memoryDrive(world, faults, "webdav", world.chance(0.5));
  const serverOf = seed % 3 === 0 ? memoryServer(world, faults) : undefined;
  const devices = ["a", "b", "c"].map((name) => new Device(name, world, drive.connect));
  const running = new Set<Device>();
  const met = new Set<Device>();
  const leftKeys = new Map(devices.map((device) => [device, [...oldKeys]]));
  /** The notes that were certainly written, with the text of their book's file. */
  const written = new Map<string, string>();
  const verdict: Verdict = { losses: [], hadOverlap: false, things: 0, runs: 0, failedRuns: 0, kills: 0 };

  const sync = (device: Device) =>
    device.app.syncLibrary({ drive: device.drive, server: serverOf?.(device) });

  /** As the import does: a file that is in the library already is refused. */
  async function add(device: Device, text: string): Promise<void> {
    const { app, disk } = device;
    const md5 = md5Of(bytesOf(text));
    const books = await app.BookUtil.getBookList();
    if (books.some((book) => book.md5 === md5)) return;
    const mayBeOld = !met.has(device) && world.chance(0.6);
    const key = (mayBeOld && leftKeys.get(device)?.pop()) || app.createKey();
    for (const path of Object.values(pathsOf(key))) disk.set(path, bytesOf(text));
    const book = new app.Book(key, text, "", "", md5, "", "EPUB", "", text.length, 0, "", "");
    if (await app.DatabaseService.saveRecord(book, "books")) await write(device, key, text);
  }

  async function write({ app, name }: Device, bookKey: string, text: string): Promise<void> {
    const note = new app.Note(bookKey, "", 0, "", "", "", `${name} ${world.now()}`, "", "", []);
    if (await app.DatabaseService.saveRecord(note, "notes")) written.set(note.notes, text);
  }

  async function cleanUp({ app }: Device): Promise<void> {
    if (world.chance(0.5)) return app.joinCopies();
    const invalid = await app.getInvalidBooks();
    for (const { key } of invalid) verdict.losses.push(`${key} counts as invalid`);
  }

  async function act(device: Device): Promise<void> {
    const { app } = device;
    const kind = world.random();
    if (kind < 0.3) void add(device, world.pick(files) ?? "").catch(() => {});
    else if (kind < 0.45) {
      const book = world.pick(await app.DatabaseService.getAllRecords("books"));
      if (book) void write(device, book.key, book.name).catch(() => {});
    } else if (kind < 0.55) void cleanUp(device).catch(() => {});
    else if (kind < 0.9) {
      if (running.has(device) || (running.size > 0 && seed % 2 === 0)) return;
      verdict.hadOverlap ||= running.size > 0;
      verdict.runs += 1;
      running.add(device);
      met.add(device);
      sync(device)
        .catch(() => verdict.failedRuns++)
        .finally(() => running.delete(device));
    } else {
      verdict.kills += 1;
      running.delete(device);
      await device.boot();
    }
  }

  try {
    for (const device of devices) {
      await device.boot();
      device.app.ConfigService.setItem("defaultSyncOption", device.drive.type);
      device.app.ConfigService.setReaderConfig("autoOffline", "yes");
    }
    for (let at = 0; at < ACTS; at++) {
      const device = world.pick(devices);
      if (device) await act(device);
      let steps = 1 + world.random() ** 2 * 70;
      while (steps-- > 0 && (await world.step()));
      await world.settle();
    }
    await world.finish(Promise.resolve());
    faults.fault = () => undefined;
    for (let round = 0; round < CLEAN_ROUNDS; round++)
      for (const device of devices) await world.finish(sync(device));
    for (const device of devices) {
      await device.boot();
      verdict.losses.push(...(await lossesOn(device, written)));
    }
    return { ...verdict, things: written.size };
  } finally {
    for (const device of devices) device.kill();
  }
}

async function lossesOn({ app, disk, name }: Device, written: ReadonlyMap<string, string>) {
  const losses: string[] = [];
  const books = await app.DatabaseService.getAllRecords("books");
  const titles = new Map(books.map((book) => [book.key, book.name]));
  if (new Set(titles.values()).size < books.length) losses.push(`${name} has copies: ${[...titles.keys()]}`);
  for (const [key, title] of titles) {
    const text = new TextDecoder().decode(disk.get(pathsOf(key).book));
    if (text !== title)
      losses.push(`${name} has for ${title.slice(0, 9)} ${key} the file ${text.slice(0, 9)}`);
  }
  const notes = new Map((await app.DatabaseService.getAllRecords("notes")).map((note) => [note.notes, note]));
  for (const [text, title] of written) {
    const place = titles.get(notes.get(text)?.bookKey ?? "");
    if (place !== title)
      losses.push(`${name} has the note ${text} of ${title.slice(0, 9)} in ${place?.slice(0, 9)}`);
  }
  return losses;
}
