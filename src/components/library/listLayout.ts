// Computes the number of columns for lists of books.

export const CARD_WIDTH = 106;
/** The margin at both sides of the list. */
export const SIDE_MARGIN = 20;

/** `width` is the list's available width. */
export function columnsOf(width: number, displayMode: string): number {
  return displayMode === "card" ? Math.max(1, Math.floor((width - 2 * SIDE_MARGIN) / CARD_WIDTH)) : 1;
}
