// What two devices have made of one list, shelf or collection, in one: the additions and removals of both hold, judged
// against the state from which both set out. Without such a state nothing is taken away.

import type { SyncRecord } from "../settings/configService";
import type { ItemName } from "./configDocument";
import { isPlainObject } from "./journal";

export interface Side {
  /** Undefined: it was deleted. */
  value: unknown;
  entry: SyncRecord | undefined;
}

/** Answers undefined when it is deleted. A shelf that was deleted here and got a book there stays, with that book. */
export function mergeSetting(item: ItemName, base: unknown, ours: Side, theirs: Side): unknown {
  const [newer, older] = timeOf(ours) > timeOf(theirs) ? [ours, theirs] : [theirs, ours];
  const list = mergeLists(listIn(base), listIn(newer.value), listIn(older.value), {
    keepsNewer: isAnew(newer, older),
    keepsOlder: isAnew(older, newer),
    idOf: item === "readingStats" ? bookOfStat : JSON.stringify,
  });
  if (newer.value !== undefined && older.value !== undefined) {
    const isRenamed = frameOf(newer.value) !== frameOf(base);
    return withList(isRenamed ? newer.value : older.value, list);
  }
  const [living, deleted] = newer.value === undefined ? [older, newer] : [newer, older];
  const stays = base === undefined || list.length > 0 || isAnew(living, deleted);
  return living.value !== undefined && stays ? withList(living.value, list) : undefined;
}

/** Where a restore has put a list in place, only somebody who knew of that can take anything away. */
const isAnew = ({ entry }: Side, other: Side): boolean =>
  (entry?.revives ?? -1) > (other.entry?.revives ?? -1);

interface ListRules {
  keepsNewer: boolean;
  keepsOlder: boolean;
  /** Items with the same one are versions of each other. */
  idOf: (item: unknown) => string;
}

function mergeLists(base: unknown[], newer: unknown[], older: unknown[], rules: ListRules): unknown[] {
  const { keepsNewer, keepsOlder, idOf } = rules;
  const byId = (list: unknown[]) => new Map(list.map((item) => [idOf(item), item]));
  const [inBase, inNewer, inOlder] = [byId(base), byId(newer), byId(older)];
  const isKept = (id: string) => {
    if (inNewer.has(id) && inOlder.has(id)) return true;
    return !inBase.has(id) || (inNewer.has(id) ? keepsNewer : inOlder.has(id) && keepsOlder);
  };
  const latest = (id: string) => {
    const isChanged = JSON.stringify(inNewer.get(id)) !== JSON.stringify(inBase.get(id));
    return (isChanged ? inNewer.get(id) : undefined) ?? inOlder.get(id) ?? inNewer.get(id);
  };
  const places = new Map([...inBase.keys()].map((id, place) => [id, place]));
  const moved = [inNewer, inOlder].flatMap((side) => movedToFront([...side.keys()], places));
  return [...new Set([...moved, ...inBase.keys()])].filter(isKept).map(latest);
}

/** Lists begin with what was touched last: all before the longest end that still has the old order. */
function movedToFront(ids: string[], places: ReadonlyMap<string, number>): string[] {
  let end = ids.length;
  let next = Number.POSITIVE_INFINITY;
  while (end > 0) {
    const place = places.get(ids[end - 1] ?? "") ?? Number.POSITIVE_INFINITY;
    if (place >= next) break;
    next = place;
    end -= 1;
  }
  return ids.slice(0, end);
}

const timeOf = ({ entry }: Side) => entry?.time || 0;

/** A day's reading is "BOOK-SECONDS" for each book. */
const bookOfStat = (entry: unknown) => String(entry).replace(/-[^-]*$/, "");

/** A collection has its list in "books". */
function listIn(value: unknown): unknown[] {
  const list = isPlainObject(value) ? value.books : value;
  return Array.isArray(list) ? list : [];
}

const withList = (value: unknown, list: unknown[]) =>
  isPlainObject(value) ? { ...value, books: list } : list;

const frameOf = (value: unknown) => JSON.stringify(withList(value, []));
