// Where a key leads in pages that lie below each other and are scrolled. No page is cut that could be seen whole, and none
// is passed over.

import { overlap } from "./geometry";

/** The stretch of a page along the way that is scrolled. */
export interface Stretch {
  start: number;
  end: number;
}

/** The new top of the screen, one step on or back from `top`. It may lie beyond the ends. */
export function screenStep(
  pages: readonly Stretch[],
  top: number,
  screen: number,
  direction: 1 | -1,
): number {
  const isAhead = direction > 0;
  // On: the first page that is not yet seen whole. Back: the first from which all the way to here is in sight.
  const next = pages.find(({ start, end }) => (isAhead ? end > top + screen + 1 : start >= top - screen - 1));
  const isThere = next && (isAhead ? next.start > top + 1 : next.start < top - 1);
  return isThere ? next.start : top + direction * (screen - overlap);
}
