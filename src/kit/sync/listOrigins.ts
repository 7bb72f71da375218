// For each entry of a list, the sync that first uploaded it. When only one side has an entry, this tells whether the
// other has removed it or never had it: it was removed if that side knows the sync. Unlike `listBases.ts` this needs no
// common older state, so it also works after documents were overwritten or damaged.

import * as v from "valibot";
import { parseJson } from "../util/json";

/** The syncs whose changes some state of the lists contains: for each device id, the time of the last one. */
export type Stamps = Readonly<Record<string, number>>;

export type Origin = readonly [device: string, time: number];

/**
 * For entries from a document of an older version of the app, which does not tell origins. They are judged by the last
 * common state, as by that version.
 */
export const UNKNOWN: Origin = ["", 0];

/** By journal key, and by the ids of the list's entries. */
export type ListOrigins = Map<string, ReadonlyMap<string, Origin>>;

export const knows = (stamps: Stamps, [device, time]: Origin): boolean => (stamps[device] ?? -1) >= time;

export const isWithin = (stamps: Stamps, others: Stamps): boolean =>
  Object.entries(stamps).every((origin) => knows(others, origin));

const Stored = v.object({
  syncs: v.array(v.tuple([v.string(), v.number()])),
  /** For each entry, the index of its origin in `syncs`. */
  lists: v.record(
    v.string(),
    v.object({ ids: v.optional(v.array(v.string())), places: v.array(v.number()) }),
  ),
});

/** The ids can be left out in a document that has the lists themselves. */
export function textOfOrigins(origins: ListOrigins, hasIds: boolean): string {
  const places = new Map<string, number>();
  const placeOf = (origin: Origin) => {
    const text = JSON.stringify(origin);
    const place = places.get(text) ?? places.size;
    places.set(text, place);
    return place;
  };
  const lists = [...origins].map(([key, list]) => [
    key,
    { ...(hasIds && { ids: [...list.keys()] }), places: [...list.values()].map(placeOf) },
  ]);
  return `{"lists":${JSON.stringify(Object.fromEntries(lists))},"syncs":[${[...places.keys()].join()}]}`;
}

/** `idsOf` gives the ids that the text leaves out. Empty when the text cannot be read. */
export function originsIn(text: string | undefined, idsOf: (journalKey: string) => string[]): ListOrigins {
  const { success, output } = v.safeParse(Stored, parseJson(text ?? ""));
  const origins: ListOrigins = new Map();
  if (!success) return origins;
  for (const [key, { ids = idsOf(key), places }] of Object.entries(output.lists)) {
    const known = ids.flatMap((id, at) => {
      const origin = output.syncs[places[at] ?? -1];
      return origin ? [[id, origin] as const] : [];
    });
    if (ids.length === places.length) origins.set(key, new Map(known));
  }
  return origins;
}
