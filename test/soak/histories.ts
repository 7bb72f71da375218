// What simulated users did to each thing, and what must be left of it in the end.

import { type Device, md5Of } from "./device";
import { coverOf, fileOf, pathsOf, type ThingKind, type ThingName, things } from "./things";
import type { World } from "./world";

interface History {
  kind: ThingName;
  key: string;
  texts: string[];
  /** Whether an edit beats a deletion that it did not know of is the user's choice. */
  wasDeleted: boolean;
  /** Also before a restore brought it back. */
  wasEverDeleted: boolean;
  endsDeleted: boolean;
  /**
   * A backup has brought an older text, or a place in a list that another device may have filled, too: what is left only
   * has to be the same on all devices.
   */
  isLoose: boolean;
  /** A device without the book's file has brought the book back after its deletion, which may have taken every copy. */
  mayLackFile: boolean;
}

export interface Findings {
  /** What must never happen. */
  losses: string[];
  /** Things of which an older edit has won, in a schedule whose runs overlapped. */
  olderWins: number;
  /** Entries of lists that have come back, in a schedule whose runs overlapped or where the lists were damaged. */
  undoneRemovals: number;
  things: number;
}

/** What a device holds, with the journal entries of it. */
type State = Map<string, { kind: ThingName; key: string; text: string; entry: string }>;

export interface Backup {
  archive: Uint8Array;
  state: State;
}

/** Two of a kind are more likely. */
const edited: readonly ThingName[] = [
  ...(["book", "note", "note", "bookmark", "position", "position"] as const),
  ...(["star", "star", "shelved", "collected", "cover"] as const),
];

export class Histories {
  private readonly all = new Map<string, History>();
  /** When a restore or a reset has last put each list in place. */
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
    // A cover is chosen when its file is complete, and another device's may come before that.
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
    // What was written a moment ago gives way, too.
    await this.world.until(device.app.afterWrites(async () => {}));
    const before = await stateOf(device);
    const journal = device.app.ConfigService.getAllSyncRecord();
    await this.world.until(device.restore(archive));
    this.noteRevival(device);
    for (const [id, { kind, key, text, entry }] of state) {
      const thing: ThingKind = things[kind];
      if (kind === "book" && !state.has(`cover ${key}`)) this.leaveCoverToBook(key);
      const known = before.get(id)?.entry ?? entryOf(journal[`${thing.journal}.${key}`]);
      // What the restore has not changed here is no edit, and what this device never knew may have a newer text.
      if (isMember(kind)) this.bringBack(device, kind, key).isLoose ||= !before.has(id);
      else if (known === entry) this.bringBack(device, kind, key);
      else if (known) this.renew(device, kind, key, text);
      else Object.assign(this.bringBack(device, kind, key), { isLoose: true });
    }
    for (const [id, { kind, key }] of before) {
      if (state.has(id)) continue;
      if (isMember(kind)) this.remove(device, kind, key);
      // It is gone, unless another device has it still.
      else Object.assign(this.of(kind, key), { wasDeleted: true, endsDeleted: false, isLoose: true });
    }
  }

  async reset(device: Device): Promise<void> {
    await this.world.until(device.app.generateSyncRecord());
    await this.world.until(device.app.afterWrites(async () => {}));
    this.noteRevival(device);
    for (const { kind, key, text } of (await stateOf(device)).values()) this.renew(device, kind, key, text);
  }

  /** `hadDamage`: a document with the lists was cut in the cloud. */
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
    // Whether the book stays is told by its own history.
    if (kind === "book") this.leaveCoverToBook(key);
  }

  /** With a book comes and goes the cover that it has brought along. */
  private leaveCoverToBook(key: string): void {
    Object.assign(this.of("cover", key), { wasDeleted: true, endsDeleted: false });
  }

  /** Who does not know of it may find again in a list what was removed there. */
  private noteRevival(device: Device): void {
    for (const kind of edited) {
      this.revivals.set(kind, Math.max(revivalOn(device, kind), this.revivals.get(kind) ?? 0));
    }
    for (const history of this.all.values()) {
      if (isMember(history.kind))
        Object.assign(history, { wasDeleted: history.wasEverDeleted, endsDeleted: false });
    }
  }

  /** It stays, whatever was deleted before. */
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

/** The covers that books came with are judged with the books. One that is still to give way to the choice is no state. */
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
   * Lists travel without their deletions. When a document with them was overwritten or cut, a device may meet a list
   * that has an entry and no state by which to tell whether that was removed or added. It must stay then.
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
  // A deletion may have taken a text with it, before a restore brought back an older one.
  const isLoose = history.isLoose || history.wasEverDeleted;
  const found = await Promise.all(devices.map(async (device) => (await things[kind].read(device)).get(key)));
  const lose = (what: string) =>
    findings.losses.push(`${kind} ${key} ${what}: ${JSON.stringify({ found, texts })}`);
  const absent = found.filter((text) => text === undefined).length;
  if (endsDeleted && absent === 0 && isMember(kind) && mayUndoRemovals) findings.undoneRemovals += 1;
  else if (endsDeleted && absent < devices.length) lose("was deleted and is there");
  // All must agree.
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
