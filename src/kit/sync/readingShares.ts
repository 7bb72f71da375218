// Adds up the reading times of several devices. The settings hold totals only, so the journal entries say what each
// device has contributed. A device only changes its own share, and shares only grow: of two versions the larger counts.

import * as v from "valibot";
import type { SettingAddress } from "./configDocument";
import type { Side } from "./mergeLists";

/** Seconds by device, for each book. */
const SharesOfBooks = v.record(v.string(), v.record(v.string(), v.number()));

export type Shares = v.InferOutput<typeof SharesOfBooks>;

/** Holds what only totals without shares tell of. */
const UNKNOWN = "";

/** Whether a setting is a book's reading time, or the reading times of one day. */
export const isReadingTime = (address: SettingAddress | undefined): boolean =>
  address?.item === "readingTime" || address?.item === "readingStats";

export function sharesIn(value: unknown): Shares | undefined {
  const { success, output } = v.safeParse(SharesOfBooks, value);
  return success ? output : undefined;
}

/** `device` is the one whose time "ours" is. */
export function mergeReadingTime(
  { item, key }: SettingAddress,
  device: string,
  ours: Side,
  theirs: Side,
): { value: unknown; shares: Shares } {
  const sides = [ours, theirs].map(({ value, entry }) => ({
    totals: typeof value === "number" ? new Map([[key, value]]) : timesOfDay(value),
    shares: entry?.shares,
  }));
  const books = new Set(
    sides.flatMap(({ totals, shares }) => [...totals.keys(), ...Object.keys(shares ?? {})]),
  );
  const merged = [...books].sort().map((book) => {
    const shares = new Map<string, number>();
    const add = (name: string, seconds: number) =>
      seconds > 0 && shares.set(name, (shares.get(name) ?? 0) + seconds);
    for (const side of sides) {
      for (const [name, seconds] of Object.entries(side.shares?.[book] ?? {}))
        add(name, seconds - (shares.get(name) ?? 0));
    }
    const [here] = sides;
    // What was read here since the last sync.
    if (here?.shares) add(device, (here.totals.get(book) ?? 0) - sum(Object.values(here.shares[book] ?? {})));
    // A total without shares, from an older version or a backup, may contain any of them.
    for (const side of sides)
      if (!side.shares) add(UNKNOWN, (side.totals.get(book) ?? 0) - sum(shares.values()));
    return { book, shares: Object.fromEntries(shares), total: sum(shares.values()) };
  });
  const isDay = item === "readingStats" && merged.length > 0;
  return {
    value: isDay ? merged.map(({ book, total }) => `${book}-${total}`) : merged[0]?.total,
    shares: Object.fromEntries(merged.map(({ book, shares }) => [book, shares])),
  };
}

const sum = (numbers: Iterable<number>) => [...numbers].reduce((all, each) => all + each, 0);

/** A day's entries are "BOOK-SECONDS". */
function timesOfDay(value: unknown): Map<string, number> {
  const entries = Array.isArray(value) ? value.map(String) : [];
  return new Map(
    entries.map((entry) => {
      const hyphen = entry.lastIndexOf("-");
      return [entry.slice(0, Math.max(hyphen, 0)), Number(entry.slice(hyphen + 1)) || 0];
    }),
  );
}
