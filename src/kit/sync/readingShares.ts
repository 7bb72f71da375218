// Adds up the reading times of several devices. The settings hold totals only, so the journal entries say what each
// device has contributed since a common start. A device only changes its own share, and shares only grow: of two
// versions the larger counts.
//
// Older versions of the app know totals only, and take the newer one as a whole. Such a total may contain any of the
// known shares, and nobody can tell which. So it is a new start. Of two states with different starts the larger total
// counts, since it may contain the other. Adding them up would count a time twice, and again at each round.
//
// The first version that knew shares does add its own to any start that it gets. So a mere total, as a backup leaves it,
// does not replace shares that were counted from nothing: only what it has beyond their sum becomes the start.

import * as v from "valibot";
import type { SettingAddress } from "./configDocument";
import type { Side } from "./mergeLists";

/** Seconds by device, for each book. */
const SharesOfBooks = v.record(v.string(), v.record(v.string(), v.number()));

export type Shares = v.InferOutput<typeof SharesOfBooks>;

type SharesOfBook = Readonly<Record<string, number>>;

/** Holds the total from which the devices' shares are counted. It identifies the start. */
const START = "";

/** Whether a setting is a book's reading time, or the reading times of one day. */
export const isReadingTime = (address: SettingAddress | undefined): boolean =>
  address?.item === "readingTime" || address?.item === "readingStats";

export function sharesIn(value: unknown): Shares | undefined {
  const { success, output } = v.safeParse(SharesOfBooks, value);
  return success ? output : undefined;
}

/** For totals of which nobody has noted the shares. */
export const sharesOfTotals = (address: SettingAddress, value: unknown): Shares =>
  Object.fromEntries([...totalsIn(address, value)].map(([book, total]) => [book, { [START]: total }]));

/** `device` is the one whose time "ours" is. */
export function mergeReadingTime(
  address: SettingAddress,
  device: string,
  ours: Side,
  theirs: Side,
): { value: unknown; shares: Shares } {
  const sharesOf = ({ value, entry }: Side) => entry?.shares ?? sharesOfTotals(address, value);
  const [known, come] = [sharesOf(ours), sharesOf(theirs)];
  const totals = totalsIn(address, ours.value);
  const books = new Set([...totals.keys(), ...Object.keys(known), ...Object.keys(come)]);
  const merged = [...books].sort().map((book) => {
    const shares = mergeShares(known[book] ?? {}, come[book] ?? {});
    // No other device has heard of what was read here since the last sync, so no total contains it.
    const news = (totals.get(book) ?? 0) - sum(known[book] ?? {});
    const all = news > 0 ? { ...shares, [device]: (shares[device] ?? 0) + news } : shares;
    return { book, shares: all, total: sum(all) };
  });
  const isDay = address.item === "readingStats" && merged.length > 0;
  return {
    value: isDay ? merged.map(({ book, total }) => `${book}-${total}`) : merged[0]?.total,
    shares: Object.fromEntries(merged.map(({ book, shares }) => [book, shares])),
  };
}

function mergeShares(one: SharesOfBook, other: SharesOfBook): SharesOfBook {
  const apart = (one[START] ?? 0) - (other[START] ?? 0);
  if (apart !== 0) {
    const [larger, smaller] = (sum(one) - sum(other) || -apart) > 0 ? [one, other] : [other, one];
    const isMereTotal = larger[START] === sum(larger);
    return isMereTotal && !smaller[START] ? { ...smaller, [START]: sum(larger) - sum(smaller) } : larger;
  }
  const names = [...new Set([...Object.keys(one), ...Object.keys(other)])];
  return Object.fromEntries(names.map((name) => [name, Math.max(one[name] ?? 0, other[name] ?? 0)]));
}

const sum = (shares: SharesOfBook) => Object.values(shares).reduce((all, each) => all + each, 0);

/** Seconds by book. */
function totalsIn({ key }: SettingAddress, value: unknown): Map<string, number> {
  if (typeof value === "number") return new Map([[key, value]]);
  // A day's entries are "BOOK-SECONDS".
  const entries = Array.isArray(value) ? value.map(String) : [];
  return new Map(
    entries.map((entry) => {
      const hyphen = entry.lastIndexOf("-");
      return [entry.slice(0, Math.max(hyphen, 0)), Number(entry.slice(hyphen + 1)) || 0];
    }),
  );
}
