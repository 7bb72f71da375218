// How many books stand side by side, and how many are read at a time.

export const CARD_WIDTH = 106;
/** Between the list's card and the edges of the screen. */
export const SIDE_MARGIN = 20;

export interface ListLayout {
  columns: number;
  pageSize: number;
  cellWidth: number;
}

/** `width` is the room that the list has on its screen. */
export function listLayout(width: number, displayMode: string): ListLayout {
  const inner = Math.max(0, width - 2 * SIDE_MARGIN);
  if (displayMode !== "card") return { columns: 1, pageSize: 15, cellWidth: inner };
  const columns = Math.max(1, Math.floor(inner / CARD_WIDTH));
  return { columns, pageSize: 4 * columns, cellWidth: inner / columns };
}
