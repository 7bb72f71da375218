// The one store for the user's settings and the small state of the app, and the sync journal: what changed, how and
// when, so that the sync can carry it to the user's other devices.

import type { StoredEntry } from "@/device/storage/keyValue";
import { StyleKeys } from "../config/styleKeys";
import { isMerged, addressOf as settingOf } from "../sync/configDocument";
import { KeyValueStore } from "./keyValueStore";
import type { SettingKey } from "./readerSettings";

export interface SyncRecordKey {
  type: string;
  // Spelled like this in stored data.
  catergory: string;
  name: string;
  key: string;
}

export interface SyncRecord {
  operation: string;
  time: number;
  /**
   * When this was deleted before it was made anew. The sync must not take that for a conflict. Of a list: when the last
   * restore or reset took place that has gone into it, also if the list is deleted.
   */
  revives?: number;
}

export type StoredObject<T = unknown> = Readonly<Record<string, T>>;

const styleKeys: ReadonlySet<string> = new Set(StyleKeys);
let currentBookKey = "";

export const ConfigService = {
  getItem: KeyValueStore.getItem,
  setItem: KeyValueStore.setItem,
  removeItem: KeyValueStore.removeItem,

  /** The book whose own style the reader settings go to; empty when no reader is open. */
  get currentBookKey(): string {
    return currentBookKey;
  },
  set currentBookKey(key: string) {
    currentBookKey = key;
  },

  getReaderConfig(key: SettingKey): string | undefined {
    const config = hasOwnStyle(key)
      ? ConfigService.getObjectConfig<StoredObject>(currentBookKey, "seperateStyleConfig", {})
      : KeyValueStore.objectOf("readerConfig");
    const value = config[key];
    return value === undefined || value === null ? undefined : String(value);
  },

  setReaderConfig(key: SettingKey, value: string | object | undefined, journal = true): void {
    if (hasOwnStyle(key)) {
      const style = ConfigService.getObjectConfig<StoredObject>(currentBookKey, "seperateStyleConfig", {});
      ConfigService.setObjectConfig(
        currentBookKey,
        { ...style, [key]: value },
        "seperateStyleConfig",
        journal,
      );
      return;
    }
    KeyValueStore.setEntry("readerConfig", key, value);
    if (journal) record("readerConfig", "mobile", key, "update");
  },

  getAllListConfig<T = string>(name: string): readonly T[] {
    return KeyValueStore.listOf(name) as readonly T[];
  },

  /** Puts an item at the front of a list, whether it was there or not. */
  setListConfig(item: string, name: string): void {
    ConfigService.setAllListConfig([item, ...without(ConfigService.getAllListConfig(name), item)], name);
  },

  deleteListConfig(item: string, name: string): void {
    ConfigService.setAllListConfig(without(ConfigService.getAllListConfig(name), item), name);
  },

  setAllListConfig(list: readonly unknown[], name: string, journal = true): void {
    KeyValueStore.setList(name, list);
    if (journal) record("listConfig", "general", name, "update");
  },

  /** An entry as a copy, or the default when it is missing or empty. */
  getObjectConfig<T>(key: string, name: string, defaultValue: T): T {
    return (KeyValueStore.entryOf(name, key) as T) || defaultValue;
  },

  getAllObjectConfig<T = unknown>(name: string): StoredObject<T> {
    return KeyValueStore.objectOf(name) as StoredObject<T>;
  },

  setObjectConfig(key: string, value: unknown, name: string, journal = true): void {
    KeyValueStore.setEntry(name, key, value);
    if (journal) record("objectConfig", name, key, "update");
  },

  setAllObjectConfig(object: object, name: string): void {
    KeyValueStore.setItem(name, JSON.stringify(object));
  },

  deleteObjectConfig(key: string, name: string, journal = true): void {
    KeyValueStore.setEntry(name, key, undefined);
    if (journal) record("objectConfig", name, key, "delete");
  },

  getAllMapConfig(name: string): StoredObject<readonly string[]> {
    return KeyValueStore.objectOf(name) as StoredObject<readonly string[]>;
  },

  getMapConfig<T = string>(key: string, name: string): readonly T[] {
    return (KeyValueStore.objectOf(name)[key] as readonly T[]) || [];
  },

  /** The keys of the lists that hold the item. */
  getFromAllMapConfig(item: string, name: string): string[] {
    const map = ConfigService.getAllMapConfig(name);
    return Object.keys(map).filter((key) => map[key]?.includes(item));
  },

  /** Puts an item at the front of a map's list, which is made when it is missing. */
  setMapConfig(key: string, item: string, name: string): void {
    const list = ConfigService.getMapConfig(key, name);
    const isNew = item !== "" && !list.includes(item);
    ConfigService.setOneMapConfig(key, isNew ? [item, ...list] : list, name);
  },

  setOneMapConfig(key: string, list: readonly unknown[], name: string, journal = true): void {
    KeyValueStore.setEntry(name, key, list);
    if (journal) record("mapConfig", name, key, "update");
  },

  setAllMapConfig(map: object, name: string): void {
    KeyValueStore.setItem(name, JSON.stringify(map));
  },

  deleteFromMapConfig(key: string, item: string, name: string): void {
    const list = ConfigService.getAllMapConfig(name)[key];
    if (list) ConfigService.setOneMapConfig(key, without(list, item), name);
  },

  deleteFromAllMapConfig(item: string, name: string): void {
    for (const key of ConfigService.getFromAllMapConfig(item, name)) {
      ConfigService.deleteFromMapConfig(key, item, name);
    }
  },

  deleteMapConfig(key: string, name: string, journal = true): void {
    KeyValueStore.setEntry(name, key, undefined);
    if (journal) record("mapConfig", name, key, "delete");
  },

  getSyncRecord(key: SyncRecordKey): SyncRecord {
    return (KeyValueStore.entryOf("syncRecord", addressOf(key)) as SyncRecord) ?? { operation: "", time: 0 };
  },

  getAllSyncRecord(): StoredObject<SyncRecord> {
    return KeyValueStore.objectOf("syncRecord") as StoredObject<SyncRecord>;
  },

  setSyncRecord(key: SyncRecordKey, value: SyncRecord): void {
    KeyValueStore.setEntry("syncRecord", addressOf(key), value);
  },

  /** The entry for a change that is made now. Only the first one is a "save", which gives way to all others. */
  nextSyncRecord(key: SyncRecordKey, operation: string): SyncRecord {
    const last = ConfigService.getSyncRecord(key);
    // Another device's clock may be fast: what is changed after its change is newer all the same.
    const time = Math.max(Date.now(), (last.time || 0) + 1);
    const isList = isMerged(settingOf(addressOf(key)));
    if (!last.operation || (operation === "delete" && !isList)) return { operation, time };
    const revives = last.operation === "delete" && !isList ? last.time : last.revives;
    const known = operation === "delete" ? operation : "update";
    return { operation: known, time, ...(revives !== undefined && { revives }) };
  },

  /** What `setSyncRecord` stores, for a writer that has to keep it together with the change itself. */
  storedSyncRecord(key: SyncRecordKey, value: SyncRecord): StoredEntry {
    // Reading sets a damaged journal aside, which could take no entry.
    KeyValueStore.entryOf("syncRecord", addressOf(key));
    return { name: "syncRecord", key: addressOf(key), json: JSON.stringify(value) };
  },

  setAllSyncRecord(journal: object): void {
    KeyValueStore.setItem("syncRecord", JSON.stringify(journal));
  },
};

/** The store's type, for the kit's classes that get it handed in. */
export type ConfigStore = typeof ConfigService;

function hasOwnStyle(key: string): boolean {
  return (
    currentBookKey !== "" &&
    styleKeys.has(key) &&
    ConfigService.getAllListConfig("seperateStyleBooks").includes(currentBookKey)
  );
}

function record(catergory: string, name: string, key: string, operation: string): void {
  const address = { type: "config", catergory, name, key };
  ConfigService.setSyncRecord(address, ConfigService.nextSyncRecord(address, operation));
}

function addressOf({ type, catergory, name, key }: SyncRecordKey): string {
  return [type, catergory, name, key].join(".");
}

function without(list: readonly string[], item: string): readonly string[] {
  const place = list.indexOf(item);
  return place < 0 ? list : list.toSpliced(place, 1);
}
