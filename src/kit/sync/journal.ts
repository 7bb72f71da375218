// The sync journal: for each record and setting that ever changed, the last operation and its time.

import { databaseList, type TableName } from "../records/databaseList";
import type { SyncRecord } from "../settings/configService";
import { inSlices, joinInSlices } from "../util/inSlices";

/** By dotted keys: "database.sqlite.TABLE.KEY" and "config.KIND.NAME.KEY". */
export type Journal = Map<string, SyncRecord>;

export const settingKinds = ["readerConfig", "listConfig", "objectConfig", "mapConfig"] as const;

export type SettingKind = (typeof settingKinds)[number];
export type JournalKind = TableName | SettingKind;

export const journalKinds: readonly JournalKind[] = [...databaseList, ...settingKinds];

export const recordPrefix = (table: TableName): string => `database.sqlite.${table}.`;

/** A list's key has "general" for a name, and the list's name for a key. */
export const settingKey = (kind: SettingKind, name: string, key: string): string =>
  `config.${kind}.${name}.${key}`;

const prefixes = [
  ...databaseList.map((kind) => ({ kind, prefix: recordPrefix(kind) })),
  ...settingKinds.map((kind) => ({ kind, prefix: `config.${kind}.` })),
];

/** Undefined for a key of an app that knows more than this one. */
export function kindOf(journalKey: string): JournalKind | undefined {
  return prefixes.find(({ prefix }) => journalKey.startsWith(prefix))?.kind;
}

export const isTable = (kind: JournalKind): kind is TableName => !kind.endsWith("Config");

/** The key is all that follows the third dot: a shelf may be called "Vol. 1". */
export function fieldsOf(journalKey: string): { name: string; key: string } {
  const [, , name = "", ...rest] = journalKey.split(".");
  return { name, key: rest.join(".") };
}

export const isLiving = (entry: SyncRecord | undefined): boolean => !!entry && entry.operation !== "delete";

export function isSameEntry(one: SyncRecord | undefined, other: SyncRecord | undefined): boolean {
  return one?.operation === other?.operation && Object.is(one?.time, other?.time);
}

/** An edit that overtakes one which has made the thing anew says so in its turn, or the old deletion would return. */
export function withRevival(entry: SyncRecord, other: SyncRecord | undefined): SyncRecord {
  const revives = other?.revives ?? -1;
  const isNews = isLiving(entry) && revives > (entry.revives ?? -1);
  return isNews ? { ...entry, operation: "update", revives } : entry;
}

export function isPlainObject(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** Leaves out what is no entry. One without a time is neither older nor newer than any other. */
export async function journalOf(document: Readonly<Record<string, unknown>>): Promise<Journal> {
  const journal: Journal = new Map();
  await inSlices(Object.keys(document), (key) => {
    const entry = document[key];
    if (!isPlainObject(entry) || typeof entry.operation !== "string") return;
    const { operation, time, revives } = entry;
    const known = { operation, time: typeof time === "number" ? time : Number.NaN };
    journal.set(key, typeof revives === "number" ? { ...known, revives } : known);
  });
  return journal;
}

export async function textOfJournal(journal: Journal): Promise<string> {
  return `{${await joinInSlices(journal, ([key, entry]) => `${JSON.stringify(key)}:${JSON.stringify(entry)}`)}}`;
}
