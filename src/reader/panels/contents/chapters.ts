// A table of contents as rows, and which of them is being read.

import type { ChapterItem } from "@engine/protocol";

export type ChapterRow = ChapterItem & { level: number };

/** Each entry stands before its subitems. */
export function flattenChapters(entries: readonly ChapterItem[], level = 0): ChapterRow[] {
  return entries.flatMap((entry) => [
    { ...entry, level },
    ...flattenChapters(entry.subitems ?? [], level + 1),
  ]);
}

/** `withChildren`: a row also stands for the entries right below it. */
export function findCurrent(
  rows: readonly ChapterItem[],
  now: { title: string; index: number },
  withChildren = false,
): ChapterItem | undefined {
  const hasTitle = (row: ChapterItem) =>
    row.label === now.title || (withChildren && !!row.subitems?.some(({ label }) => label === now.title));
  const hasBegun = (row: ChapterItem) => row.index <= now.index;
  return (
    // Many books have a "Chapter 1" in each of their parts, and many chapters in one document.
    rows.findLast((row) => hasTitle(row) && hasBegun(row)) ??
    rows.find((row) => hasTitle(row) || row.index === now.index) ??
    rows.findLast(hasBegun) ??
    rows[0]
  );
}
