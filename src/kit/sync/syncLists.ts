// The part of a sync that merges lists, shelves and collections. It goes by what they hold: the journal says only what
// was deleted, and which side is newer. Apps that take the newer list whole find it there, too.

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
  type SettingAddress,
} from "./configDocument";
import { fieldsOf, isLiving, type Journal } from "./journal";
import { baseFrom, documentOf, type ListBase, originOf, stampsOf, withBase } from "./listBases";
import { mergeSetting, type Side } from "./mergeLists";
import type { SyncStorage } from "./syncPorts";

export class ListExchange {
  /** The new journal entries of all that was looked at. */
  readonly entries: Journal = new Map();
  /** Whether a list has changed here. */
  hasNews = false;
  private bases: readonly ListBase[] | undefined;
  /** Of the cloud's document: the last sync of each device that went into it. */
  private stamps: ListBase["stamps"];

  constructor(
    private readonly storage: SyncStorage,
    private readonly theirs: Journal,
  ) {
    this.stamps = stampsIn(theirs);
  }

  async take(document: ConfigDocument): Promise<void> {
    const bases = await this.storage.readBases();
    this.bases = bases;
    const stamps = stampsOf(document);
    // A damaged document has none. The journal tells then what went into it, and what was deleted.
    const isWhole = Object.keys(stamps).length > 0;
    if (isWhole) this.stamps = stamps;
    const found = originOf(bases, this.stamps);
    const origin = found && documentOf(found);

    const addresses = [document, origin].flatMap((each) => each?.addresses(mergedItems) ?? []);
    const keys = new Set(addresses.map(journalKeyOf));
    const journal = (await document.listJournal()) ?? this.theirs;
    await inSlices(journal.keys(), (key) => isMerged(addressOf(key)) && keys.add(key));
    await inSlices(keys, (journalKey) => {
      const address = addressOf(journalKey);
      if (!address) return;
      const cloud = { value: document.valueAt(address), entry: journal.get(journalKey) };
      const isDeletion = !!cloud.entry && !isLiving(cloud.entry);
      // A list can be empty, but not deleted.
      const base = origin?.valueAt(address);
      const wasThere = isWhole && address.kind !== "listConfig" && base !== undefined;
      if (cloud.value === undefined && !isDeletion && !wasThere) return;
      this.change(address, (ours) => {
        const isLost = ours.value === undefined && (!ours.entry || isLiving(ours.entry));
        const value = isLost ? cloud.value : mergeSetting(address.item, base, ours, cloud);
        this.hasNews ||= !isSame(value, ours.value);
        return { value, entry: entryOf(value, ours, cloud) };
      });
    });
    this.takeStamps(document);
    // Not sooner: what is in a base and not here counts as removed here.
    await this.keep(document);
  }

  /** To be called before the document goes up: once that has arrived, this device must know what it held. */
  async willSend(members: ReadonlyMap<ItemName, string>): Promise<void> {
    // Not all of it: the positions in thousands of books are a long text.
    const kept = [...mergedItems, "cloudSyncTime"] as const;
    const texts = kept.map((name) => [name, parseJson(members.get(name) ?? "")]);
    await this.keep(new ConfigDocument(Object.fromEntries(texts)));
  }

  /** With its lists, this device takes over what the document says of the syncs that went into them. */
  private takeStamps(document: ConfigDocument): void {
    for (const address of document.addresses(["cloudSyncTime"])) {
      if (address.key === this.storage.deviceId) continue;
      const theirs = document.valueAt(address);
      this.change(address, (ours) => {
        const value = timeOfStamp(theirs) > timeOfStamp(ours.value) ? theirs : ours.value;
        return { value, entry: { operation: "update", time: timeOfStamp(value) } };
      });
    }
  }

  private change(address: SettingAddress, change: Parameters<SyncStorage["changeSetting"]>[2]): void {
    const journalKey = journalKeyOf(address);
    this.entries.set(journalKey, this.storage.changeSetting(address, journalKey, change));
  }

  private async keep(document: ConfigDocument): Promise<void> {
    const known = this.bases ?? (await this.storage.readBases());
    this.bases = withBase(known, baseFrom(document), originOf(known, this.stamps));
    if (this.bases !== known) await this.storage.keepBases(this.bases);
  }
}

export const stampsIn = (journal: Journal): ListBase["stamps"] =>
  Object.fromEntries(
    [...journal].flatMap(([key, { time }]) => (isStamp(key) ? [[fieldsOf(key).key, time]] : [])),
  );

export const isStamp = (journalKey: string): boolean => addressOf(journalKey)?.item === "cloudSyncTime";

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

/** That of the side which has this state already, if it is the newer one; else a still newer one. */
function entryOf(value: unknown, ours: Side, cloud: Side): SyncRecord {
  const operation = value === undefined ? "delete" : "update";
  const [mine, theirs] = [ours.entry?.time || 0, cloud.entry?.time || 0];
  const { entry, value: held } = mine > theirs ? ours : cloud;
  const isThere = entry && isSame(held, value) && isLiving(entry) === (value !== undefined);
  const known = isThere ? entry : { operation, time: Math.max(mine, theirs) + 1 };
  const revives = Math.max(ours.entry?.revives ?? -1, cloud.entry?.revives ?? -1);
  return revives < 0 ? known : { ...known, operation, revives };
}
