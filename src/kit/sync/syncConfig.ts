// Syncs records and settings in one run: reads everything, then applies it, then uploads the tables, the settings
// document and the journal, in this order.
//
// The cloud has no locks: any device may overwrite its files at any time, and any run may end after any step. Four
// rules keep that from losing anything.
// - The journal goes up last, so it never names a newer state than the files that went up with it.
// - Every run reads the settings document before it writes one: another run may have ended before its journal.
// - What the journal names but the files lack is left out of the next journal. The device that has it sends it again.
// - Files that were written by another run than the journal may hold an older state than it names. What comes from
//   them is stored as a little older than the journal says. Again, the device that has the newer state sends it.
//
// Clocks can be wrong by hours. So a change always gets a later time than the one it replaces (`timeAfter`), and what was
// created again outlives deletions by devices that did not know of that (`revives`).

import { databaseList, type TableName } from "../records/databaseList";
import { keysApart } from "../records/recordKey";
import type { StoredRow } from "../records/recordRows";
import { inSlices, yieldToScreen } from "../util/inSlices";
import {
  type CompareResult,
  type ConflictMode,
  compareAll,
  modeOfKeeper,
  type SyncStamp,
  stampOf,
  timeOfStamp,
} from "./compareJournals";
import {
  addressOf,
  ConfigDocument,
  isMerged,
  journalKeyOf,
  type SettingAddress,
  textOfDocument,
  withCompanions,
} from "./configDocument";
import { reviveCovers } from "./coverTasks";
import { awaitJoinedBooks, keepJoinedBooks } from "./joinedBooks";
import {
  fieldsOf,
  isLiving,
  isSameEntry,
  isTable,
  type Journal,
  type JournalKind,
  journalKinds,
  journalOf,
  kindOf,
  recordPrefix,
  settingKinds,
  textOfJournal,
  withRevival,
} from "./journal";
import { findSameKeys, hasFoundBook, type IsOther, withBook } from "./sameKeys";
import { isStamp, ListExchange } from "./syncLists";
import type { CloudTable, Incoming, SyncCloud, SyncStorage } from "./syncPorts";

export interface SyncSetting {
  storage: SyncStorage;
  cloud: SyncCloud;
  now: () => number;
  /** Called when only the journals were read. Rejecting ends the run. */
  onRead?: (own: Journal, theirs: Journal) => Promise<void>;
  /** Called when books may have the same key as others in the cloud. Answers whether some have got new keys. */
  onSameKeys?: (isOther: IsOther) => Promise<boolean>;
  /** Called when everything was read and nothing is stored yet. */
  onCompared?: (result: CompareResult) => void;
  /** Called when this device also has the stamps of the devices whose records it has taken. */
  onStamped?: () => void;
  /** Called when changes that the user can see were stored, before anything is uploaded. */
  onApplied?: () => Promise<void>;
}

/** Answers the tables that were left out because this device cannot read them. Rejects when a step failed. */
export function syncConfig(setting: SyncSetting): Promise<TableName[]> {
  return new Exchange(setting).run();
}

class Exchange {
  private readonly storage: SyncStorage;
  private readonly cloud: SyncCloud;
  /** This device's journal as it was stored when the run began. */
  private seen: Journal = new Map();
  /** The journal that this run uploads. */
  private readonly own: Journal = new Map();
  /** The cloud's journal. */
  private theirs: Journal = new Map();
  /** The run that wrote the cloud's journal; undefined when an older version of the app did. */
  private lastRun: string | undefined;
  /** The keys of this device's records. Unreadable tables are missing. */
  private readonly localKeys = new Map<TableName, ReadonlySet<string>>();
  /** For this device's books whose keys others may have, too: the keys that they would get then. */
  private apart = new Map<string, string>();
  /** The cloud's tables, as far as they were read. */
  private readonly tables = new Map<TableName, CloudTable>();
  private document: ConfigDocument | undefined;
  /** Journal keys that the cloud's journal names, but its files lack. */
  private readonly lacking: string[] = [];
  private hasNews = false;
  /** Kinds whose files may hold an older state than the cloud's journal names. */
  private mixed: ReadonlySet<JournalKind> = new Set();

  constructor(private readonly setting: SyncSetting) {
    this.storage = setting.storage;
    this.cloud = setting.cloud;
  }

  async run(): Promise<TableName[]> {
    const journal = await this.cloud.getCloudConfig("sync");
    this.theirs = journal ? await journalOf(journal) : await this.journalOfFiles();
    this.lastRun = typeof journal?.run === "string" ? journal.run : undefined;
    await this.readOwnJournal();
    await this.setting.onRead?.(this.own, this.theirs);
    const readBooks = async () => (await this.readTable("books")).rows;
    const isOther = await findSameKeys(
      { own: this.own, theirs: this.theirs },
      this.storage.deviceId,
      readBooks,
    );
    if (isOther && (await this.setting.onSameKeys?.(isOther))) {
      this.own.clear();
      await this.readOwnJournal();
    }
    const document = await this.readDocument();
    this.checkName(document);
    const { seen, own, theirs } = this;
    reviveCovers(document, this.storage.readSetting, { seen, own, theirs });
    const rescued = keepJoinedBooks(document, this.storage.readSetting, { own, theirs });
    await awaitJoinedBooks({ own, theirs }, readBooks);
    const mode = this.conflictMode(document);
    const result = await compareAll(this.own, this.theirs, mode);
    const tables = databaseList.filter((table) => this.localKeys.has(table));
    const wanted = (kind: JournalKind) =>
      [...result[kind].save, ...result[kind].update].filter((key) => isLiving(this.theirs.get(key)));
    for (const table of tables) if (wanted(table).length > 0) await this.readTable(table);
    this.mixed = this.mixedKinds(document);
    this.setting.onCompared?.(result);

    const taken = (kind: JournalKind) => [
      ...result[kind].save,
      ...result[kind].update,
      ...result[kind].delete,
    ];
    for (const table of tables) await this.takeRecords(table, taken(table));
    for (const key of settingKinds.flatMap(taken)) if (!isStamp(key)) await this.takeSetting(key);
    const lists = new ListExchange(this.storage, this.own, this.theirs, this.lastRun);
    await lists.take(document, rescued);
    for (const [key, entry] of lists.entries) this.own.set(key, entry);
    this.setting.onStamped?.();
    this.hasNews ||= lists.hasNews;
    const run = await this.stamp(result, mode);
    if (this.hasNews) await this.setting.onApplied?.();

    await this.retract();
    const due = new Set(
      tables.filter(
        (table) => result[table].upload.length > 0 || this.isImageShort(table) || this.mixed.has(table),
      ),
    );
    await this.readEdits(due);
    this.nameBooks();
    const sums = { ...document.tableSums() };
    await allDone(
      [...due].map(async (table) => {
        sums[table] = await this.cloud.uploadDatabase(table);
      }),
    );
    const members = await this.storage.dumpConfig();
    const companions = {
      listOrigins: await lists.willSend(members),
      listJournal: await textOfJournal(mergedIn(this.own)),
      tableSums: JSON.stringify(sums),
      run,
    };
    await this.cloud.uploadConfig("config", textOfDocument(withCompanions(members, companions)));
    await this.cloud.uploadConfig("sync", await textOfJournal(this.own, run));
    return databaseList.filter((table) => !tables.includes(table));
  }

  /** For a cloud that has files but no journal: everything in them counts as older than any change. */
  private async journalOfFiles(): Promise<Journal> {
    const journal: Journal = new Map();
    for (const table of databaseList) {
      const keys = (await this.readTable(table)).rows.keys();
      await inSlices(keys, (key) => journal.set(recordPrefix(table) + key, { operation: "save", time: 0 }));
    }
    for (const address of (await this.readDocument()).addresses()) {
      journal.set(journalKeyOf(address), { operation: "update", time: 0 });
    }
    return journal;
  }

  /**
   * Leaves out entries whose record or setting is missing on this device, or whose book the cloud can name now. So the
   * cloud's is taken again.
   */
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
      if (isUnreadable(kind) || (kind && isLiving(entry) && !this.isHere(kind, key))) return;
      if (hasFoundBook(entry, this.theirs.get(key))) return;
      // Lists take over the time of the last restore when they are merged.
      this.own.set(key, isMerged(addressOf(key)) ? entry : withRevival(entry, this.theirs.get(key)));
    });
    // A record without a journal entry would never be uploaded.
    for (const [table, keys] of this.localKeys) {
      await inSlices(keys, (key) => {
        const journalKey = recordPrefix(table) + key;
        if (!this.seen.has(journalKey)) this.own.set(journalKey, { operation: "save", time: 0 });
      });
    }
    this.apart = new Map(await this.storage.keysApart());
    this.nameBooks();
    // A table that is unreadable here stays as it is in the cloud, and so do its journal entries.
    if (this.localKeys.size === databaseList.length) return;
    await inSlices(this.theirs, ([key, entry]) => isUnreadable(kindOf(key)) && this.own.set(key, entry));
  }

  /** Notes in the journal which books this device means by keys that others may have, too. */
  private nameBooks(): void {
    for (const [key, apart] of this.apart) {
      const journalKey = recordPrefix("books") + key;
      const entry = this.own.get(journalKey);
      if (entry) this.own.set(journalKey, { ...entry, apart });
    }
  }

  private isHere(kind: JournalKind, journalKey: string): boolean {
    if (isTable(kind)) return !!this.localKeys.get(kind)?.has(journalKey.slice(recordPrefix(kind).length));
    const address = addressOf(journalKey);
    return !address || this.storage.hasSetting(address);
  }

  /**
   * The other devices know this one's syncs by their times, and take what it has added in a known sync and now lacks for
   * removed. So it needs a new name when it has forgotten its last syncs, as after "Clear all data", or when a copy of
   * its data goes on under the same name.
   */
  private checkName(document: ConfigDocument): void {
    const address = stampAddress(this.storage.deviceId);
    const known = Math.max(
      timeOfStamp(document.valueAt(address)),
      this.theirs.get(journalKeyOf(address))?.time || 0,
    );
    if (known > timeOfStamp(this.storage.readSetting(address))) this.storage.takeNewId();
  }

  private conflictMode(document: ConfigDocument): ConflictMode {
    if (!this.storage.keepsLocal) return "cloud";
    const others = document.addresses(["cloudSyncTime"]).filter(({ key }) => key !== this.storage.deviceId);
    const stamps = others.map((address) => document.valueAt(address));
    return modeOfKeeper(this.storage.readSetting(stampAddress(this.storage.deviceId)), stamps);
  }

  private async readTable(name: TableName): Promise<CloudTable> {
    const known = this.tables.get(name) ?? (await this.cloud.getCloudDatabase(name));
    const table = known ?? { rows: new Map(), sum: "" };
    this.tables.set(name, table);
    return table;
  }

  private async readDocument(): Promise<ConfigDocument> {
    this.document ??= new ConfigDocument((await this.cloud.getCloudConfig("config")) ?? {});
    return this.document;
  }

  /** Finds files from another run than the journal's: that run was interrupted, or is still going on. */
  private mixedKinds(document: ConfigDocument): ReadonlySet<JournalKind> {
    if (this.lastRun !== document.textOf("run")) return new Set(journalKinds);
    const sums = document.tableSums();
    const isOther = ([name, { sum }]: [TableName, CloudTable]) => (sums[name] ?? sum) !== sum;
    return new Set([...this.tables].filter(isOther).map(([name]) => name));
  }

  /** The cloud's change of a key; undefined when its files lack what its journal names. */
  private incoming<Value>(journalKey: string, find: () => Value | undefined): Incoming<Value> | undefined {
    const entry = this.theirs.get(journalKey);
    const value = isLiving(entry) ? find() : undefined;
    if (entry && (value !== undefined || !isLiving(entry))) {
      // A device that has the state that the journal names will find its own newer, and send it again.
      const kind = kindOf(journalKey);
      // By less than a millisecond, so that an edit of this state still counts as newer than both.
      const isOld = kind && this.mixed.has(kind) && isLiving(entry);
      const time = isOld ? Math.max(entry.time - 0.001, 0) : entry.time;
      const adopted = withRevival({ ...entry, time }, this.own.get(journalKey));
      return { journalKey, value, entry: adopted, seen: this.seen.get(journalKey) };
    }
    this.lacking.push(journalKey);
    return undefined;
  }

  private async takeRecords(table: TableName, journalKeys: string[]): Promise<void> {
    const { own, theirs } = this;
    const changes: Incoming<StoredRow>[] = [];
    await inSlices(journalKeys, (key) => {
      const change = this.incoming(key, () =>
        this.tables.get(table)?.rows.get(key.slice(recordPrefix(table).length)),
      );
      if (change)
        changes.push({ ...change, entry: withBook(change.entry, change.value?.bookKey, { own, theirs }) });
    });
    if (changes.length === 0) return;
    this.hasNews = true;
    const taken = await this.storage.takeRecords(table, changes);
    for (const { journalKey, entry } of taken) this.own.set(journalKey, entry);
    if (table !== "books") return;
    const books = taken.map(({ journalKey, value }) => ({
      key: fieldsOf(journalKey).key,
      md5: String(value?.md5 ?? ""),
    }));
    for (const { key } of books) this.apart.delete(key);
    for (const [key, apart] of keysApart(books)) this.apart.set(key, apart);
    this.nameBooks();
  }

  private async takeSetting(journalKey: string): Promise<void> {
    const address = addressOf(journalKey);
    const change = this.incoming(journalKey, () => (address ? this.document?.valueAt(address) : null));
    if (change && address) this.hasNews = true;
    if (change && (await this.storage.takeSetting(address, change))) this.own.set(journalKey, change.entry);
  }

  /**
   * What has changed since the run began, by the user or because copies were joined, goes up with the files, so the
   * journal has to name it, too. Otherwise two devices could have different texts with the same time, and neither would
   * take the other's. Adds the tables with such changes to those that are due.
   */
  private async readEdits(due: Set<TableName>): Promise<void> {
    await inSlices(await this.storage.readJournal(), ([key, entry]) => {
      const kind = kindOf(key);
      const goesUp = kind && (isTable(kind) ? this.localKeys.has(kind) : !isMerged(addressOf(key)));
      if (!goesUp || isSameEntry(entry, this.seen.get(key)) || isSameEntry(entry, this.own.get(key))) return;
      this.own.set(key, withRevival(entry, this.own.get(key)));
      if (isTable(kind)) due.add(kind);
    });
  }

  /** Stores the time of this sync. Answers a name for the run, which goes into its journal and settings document. */
  private async stamp(result: CompareResult, mode: ConflictMode): Promise<string> {
    const { deviceId } = this.storage;
    const address = stampAddress(deviceId);
    const journalKey = journalKeyOf(address);
    // Unique and growing, even if the device's clock is set back.
    const time = Math.max(this.setting.now(), timeOfStamp(this.storage.readSetting(address)) + 1);
    const value: SyncStamp = { ...stampOf(result, mode, time), filesSent: this.storage.filesSent };
    const entry = { operation: "update", time };
    const seen = this.own.get(journalKey) ?? this.seen.get(journalKey);
    if (await this.storage.takeSetting(address, { journalKey, value, entry, seen }))
      this.own.set(journalKey, entry);
    return `${deviceId} ${time}`;
  }

  /**
   * Removes from the cloud's journal what its files lack and this device has in an older state. Otherwise, if the run
   * ended before its own journal is uploaded, other devices would take the older state for the newer one.
   */
  private async retract(): Promise<void> {
    if (!this.lacking.some((key) => isLiving(this.own.get(key)))) return;
    const rest = new Map(this.theirs);
    for (const key of this.lacking) rest.delete(key);
    await this.cloud.uploadConfig("sync", await textOfJournal(rest, this.lastRun));
  }

  /** Whether the cloud's table was read and lacks a record that this device has. */
  private isImageShort(table: TableName): boolean {
    const image = this.tables.get(table)?.rows;
    const isShort = (key: string) => !image?.has(key) && isLiving(this.own.get(recordPrefix(table) + key));
    return !!image && [...(this.localKeys.get(table) ?? [])].some(isShort);
  }
}

/** Waits for all before it rejects, so that no upload of this run is still going on during the next. */
async function allDone(works: Promise<void>[]): Promise<void> {
  for (const end of await Promise.allSettled(works)) if (end.status === "rejected") throw end.reason;
}

const mergedIn = (journal: Journal): Journal =>
  new Map([...journal].filter(([key]) => isMerged(addressOf(key))));

const stampAddress = (deviceId: string): SettingAddress => ({
  kind: "objectConfig",
  item: "cloudSyncTime",
  key: deviceId,
});
