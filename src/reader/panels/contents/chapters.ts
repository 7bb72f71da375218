// Flattens a table of contents, and finds the chapter that is being read.

import type { ChapterItem } from "@engine/protocol";

export type ChapterRow = ChapterItem & { level: number };

/** Depth first: each entry is followed by its subitems. */
export function flattenChapters(entries: readonly ChapterItem[], level = 0): ChapterRow[] {
  return entries.flatMap((entry) => [
    { ...entry, level },
    ...flattenChapters(entry.subitems ?? [], level + 1),
  ]);
}

/** `withChildren`: a row also matches by the titles of its direct subitems. */
export function findCurrent(
  rows: readonly ChapterItem[],
  now: { title: string; index: number },
  withChildren = false,
): ChapterItem | undefined {
  const hasTitle = (row: ChapterItem) =>
    row.label === now.title || (withChildren && !!row.subitems?.some(({ label }) => label === now.title));
  const hasBegun = (row: ChapterItem) => row.index <= now.index;
  return (
    // Titles repeat ("Chapter 1" in every part), and one document can hold many chapters: neither alone identifies a
    // chapter.
    rows.findLast((row) => hasTitle(row) && hasBegun(row)) ??
    rows.find((row) => hasTitle(row) || row.index === now.index) ??
    rows.findLast(hasBegun) ??
    rows[0]
  );
}
