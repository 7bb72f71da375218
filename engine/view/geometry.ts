// The box that text is set in, and how places in it map to pages.

import type { ReaderMode } from "../protocol";

/** The app draws its header and footer lines in this border, behind the page. */
export const border = 20;
/** A step of a scrolled page keeps this much of the screen before in sight, where the eye goes on. */
export const overlap = 30;

export interface Geometry {
  /** "page": one fixed page, of the size that the book gives it. */
  mode: ReaderMode | "page";
  /** Offset of the text area from the window's edges. */
  inset: number;
  /** The same from the upper and the lower edge. */
  top: number;
  width: number;
  height: number;
  /** Between columns, and between pages. */
  gap: number;
}

/** Lines run sideways and pages follow to the right or left, or lines run down and pages follow below. */
export type Flow = "ltr" | "rtl" | "vertical";

export function measureWindow(mode: ReaderMode, pageGap: string | undefined): Geometry {
  const query = new URLSearchParams(location.search);
  const margin = Number(query.get("mobileMargin")) || 0;
  const inset = Math.max(0, border + margin);
  const width = (window.innerWidth || Number(query.get("width")) || 400) - 2 * inset;
  // On a large page a border as narrow as a phone's looks like none.
  const top = inset + (width > 600 && window.innerHeight > 600 ? border : 0);
  const height = (window.innerHeight || 800) - 2 * top;
  const gap = pageGap ? Number(pageGap) : 60;
  return {
    mode,
    inset,
    top,
    width: Math.max(width, 80),
    height: Math.max(height, 80),
    gap: gap >= 0 ? gap : 60,
  };
}

/** Distance from the start of one page to that of the next. */
export function pageStep(geometry: Geometry, flow: Flow): number {
  return (flow === "vertical" ? geometry.height : geometry.width) + geometry.gap;
}
