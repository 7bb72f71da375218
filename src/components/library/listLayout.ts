// How many books stand side by side.

export const CARD_WIDTH = 106;
/** Between the list's card and the edges of the screen. */
export const SIDE_MARGIN = 20;

/** `width` is the room that the list has on its screen. */
export function columnsOf(width: number, displayMode: string): number {
  return displayMode === "card" ? Math.max(1, Math.floor((width - 2 * SIDE_MARGIN) / CARD_WIDTH)) : 1;
}
