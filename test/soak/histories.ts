// Records what the simulated users have done to each item, and checks the final state against it.

import { type Device, md5Of } from "./device";
import { coverOf, fileOf, pathsOf, type ThingKind, type ThingName, things } from "./things";
import type { World } from "./world";

interface History {
  kind: ThingName;
  key: string;
  texts: string[];
  /**
   * The item was deleted. A device that did not know this may have edited it; then it depends on the user's settings
   * whether the item stays.
   */
  wasDeleted: boolean;
  /** Like `wasDeleted`, but also true if a restore has brought the item back. */
  wasEverDeleted: boolean;
  endsDeleted: boolean;
  /**
   * A backup has restored an older text, or a list entry that another device may have moved. The final state then only
   * has to be the same on all devices.
   */
  isLoose: boolean;
  /** The book was restored on a device without its file, after the deletion may have removed all copies of the file. */
  mayLackFile: boolean;
}

export interface Findings {
  /** Errors: data was lost, or the devices differ. */
  losses: string[];
  /** The number of items whose older edit has won. This is accepted in schedules with concurrent syncs. */
  olderWins: number;
  /**
   * The number of list entries that returned after their removal. This is accepted in schedules with concurrent syncs
   * or damaged lists.
   */
  undoneRemovals: number;
  things: number;
}

/** A device's items with their journal entries. */
type State = Map<string, { kind: ThingName; key: string; text: string; entry: string }>;

export interface Backup {
  archive: Uint8Array;
  state: State;
}

/** Kinds that are listed twice are edited more often. */
const edited: readonly ThingName[] = [
  ...(["book", "note", "note", "bookmark", "position", "position"] as const),
  ...(["star", "star", "shelved", "collected", "cover"] as const),
];

export class Histories {
  private readonly all = new Map<string, History>();
  /** The time of the last restore or reset, for each kind of list. */
  private readonly revivals = new Map<ThingName, number>();

  constructor(private readonly world: World) {}

  async edit(device: Device): Promise<void> {
    const { world } = this;
    const kind = world.pick(edited) ?? "note";
    const thing: ThingKind = things[kind];
    const known = world.chance(0.7) ? world.pick([...(await thing.read(device)).keys()]) : undefined;
    const key = known ?? (thing.keys ? world.pick(thing.keys) : String(world.now()));
    if (key === undefined) return;
    if (known !== undefined && world.chance(thing.text === undefined ? 0.12 : 0.4)) {
      this.remove(device, kind, key);
      void thing.remove(device, key);
      return;
    }
    const text = thing.text ?? `${device.name} ${world.now()}`;
    this.write(kind, key, text);
    const written = thing.write(device, key, text, known === undefined);
    // A cover counts as chosen when its file is complete. Another device may choose one before that.
    if (kind === "cover") void Promise.resolve(written).then(() => this.write(kind, key, text));
  }

  async deleteShelf(device: Device): Promise<void> {
    for (const key of (await things.shelved.read(device)).keys()) this.remove(device, "shelved", key);
    device.app.ConfigService.deleteMapConfig("Vol. 1", "shelfList");
  }

  async backUp(device: Device): Promise<Backup> {
    return { archive: await this.world.until(device.backUp()), state: await stateOf(device) };
  }

  async restore(device: Device, { archive, state }: Backup): Promise<void> {
    // Waits for pending writes, because the restore replaces these as well.
    await this.world.until(device.app.afterWrites(async () => {}));
    const before = await stateOf(device);
    const journal = device.app.ConfigService.getAllSyncRecord();
    await this.world.until(device.restore(archive));
    this.noteRevival(device);
    for (const [id, { kind, key, text, entry }] of state) {
      const thing: ThingKind = things[kind];
      if (kind === "book" && !state.has(`cover ${key}`)) this.leaveCoverToBook(key);
      const known = before.get(id)?.entry ?? entryOf(journal[`${thing.journal}.${key}`]);
      // An item that the restore has not changed does not count as edited. One that this device did not know may have a
      // newer text elsewhere.
      if (isMember(kind)) this.bringBack(device, kind, key).isLoose ||= !before.has(id);
      else if (known === entry) this.bringBack(device, kind, key);
      else if (known) this.renew(device, kind, key, text);
      else Object.assign(this.bringBack(device, kind, key), { isLoose: true });
    }
    for (const [id, { kind, key }] of before) {
      if (state.has(id)) continue;
      if (isMember(kind)) this.remove(device, kind, key);
      // The item is deleted, unless another device still has it.
      else Object.assign(this.of(kind, key), { wasDeleted: true, endsDeleted: false, isLoose: true });
    }
  }

  async reset(device: Device): Promise<void> {
    await this.world.until(device.app.generateSyncRecord());
    await this.world.until(device.app.afterWrites(async () => {}));
    this.noteRevival(device);
    for (const { kind, key, text } of (await stateOf(device)).values()) this.renew(device, kind, key, text);
  }

  /** Compares the devices. `hadDamage` means that the document with the lists was stored incompletely in the cloud. */
  async judge(devices: readonly Device[], hadOverlap: boolean, hadDamage: boolean): Promise<Findings> {
    const findings: Findings = { losses: [], olderWins: 0, undoneRemovals: 0, things: this.all.size };
    const conditions = { hadOverlap, mayUndoRemovals: hadOverlap || hadDamage };
    for (const history of this.all.values()) await judge(history, devices, conditions, findings);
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
    const isAware = !history.isLoose && revivalOn(device, kind) >= (this.revivals.get(kind) ?? 0);
    const endsDeleted = isAware || !isMember(kind);
    Object.assign(history, { wasDeleted: true, wasEverDeleted: true, endsDeleted });
    // The book's own history decides whether the book still exists.
    if (kind === "book") this.leaveCoverToBook(key);
  }

  /** A book's original cover is added and deleted with the book. */
  private leaveCoverToBook(key: string): void {
    Object.assign(this.of("cover", key), { wasDeleted: true, endsDeleted: false });
  }

  /** After a restore or reset, a device that does not know of it yet may bring back removed list entries. */
  private noteRevival(device: Device): void {
    for (const kind of edited) {
      this.revivals.set(kind, Math.max(revivalOn(device, kind), this.revivals.get(kind) ?? 0));
    }
    for (const history of this.all.values()) {
      if (isMember(history.kind))
        Object.assign(history, { wasDeleted: history.wasEverDeleted, endsDeleted: false });
    }
  }

  /** The item exists again, whatever was deleted before. */
  private bringBack(device: Device, kind: ThingName, key: string): History {
    const history = this.of(kind, key);
    const mayLackFile = history.wasEverDeleted && !hasFile(device, key);
    return Object.assign(history, { wasDeleted: false, endsDeleted: false, mayLackFile });
  }

  private renew(device: Device, kind: ThingName, key: string, text: string): void {
    this.bringBack(device, kind, key);
    this.write(kind, key, text);
  }

  private of(kind: ThingName, key: string): History {
    const id = `${kind} ${key}`;
    const untouched = { wasDeleted: false, wasEverDeleted: false, endsDeleted: false };
    const nothing = { ...untouched, isLoose: false, mayLackFile: false };
    const history = this.all.get(id) ?? { kind, key, texts: [], ...nothing };
    this.all.set(id, history);
    return history;
  }
}

const revivalOn = ({ app }: Device, kind: ThingName) =>
  app.ConfigService.getAllSyncRecord()[things[kind].journal]?.revives ?? 0;

function isMember(kind: ThingName): boolean {
  const thing: ThingKind = things[kind];
  return thing.text !== undefined;
}

/**
 * Whether a cover is the user's choice. Covers that were added with their books are checked with these, and one that is
 * about to be replaced by the chosen one does not count.
 */
function isChosenCover({ app }: Device, key: string, text: string): boolean {
  const choice = app.ConfigService.getObjectConfig(key, "bookCovers", { md5: "" });
  return choice.md5 === md5Of(new TextEncoder().encode(text));
}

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

interface Conditions {
  hadOverlap: boolean;
  /**
   * Lists are synced without a record of removals. If a document with lists was overwritten or damaged, a device cannot
   * tell whether an entry was added or its removal was lost, so the entry stays.
   */
  mayUndoRemovals: boolean;
}

async function judge(
  history: History,
  devices: readonly Device[],
  { hadOverlap, mayUndoRemovals }: Conditions,
  findings: Findings,
) {
  const { kind, key, texts, wasDeleted, endsDeleted } = history;
  // The text may have been lost with a deletion, before a restore brought back an older one.
  const isLoose = history.isLoose || history.wasEverDeleted;
  const found = await Promise.all(devices.map(async (device) => (await things[kind].read(device)).get(key)));
  const lose = (what: string) =>
    findings.losses.push(`${kind} ${key} ${what}: ${JSON.stringify({ found, texts })}`);
  const absent = found.filter((text) => text === undefined).length;
  if (endsDeleted && absent === 0 && isMember(kind) && mayUndoRemovals) findings.undoneRemovals += 1;
  else if (endsDeleted && absent < devices.length) lose("was deleted and is there");
  // All devices must agree.
  if (absent > 0 && !(wasDeleted && absent === devices.length)) lose("is missing");
  if (wasDeleted || absent > 0) return;

  if (found.some((text) => text !== texts.at(-1))) {
    const isOld = found.every((text) => texts.includes(text ?? ""));
    if (isOld && hadOverlap) findings.olderWins += 1;
    else if (!isOld || !isLoose || new Set(found).size > 1) lose("lacks its last edit");
  }
  if (kind !== "book") return;
  const owners = devices.filter((device) => hasFile(device, key));
  if (owners.length < devices.length && !(owners.length === 0 && history.mayLackFile)) lose("lacks its file");
  const covers = new Set(devices.map((device) => coverOf(device, key)));
  if (covers.size > 1) lose(`has several covers: ${[...covers].join(" | ")}`);
}
