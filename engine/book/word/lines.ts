// Splits table rows that contain several lines, such as "Income, Tax, Total" beside their figures. On
// paper, corresponding lines are side by side because none of them wraps. On a narrow page some do,
// so each line gets a row of its own.

import type { Block, Paragraph, Row } from "./model";
import { textOf } from "./model";

/** Longer lines are sentences and not entries. */
const longest = 60;

export function linedUp(rows: Row[]): Row[] {
  return rows.flatMap((row, i) => {
    const joins = [row, rows[i + 1]].some((each) => each?.cells.some((cell) => cell.joins));
    return (joins ? undefined : linesOfRow(row)) ?? withGaps(row);
  });
}

/** If a row can't be split, at least its empty lines are kept. */
function withGaps(row: Row): Row {
  if (row.cells.filter(({ blocks }) => blocks.length > 2).length < 2) return row;
  const hasText = (block: Block) => block.kind !== "paragraph" || Boolean(textOf(block).trim());
  const cells = row.cells.map((cell) => {
    const last = cell.blocks.findLastIndex(hasText);
    const blocks = cell.blocks.map((block, i) =>
      i < last && !hasText(block) ? { ...block, isGap: true } : block,
    );
    return { ...cell, blocks };
  });
  return { ...row, cells };
}

function linesOfRow(row: Row): Row[] | undefined {
  const columns = row.cells.map(({ blocks }) => linesIn(blocks));
  const count = Math.max(0, ...columns.map((lines) => lines?.length ?? 0));
  const isEven = columns.every((lines) => lines && (!lines.length || lines.length === count));
  if (count < 3 || !isEven || !columns.some((lines) => lines && areFigures(lines))) return undefined;
  return Array.from({ length: count }, (_, line) => ({
    ...row,
    goesOn: line > 0,
    cells: row.cells.map((cell, column) => ({
      ...cell,
      blocks: columns[column]?.slice(line, line + 1) ?? [],
    })),
  }));
}

/** The lines without empty ones at the end; undefined if the cell contains anything but short lines. */
function linesIn(blocks: Block[]): Paragraph[] | undefined {
  const lines: Paragraph[] = [];
  for (const block of blocks) {
    if (block.kind !== "paragraph") return undefined;
    let line: Paragraph = { ...block, inlines: [] };
    for (const inline of block.inlines) {
      if (inline.kind === "break") {
        lines.push({ ...line, isUnended: true });
        line = { ...block, label: undefined, inlines: [] };
      } else if (inline.kind === "picture") return undefined;
      else line.inlines.push(inline);
    }
    lines.push(line);
  }
  const texts = lines.map((line) => textOf(line).trim());
  if (texts.some((text) => text.length > longest)) return undefined;
  return lines.slice(0, texts.findLastIndex(Boolean) + 1);
}

function areFigures(lines: Paragraph[]): boolean {
  return lines.filter((line) => /^\P{L}*\d\P{L}*$/u.test(textOf(line))).length * 2 > lines.length;
}
