// Which part of a fixed page is on the screen: stored with a reading position, so that the user comes back to the same
// lines, also in a window of another size.

/** In fractions of the page's size, from its upper left corner. The screen can show more than the page on every side. */
export interface PagePart {
  top: number;
  left: number;
  width: number;
  /** 1 for a page that is not enlarged. */
  zoom: number;
}

/** Empty for an unenlarged page that is shown from its top, as positions without a part are. */
export function writePagePart({ top, left, width, zoom }: PagePart): string {
  const numbers = zoom > 1 ? [top, left, width, zoom] : [top];
  const text = numbers.map((number) => String(Math.round(number * 1e5) / 1e5 + 0)).join(" ");
  return text === "0" ? "" : text;
}

export function readPagePart(text: unknown): PagePart | undefined {
  if (typeof text !== "string" || !text) return undefined;
  const [top = 0, left = 0, width = 1, zoom = 1] = text.split(" ").map(Number);
  return [top, left, width, zoom].every(Number.isFinite) ? { top, left, width, zoom } : undefined;
}

/**
 * How much to enlarge a page: as before but, in a narrower window, only so far that the same words fit. `room` is the
 * window's width divided by that of the unenlarged page.
 */
export function zoomFor({ width, zoom }: PagePart, room: number): number {
  return Math.min(zoom, Math.max(1, room / Math.min(1, width)));
}
