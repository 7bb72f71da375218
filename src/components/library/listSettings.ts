// The sort orders and display modes to choose from in the tabs. Each label is also the entry's value in the list
// sheet.

import type { TextKey } from "@/locales/textKey";
import type { SortCode } from "@/stores/managerStore";

export interface SortRow {
  label: TextKey;
  sortCode: SortCode;
}

export interface DisplayRow {
  label: TextKey;
  displayMode: string;
}

/**
 * Gives two neighbouring rows with the same `sort`, where `order` 1 is ascending and 2 descending.
 * For book names, `sort` is 2, so the rows carry 2/1 and 2/2.
 */
const bothWays = (ascending: TextKey, descending: TextKey, sort: number): SortRow[] => [
  { label: ascending, sortCode: { sort, order: 1 } },
  { label: descending, sortCode: { sort, order: 2 } },
];

/**
 * `chooseOrder` saves these numbers in the settings, so renumbering would change the meaning of a
 * saved choice. They are separate from those for notes: add time is 3 here but 1 there.
 */
export const SortBookConfig: readonly SortRow[] = [
  ...bothWays("Sort by ascending reading time", "Sort by descending reading time", 1),
  ...bothWays("Sort by ascending book name", "Sort by descending book name", 2),
  ...bothWays("Sort by ascending add time", "Sort by descending add time", 3),
  ...bothWays("Sort by ascending file size", "Sort by descending file size", 4),
  ...bothWays("Sort by ascending reading progress", "Sort by descending reading progress", 5),
];

/**
 * `columnsOf` compares with "card" to allow several columns; the other modes get one.
 */
export const DisplayBookConfig: readonly DisplayRow[] = [
  { label: "Card view", displayMode: "card" },
  { label: "List view", displayMode: "list" },
  { label: "Cover view", displayMode: "cover" },
];

export const SortNoteConfig: readonly SortRow[] = [
  ...bothWays("Sort by ascending add time", "Sort by descending add time", 1),
];

export const DisplayNoteConfig: readonly DisplayRow[] = [
  { label: "Card view", displayMode: "card" },
  { label: "List view", displayMode: "list" },
];
