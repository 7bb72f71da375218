// The layouts of the page's tap zones. A layout divides the page into a grid of 3 × 3 cells, numbered 1 to 9 row by
// row.

import type { TapAction, TapZones } from "@engine/protocol";
import type { TextKey } from "@/locales/textKey";
import type { MenuRow } from "../settings/rows";

type Layout = NonNullable<TapZones["layout"]>;

const layout = (A: number[], B: number[], C: number[]): Layout => ({
  A: { area: A, default: "left" },
  B: { area: B, default: "center" },
  C: { area: C, default: "right" },
});

export interface TouchControl {
  id: string;
  layout: Layout;
  /** The cells in which the diagram shows the zones' letters. */
  letters: Record<keyof Layout, number>;
}

export const TouchControlConfig: readonly TouchControl[] = [
  { id: "1", layout: layout([1, 4, 7], [2, 5, 8], [3, 6, 9]), letters: { A: 4, B: 5, C: 6 } },
  { id: "2", layout: layout([1, 2, 3, 4], [5], [6, 7, 8, 9]), letters: { A: 1, B: 5, C: 9 } },
  { id: "3", layout: layout([1, 4, 7, 8], [5], [2, 3, 6, 9]), letters: { A: 7, B: 5, C: 3 } },
  { id: "4", layout: layout([1, 2, 3, 6], [5], [4, 7, 8, 9]), letters: { A: 3, B: 5, C: 7 } },
  { id: "5", layout: layout([1, 2, 3], [4, 5, 6], [7, 8, 9]), letters: { A: 2, B: 5, C: 8 } },
  { id: "6", layout: layout([1, 2, 4, 7], [5], [3, 6, 8, 9]), letters: { A: 1, B: 5, C: 9 } },
];

const TouchActionMap: Record<TapAction, TextKey> = {
  left: "Previous page",
  center: "Toggle menu",
  right: "Next page",
};

const area = (name: keyof Layout): MenuRow => ({
  title: `${name} area`,
  mode: `touchControl${name}`,
  valueList: Object.entries(TouchActionMap).map(([value, label]) => ({ label, value })),
});

export const TouchActionConfig = [area("A"), area("B"), area("C")];
