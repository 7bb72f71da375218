// The part of a sync that merges lists, shelves and collections by their contents. The journal only tells which side is
// newer and what was deleted. Other apps, which take the newer list as a whole, can read the result too.

import type { SyncRecord } from "../settings/configService";
import { inSlices } from "../util/inSlices";
import { parseJson } from "../util/json";
import { timeOfStamp } from "./compareJournals";
import {
  addressOf,
  ConfigDocument,
  type ItemName,
  isMerged,
  journalKeyOf,
  mergedItems,
  mergedLists,
  type SettingAddress,
  TRASH,
} from "./configDocument";
import { fieldsOf, isLiving, type Journal } from "./journal";
import {
  baseFrom,
  basesIn,
  documentOf,
  type ListBase,
  originOf,
  stampsOf,
  textOfBases,
  withBase,
} from "./listBases";
import { type ListOrigins, type Origin, originsIn, type Stamps, textOfOrigins, UNKNOWN } from "./listOrigins";
import { idsIn, mergeSetting, type Side } from "./mergeLists";
import { isReadingTime, mergeReadingTime } from "./readingShares";
import type { SyncStorage } from "./syncPorts";

export class ListExchange {
  /** The journal entries of all merged lists. */
  readonly entries: Journal = new Map();
  /** Whether a list has changed here. */
  hasNews = false;
  private bases: readonly ListBase[] = [];
  private origins: ListOrigins = new Map();
  /** The syncs whose changes the cloud's document contains. */
  private stamps: Stamps;

  constructor(
    private readonly storage: SyncStorage,
    private readonly own: Journal,
    private readonly theirs: Journal,
    /** The run that wrote their journal. */
    private readonly theirRun: string | undefined,
  ) {
    this.stamps = stampsIn(theirs);
  }

  /** `rescued` books leave the trash, whoever has moved them there. */
  async take(document: ConfigDocument, rescued: ReadonlySet<string>): Promise<void> {
    const bases = basesIn(await this.storage.readMemory("syncedLists"));
    this.bases = bases;
    const known = originsIn(await this.storage.readMemory("listOrigins"), () => []);
    this.origins = new Map(known);
    const come = originsIn(document.textOf("listOrigins"), (key) => idsAt(document, key));
    const ownStamps = stampsIn(this.own);
    const stamps = stampsOf(document);
    // A damaged document has none. Then the journal's are used, and its deletions.
    const isWhole = Object.keys(stamps).length > 0;
    if (isWhole) this.stamps = stamps;
    const found = originOf(bases, this.stamps);
    const origin = found && documentOf(found);

    const addresses = [document, origin].flatMap((each) => each?.addresses(mergedItems) ?? []);
    const keys = new Set(addresses.map(journalKeyOf));
    const listJournal = await document.listJournal();
    const journal = listJournal ?? this.theirs;
    // Older versions list no totals here, only in the cloud's journal. That of another run tells nothing of this value.
    const isOneRun = !listJournal || document.textOf("run") === this.theirRun;
    const entryOfOlder = listJournal && knowsNoShares(listJournal) ? UNDATED : undefined;
    await inSlices(journal.keys(), (key) => isMerged(addressOf(key)) && keys.add(key));
    // What was read here gets this device's name before it is sent.
    await inSlices(this.own.keys(), (key) => isReadingTime(addressOf(key)) && keys.add(key));
    await inSlices(keys, (journalKey) => {
      const address = addressOf(journalKey);
      if (!address) return;
      if (isReadingTime(address)) {
        const value = document.valueAt(address);
        const unlisted = isOneRun ? entryOfTotal(value, this.theirs.get(journalKey)) : entryOfOlder;
        return this.takeReadingTime(address, value, listJournal?.get(journalKey) ?? unlisted);
      }
      const cloud = {
        value: document.valueAt(address),
        entry: journal.get(journalKey),
        // An update of the app has no origins yet: until the first upload, only the common older state counts.
        origins: known.size > 0 ? come.get(journalKey) : undefined,
        stamps: this.stamps,
      };
      const isDeletion = !!cloud.entry && !isLiving(cloud.entry);
      // Shelves and collections can be deleted; other lists can only be empty.
      const base = origin?.valueAt(address);
      const wasThere = isWhole && address.kind !== "listConfig" && base !== undefined;
      if (cloud.value === undefined && !isDeletion && !wasThere) return;
      this.change(address, (now) => {
        const ours = { ...now, origins: known.get(journalKey), stamps: ownStamps };
        const isLost = ours.value === undefined && (!ours.entry || isLiving(ours.entry));
        const value = isLost ? cloud.value : mergeSetting(base, ours, cloud);
        this.hasNews ||= !isSame(value, ours.value);
        const ids = idsIn(value);
        // What is new on this device has no origin yet. It gets one with the upload.
        const unknown = new Map(idsIn(cloud.value).map((id) => [id, UNKNOWN]));
        this.origins.set(journalKey, laterOrigins(ids, unknown, known.get(journalKey), come.get(journalKey)));
        return { value, entry: entryOf(value, ours, cloud) };
      });
    });
    if (rescued.size > 0) this.takeFromTrash(rescued);
    this.takeStamps(document);
    // Only after the merge: what is in a stored state and not on this device counts as removed here.
    await this.keep(document);
    // Store this even if the run fails later: an entry that was removed now is new if the user adds it again.
    if (this.hasNews) await this.keepOrigins();
  }

  /**
   * To be called before the settings document is uploaded. Stores its lists, since the upload may arrive even if it
   * seems to fail. Answers the text of the entries' origins for the document.
   */
  async willSend(members: ReadonlyMap<ItemName, string>): Promise<string> {
    // Parse only what is needed: the reading positions of thousands of books are a long text.
    const kept = [...mergedLists, "cloudSyncTime"] as const;
    const texts = kept.map((name) => [name, parseJson(members.get(name) ?? "")]);
    const document = new ConfigDocument(Object.fromEntries(texts));
    await this.keep(document);

    const { deviceId } = this.storage;
    const thisSync: Origin = [deviceId, stampsOf(document)[deviceId] ?? 0];
    const known = this.origins;
    this.origins = new Map();
    await inSlices(document.addresses(mergedLists).map(journalKeyOf), (key) => {
      const ids = idsAt(document, key);
      this.origins.set(key, new Map(ids.map((id) => [id, known.get(key)?.get(id) ?? thisSync])));
    });
    await this.keepOrigins();
    return textOfOrigins(this.origins, false);
  }

  private takeFromTrash(rescued: ReadonlySet<string>): void {
    this.change(TRASH, (before) => {
      const value = [before.value ?? []].flat().filter((key) => !rescued.has(String(key)));
      const key = journalKeyOf(TRASH);
      this.origins.set(key, laterOrigins(idsIn(value), this.origins.get(key)));
      return { value, entry: entryOf(value, before, before) };
    });
  }

  private takeReadingTime(address: SettingAddress, value: unknown, entry: SyncRecord | undefined): void {
    // A time without an entry was read during that device's sync, and comes with its next one.
    const cloud = { value: entry && value, entry };
    // Missing is not deleted: nobody deletes reading times.
    const isMissing = cloud.value === undefined && !entry?.shares;
    if (isMissing && this.storage.readSetting(address) === undefined) return;
    this.change(address, (ours) => {
      const { value, shares } = mergeReadingTime(address, this.storage.deviceId, ours, cloud);
      this.hasNews ||= !isSame(value, ours.value);
      return { value, entry: { ...entryOf(value, ours, cloud), shares } };
    });
  }

  private keepOrigins(): Promise<void> {
    return this.storage.keepMemory("listOrigins", textOfOrigins(this.origins, true));
  }

  /** After merging the document's lists, this device knows the syncs that they contain. */
  private takeStamps(document: ConfigDocument): void {
    for (const address of document.addresses(["cloudSyncTime"])) {
      if (address.key === this.storage.deviceId) continue;
      const theirs = document.valueAt(address);
      this.change(address, (ours) => {
        const value = timeOfStamp(theirs) > timeOfStamp(ours.value) ? theirs : ours.value;
        return { value, entry: { operation: "update", time: timeOfStamp(value) } };
      });
    }
    // A damaged document lacks devices that the journal names. Without a stamp, it is known that they exist, and no more.
    for (const journalKey of this.theirs.keys()) {
      const address = addressOf(journalKey);
      if (address && isStamp(journalKey) && this.storage.readSetting(address) === undefined)
        this.change(address, ({ value }) => ({ value, entry: { operation: "update", time: 0 } }));
    }
  }

  private change(address: SettingAddress, change: Parameters<SyncStorage["changeSetting"]>[2]): void {
    const journalKey = journalKeyOf(address);
    this.entries.set(journalKey, this.storage.changeSetting(address, journalKey, change));
  }

  private async keep(document: ConfigDocument): Promise<void> {
    const known = this.bases;
    this.bases = withBase(known, baseFrom(document), originOf(known, this.stamps));
    if (this.bases !== known) await this.storage.keepMemory("syncedLists", textOfBases(this.bases));
  }
}

/** For a total that an older version has sent, while its journal is still on the way. */
const UNDATED: SyncRecord = { operation: "update", time: 0 };

/** Whether an older version has written a document's journal: it lists the days' times, but without shares. */
function knowsNoShares(journal: Journal): boolean {
  const times = [...journal].filter(([key]) => isReadingTime(addressOf(key)));
  return times.length > 0 && times.every(([, { shares }]) => !shares);
}

/** An older version passes no shares on. Those in the cloud's journal tell of another total. */
const entryOfTotal = (value: unknown, entry: SyncRecord | undefined): SyncRecord | undefined =>
  entry && value !== undefined ? { ...entry, shares: undefined } : entry;

function idsAt(document: ConfigDocument, journalKey: string): string[] {
  const address = addressOf(journalKey);
  return address ? idsIn(document.valueAt(address)) : [];
}

/** If two devices have added the same entry, the later origin counts: a removal may only have known the earlier one. */
function laterOrigins(ids: string[], ...sides: (ReadonlyMap<string, Origin> | undefined)[]) {
  const origins = new Map<string, Origin>();
  for (const id of ids) {
    for (const side of sides) {
      const origin = side?.get(id);
      if (origin && origin[1] > (origins.get(id)?.[1] ?? -1)) origins.set(id, origin);
    }
  }
  return origins;
}

export const stampsIn = (journal: Journal): Stamps =>
  Object.fromEntries(
    [...journal].flatMap(([key, { time }]) => (isStamp(key) ? [[fieldsOf(key).key, time]] : [])),
  );

export const isStamp = (journalKey: string): boolean => addressOf(journalKey)?.item === "cloudSyncTime";

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

/** The newer side's entry if the merge has not changed that side, else a newer one. */
function entryOf(value: unknown, ours: Side, cloud: Side): SyncRecord {
  const operation = value === undefined ? "delete" : "update";
  const [mine, theirs] = [ours.entry?.time || 0, cloud.entry?.time || 0];
  const { entry, value: held } = mine > theirs ? ours : cloud;
  const isThere = entry && isSame(held, value) && isLiving(entry) === (value !== undefined);
  const known = isThere ? entry : { operation, time: Math.max(mine, theirs) + 1 };
  const revives = Math.max(ours.entry?.revives ?? -1, cloud.entry?.revives ?? -1);
  return revives < 0 ? known : { ...known, operation, revives };
}
