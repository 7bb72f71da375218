import { expect, test } from "vitest";
import { mergeReadingTime, type Shares } from "./readingShares";

const time = { kind: "objectConfig", item: "readingTime", key: "7" } as const;
const day = { kind: "mapConfig", item: "readingStats", key: "2026-05-01" } as const;
const side = (value: unknown, shares?: Shares) => ({
  value,
  entry: { operation: "update", time: 1, ...(shares && { shares }) },
});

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
])("%s", (_name, ours, theirs, total) => {
  const merged = mergeReadingTime(time, "a", ours, theirs);
  expect(merged.value).toBe(total);
  // The same again changes nothing, on either device.
  for (const device of ["a", "b"]) {
    const again = mergeReadingTime(time, device, side(total, merged.shares), side(total, merged.shares));
    expect(again).toEqual(merged);
  }
});

test("a day's time is added up for each book", () => {
  const ours = side(["7-30", "8-5"], { 7: { a: 10, b: 10 } });
  const theirs = side(["9-5", "7-25"], { 7: { a: 10, b: 15 }, 9: { b: 5 } });
  expect(mergeReadingTime(day, "a", ours, theirs).value).toEqual(["7-35", "8-5", "9-5"]);
});
