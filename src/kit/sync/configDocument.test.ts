import { expect, it } from "vitest";
import { ConfigDocument, isSoundItem, type SettingAddress } from "./configDocument";

const colors = { kind: "listConfig", item: "themeColors", key: "themeColors" } as const;
const place = { kind: "objectConfig", item: "recordLocation", key: "7" } as const;
const nested = (levels: number) => `${'{"a":'.repeat(levels)}1${"}".repeat(levels)}`;

it.each<[SettingAddress, (inner: string) => string]>([
  [colors, (inner) => `[${inner}]`],
  [place, (inner) => `{"7":${inner}}`],
])("takes no $item with a million levels, which would hold up each start", (address, textOf) => {
  const isTaken = (levels: number) => {
    const text = textOf(nested(levels));
    const value = new ConfigDocument({ [address.item]: text }).valueAt(address);
    return [value !== undefined, isSoundItem(address.item, text)];
  };
  expect(isTaken(5)).toEqual([true, true]);
  expect(isTaken(1_000_000)).toEqual([false, false]);
});
