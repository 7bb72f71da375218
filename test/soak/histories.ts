// Records what the simulated users did to each thing, and judges what is left of it at the end.

import { type Device, md5Of } from "./device";
import {
  coverOf,
  fileOf,
  pathsOf,
  readFor,
  secondsOfDay,
  secondsRead,
  type ThingKind,
  type ThingName,
  things,
} from "./things";
import type { World } from "./world";

interface History {
  kind: ThingName;
  key: string;
  texts: string[];
  /** Texts that a device has changed or deleted knowingly. No clock may bring them back. */
  replaced: Set<string>;
  /** It may be gone or not: a setting decides whether an edit wins over a deletion that it did not know of. */
  wasDeleted: boolean;
  /** Like `wasDeleted`, but also true if a restore has brought the item back. */
  wasEverDeleted: boolean;
  endsDeleted: boolean;
  /**
   * A backup has brought an older text, or a place in a list that another device may have filled, too: what is left
   * only has to be the same on all devices.
   */
  isLoose: boolean;
  /** The book was restored without its file, after a deletion that may have deleted every copy. */
  mayLackFile: boolean;
  /** When it was last created again, as its journal entry says. Devices that do not know of that cannot delete it. */
  revival: number;
  /** The devices that have changed it. */
  writers: Set<Device>;
}

export interface Findings {
  /** Errors: data was lost, or the devices differ. */
  losses: string[];
  things: number;
}

/** A device's items with their journal entries. */
type State = Map<string, { kind: ThingName; key: string; text: string; entry: string }>;

export interface Backup {
  archive: Uint8Array;
  state: State;
  /** What had been read and not been sent yet. */
  unsent: ReadonlyMap<string, number>;
}

/** Things that are listed twice are edited more often. */
const edited: readonly ThingName[] = [
  ...(["book", "note", "note", "bookmark", "position", "position"] as const),
  ...(["star", "star", "shelved", "collected", "cover"] as const),
];

export class Histories {
  private readonly all = new Map<string, History>();
  /** The seconds that were read in each book, and those of them that a restore may have removed or doubled. */
  private readonly reading = new Map<string, { seconds: number; mayLack: number; mayDouble: number }>();
  private readonly unsent = new Map<Device, Map<string, number>>();
  private readonly restored = new Set<Device>();
  /** The cover that each device has picked last for each book. */
  private readonly picked = new Map<string, string>();
  /** The time of the last restore or reset, for each list. */
  private readonly revivals = new Map<ThingName, number>();

  constructor(
    private readonly world: World,
    /** False if the times of changes on different devices do not tell which came first. */
    private readonly areClocksRight: boolean,
    /** Whether devices may sync at the same time. */
    private readonly mayOverlap: boolean,
  ) {}

  read(device: Device): void {
    const book = this.world.pick(["1", "2"]) ?? "";
    const seconds = 1 + Math.floor(this.world.random() * 100);
    const known = this.readingOf(book);
    known.seconds += seconds;
    // Until the next sync, a restored total is only compared with the others.
    if (this.restored.has(device)) known.mayLack += seconds;
    const unsent = this.unsent.get(device) ?? new Map<string, number>();
    this.unsent.set(device, unsent.set(book, (unsent.get(book) ?? 0) + seconds));
    readFor(device, book, seconds);
  }

  /** To be called when a sync has sent all that was done on a device. */
  noteSent(device: Device): void {
    this.unsent.delete(device);
    this.restored.delete(device);
  }

  private readingOf(book: string) {
    const reading = this.reading.get(book) ?? { seconds: 0, mayLack: 0, mayDouble: 0 };
    this.reading.set(book, reading);
    return reading;
  }

  async edit(device: Device): Promise<void> {
    const { world } = this;
    if (world.chance(0.15)) return this.read(device);
    const kind = world.pick(edited) ?? "note";
    const thing: ThingKind = things[kind];
    const present = await thing.read(device);
    const known = world.chance(0.7) ? world.pick([...present.keys()]) : undefined;
    const key = known ?? (thing.keys ? world.pick(thing.keys) : String(world.now()));
    if (key === undefined) return;
    const before = present.get(key);
    const { replaced, revival, writers } = this.of(kind, key);
    // With an older entry, this device has not heard of the last change, even if it has got its text from another run.
    const heard = timeOn(device, kind, key) + 0.01;
    const knowsAll = [...writers].every((writer) => timeOn(writer, kind, key) <= heard);
    const isKnown = before !== undefined && knowsAll && revivalOn(device, kind, key) >= revival;
    writers.add(device);
    if (isKnown && kind !== "cover") replaced.add(before);
    // A cover can arrive before the news that it was chosen.
    const isChosen = isKnown && kind === "cover" && isChosenCover(device, key, before);
    if (known !== undefined && world.chance(thing.text === undefined ? 0.12 : 0.4)) {
      this.remove(device, kind, key);
      void thing.remove(device, key);
      return;
    }
    // A device with a slow clock, or one that syncs at the same time, may upload a picture whose choice does not count.
    // Others notice that by its size.
    const mayMislead = kind === "cover" && (this.mayOverlap || !this.areClocksRight);
    const filling = mayMislead ? ".".repeat(world.random() * 5000) : "";
    const text = thing.text ?? `${device.name} ${world.now()}${filling}`;
    if (kind !== "cover") {
      this.write(kind, key, text);
      void thing.write(device, key, text, known === undefined);
      const history = this.of(kind, key);
      history.revival = Math.max(history.revival, revivalOn(device, kind, key));
      return;
    }
    // If the app is killed before the cover is saved, either of the two may remain.
    const history = Object.assign(this.of(kind, key), { isLoose: true, endsDeleted: false });
    history.texts.unshift(text, coverOf(device, key) ?? "");
    const place = `${device.name} ${key}`;
    this.picked.set(place, text);
    void Promise.resolve(thing.write(device, key, text, false)).then(() => {
      if (isChosen) replaced.add(before);
      // A cover that was picked while another was being saved can be saved before that one. Then either may remain, too.
      if (this.picked.get(place) === text) this.write(kind, key, text);
      else history.isLoose = true;
    });
  }

  async deleteShelf(device: Device): Promise<void> {
    for (const key of (await things.shelved.read(device)).keys()) this.remove(device, "shelved", key);
    device.app.ConfigService.deleteMapConfig("Vol. 1", "shelfList");
  }

  async backUp(device: Device): Promise<Backup> {
    // Another run may have overwritten what was sent.
    const unsent = this.mayOverlap
      ? new Map([...this.reading.keys()].map((book) => [book, secondsRead(device, book)]))
      : new Map(this.unsent.get(device));
    return { archive: await this.world.until(device.backUp()), state: await stateOf(device), unsent };
  }

  async restore(device: Device, { archive, state, unsent }: Backup): Promise<void> {
    // Wait for what was written a moment ago, so that the restore replaces it too.
    await this.world.until(device.app.afterWrites(async () => {}));
    const before = await stateOf(device);
    const journal = device.app.ConfigService.getAllSyncRecord();
    await this.world.until(device.restore(archive));
    // This device may have had the only copy, if others have overwritten what it had sent.
    for (const reading of this.reading.values()) reading.mayLack = reading.seconds;
    // The device that has made the backup may send it, too.
    for (const [book, seconds] of unsent) this.readingOf(book).mayDouble += seconds;
    this.restored.add(device);
    this.noteRevival(device);
    for (const [id, { kind, key, text, entry }] of state) {
      const thing: ThingKind = things[kind];
      if (kind === "book" && !state.has(`cover ${key}`)) this.leaveCoverToBook(key);
      const known = before.get(id)?.entry ?? entryOf(journal[`${thing.journal}.${key}`]);
      // Only what the restore has changed here counts as an edit. What this device did not know may have a newer text.
      if (isMember(kind)) this.bringBack(device, kind, key).isLoose ||= !before.has(id);
      else if (known === entry) this.bringBack(device, kind, key);
      else if (known) this.renew(device, kind, key, text);
      else Object.assign(this.bringBack(device, kind, key), { isLoose: true });
    }
    for (const [id, { kind, key }] of before) {
      if (state.has(id)) continue;
      // A cover that was deleted here, and nowhere else yet, comes back with the other devices' book.
      if (kind === "book") this.leaveCoverToBook(key);
      if (isMember(kind)) this.remove(device, kind, key);
      // It is gone, unless another device still has it.
      else Object.assign(this.of(kind, key), { wasDeleted: true, endsDeleted: false, isLoose: true });
    }
  }

  async reset(device: Device): Promise<void> {
    await this.world.until(device.app.generateSyncRecord());
    await this.world.until(device.app.afterWrites(async () => {}));
    this.noteRevival(device);
    for (const { kind, key, text } of (await stateOf(device)).values()) this.renew(device, kind, key, text);
    for (const key of (await things.book.read(device)).keys())
      if (isCoverDeleted(device, key)) this.remove(device, "cover", key);
  }

  async judge(devices: readonly Device[]): Promise<Findings> {
    const findings: Findings = { losses: [], things: this.all.size };
    for (const history of this.all.values()) await judge(history, devices, findings, this.areClocksRight);
    for (const [book, { seconds, mayLack, mayDouble }] of this.reading) {
      const found = devices.flatMap((device) => [secondsRead(device, book), secondsOfDay(device, book)]);
      const isRight = found.every((each) => each <= seconds + mayDouble && each >= seconds - mayLack);
      if (!isRight) findings.losses.push(`${seconds} s were read in book ${book}: ${found.join(" | ")}`);
    }
    for (const kind of ["star", "shelved", "collected"] as const) {
      const lists = await Promise.all(
        devices.map(async (device) => [...(await things[kind].read(device)).keys()].join()),
      );
      if (new Set(lists).size > 1) findings.losses.push(`${kind}: the devices differ: ${lists.join(" | ")}`);
    }
    return findings;
  }

  private write(kind: ThingName, key: string, text: string): void {
    const history = this.of(kind, key);
    history.texts.push(text);
    Object.assign(history, { endsDeleted: false, isLoose: history.isLoose && isMember(kind) });
  }

  private remove(device: Device, kind: ThingName, key: string): void {
    const history = this.of(kind, key);
    const endsDeleted = isMember(kind)
      ? !history.isLoose && revivalOn(device, kind) >= (this.revivals.get(kind) ?? 0)
      : revivalOn(device, kind, key) >= history.revival;
    Object.assign(history, { wasDeleted: true, wasEverDeleted: true, endsDeleted });
    // The cover's fate depends on the book, which has its own history.
    if (kind === "book") this.leaveCoverToBook(key);
  }

  /** The cover that came with a book is deleted and restored together with it. */
  private leaveCoverToBook(key: string): void {
    Object.assign(this.of("cover", key), { wasDeleted: true, endsDeleted: false });
  }

  /** Devices that have not heard of a restore or reset cannot remove what it has put into a list. */
  private noteRevival(device: Device): void {
    for (const kind of edited) {
      this.revivals.set(kind, Math.max(revivalOn(device, kind), this.revivals.get(kind) ?? 0));
    }
    for (const history of this.all.values()) {
      if (isMember(history.kind))
        Object.assign(history, { wasDeleted: history.wasEverDeleted, endsDeleted: false });
    }
  }

  /** After a restore or reset it must exist, whatever was deleted before. */
  private bringBack(device: Device, kind: ThingName, key: string): History {
    const history = this.of(kind, key);
    const mayLackFile = history.wasEverDeleted && !hasFile(device, key);
    const own = revivalOn(device, kind, key);
    const revival = Math.max(history.revival, own);
    // Of two restores or resets that did not know of each other, that of the faster clock counts.
    const isLate = own < history.revival || revivalOn(device, kind) < (this.revivals.get(kind) ?? 0);
    const wasDeleted = isLate && history.wasEverDeleted;
    return Object.assign(history, { wasDeleted, endsDeleted: false, mayLackFile, revival });
  }

  private renew(device: Device, kind: ThingName, key: string, text: string): void {
    const { texts, replaced, writers } = this.bringBack(device, kind, key);
    replaced.delete(text);
    // Another device can have saved a cover while this one was still at work.
    const isOlder = [...writers].some((writer) => timeOn(writer, kind, key) > timeOn(device, kind, key));
    writers.add(device);
    if (isOlder) texts.unshift(text);
    else this.write(kind, key, text);
  }

  private of(kind: ThingName, key: string): History {
    const id = `${kind} ${key}`;
    const untouched = { wasDeleted: false, wasEverDeleted: false, endsDeleted: false };
    const nothing = { ...untouched, isLoose: false, mayLackFile: false, revival: 0 };
    const nobody = { replaced: new Set<string>(), writers: new Set<Device>() };
    const history = this.all.get(id) ?? { kind, key, texts: [], ...nobody, ...nothing };
    this.all.set(id, history);
    return history;
  }
}

/** A list's members have no entries of their own. */
const revivalOn = ({ app }: Device, kind: ThingName, key?: string) =>
  app.ConfigService.getAllSyncRecord()[[things[kind].journal, key ?? []].flat().join(".")]?.revives ?? 0;

const timeOn = ({ app }: Device, kind: ThingName, key: string) =>
  app.ConfigService.getAllSyncRecord()[`${things[kind].journal}.${key}`]?.time ?? 0;

function isMember(kind: ThingName): boolean {
  const thing: ThingKind = things[kind];
  return thing.text !== undefined;
}

/** Covers that came with a book are judged with the book, and covers that the next sync will replace not at all. */
function isChosenCover({ app }: Device, key: string, text: string): boolean {
  const choice = app.ConfigService.getObjectConfig(key, "bookCovers", { md5: "" });
  return choice.md5 === md5Of(new TextEncoder().encode(text));
}

const isCoverDeleted = ({ app }: Device, key: string) =>
  app.ConfigService.getObjectConfig(key, "bookCovers", { name: key }).name === "";

const hasFile = ({ disk }: Device, key: string) =>
  Buffer.from(disk.get(pathsOf(key).book) ?? []).equals(fileOf(key));

async function stateOf(device: Device): Promise<State> {
  const journal = device.app.ConfigService.getAllSyncRecord();
  const state: State = new Map();
  for (const kind of new Set(edited)) {
    const thing: ThingKind = things[kind];
    for (const [key, text] of await thing.read(device)) {
      const entry = entryOf(journal[`${thing.journal}.${key}`]);
      if (kind !== "cover" || isChosenCover(device, key, text))
        state.set(`${kind} ${key}`, { kind, key, text, entry });
    }
  }
  return state;
}

const entryOf = (entry: { operation: string; time: number } | undefined) =>
  entry ? `${entry.operation} ${entry.time}` : "";

async function judge(
  history: History,
  devices: readonly Device[],
  findings: Findings,
  areClocksRight: boolean,
): Promise<void> {
  const { kind, key, texts, replaced, wasDeleted } = history;
  // A deletion may have deleted the last text, before a restore brought back an older one.
  const mayBeOld = history.isLoose || history.wasEverDeleted;
  const isLoose = mayBeOld || !areClocksRight;
  const endsDeleted = history.endsDeleted && (areClocksRight || isMember(kind));
  const found = await Promise.all(devices.map(async (device) => (await things[kind].read(device)).get(key)));
  const lose = (what: string) =>
    findings.losses.push(`${kind} ${key} ${what}: ${JSON.stringify({ found, texts })}`);
  const absent = found.filter((text) => text === undefined).length;
  if (endsDeleted && absent < devices.length) lose("was deleted and is there");
  // It is either on all devices or on none.
  if (absent > 0 && !(wasDeleted && absent === devices.length)) lose("is missing");
  if (wasDeleted || absent > 0) return;

  if (found.some((text) => text !== texts.at(-1))) {
    const isOld = found.every((text) => texts.includes(text ?? ""));
    if (!isOld || !isLoose || new Set(found).size > 1) lose("lacks its last edit");
    else if (!mayBeOld && found.some((text) => replaced.has(text ?? "")))
      lose("has a text that was replaced");
  }
  if (kind !== "book") return;
  const owners = devices.filter((device) => hasFile(device, key));
  if (owners.length < devices.length && !(owners.length === 0 && history.mayLackFile)) lose("lacks its file");
  const covers = new Set(devices.map((device) => coverOf(device, key)));
  if (covers.size > 1) lose(`has several covers: ${[...covers].join(" | ")}`);
}
