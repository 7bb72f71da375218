// Groups notes and bookmarks by chapter, in reading order.

import type { Bookmark, Note } from "@/kit/records/records";
import { readLocation } from "../../messages/position";

export type Mark = Note | Bookmark;

export interface ChapterGroup<Entry> {
  group: string;
  entries: Entry[];
}

export const groupNotesByChapter = (notes: readonly Note[]) => group(notes, (note) => note.chapterIndex || 0);

export const groupBookmarksByChapter = (bookmarks: readonly Bookmark[]) =>
  group(bookmarks, ({ cfi }) => Number.parseInt(String(readLocation(cfi).chapterDocIndex), 10) || 0);

/** Chapters with the same title form one group. Of several entries at one place the newest comes first. */
function group<Entry extends Mark>(
  entries: readonly Entry[],
  indexOf: (entry: Entry) => number,
): ChapterGroup<Entry>[] {
  const placed = entries
    .map((entry) => ({ entry, index: indexOf(entry), share: Number(entry.percentage) || 0 }))
    .reverse()
    .sort((one, other) => one.index - other.index || one.share - other.share);
  const groups = new Map<string, Entry[]>();
  for (const { entry } of placed) {
    const others = groups.get(entry.chapter);
    if (others) others.push(entry);
    else groups.set(entry.chapter, [entry]);
  }
  return [...groups].map(([title, own]) => ({ group: title, entries: own }));
}
