// One exchange of records and settings: read everything, then apply, then send, the journal last.
//
// The cloud is a handful of files that any device overwrites, and any step may be the last. Two rules keep that from
// losing anything. A journal never names a newer state than the files beside it hold. And what it names but they lack
// is left out of the next journal, so that the device which has it sends it again.

import { databaseList, type TableName } from "../records/databaseList";
import type { StoredRow } from "../records/sqlStatement";
import { inSlices, yieldToScreen } from "../util/inSlices";
import {
  type CompareResult,
  type ConflictMode,
  compareAll,
  modeOfKeeper,
  stampOf,
  timeOfStamp,
} from "./compareJournals";
import {
  addressOf,
  ConfigDocument,
  journalKeyOf,
  type SettingAddress,
  textOfDocument,
  withListJournal,
} from "./configDocument";
import { reviveCovers } from "./coverTasks";
import {
  isLiving,
  isTable,
  type Journal,
  type JournalKind,
  journalOf,
  kindOf,
  recordPrefix,
  settingKinds,
  textOfJournal,
  withRevival,
} from "./journal";
import { isWithin, type ListBase, stampsOf } from "./listBases";
import { isStamp, ListExchange, stampsIn } from "./syncLists";
import type { Incoming, SyncCloud, SyncStorage } from "./syncPorts";

export interface SyncSetting {
  storage: SyncStorage;
  cloud: SyncCloud;
  now: () => number;
  /** The journals are read, and nothing else is. Rejecting ends the run. */
  onRead?: (own: Journal, theirs: Journal) => Promise<void>;
  /** Everything is read, and nothing is stored yet. */
  onCompared?: (result: CompareResult) => void;
  /** Changes that the user can see were made here, and nothing is sent yet. */
  onApplied?: () => Promise<void>;
}

/** Answers the tables that were left out because this device cannot read them. Rejects when a step failed. */
export function syncConfig(setting: SyncSetting): Promise<TableName[]> {
  return new Exchange(setting).run();
}

class Exchange {
  private readonly storage: SyncStorage;
  private readonly cloud: SyncCloud;
  /** This device's journal when the run began. */
  seen: Journal = new Map();
  /** What this device can vouch for. It goes up; what the user does meanwhile waits for the next run. */
  readonly own: Journal = new Map();
  theirs: Journal = new Map();
  private readonly localKeys = new Map<TableName, ReadonlySet<string>>();
  private readonly images = new Map<TableName, ReadonlyMap<string, StoredRow>>();
  private document: ConfigDocument | undefined;
  /** Named by the cloud's journal, but not in its files. */
  private readonly lacking: string[] = [];
  private hasNews = false;
  /** Two runs at once have left the journal of the one beside files of the other. */
  private isMixed = false;

  constructor(private readonly setting: SyncSetting) {
    this.storage = setting.storage;
    this.cloud = setting.cloud;
  }

  async run(): Promise<TableName[]> {
    const journal = await this.cloud.getCloudConfig("sync");
    this.theirs = journal ? await journalOf(journal) : await this.journalOfFiles();
    await this.readOwnJournal();
    await this.setting.onRead?.(this.own, this.theirs);
    const document = await this.readDocument();
    this.isMixed = areMixed(stampsIn(this.theirs), stampsOf(document));
    reviveCovers(document, this.storage.readSetting, this);
    const mode = this.conflictMode(document);
    const result = await compareAll(this.own, this.theirs, mode);
    const tables = databaseList.filter((table) => this.localKeys.has(table));
    const wanted = (kind: JournalKind) =>
      [...result[kind].save, ...result[kind].update].filter((key) => isLiving(this.theirs.get(key)));
    for (const table of tables) if (wanted(table).length > 0) await this.readImage(table);
    this.setting.onCompared?.(result);

    const taken = (kind: JournalKind) => [
      ...result[kind].save,
      ...result[kind].update,
      ...result[kind].delete,
    ];
    for (const table of tables) await this.takeRecords(table, taken(table));
    for (const key of settingKinds.flatMap(taken)) if (!isStamp(key)) await this.takeSetting(key);
    const lists = new ListExchange(this.storage, this.theirs);
    await lists.take(document);
    for (const [key, entry] of lists.entries) this.own.set(key, entry);
    this.hasNews ||= lists.hasNews;
    await this.stamp(result, mode);
    if (this.hasNews) await this.setting.onApplied?.();

    await this.retract();
    const sent = tables.filter((table) => result[table].upload.length > 0 || this.isImageShort(table));
    const members = await this.storage.dumpConfig();
    await lists.willSend(members);
    const text = textOfDocument(await withListJournal(members, this.own));
    await allDone([
      ...sent.map((table) => this.cloud.uploadDatabase(table)),
      this.cloud.uploadConfig("config", text),
    ]);
    await this.cloud.uploadConfig("sync", await textOfJournal(this.own));
    return databaseList.filter((table) => !tables.includes(table));
  }

  /** Files without a journal are no empty cloud. What they hold counts as older than any change of it. */
  private async journalOfFiles(): Promise<Journal> {
    const journal: Journal = new Map();
    for (const table of databaseList) {
      const keys = (await this.readImage(table)).keys();
      await inSlices(keys, (key) => journal.set(recordPrefix(table) + key, { operation: "save", time: 0 }));
    }
    for (const address of (await this.readDocument()).addresses()) {
      journal.set(journalKeyOf(address), { operation: "update", time: 0 });
    }
    return journal;
  }

  /** An entry whose record or setting is gone from this device is left out: the cloud's is then taken again. */
  private async readOwnJournal(): Promise<void> {
    this.seen = await this.storage.readJournal();
    for (const table of databaseList) {
      await yieldToScreen();
      const keys = await this.storage.recordKeys(table);
      if (keys) this.localKeys.set(table, keys);
    }
    const isUnreadable = (kind: JournalKind | undefined) =>
      kind && isTable(kind) && !this.localKeys.has(kind);
    await inSlices(this.seen, ([key, entry]) => {
      const kind = kindOf(key);
      if (!isUnreadable(kind) && (!kind || !isLiving(entry) || this.isHere(kind, key)))
        this.own.set(key, withRevival(entry, this.theirs.get(key)));
    });
    // A record that no entry names would never leave this device.
    for (const [table, keys] of this.localKeys) {
      await inSlices(keys, (key) => {
        const journalKey = recordPrefix(table) + key;
        if (!this.seen.has(journalKey)) this.own.set(journalKey, { operation: "save", time: 0 });
      });
    }
    // The image of an unreadable table stays as it is in the cloud, and so do its entries.
    if (this.localKeys.size === databaseList.length) return;
    await inSlices(this.theirs, ([key, entry]) => isUnreadable(kindOf(key)) && this.own.set(key, entry));
  }

  private isHere(kind: JournalKind, journalKey: string): boolean {
    if (isTable(kind)) return !!this.localKeys.get(kind)?.has(journalKey.slice(recordPrefix(kind).length));
    const address = addressOf(journalKey);
    return !address || this.storage.hasSetting(address);
  }

  private conflictMode(document: ConfigDocument): ConflictMode {
    if (!this.storage.keepsLocal) return "cloud";
    const others = document.addresses(["cloudSyncTime"]).filter(({ key }) => key !== this.storage.deviceId);
    const stamps = others.map((address) => document.valueAt(address));
    return modeOfKeeper(this.storage.readSetting(stampAddress(this.storage.deviceId)), stamps);
  }

  private async readImage(table: TableName): Promise<ReadonlyMap<string, StoredRow>> {
    const image = this.images.get(table) ?? (await this.cloud.getCloudDatabase(table)) ?? new Map();
    this.images.set(table, image);
    return image;
  }

  private async readDocument(): Promise<ConfigDocument> {
    this.document ??= new ConfigDocument((await this.cloud.getCloudConfig("config")) ?? {});
    return this.document;
  }

  /** The cloud's change of a key, unless its files lack what its journal names. */
  private incoming<Value>(journalKey: string, find: () => Value | undefined): Incoming<Value> | undefined {
    const entry = this.theirs.get(journalKey);
    const value = isLiving(entry) ? find() : undefined;
    if (entry && (value !== undefined || !isLiving(entry))) {
      // Who has the state that the journal names then sends it again.
      const time = this.isMixed && isLiving(entry) ? entry.time - 1 : entry.time;
      const adopted = withRevival({ ...entry, time }, this.own.get(journalKey));
      return { journalKey, value, entry: adopted, seen: this.seen.get(journalKey) };
    }
    this.lacking.push(journalKey);
    return undefined;
  }

  private async takeRecords(table: TableName, journalKeys: string[]): Promise<void> {
    const changes: Incoming<StoredRow>[] = [];
    await inSlices(journalKeys, (key) => {
      const change = this.incoming(key, () =>
        this.images.get(table)?.get(key.slice(recordPrefix(table).length)),
      );
      if (change) changes.push(change);
    });
    if (changes.length === 0) return;
    this.hasNews = true;
    for (const { journalKey, entry } of await this.storage.takeRecords(table, changes))
      this.own.set(journalKey, entry);
  }

  private async takeSetting(journalKey: string): Promise<void> {
    const address = addressOf(journalKey);
    const change = this.incoming(journalKey, () => (address ? this.document?.valueAt(address) : null));
    if (change && address) this.hasNews = true;
    if (change && (await this.storage.takeSetting(address, change))) this.own.set(journalKey, change.entry);
  }

  private async stamp(result: CompareResult, mode: ConflictMode): Promise<void> {
    const { deviceId } = this.storage;
    const address = stampAddress(deviceId);
    const journalKey = journalKeyOf(address);
    // No two syncs of a device have the same one, whatever its clock does.
    const time = Math.max(this.setting.now(), timeOfStamp(this.storage.readSetting(address)) + 1);
    const value = stampOf(result, mode, time);
    const entry = { operation: "update", time };
    const seen = this.own.get(journalKey) ?? this.seen.get(journalKey);
    if (await this.storage.takeSetting(address, { journalKey, value, entry, seen }))
      this.own.set(journalKey, entry);
  }

  /**
   * This device is about to send an older state of something than the cloud's journal names. Were the run to end
   * before its own journal follows, others would take that state for the newer one; so the claim goes first.
   */
  private async retract(): Promise<void> {
    if (!this.lacking.some((key) => isLiving(this.own.get(key)))) return;
    const rest = new Map(this.theirs);
    for (const key of this.lacking) rest.delete(key);
    await this.cloud.uploadConfig("sync", await textOfJournal(rest));
  }

  /** Whether an image that was read lacks a record that this device has, and still has after the run. */
  private isImageShort(table: TableName): boolean {
    const image = this.images.get(table);
    const isShort = (key: string) => !image?.has(key) && isLiving(this.own.get(recordPrefix(table) + key));
    return !!image && [...(this.localKeys.get(table) ?? [])].some(isShort);
  }
}

/** Rejects only when all have ended, so that nothing of this run is still on its way during the next. */
async function allDone(works: Promise<void>[]): Promise<void> {
  for (const end of await Promise.allSettled(works)) if (end.status === "rejected") throw end.reason;
}

const areMixed = (inJournal: ListBase["stamps"], inDocument: ListBase["stamps"]) =>
  !isWithin(inJournal, inDocument) && !isWithin(inDocument, inJournal);

const stampAddress = (deviceId: string): SettingAddress => ({
  kind: "objectConfig",
  item: "cloudSyncTime",
  key: deviceId,
});
