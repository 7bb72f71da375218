// In word processors, each row has its own cell edges. HTML needs a common grid with cells that span several columns.

import type { Row } from "./model";

export interface GridCell {
  cell: Row["cells"][number];
  columns: number;
  rows: number;
}

/** Edges closer than this are treated as one. */
const tolerance = 60;

export function gridOf(rows: Row[]): { widths: number[]; cells: GridCell[][] } {
  const edges: number[] = [];
  const columnOf = new Map<number, number>();
  for (const edge of [...new Set(rows.flatMap((row) => row.cells.map((cell) => cell.edge)))].sort(
    (a, b) => a - b,
  )) {
    // With edges 1000, 1030 and 2000, the grid keeps 1000 and 2000. The edge 1030 lies within the
    // tolerance, so it maps to column 1 like 1000, and 2000 maps to 2.
    if (edge - (edges.at(-1) ?? Number.NEGATIVE_INFINITY) > tolerance) edges.push(edge);
    columnOf.set(edge, edges.length);
  }
  let above = new Map<number, GridCell>();
  const cells = rows.map((row) => {
    const own: GridCell[] = [];
    const starting = new Map<number, GridCell>();
    let column = 0;
    for (const cell of row.cells) {
      const columns = Math.max(1, (columnOf.get(cell.edge) ?? 0) - column);
      // A cell joins the one above only if the previous row has a cell starting at the same
      // column; otherwise it is placed as a new cell.
      const joined = cell.joins === "above" ? above.get(column) : cell.joins && own.at(-1);
      const placed = joined ?? { cell, columns, rows: 1 };
      if (!joined) own.push(placed);
      else if (cell.joins === "above") joined.rows++;
      else joined.columns += columns;
      // The content of a merged cell moves into the cell it joins, which changes the rows that
      // were passed in.
      if (joined) for (const block of cell.blocks) joined.cell.blocks.push(block);
      // Joined cells are entered too, so that a third row finds the same cell and extends it
      // further.
      starting.set(column, placed);
      column += columns;
    }
    above = starting;
    return own;
  });
  const total = Math.max(1, edges.at(-1) ?? 1);
  return { widths: edges.map((edge, i) => Math.max(tolerance, edge - (edges[i - 1] ?? 0)) / total), cells };
}
