// What a sync is given: this device's data, and the place where all devices meet.

import type { TableName } from "../records/databaseList";
import type { StoredRow } from "../records/sqlStatement";
import type { SyncRecord } from "../settings/configService";
import type { ItemName, SettingAddress } from "./configDocument";
import type { Journal } from "./journal";
import type { ListBase } from "./listBases";
import type { Side } from "./mergeLists";

/** A change from the cloud, with the journal entry that is adopted together with it. */
export interface Incoming<Value> {
  journalKey: string;
  /** Undefined deletes. */
  value: Value | undefined;
  entry: SyncRecord;
  /** This device's entry when the run began. If it has changed since, the user was at work, and the change is left. */
  seen: SyncRecord | undefined;
}

/** A setting and its journal entry. */
export type Change = Side & { entry: SyncRecord };

export interface SyncStorage {
  deviceId: string;
  /** The user wants this device to win conflicts. */
  keepsLocal: boolean;
  readJournal(): Promise<Journal>;
  /** Null when the table cannot be read. */
  recordKeys(table: TableName): Promise<ReadonlySet<string> | null>;
  /** Answers the changes that were made; rejects when one could not be. */
  takeRecords(table: TableName, changes: Incoming<StoredRow>[]): Promise<Incoming<StoredRow>[]>;
  hasSetting(address: SettingAddress): boolean;
  readSetting(address: SettingAddress): unknown;
  /** In one step, between which and the next the user may change something. Answers the entry that it stands with. */
  changeSetting(address: SettingAddress, journalKey: string, change: (now: Side) => Change): SyncRecord;
  readBases(): Promise<ListBase[]>;
  keepBases(bases: readonly ListBase[]): Promise<void>;
  /** Without an address only the entry is adopted. Answers whether the change was made. */
  takeSetting(address: SettingAddress | undefined, change: Incoming<unknown>): Promise<boolean>;
  /** The members of the config document, by name. */
  dumpConfig(): Promise<ReadonlyMap<ItemName, string>>;
}

export type DocumentName = "sync" | "config";

/** A read answers undefined for what is not there or is damaged, and rejects when it failed. A write rejects too. */
export interface SyncCloud {
  getCloudConfig(name: DocumentName): Promise<Record<string, unknown> | undefined>;
  getCloudDatabase(table: TableName): Promise<ReadonlyMap<string, StoredRow> | undefined>;
  /** As the table is now. */
  uploadDatabase(table: TableName): Promise<void>;
  /** What went up before is safe once the journal, "sync", has followed it. */
  uploadConfig(name: DocumentName, text: string): Promise<void>;
}
