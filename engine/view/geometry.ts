// The size and position of the text area, and the distance between pages.

import type { ReaderMode } from "../protocol";

/** The margin of the window in which the app draws the header and footer lines. */
export const border = 20;
/** The smallest page margin that the app offers. */
export const leastMargin = -10;
/** Scrolling by one screen leaves this much of the previous one visible, so that the user finds the line again. */
export const overlap = 30;

export interface Geometry {
  /** "page" is a single fixed-layout page with the size that the book gives it. */
  mode: ReaderMode | "page";
  /** Distance of the text area from the left and right edges of the window. */
  inset: number;
  /** The page margin that the user has chosen: 0 unless changed, and as little as `leastMargin`. */
  margin: number;
  /** Distance of the text area from the upper and lower edges. */
  top: number;
  width: number;
  height: number;
  /** The distance between columns, and between pages. */
  gap: number;
}

/** Horizontal text, with the next page at the right or the left; or vertical text, with the next page below. */
export type Flow = "ltr" | "rtl" | "vertical";

export function measureWindow(mode: ReaderMode, pageGap: string | undefined): Geometry {
  const query = new URLSearchParams(location.search);
  const margin = Number(query.get("mobileMargin")) || 0;
  const inset = Math.max(0, border + margin);
  const width = (window.innerWidth || Number(query.get("width")) || 400) - 2 * inset;
  // On a large screen the margins are wider than on a phone.
  const top = inset + (width > 600 && window.innerHeight > 600 ? border : 0);
  const height = (window.innerHeight || 800) - 2 * top;
  const gap = pageGap ? Number(pageGap) : 60;
  return {
    mode,
    inset,
    margin,
    top,
    width: Math.max(width, 80),
    height: Math.max(height, 80),
    gap: gap >= 0 ? gap : 60,
  };
}

/** Distance between the starts of two neighbouring pages. */
export function pageStep(geometry: Geometry, flow: Flow): number {
  return (flow === "vertical" ? geometry.height : geometry.width) + geometry.gap;
}
