// The order and the wording of what a scan of the device has found.

import type { ScannedBook } from "@/device/storage/folders";
import type { TextKey } from "@/locales/textKey";

type Compare = (a: ScannedBook, b: ScannedBook) => number;

/**
 * Case and accents make no difference, and digits compare as numbers: "Part 2" comes before "Part
 * 10".
 */
const collator = new Intl.Collator("zh-CN", { sensitivity: "base", numeric: true });
const keys: [
  key: string,
  words: "book name" | "modified time" | "file size" | "file type",
  compare: Compare,
][] = [
  ["name", "book name", (a, b) => collator.compare(a.name, b.name)],
  ["time", "modified time", (a, b) => a.mtime - b.mtime],
  ["size", "file size", (a, b) => a.size - b.size],
  ["type", "file type", (a, b) => collator.compare(a.extension, b.extension)],
];

/**
 * Descending swaps the arguments instead of reversing the list, so in a stable sort equal books
 * keep their order both ways.
 */
export const scanOrders = keys.flatMap(
  ([key, words, compare]): { value: string; label: TextKey; compare: Compare }[] => [
    { value: `${key}:asc`, label: `Sort by ascending ${words}`, compare },
    { value: `${key}:desc`, label: `Sort by descending ${words}`, compare: (a, b) => compare(b, a) },
  ],
);

export function sizeText(bytes: number): string {
  // Each 10 powers of two are one unit, up to GB: 1,536 bytes give power 1 and "1.5 KB". The lower
  // bound of 1 keeps the logarithm finite, so 0 gives "0 B".
  const power = Math.min(3, Math.floor(Math.log2(Math.max(bytes, 1)) / 10));
  return `${(bytes / 1_024 ** power).toFixed([0, 1, 1, 2][power])} ${["B", "KB", "MB", "GB"][power]}`;
}
