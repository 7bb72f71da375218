// The settings document, `config.json`: each item of `configList` by name, as the text that the settings store keeps.
// Values from the cloud are used only if their name is known and their type is right.

import { configList } from "../settings/configList";
import { parseJson } from "../util/json";
import { fieldsOf, isPlainObject, type Journal, journalOf, kindOf, settingKey } from "./journal";
import { isReadingTime } from "./readingShares";

export type ItemName = (typeof configList)[number];
export type ItemKind = "listConfig" | "objectConfig" | "mapConfig";

/** A whole list (its `key` is its name), or one entry of an object or a map. */
export interface SettingAddress {
  kind: ItemKind;
  item: ItemName;
  key: string;
}

/** The keys of the books in the trash. */
export const TRASH: SettingAddress = { kind: "listConfig", item: "deletedBooks", key: "deletedBooks" };

const isTexts = (value: unknown) => Array.isArray(value) && value.every((each) => typeof each === "string");
const isNumber = (value: unknown) => typeof value === "number";
const texts = { kind: "listConfig", isSound: isTexts } as const;
const anyList = { kind: "listConfig", isSound: Array.isArray } as const;
const records = { kind: "objectConfig", isSound: isPlainObject } as const;

/** Null for plain texts, which have no journal entries. */
const items: Record<ItemName, { kind: ItemKind; isSound: (value: unknown) => boolean } | null> = {
  themeColors: anyList,
  readingTime: { kind: "objectConfig", isSound: isNumber },
  appVersion: null,
  cloudSyncTime: records,
  lastSyncTime: null,
  recentBooks: texts,
  koreaderBooks: records,
  recentAdd: texts,
  deletedBooks: texts,
  favoriteBooks: texts,
  bookCollection: records,
  shelfList: { kind: "mapConfig", isSound: isTexts },
  txtParsers: records,
  aiModelConfig: records,
  readingStats: { kind: "mapConfig", isSound: isTexts },
  noteTags: anyList,
  recordLocation: records,
  bookCovers: records,
  joinedBooks: records,
  thirdpartyToken: records,
  sortedShelfList: texts,
  kindleDeviceList: texts,
  kindleDevices: records,
  opdsCatalogs: records,
  opdsCatalogList: texts,
};

/** The app's own settings have a handful of levels, and no more entries than there are books. */
const DEEPEST = 50;
const MOST_ENTRIES = 200_000;

/** With a million levels or entries, each sync and each start would take many seconds. */
function isBoundless(value: unknown, levels = DEEPEST): boolean {
  if (typeof value !== "object" || value === null) return false;
  const entries = Object.values(value);
  return (
    levels === 0 || entries.length > MOST_ENTRIES || entries.some((entry) => isBoundless(entry, levels - 1))
  );
}

const isItemName = (name: string): name is ItemName => Object.hasOwn(items, name);

/** The text of an item that holds nothing; undefined for a plain text. */
export function emptyTextOf(name: ItemName): string | undefined {
  const kind = items[name]?.kind;
  return kind && (kind === "listConfig" ? "[]" : "{}");
}

/** Undefined for a setting that stays on its device. */
export function addressOf(journalKey: string): SettingAddress | undefined {
  const kind = kindOf(journalKey);
  const { name, key } = fieldsOf(journalKey);
  const item = kind === "listConfig" ? key : name;
  if (!isItemName(item)) return undefined;
  const known = items[item];
  return known && known.kind === kind ? { kind: known.kind, item, key } : undefined;
}

/** Whether a setting is merged when two devices have changed it: a list, or a reading time. */
export const isMerged = (address: SettingAddress | undefined): address is SettingAddress =>
  !!address &&
  (address.kind !== "objectConfig" || address.item === "bookCollection" || isReadingTime(address));

export const mergedItems: readonly ItemName[] = configList.filter((item) => {
  const kind = items[item]?.kind;
  return kind && isMerged({ kind, item, key: "" });
});

/** Those that hold lists. */
export const mergedLists: readonly ItemName[] = mergedItems.filter(
  (item) => item !== "readingTime" && item !== "readingStats",
);

export function journalKeyOf({ kind, item, key }: SettingAddress): string {
  return settingKey(kind, kind === "listConfig" ? "general" : item, key);
}

export const isObjectItem = (name: ItemName): boolean =>
  ["objectConfig", "mapConfig"].includes(items[name]?.kind ?? "");

/** Whether an item's text holds a list or an object, as the item requires. */
export function isSoundItem(name: ItemName, text: string): boolean {
  const kind = items[name]?.kind;
  if (!kind) return true;
  const value = parseJson(text);
  return (kind === "listConfig" ? Array.isArray : isPlainObject)(value) && !isBoundless(value);
}

/** The document's text, from each member's JSON text. */
export const textOfDocument = (members: ReadonlyMap<string, string>): string =>
  `{${[...members].map(([name, text]) => `"${name}":${text}`).join(",")}}`;

/**
 * Members that describe the document itself and the tables uploaded with it, since another device may read it together
 * with the journal of another run. Older versions of the app neither read nor write them.
 */
const companions = ["listJournal", "listOrigins", "tableSums", "run"] as const;

type Companion = (typeof companions)[number];

export const withCompanions = (
  members: ReadonlyMap<string, string>,
  texts: Readonly<Record<Companion, string>>,
): ReadonlyMap<string, string> =>
  new Map([...members, ...companions.map((name) => [name, JSON.stringify(texts[name])] as const)]);

export class ConfigDocument {
  private readonly parsed = new Map<ItemName, unknown>();

  constructor(private readonly members: Readonly<Record<string, unknown>>) {}

  /** Undefined when it is missing or of the wrong type. */
  valueAt({ kind, item, key }: SettingAddress): unknown {
    const whole = this.item(item);
    const entry = isPlainObject(whole) && Object.hasOwn(whole, key) ? whole[key] : undefined;
    const value = kind === "listConfig" ? whole : entry;
    return items[item]?.isSound(value) && !isBoundless(value) ? value : undefined;
  }

  /** The addresses of all settings in the document, or in the given items. */
  addresses(names: readonly ItemName[] = configList): SettingAddress[] {
    return names.flatMap((item) => {
      const kind = items[item]?.kind;
      if (!kind) return [];
      const whole = this.item(item);
      const keys = kind === "listConfig" ? [item] : Object.keys(isPlainObject(whole) ? whole : {});
      return keys
        .map((key) => ({ kind, item, key }))
        .filter((address) => this.valueAt(address) !== undefined);
    });
  }

  textOf(name: ItemName | Companion): string | undefined {
    const text = this.members[name];
    return typeof text === "string" ? text : undefined;
  }

  /** The lists' journal entries; undefined in a document of an older version. */
  async listJournal(): Promise<Journal | undefined> {
    const entries = parseJson(this.textOf("listJournal") ?? "");
    return isPlainObject(entries) ? journalOf(entries) : undefined;
  }

  /** The checksums of the tables' files at the time of the document's upload. */
  tableSums(): Readonly<Record<string, unknown>> {
    const sums = parseJson(this.textOf("tableSums") ?? "");
    return isPlainObject(sums) ? sums : {};
  }

  private item(name: ItemName): unknown {
    const text = this.textOf(name);
    if (!this.parsed.has(name)) this.parsed.set(name, text === undefined ? undefined : parseJson(text));
    return this.parsed.get(name);
  }
}
