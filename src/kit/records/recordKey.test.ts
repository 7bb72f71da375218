/*
 * Checks that keys hold their time, differ on one device and between two, and sort by age.
 */
import { expect, test, vi } from "vitest";
import { compareKeys, createKey, timeOfKey } from "./recordKey";

test("keys tell their creation time and are unique, even if the clock is set back", () => {
  const now = Date.now() + 60_000;
  const keys = [createKey(now), createKey(now), createKey(now - 5_000), createKey(now + 10)];

  expect(keys.map(timeOfKey)).toEqual([now, now + 1, now + 2, now + 10]);
});

test("two devices that create records at the same moment choose different keys", async () => {
  // The next import then loads a second copy of the module with its own `last`, like another
  // device.
  vi.resetModules();
  const { createKey: createElsewhere } = await import("./recordKey");
  // Later than the first test's times, so that `last` shifts no key and both copies use equal
  // times.
  const moments = Array.from({ length: 500 }, (_, at) => Date.now() + 120_000 + at);
  const keys = moments.flatMap((moment) => [createKey(moment), createElsewhere(moment)]);

  expect(new Set(keys).size).toBe(keys.length);
  expect(keys.every((key) => /^\d+$/.test(key))).toBe(true);
});

test("keys of all versions sort by time, as texts too", () => {
  const [old, now, later] = ["1750000000000", createKey(1_750_000_000_001), "9750000000002"];
  const mixed = [later, old, now];

  expect(mixed.toSorted(compareKeys)).toEqual([old, now, later]);
  expect(mixed.toSorted()).toEqual([old, now, later]);
});
