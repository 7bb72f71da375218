/*
 * Checks that `mergeReadingTime` adds up what several devices have read without counting a time
 * twice. Fixed cases give exact totals, and merging a result with itself must change nothing. A
 * seeded simulation then mixes devices that know shares with old ones that send bare totals, and
 * compares them with the seconds really read. The last test merges all pairs of some states from
 * both sides.
 */
import { describe, expect, test } from "vitest";
import { World } from "../../../test/soak/world";
import type { Side } from "./mergeLists";
import { mergeReadingTime, type Shares, sharesOfTotals } from "./readingShares";

const time = { kind: "objectConfig", item: "readingTime", key: "7" } as const;
const day = { kind: "mapConfig", item: "readingStats", key: "2026-05-01" } as const;
/**
 * Without `shares` the side looks like one from an older version, and its whole total becomes a
 * start. An empty object differs from that: it says that shares are known but none is noted yet,
 * so the total counts as the device's own news.
 */
const side = (value: unknown, shares?: Shares, time = 1): Side => ({
  value,
  entry: { operation: "update", time, ...(shares && { shares }) },
});
const timeOf = ({ entry }: Side) => entry?.time ?? 0;

// In "read on both since", ours has 52 but its shares sum to 42, so 10 seconds are news. The
// larger shares are a: 10 and b: 37, and a grows to 20, which makes 57.
test.each([
  ["read on both before they met", side(12, {}), side(32, { 7: { b: 32 } }), 44],
  ["read on both since", side(52, { 7: { a: 10, b: 32 } }), side(47, { 7: { a: 10, b: 37 } }), 57],
  ["the other knows nothing newer", side(42, { 7: { a: 10, b: 32 } }), side(10, { 7: { a: 10 } }), 42],
  ["only there", side(undefined), side(32, { 7: { b: 32 } }), 32],
  ["only here", side(12, {}), { value: undefined, entry: undefined }, 12],
  ["restored from a backup", side(50), side(40, { 7: { a: 10, b: 30 } }), 50],
  ["both from an older version", side(100), side(110), 110],
  ["here from an older version", side(100), side(105, { 7: { "": 100, b: 5 } }), 105],
  ["an older version has sent the sum", side(44, { 7: { a: 12, b: 32 } }), side(50), 50],
  ["read here since, which no older version can know", side(47, { 7: { a: 12, b: 32 } }), side(50), 53],
  ["only one knows shares of an old total", side(4, { 7: { "": 1, a: 3 } }), side(4, { 7: { "": 4 } }), 4],
  [
    "read on both since the same old total",
    side(15, { 7: { "": 10 } }),
    side(13, { 7: { "": 10, b: 3 } }),
    18,
  ],
])("%s", (_name, ours, theirs, total) => {
  const merged = mergeReadingTime(time, "a", ours, theirs);
  expect(merged.value).toBe(total);
  // The same again changes nothing, on either device.
  for (const device of ["a", "b"]) {
    // The total now equals the sum of the shares, so there is no news to add under either device
    // name.
    const again = mergeReadingTime(time, device, side(total, merged.shares), side(total, merged.shares));
    expect(again).toEqual(merged);
  }
});

// For 50, the 10 seconds beyond the known sum of 40 become the start. For 40 nothing is left over,
// so no start is noted.
test.each([
  [40, { a: 10, b: 30 }],
  [50, { "": 10, a: 10, b: 30 }],
])("a restored total of %i replaces no shares, or other versions would add them to it", (total, shares) => {
  const merged = mergeReadingTime(time, "a", side(total), side(40, { 7: { a: 10, b: 30 } }));
  expect(merged).toEqual({ value: total, shares: { 7: shares } });
});

// Book 7 has 30 seconds here but shares of 20, so a gets 10 more; with b's larger 15 that makes
// 35.
test("a day's time is added up for each book", () => {
  const ours = side(["7-30", "8-5"], { 7: { a: 10, b: 10 } });
  const theirs = side(["9-5", "7-25"], { 7: { a: 10, b: 15 }, 9: { b: 5 } });
  expect(mergeReadingTime(day, "a", ours, theirs).value).toEqual(["7-35", "8-5", "9-5"]);
});

describe("beside devices with an older version, which take the newer total as a whole", () => {
  interface Device {
    name: string;
    isOld: boolean;
    side: Side;
  }

  /** Plays a random history of three devices that are updated one after the other. */
  function play(seed: number, syncsBetween: boolean) {
    const world = new World(seed);
    const devices: Device[] = ["a", "b", "c"].map((name) => ({ name, isOld: true, side: side(undefined) }));
    // `truth` counts all seconds read on any device, whether or not they ever reach the cloud.
    let [cloud, truth] = [side(undefined), 0];
    const read = (device: Device) => {
      const { value, entry } = device.side;
      const seconds = 1 + Math.floor(world.random() * 50);
      truth += seconds;
      // An updated device without shares takes its total before this reading as the start, so the
      // new seconds show up as news in the next merge.
      const known = device.isOld ? undefined : (entry?.shares ?? sharesOfTotals(time, value));
      device.side = side(Number(value ?? 0) + seconds, known, world.now());
    };
    const sync = (device: Device) => {
      const [newer, older] =
        timeOf(device.side) > timeOf(cloud) ? [device.side, cloud] : [cloud, device.side];
      // An old device drops the older total, even if that held seconds which the newer one lacks.
      if (device.isOld) device.side = side(newer.value, undefined, timeOf(newer));
      else {
        const { value, shares } = mergeReadingTime(time, device.name, device.side, cloud);
        // A total that differs from the newer side's gets a slightly later time, so old devices
        // take it instead of keeping theirs.
        device.side = side(value, shares, timeOf(newer) + (value === newer.value ? 0 : 0.5));
        expect(Number(value ?? 0)).toBeGreaterThanOrEqual(Number(older.value ?? 0));
      }
      cloud = device.side;
    };
    const turn = (device: Device) => {
      if (syncsBetween) sync(device);
      read(device);
      if (syncsBetween || world.chance(0.5)) sync(device);
    };
    // Two rounds are needed: the first gathers all changes in the cloud, the second brings them to
    // the devices that synced early.
    const totals = () => {
      for (const device of [...devices, ...devices]) sync(device);
      return devices.map(({ side }) => side.value);
    };
    // One more device is updated after each ten turns, so old and updated ones meet in between.
    for (const next of devices) {
      for (let turns = 0; turns < 10; turns += 1) turn(world.pick(devices) ?? next);
      next.isOld = false;
    }
    const [before, known] = [totals(), truth];
    for (const device of devices) read(device);
    return { before, known, after: totals(), more: truth - known };
  }

  test("nothing is counted twice, and nothing is lost that had time to arrive", () => {
    for (let seed = 1; seed <= 100; seed += 1) {
      const inTurns = play(seed, true);
      expect(inTurns.before, `seed ${seed}`).toEqual(Array(3).fill(inTurns.known));

      const { before, known, after, more } = play(seed, false);
      // Old devices can lose readings made in parallel, so the total may fall short, but it must
      // not exceed what was read.
      expect(before[0], `seed ${seed}`).toBeLessThanOrEqual(known);
      // Once all are updated, everything counts.
      expect(after, `seed ${seed}`).toEqual(before.map((total) => Number(total) + more));
    }
  });
});

test("two devices come to the same shares, and no total shrinks", () => {
  const states: [total: number, shares: Shares[string]][] = [
    [5, { a: 5 }],
    [9, { b: 9 }],
    [4, { "": 4 }],
    [4, { "": 1, a: 3 }],
    [15, { "": 10, a: 5 }],
    [15, { "": 10, b: 5 }],
    [15, { "": 15 }],
  ];
  const sides = states.map(([total, shares]) => side(total, { 7: shares }));
  for (const one of sides) {
    for (const other of sides) {
      const merged = mergeReadingTime(time, "a", one, other);
      // Swapping the sides and the device name must not matter. Even equal totals with different
      // starts need a fixed winner: of 4 as a mere start and 1 + 3, the one with the smaller start
      // is kept.
      expect(mergeReadingTime(time, "b", other, one)).toEqual(merged);
      expect(merged.value).toBeGreaterThanOrEqual(Math.max(Number(one.value), Number(other.value)));
    }
  }
});
