/*
 * Checks which side wins for a pair of journal entries, and how a device set to keep its own data
 * yields after a conflict elsewhere. The table runs each pair through `decide` in both modes. The
 * last test follows a conflict from `compareAll` through `stampOf` to `modeOfKeeper`.
 */
import { expect, test } from "vitest";
import { compareAll, decide, modeOfKeeper, stampOf } from "./compareJournals";

/** "update 2": an update at the time 2. */
function entry(text: string) {
  // A third number is `revives`: "update 3 1" has time 3 and revives 1. Without a time, as in
  // "update", the time is NaN; each comparison with it is false, so neither side wins.
  const [operation = "", time, revives] = text.split(" ");
  return text ? { operation, time: Number(time), ...(revives && { revives: Number(revives) }) } : undefined;
}

test.each([
  // Kind, local, cloud, outcome, and the outcome for a device that keeps its data where that is a conflict.
  ["notes", "", "delete 1", "save"],
  ["notes", "delete 1", "", "upload"],
  ["notes", "save 1", "save 2", undefined],
  ["notes", "update 1", "save 2", "upload"],
  ["notes", "delete 1", "save 2", "upload"],
  ["notes", "save 2", "update 1", "update"],
  ["notes", "save 2", "delete 1", "delete"],
  ["notes", "update 1", "update 2", "update"],
  ["notes", "update 2", "update 1", "upload"],
  ["notes", "update 1", "delete 1", undefined],
  ["notes", "update", "update 1", undefined],
  ["notes", "delete 2", "update 1", "upload"],
  ["notes", "update 1", "delete 2", "delete"],
  ["notes", "delete 1", "delete 2", "delete"],
  ["notes", "delete 2", "delete 1", undefined],
  ["notes", "delete 1", "update 2", "save", "upload"],
  ["notes", "update 2", "delete 1", "delete", "upload"],
  ["listConfig", "", "update 1", "update"],
  ["listConfig", "update 2", "delete 1", "upload"],
  ["mapConfig", "save 1", "update 2", undefined],
  ["mapConfig", "update 3 1", "delete 1", "upload"],
  ["mapConfig", "delete 1", "update 3 1", "save"],
  ["mapConfig", "update 3 1", "delete 2 1", "delete", "upload"],
  ["mapConfig", "update 3 1", "delete 2", "upload"],
  ["mapConfig", "update 3 1", "delete 90000000", "delete"],
  ["notes", "update 1 3", "delete 2", "upload"],
  ["notes", "delete 2", "update 1 3", "save"],
  ["notes", "delete 5", "update 1 3", "save"],
  ["notes", "delete 5 3", "update 1 3", "upload"],
] as const)("%s: here '%s', in the cloud '%s': %s", (...[kind, local, cloud, outcome, keepersOutcome]) => {
  // `toEqual` ignores undefined properties, so rows without a conflict also match a decision that
  // lacks `isConflict`.
  const isConflict = keepersOutcome ? true : undefined;
  expect(decide(kind, entry(local), entry(cloud), "cloud")).toEqual({ outcome, isConflict });
  expect(decide(kind, entry(local), entry(cloud), "local").outcome).toBe(keepersOutcome ?? outcome);
});

test("a device that keeps its data gives way once after another has won a conflict", async () => {
  const key = "database.sqlite.notes.1";
  const local = new Map([[key, { operation: "update", time: 2 }]]);
  const cloud = new Map([[key, { operation: "delete", time: 1 }]]);
  // The local update at 2 is newer than the deletion at 1 and has no `revives`, so this is a
  // conflict that the local side wins. The stamp gets mode "local" and time 10.
  const won = stampOf(await compareAll(local, cloud, "local"), "local", 10);
  // Comparing a journal with itself gives no conflict, so this stamp says "cloud" despite the mode
  // passed in.
  const peaceful = stampOf(await compareAll(local, local, "local"), "local", 10);

  expect(modeOfKeeper(undefined, [won])).toBe("cloud");
  // Its own stamp at 11 is later than the win at 10, so the device has already given way.
  expect(modeOfKeeper({ time: 11 }, [won])).toBe("local");
  expect(modeOfKeeper({ time: 5 }, [peaceful])).toBe("local");
});
