// Schedules in which devices fill their libraries each for itself, in part from the same files, before and after they
// meet. Copies have to become one book, and different books with the same key two. Users clean up meanwhile, but delete
// nothing that exists, so every file and every note must be in its book at the end, on all devices. Most also pick and
// delete covers and correct details, on any copy: of each the last counts.

import { type Faults, memoryDrive, memoryServer, randomFaults } from "./clouds";
import { Device, md5Of } from "./device";
import type { Verdict } from "./schedule";
import { coverOf, pathsOf, things } from "./things";
import { World } from "./world";

const ACTS = 40;
const CLEAN_ROUNDS = 4;
const files = ["Sea", "Hills", "Desert", "Forest", "River"].map((title) => title.repeat(30));
/** Earlier versions of the app could choose the same key on two devices. */
const oldKeys = ["1700000000001", "1700000000002", "1700000000003"];

const bytesOf = (text: string) => new TextEncoder().encode(text);

/** What users have chosen for a book, on any of its copies. An empty text is a deleted cover. */
interface Choices {
  /** With the times at which their devices have noted them. */
  made: { text: string; time: number }[];
  /** Those that may have been cut off. */
  begun: Set<string>;
}

/** By the kind of choice and the text of the book's file. */
type AllChoices = Map<string, Choices>;

export async function runJoining(seed: number, hasChoices = true): Promise<Verdict> {
  const world = new World(seed);
  const faults: Faults = { fault: randomFaults(world, world.pick([0, 0.05, 0.2]) ?? 0) };
  const isCareless = world.chance(0.5);
  const drive = memoryDrive(world, faults, "webdav", isCareless);
  const serverOf = seed % 3 === 0 ? memoryServer(world, faults) : undefined;
  const devices = ["a", "b", "c"].map((name) => new Device(name, world, drive.connect));
  const running = new Set<Device>();
  const met = new Set<Device>();
  /** Devices whose last sync succeeded, and that have done nothing since it began. */
  const synced = new Set<Device>();
  const busy = new Set<Device>();
  // If nothing can damage or overwrite what a sync has uploaded, the cloud alone must be enough.
  const mayOverlap = hasChoices ? world.chance(0.5) : seed % 2 === 1;
  const mayReplace = hasChoices && !mayOverlap && !isCareless;
  const leftKeys = new Map(devices.map((device) => [device, [...oldKeys]]));
  /** The notes that were certainly written, with the text of their book's file. */
  const written = new Map<string, string>();
  const chosen: AllChoices = new Map();
  /** The texts of the books that have had each key. */
  const bearers = new Map<string, Set<string>>();
  const verdict: Verdict = { losses: [], hadOverlap: false, things: 0, runs: 0, failedRuns: 0, kills: 0 };

  const sync = (device: Device) =>
    device.app.syncLibrary({ drive: device.drive, server: serverOf?.(device) });

  /** As the import does: a file that is in the library already is refused. */
  async function add(device: Device, text: string): Promise<void> {
    const { app, disk } = device;
    const md5 = md5Of(bytesOf(text));
    const books = await app.BookUtil.getBookList();
    if (books.some((book) => book.md5 === md5)) return;
    const mayBeOld = !met.has(device) && world.chance(hasChoices ? 0.2 : 0.6);
    const key = (mayBeOld && leftKeys.get(device)?.pop()) || app.createKey();
    for (const path of Object.values(pathsOf(key))) disk.set(path, bytesOf(text));
    bearers.set(key, (bearers.get(key) ?? new Set()).add(text));
    const book = new app.Book(key, text, "", "", md5, "", "EPUB", "", text.length, 0, "", "");
    if (await app.DatabaseService.saveRecord(book, "books")) await write(device, key, text);
  }

  async function write({ app, name }: Device, bookKey: string, text: string): Promise<void> {
    const note = new app.Note(bookKey, "", 0, "", "", "", `${name} ${world.now()}`, "", "", []);
    if (await app.DatabaseService.saveRecord(note, "notes")) written.set(note.notes, text);
  }

  /** Picks or deletes a book's cover, or corrects its author. */
  async function choose(device: Device): Promise<void> {
    const { app, name } = device;
    const book = world.pick(await app.DatabaseService.getAllRecords("books"));
    if (!book) return;
    const kind = world.pick(["cover", "author"] as const) ?? "cover";
    // Pictures differ in size. By that, devices notice when the drive has one whose choice does not count.
    const filling = kind === "cover" ? ".".repeat(world.random() * 5000) : "";
    const text = kind === "cover" && world.chance(0.2) ? "" : `${kind} by ${name} ${world.now()}${filling}`;
    const place = `${kind} of ${book.name}`;
    const choices = chosen.get(place) ?? { made: [], begun: new Set() };
    chosen.set(place, choices);
    choices.begun.add(text);
    if (kind === "author") await app.DatabaseService.updateRecord({ ...book, author: text }, "books");
    else await (text ? things.cover.write(device, book.key, text) : things.cover.remove(device, book.key));
    // The copy may have gone into its book while it was edited. Then the app's form edits that one.
    if (kind === "author" && !(await app.DatabaseService.getRecord(book.key, "books"))) return;
    const journalKey = `${things[kind === "cover" ? "cover" : "book"].journal}.${book.key}`;
    choices.begun.delete(text);
    choices.made.push({ text, time: app.ConfigService.getAllSyncRecord()[journalKey]?.time ?? 0 });
  }

  async function cleanUp({ app }: Device): Promise<void> {
    if (world.chance(0.5)) return app.joinCopies();
    const invalid = await app.getInvalidBooks();
    for (const { key } of invalid) verdict.losses.push(`${key} counts as invalid`);
  }

  const touch = (device: Device) => {
    busy.add(device);
    synced.delete(device);
  };

  /** Lets the user's work go on beside everything else. */
  const begin = (device: Device, work: Promise<unknown>) =>
    void work.catch(() => {}).finally(() => touch(device));

  async function act(device: Device): Promise<void> {
    const { app } = device;
    touch(device);
    if (hasChoices && world.chance(0.2)) return begin(device, choose(device));
    const kind = world.random();
    if (kind < 0.3) begin(device, add(device, world.pick(files) ?? ""));
    else if (kind < 0.45) {
      const book = world.pick(await app.DatabaseService.getAllRecords("books"));
      if (book) begin(device, write(device, book.key, book.name));
    } else if (kind < 0.55) begin(device, cleanUp(device));
    else if (kind < 0.9) {
      if (running.has(device) || (running.size > 0 && !mayOverlap)) return;
      verdict.hadOverlap ||= running.size > 0;
      verdict.runs += 1;
      running.add(device);
      met.add(device);
      busy.delete(device);
      sync(device)
        .then(() => busy.has(device) || synced.add(device))
        .catch(() => verdict.failedRuns++)
        .finally(() => running.delete(device));
    } else {
      verdict.kills += 1;
      running.delete(device);
      await device.boot();
    }
  }

  async function start(device: Device): Promise<void> {
    await device.boot();
    device.app.ConfigService.setItem("defaultSyncOption", device.drive.type);
    device.app.ConfigService.setReaderConfig("autoOffline", "yes");
  }

  /** The device is lost with all its data, and a new one takes its place. */
  async function replace(old: Device): Promise<void> {
    old.kill();
    const device = new Device(`${old.name}+`, world, drive.connect);
    devices[devices.indexOf(old)] = device;
    await start(device);
  }

  try {
    for (const device of devices) await start(device);
    for (let at = 0; at < ACTS; at++) {
      const device = world.pick(devices);
      if (device && mayReplace && synced.has(device) && world.chance(0.3)) await replace(device);
      else if (device) await act(device);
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
      // Until two books with one key meet, nobody can tell whose choices are whose.
      const mixed = new Set([...bearers.values()].flatMap((texts) => (texts.size > 1 ? [...texts] : [])));
      if (hasChoices) verdict.losses.push(...(await wrongChoicesOn(device, chosen, mixed)));
    }
    return { ...verdict, things: written.size + chosen.size };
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

async function wrongChoicesOn(device: Device, chosen: AllChoices, mixed: ReadonlySet<string>) {
  const losses: string[] = [];
  for (const { key, name, author } of await device.app.DatabaseService.getAllRecords("books")) {
    if (mixed.has(name)) continue;
    for (const [kind, found, original] of [
      ["cover", coverOf(device, key) ?? "", name],
      ["author", author, ""],
    ] as const) {
      const { made, begun } = chosen.get(`${kind} of ${name}`) ?? { made: [], begun: new Set() };
      const last = made.toSorted((one, other) => one.time - other.time).at(-1)?.text ?? original;
      if (found !== last && !begun.has(found))
        losses.push(
          `${device.name} has for ${name.slice(0, 9)} ${key} the ${kind} "${found.slice(0, 30)}", not "${last.slice(0, 30)}"`,
        );
    }
  }
  return losses;
}
