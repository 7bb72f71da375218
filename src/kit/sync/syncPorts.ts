// The interfaces through which a sync reaches this device's data and the cloud.

import type { TableName } from "../records/databaseList";
import type { StoredRow } from "../records/recordRows";
import type { SyncRecord } from "../settings/configService";
import type { ItemName, SettingAddress } from "./configDocument";
import type { Journal } from "./journal";
import type { Side } from "./mergeLists";

/** A change from the cloud, with the journal entry that is stored together with it. */
export interface Incoming<Value> {
  journalKey: string;
  /** Undefined deletes. */
  value: Value | undefined;
  entry: SyncRecord;
  /** This device's entry when the run began. If the user has changed it since, the cloud's change is not applied. */
  seen: SyncRecord | undefined;
}

/** A setting and its journal entry. */
export type Change = Side & { entry: SyncRecord };

export interface SyncStorage {
  /** The name under which this device stamps its syncs. */
  readonly deviceId: string;
  takeNewId(): void;
  /** The user wants this device to win conflicts. */
  keepsLocal: boolean;
  /** The drive has had all book files that this device had at this time. */
  filesSent: number;
  readJournal(): Promise<Journal>;
  /** Null when the table cannot be read. */
  recordKeys(table: TableName): Promise<ReadonlySet<string> | null>;
  /** For books whose keys others may have, too: the keys that they would get then. */
  keysApart(): Promise<ReadonlyMap<string, string>>;
  /** Answers the changes that were made; rejects when one could not be. */
  takeRecords(table: TableName, changes: Incoming<StoredRow>[]): Promise<Incoming<StoredRow>[]>;
  hasSetting(address: SettingAddress): boolean;
  readSetting(address: SettingAddress): unknown;
  /** Reads, changes and stores a setting in one synchronous step. Answers its journal entry. */
  changeSetting(address: SettingAddress, journalKey: string, change: (now: Side) => Change): SyncRecord;
  /** A text that a sync has stored on this device for the next one; empty when there is none. */
  readMemory(name: MemoryName): Promise<string>;
  keepMemory(name: MemoryName, text: string): Promise<void>;
  /** Without an address only the journal entry is stored. Answers whether the change was made. */
  takeSetting(address: SettingAddress | undefined, change: Incoming<unknown>): Promise<boolean>;
  /** The members of the config document, by name. */
  dumpConfig(): Promise<ReadonlyMap<ItemName, string>>;
}

export type MemoryName = "syncedLists" | "listOrigins";

export type DocumentName = "sync" | "config";

export interface CloudTable {
  rows: ReadonlyMap<string, StoredRow>;
  /** The checksum of its file; empty on the account server, which stores each run's uploads together. */
  sum: string;
}

/** A read answers undefined for what is not there or is damaged, and rejects when it failed. A write rejects too. */
export interface SyncCloud {
  getCloudConfig(name: DocumentName): Promise<Record<string, unknown> | undefined>;
  getCloudDatabase(table: TableName): Promise<CloudTable | undefined>;
  /** Uploads the table as it is now. Answers the checksum of the uploaded file. */
  uploadDatabase(table: TableName): Promise<string>;
  /** The journal, "sync", is uploaded last. Only then do earlier uploads of the run count. */
  uploadConfig(name: DocumentName, text: string): Promise<void>;
}
