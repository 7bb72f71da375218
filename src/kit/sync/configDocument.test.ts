/*
 * Checks that oversized settings are refused both when read from a `ConfigDocument` and by
 * `isSoundItem`, whether the size lies in depth or in length.
 */
import { expect, it } from "vitest";
import { ConfigDocument, isSoundItem, type SettingAddress } from "./configDocument";

const colors = { kind: "listConfig", item: "themeColors", key: "themeColors" } as const;
const place = { kind: "objectConfig", item: "recordLocation", key: "7" } as const;
/**
 * `nested(2)` gives `{"a":{"a":1}}`, and `long(2)` gives `{"a":[1,1,1]}`.
 */
const nested = (levels: number) => `${'{"a":'.repeat(levels)}1${"}".repeat(levels)}`;
const long = (entries: number) => `{"a":[1${",1".repeat(entries)}]}`;

it.each<[string, SettingAddress, (count: number) => string]>([
  ["levels", colors, (count) => `[${nested(count)}]`],
  ["entries", colors, (count) => `[${long(count)}]`],
  ["levels", place, (count) => `{"7":${nested(count)}}`],
  ["entries", place, (count) => `{"7":${long(count)}}`],
])("takes no setting with a million %s, which would hold up each start", (_, address, textOf) => {
  const isTaken = (count: number) => {
    const text = textOf(count);
    const value = new ConfigDocument({ [address.item]: text }).valueAt(address);
    return [value !== undefined, isSoundItem(address.item, text)];
  };
  // The small case shows that the same shape is accepted, so the refusal below is due to size
  // alone.
  expect(isTaken(5)).toEqual([true, true]);
  expect(isTaken(1_000_000)).toEqual([false, false]);
});
