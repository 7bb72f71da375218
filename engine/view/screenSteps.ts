// Scrolling by keys through pages that lie below each other. A page that fits the screen is
// shown whole, and nothing is skipped.

import { overlap } from "./geometry";

/** A page's start and end along the scrolling direction. */
export interface Stretch {
  start: number;
  end: number;
}

/** The scroll position one screen forward or back from `top`. It may lie outside the scrollable range. */
export function screenStep(
  pages: readonly Stretch[],
  top: number,
  screen: number,
  direction: 1 | -1,
): number {
  const isAhead = direction > 0;
  // The end of what lies above: the space between two pages needs no room on the screen.
  const end = Math.min(top, pages.findLast((page) => page.start < top - 1)?.end ?? top);
  // Forward: the first page that is not completely visible yet. Back: the first one from which
  // everything up to here fits the screen.
  const next = pages.find((page) => (isAhead ? page.end > top + screen + 1 : page.start >= end - screen - 1));
  const isThere = next && (isAhead ? next.start > top + 1 : next.start < top - 1);
  return isThere ? next.start : top + direction * (screen - overlap);
}
