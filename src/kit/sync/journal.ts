// The sync journal holds the last operation and its time for each record and setting that was ever changed.

import { databaseList, type TableName } from "../records/databaseList";
import type { SyncRecord } from "../settings/configService";
import { inSlices, joinInSlices } from "../util/inSlices";
import { sharesIn } from "./readingShares";

/** Entries by journal key: "database.sqlite.TABLE.KEY" or "config.KIND.NAME.KEY". */
export type Journal = Map<string, SyncRecord>;

export const settingKinds = ["readerConfig", "listConfig", "objectConfig", "mapConfig"] as const;

export type SettingKind = (typeof settingKinds)[number];
export type JournalKind = TableName | SettingKind;

export const journalKinds: readonly JournalKind[] = [...databaseList, ...settingKinds];

export const recordPrefix = (table: TableName): string => `database.sqlite.${table}.`;

/** For a list, `name` is "general" and `key` is the list's name. */
export const settingKey = (kind: SettingKind, name: string, key: string): string =>
  `config.${kind}.${name}.${key}`;

const prefixes = [
  ...databaseList.map((kind) => ({ kind, prefix: recordPrefix(kind) })),
  ...settingKinds.map((kind) => ({ kind, prefix: `config.${kind}.` })),
];

/** Undefined for keys of newer versions of the app. */
export function kindOf(journalKey: string): JournalKind | undefined {
  return prefixes.find(({ prefix }) => journalKey.startsWith(prefix))?.kind;
}

export const isTable = (kind: JournalKind): kind is TableName => !kind.endsWith("Config");

/** The key is everything after the third dot, since it may contain dots: a shelf may be called "Vol. 1". */
export function fieldsOf(journalKey: string): { name: string; key: string } {
  const [, , name = "", ...rest] = journalKey.split(".");
  return { name, key: rest.join(".") };
}

export const isLiving = (entry: SyncRecord | undefined): boolean => !!entry && entry.operation !== "delete";

export function isSameEntry(one: SyncRecord | undefined, other: SyncRecord | undefined): boolean {
  return one?.operation === other?.operation && Object.is(one?.time, other?.time);
}

/**
 * The time for a change that is made now. It has to count as newer than the last one, also if that comes from a device
 * whose clock is ahead. Another device may go on from the same change, so a random part keeps the two from having equal
 * times, by which each would keep its own.
 */
export function timeAfter(before: SyncRecord | undefined, now: number): number {
  const last = Math.max(before?.time || 0, before?.revives ?? 0);
  return now > last ? now : last + 1 + Math.random() * 1000;
}

/** Whether two devices have each created a record, by chance with the same key: a sync would have made them the same. */
export const isCreatedTwice = (one: SyncRecord, other: SyncRecord): boolean =>
  [one, other].every(({ operation, time }) => operation === "save" && time > 0) && one.time !== other.time;

/** Keeps `revives` when a change replaces one that has it. Otherwise an old deletion would win again. */
export function withRevival(entry: SyncRecord, other: SyncRecord | undefined): SyncRecord {
  const revives = other?.revives ?? -1;
  if (revives <= (entry.revives ?? -1) || isLiving(entry) !== isLiving(other)) return entry;
  return { ...entry, operation: isLiving(entry) ? "update" : entry.operation, revives };
}

export function isPlainObject(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** Leaves out invalid entries. One without a time is neither older nor newer than any other. */
export async function journalOf(document: Readonly<Record<string, unknown>>): Promise<Journal> {
  const journal: Journal = new Map();
  await inSlices(Object.keys(document), (key) => {
    const entry = document[key];
    if (!isPlainObject(entry) || typeof entry.operation !== "string") return;
    const { operation, time, revives, keepsFile, md5, edited, apart } = entry;
    const shares = entry.shares === undefined ? undefined : sharesIn(entry.shares);
    journal.set(key, {
      operation,
      time: typeof time === "number" ? time : Number.NaN,
      ...(typeof revives === "number" && { revives }),
      ...(keepsFile === true && { keepsFile }),
      ...(typeof md5 === "string" && { md5 }),
      ...(typeof edited === "number" && { edited }),
      ...(shares && { shares }),
      ...(typeof apart === "string" && { apart }),
    });
  });
  return journal;
}

/** `run` is the name of the sync run that writes the journal. */
export async function textOfJournal(journal: Journal, run?: string): Promise<string> {
  const entries = await joinInSlices(
    journal,
    ([key, entry]) => `${JSON.stringify(key)}:${JSON.stringify(entry)}`,
  );
  return `{${[run && `"run":${JSON.stringify(run)}`, entries].filter(Boolean).join()}}`;
}
