// Merges two versions of a list, shelf or collection, keeping the additions and removals of both. `base` is the latest
// state that both have in common. Without it, and without the entries' origins, nothing is removed.

import type { SyncRecord } from "../settings/configService";
import { isPlainObject } from "./journal";
import { knows, type Origin, type Stamps } from "./listOrigins";

export interface Side {
  /** Undefined when it was deleted. */
  value: unknown;
  entry: SyncRecord | undefined;
  /** The origins of the list's entries, by id, as far as they are known. */
  origins?: ReadonlyMap<string, Origin>;
  /** The syncs whose changes this side contains. */
  stamps?: Stamps;
}

/** Undefined when it is deleted. If one device deletes a shelf and another adds a book, the shelf keeps that book. */
export function mergeSetting(base: unknown, ours: Side, theirs: Side): unknown {
  const [newer, older] = timeOf(ours) > timeOf(theirs) ? [ours, theirs] : [theirs, ours];
  const list = mergeLists(listIn(base), newer, older);
  if (newer.value !== undefined && older.value !== undefined) {
    const isRenamed = frameOf(newer.value) !== frameOf(base);
    return withList(isRenamed ? newer.value : older.value, list);
  }
  const [living, deleted] = newer.value === undefined ? [older, newer] : [newer, older];
  const isNew = base === undefined && listIn(living.value).length === 0;
  const stays = isNew || list.length > 0 || isAnew(living, deleted);
  return living.value !== undefined && stays ? withList(living.value, list) : undefined;
}

/** Whether this side was restored and the other did not know. Then the other's removals do not count. */
const isAnew = ({ entry }: Side, other: Side): boolean =>
  (entry?.revives ?? -1) > (other.entry?.revives ?? -1);

const idOf = (entry: unknown): string => JSON.stringify(entry);

export const idsIn = (value: unknown): string[] => [...new Set(listIn(value).map(idOf))];

function mergeLists(base: unknown[], newer: Side, older: Side): unknown[] {
  const byId = (list: unknown[]) => new Map(list.map((item) => [idOf(item), item]));
  const [inBase, inNewer, inOlder] = [byId(base), byId(listIn(newer.value)), byId(listIn(older.value))];
  const isKept = (id: string) => {
    if (inNewer.has(id) && inOlder.has(id)) return true;
    if (!inNewer.has(id) && !inOlder.has(id)) return false;
    const [holder, other] = inNewer.has(id) ? [newer, older] : [older, newer];
    const origin = holder.origins?.get(id);
    const isRemoved = origin?.[0] && other.stamps ? knows(other.stamps, origin) : inBase.has(id);
    return !isRemoved || isAnew(holder, other);
  };
  const places = new Map([...inBase.keys()].map((id, place) => [id, place]));
  const moved = [inNewer, inOlder].flatMap((side) => movedToFront([...side.keys()], places));
  return [...new Set([...moved, ...inBase.keys()])]
    .filter(isKept)
    .map((id) => inNewer.get(id) ?? inOlder.get(id));
}

/** The ids that were moved or added to the front: all before the longest tail that still has the old order. */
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

/** A collection holds its list in the field "books". */
function listIn(value: unknown): unknown[] {
  const list = isPlainObject(value) ? value.books : value;
  return Array.isArray(list) ? list : [];
}

const withList = (value: unknown, list: unknown[]) =>
  isPlainObject(value) ? { ...value, books: list } : list;

const frameOf = (value: unknown) => JSON.stringify(withList(value, []));
