// The lists from the last settings documents that this device has read or uploaded. They are stored on the device only.
// A sync merges lists against the latest state that both sides have in common (a three-way merge).

import * as v from "valibot";
import { parseJson } from "../util/json";
import { timeOfStamp } from "./compareJournals";
import { ConfigDocument, mergedLists } from "./configDocument";
import { isWithin, type Stamps } from "./listOrigins";

export interface ListBase {
  /** The syncs whose changes the document contains. */
  stamps: Stamps;
  /** Texts of settings items, by name. */
  lists: Record<string, string>;
}

/** Several, since uploads can fail or be overwritten: the common state may be some syncs old. */
const MOST = 12;

/** The documents share most of their lists, so each text is stored once and referred to by its index. */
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

/** The latest first; empty when the text cannot be read. Then a merge removes nothing. */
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

/** The latest known state whose changes a document with these stamps contains. */
export function originOf(bases: readonly ListBase[], stamps: Stamps): ListBase | undefined {
  const sum = (base: ListBase) => Object.values(base.stamps).reduce((all, time) => all + time, 0);
  const [latest] = bases
    .filter((base) => isWithin(base.stamps, stamps))
    .sort((one, other) => sum(other) - sum(one));
  return latest;
}

/** Adds a state and drops the oldest, but keeps `origin`, the one that the cloud's document is based on. */
export function withBase(bases: readonly ListBase[], base: ListBase, origin?: ListBase): readonly ListBase[] {
  const isKnown = bases.some((known) => isSame(known, base));
  if (isKnown || Object.keys(base.stamps).length === 0) return bases;
  const kept = [base, ...bases].slice(0, MOST);
  return origin && !kept.includes(origin) ? [...kept, origin] : kept;
}

export const documentOf = ({ lists }: ListBase): ConfigDocument => new ConfigDocument(lists);

export function baseFrom(document: ConfigDocument): ListBase {
  const texts = mergedLists.map((name) => [name, document.textOf(name)]);
  return {
    stamps: stampsOf(document),
    lists: Object.fromEntries(texts.filter(([, text]) => text !== undefined)),
  };
}

export function stampsOf(document: ConfigDocument): Stamps {
  const stamps = document.addresses(["cloudSyncTime"]);
  return Object.fromEntries(stamps.map((address) => [address.key, timeOfStamp(document.valueAt(address))]));
}

const isSame = (one: object, other: object) => JSON.stringify(one) === JSON.stringify(other);
