// How the page can be divided for taps. Cells are numbered 1 to 9, row by row.

import type { TapZones } from "@engine/protocol";

type Layout = NonNullable<TapZones["layout"]>;

const layout = (A: number[], B: number[], C: number[]): Layout => ({
  A: { area: A, default: "left" },
  B: { area: B, default: "center" },
  C: { area: C, default: "right" },
});

export const TouchControlConfig: readonly { id: string; layout: Layout }[] = [
  { id: "1", layout: layout([1, 4, 7], [2, 5, 8], [3, 6, 9]) },
  { id: "2", layout: layout([1, 2, 3, 4], [5], [6, 7, 8, 9]) },
  { id: "3", layout: layout([1, 4, 7, 8], [5], [2, 3, 6, 9]) },
  { id: "4", layout: layout([1, 2, 3, 6], [5], [4, 7, 8, 9]) },
  { id: "5", layout: layout([1, 2, 3], [4, 5, 6], [7, 8, 9]) },
  { id: "6", layout: layout([1, 2, 4, 7], [5], [3, 6, 8, 9]) },
];
