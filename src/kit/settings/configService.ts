// Reads and writes the user's settings and other small app state, and keeps the sync journal: for each changed item,
// the operation and the time. The sync uses the journal to decide which device's version is newer.

import type { StoredEntry } from "@/device/storage/keyValue";
import { StyleKeys } from "../config/styleKeys";
import { isMerged, type SettingAddress, addressOf as settingOf } from "../sync/configDocument";
import { timeAfter } from "../sync/journal";
import { isReadingTime, type Shares, sharesOfTotals } from "../sync/readingShares";
import { KeyValueStore } from "./keyValueStore";
import type { SettingKey } from "./readerSettings";

/** Identifies a journal entry. In stored data, the four parts are joined with dots. */
export interface SyncRecordKey {
  type: string;
  // Misspelt in stored data, so it has to stay.
  catergory: string;
  name: string;
  key: string;
}

/** A journal entry: the last change of an item. */
export interface SyncRecord {
  operation: string;
  time: number;
  /**
   * When the item was last created again, by the user after a deletion, or by a restore or a reset; on lists only the
   * latter. Later changes keep it, also a deletion: older deletions, and those by devices that did not know of this, do
   * not count.
   */
  revives?: number;
  /** Set on a deleted book whose file stays on the devices that have it. */
  keepsFile?: true;
  /** Beside `keepsFile`: the file's MD5, by which the book is known when it is added again. */
  md5?: string;
  /** On an "update" of a book that was no edit of its details: when the user has last edited these. 0 is never. */
  edited?: number;
  /** On reading times: how much each device has contributed. What the total has above that was read here since. */
  shares?: Shares;
  /**
   * On a book whose key another book may have, too: the key that this one would get then. On what belongs to a book: the
   * same of its own book, if that is or may be another than the one with its `bookKey` on this device; "" if it is not
   * known.
   */
  apart?: string;
}

export type StoredObject<T = unknown> = Readonly<Record<string, T>>;

const styleKeys: ReadonlySet<string> = new Set(StyleKeys);
let currentBookKey = "";

/**
 * Settings are stored in four forms: the reader settings (`ReaderConfig`, see `readerSettings.ts`), lists
 * (`ListConfig`), objects with a value for each key (`ObjectConfig`), and objects with a list for each key, such as
 * shelves (`MapConfig`). With `journal` set to false, a change is not synced.
 */
export const ConfigService = {
  getItem: KeyValueStore.getItem,
  setItem: KeyValueStore.setItem,
  removeItem: KeyValueStore.removeItem,

  /**
   * The open book's key, or "" when no book is open. If that book has its own style, style settings are read from and
   * written to it.
   */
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
    if (journal) addToJournal("readerConfig", "mobile", key, "update");
  },

  getAllListConfig(name: string): readonly string[] {
    return KeyValueStore.listOf(name);
  },

  /** Moves an item to the front of a list, or adds it there. */
  setListConfig(item: string, name: string): void {
    ConfigService.setAllListConfig([item, ...without(ConfigService.getAllListConfig(name), item)], name);
  },

  deleteListConfig(item: string, name: string): void {
    ConfigService.setAllListConfig(without(ConfigService.getAllListConfig(name), item), name);
  },

  setAllListConfig(list: readonly unknown[], name: string, journal = true): void {
    KeyValueStore.setList(name, list);
    if (journal) addToJournal("listConfig", "general", name, "update");
  },

  /** Returns a copy of the entry, or the default if the entry is missing or falsy. */
  getObjectConfig<T>(key: string, name: string, defaultValue: T): T {
    return (KeyValueStore.entryOf(name, key) as T) || defaultValue;
  },

  getAllObjectConfig<T = unknown>(name: string): StoredObject<T> {
    return KeyValueStore.objectOf(name) as StoredObject<T>;
  },

  setObjectConfig(key: string, value: unknown, name: string, journal = true): void {
    setEntry("objectConfig", name, key, value, journal && "update");
  },

  /**
   * For what a form confirms. Whoever has only looked at an entry, or added the key that each device has to be told, must
   * not undo what another device has changed.
   */
  editObjectConfig(key: string, value: object, name: string): void {
    const isEdited = JSON.stringify(value) !== JSON.stringify(KeyValueStore.entryOf(name, key));
    if (isEdited) ConfigService.setObjectConfig(key, value, name);
  },

  setAllObjectConfig(object: object, name: string): void {
    KeyValueStore.setItem(name, JSON.stringify(object));
  },

  deleteObjectConfig(key: string, name: string, journal = true): void {
    setEntry("objectConfig", name, key, undefined, journal && "delete");
  },

  getAllMapConfig(name: string): StoredObject<readonly string[]> {
    const map = KeyValueStore.objectOf(name);
    const lists = Object.entries(map).filter(([, list]) => Array.isArray(list));
    // Another device may have sent something else than lists, which no screen could show.
    const sound = lists.length === Object.keys(map).length ? map : Object.fromEntries(lists);
    return sound as StoredObject<readonly string[]>;
  },

  getMapConfig(key: string, name: string): readonly string[] {
    const list = KeyValueStore.objectOf(name)[key];
    return Array.isArray(list) ? list.filter((item) => typeof item === "string") : [];
  },

  /** The keys of all lists that contain the item, such as the names of the shelves that hold a book. */
  getFromAllMapConfig(item: string, name: string): string[] {
    const map = ConfigService.getAllMapConfig(name);
    return Object.keys(map).filter((key) => map[key]?.includes(item));
  },

  /** Adds an item to the front of the list under `key`, unless the list has it; creates the list if needed. */
  setMapConfig(key: string, item: string, name: string): void {
    const list = ConfigService.getMapConfig(key, name);
    const isNew = item !== "" && !list.includes(item);
    ConfigService.setOneMapConfig(key, isNew ? [item, ...list] : list, name);
  },

  setOneMapConfig(key: string, list: readonly unknown[], name: string, journal = true): void {
    setEntry("mapConfig", name, key, list, journal && "update");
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
    setEntry("mapConfig", name, key, undefined, journal && "delete");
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

  /**
   * The journal entry for a change that is about to be made. Only an item's first entry is a "save"; in a conflict it
   * loses against all others.
   */
  nextSyncRecord(key: SyncRecordKey, operation: string): SyncRecord {
    const last = ConfigService.getSyncRecord(key);
    const time = timeAfter(last, Date.now());
    const setting = settingOf(addressOf(key));
    const shares = last.shares ?? sharesBefore(setting);
    if (!last.operation) return { operation, time, ...(shares && { shares }) };
    const isDeletion = operation === "delete";
    const isWhole = !isMerged(setting);
    const isAnew = !isDeletion && last.operation === "delete" && isWhole;
    const revives = isAnew ? last.time : (last.revives ?? (isDeletion && isWhole ? 0 : undefined));
    return {
      operation: isDeletion ? operation : "update",
      time,
      ...(revives !== undefined && { revives }),
      ...(shares && { shares }),
      ...(last.apart !== undefined && { apart: last.apart }),
    };
  },

  /** The journal entry in its stored form, for callers that write it in one transaction with the change itself. */
  storedSyncRecord(key: SyncRecordKey, value: SyncRecord): StoredEntry {
    // Reading first sets a damaged journal aside; an entry could not be added to it.
    KeyValueStore.entryOf("syncRecord", addressOf(key));
    return { name: "syncRecord", key: addressOf(key), json: JSON.stringify(value) };
  },

  setAllSyncRecord(journal: object): void {
    KeyValueStore.setItem("syncRecord", JSON.stringify(journal));
  },
};

/** For classes that get the store passed in. */
export type ConfigStore = typeof ConfigService;

function hasOwnStyle(key: string): boolean {
  return (
    currentBookKey !== "" &&
    styleKeys.has(key) &&
    ConfigService.getAllListConfig("seperateStyleBooks").includes(currentBookKey)
  );
}

/** An older version of the app, or a backup, may have left a total without shares. What is read from now on is news. */
const sharesBefore = (setting: SettingAddress | undefined): Shares | undefined =>
  setting && isReadingTime(setting)
    ? sharesOfTotals(setting, KeyValueStore.entryOf(setting.item, setting.key))
    : undefined;

function setEntry(
  catergory: string,
  name: string,
  key: string,
  value: unknown,
  operation: string | false,
): void {
  const address = { type: "config", catergory, name, key };
  // Ask before the change: the entry of a reading time tells what there was.
  const entry = operation && ConfigService.nextSyncRecord(address, operation);
  KeyValueStore.setEntry(name, key, value);
  if (entry) ConfigService.setSyncRecord(address, entry);
}

function addToJournal(catergory: string, name: string, key: string, operation: string): void {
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
