// The lists of the last config documents that this device has read or sent. They stay on the device: a sync tells by
// them what was added here and what was removed elsewhere.

import * as v from "valibot";
import { parseJson } from "../util/json";
import { timeOfStamp } from "./compareJournals";
import { ConfigDocument, mergedItems } from "./configDocument";

export interface ListBase {
  /** The last sync of each device, by its id, that went into the document. */
  stamps: Record<string, number>;
  /** Texts of settings items, by name. */
  lists: Record<string, string>;
}

/** Uploads can fail, get lost or be overwritten for a while before one is known to have arrived. */
const MOST = 12;

/** Most documents have most lists in common. Each text is stored once, and named by its place among all. */
const Stored = v.object({
  texts: v.array(v.string()),
  bases: v.array(
    v.object({ stamps: v.record(v.string(), v.number()), lists: v.record(v.string(), v.number()) }),
  ),
});

export function textOfBases(bases: readonly ListBase[]): string {
  const places = new Map<string, number>();
  const placeOf = (text: string) => {
    const place = places.get(text) ?? places.size;
    places.set(text, place);
    return place;
  };
  const stored = bases.map(({ stamps, lists }) => ({ stamps, lists: mapValues(lists, placeOf) }));
  return JSON.stringify({ texts: [...places.keys()], bases: stored });
}

/** The latest first. None when they cannot be read: a sync then takes nothing away from any list. */
export function basesIn(text: string): ListBase[] {
  const { success, output } = v.safeParse(Stored, parseJson(text));
  if (!success) return [];
  const { texts, bases } = output;
  return bases.map(({ stamps, lists }) => ({
    stamps,
    lists: mapValues(lists, (place) => texts[place] ?? ""),
  }));
}

const mapValues = <From, To>(record: Record<string, From>, map: (value: From) => To): Record<string, To> =>
  Object.fromEntries(Object.entries(record).map(([name, value]) => [name, map(value)]));

/** The latest state that went into a document with these stamps, whatever has overtaken or overwritten others. */
export function originOf(bases: readonly ListBase[], stamps: ListBase["stamps"]): ListBase | undefined {
  const sum = (base: ListBase) => Object.values(base.stamps).reduce((all, time) => all + time, 0);
  const [latest] = bases
    .filter((base) => isWithin(base.stamps, stamps))
    .sort((one, other) => sum(other) - sum(one));
  return latest;
}

/** `origin` is that of the cloud's document, which stays until the cloud goes back to a later one. */
export function withBase(bases: readonly ListBase[], base: ListBase, origin?: ListBase): readonly ListBase[] {
  const isKnown = bases.some((known) => isSame(known, base));
  if (isKnown || Object.keys(base.stamps).length === 0) return bases;
  const kept = [base, ...bases].slice(0, MOST);
  return origin && !kept.includes(origin) ? [...kept, origin] : kept;
}

export const documentOf = ({ lists }: ListBase): ConfigDocument => new ConfigDocument(lists);

export function baseFrom(document: ConfigDocument): ListBase {
  const texts = mergedItems.map((name) => [name, document.textOf(name)]);
  return {
    stamps: stampsOf(document),
    lists: Object.fromEntries(texts.filter(([, text]) => text !== undefined)),
  };
}

export function stampsOf(document: ConfigDocument): ListBase["stamps"] {
  const stamps = document.addresses(["cloudSyncTime"]);
  return Object.fromEntries(stamps.map((address) => [address.key, timeOfStamp(document.valueAt(address))]));
}

export const isWithin = (stamps: ListBase["stamps"], others: ListBase["stamps"]) =>
  Object.entries(stamps).every(([device, time]) => time <= (others[device] ?? -1));

const isSame = (one: object, other: object) => JSON.stringify(one) === JSON.stringify(other);
