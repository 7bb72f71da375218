// The lists of the last config documents that this device has read or sent. They stay on the device: a sync tells by
// them what was added here and what was removed elsewhere.

import * as v from "valibot";
import { timeOfStamp } from "./compareJournals";
import { ConfigDocument, mergedItems } from "./configDocument";

const ListBase = v.object({
  /** The last sync of each device, by its id, that went into the document. */
  stamps: v.record(v.string(), v.number()),
  /** Texts of settings items, by name. */
  lists: v.record(v.string(), v.string()),
});
export type ListBase = v.InferOutput<typeof ListBase>;

/** The latest first. */
export const ListBases = v.array(ListBase);

/** Uploads can fail, get lost or be overwritten for a while before one is known to have arrived. */
const MOST = 8;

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
  const [last] = bases;
  const isUnchanged = last && isWithin(last.stamps, base.stamps) && isSame(last.lists, base.lists);
  if (isUnchanged || bases.some((known) => isSame(known, base)) || Object.keys(base.stamps).length === 0)
    return bases;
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

const isWithin = (stamps: ListBase["stamps"], others: ListBase["stamps"]) =>
  Object.entries(stamps).every(([device, time]) => time <= (others[device] ?? -1));

const isSame = (one: object, other: object) => JSON.stringify(one) === JSON.stringify(other);
