// Questions about notes and bookmarks that need a few columns only. The records themselves come from `DatabaseService`.

import type { Row } from "@/device/database";
import { readRows } from "./databaseService";

/** Empty: both. */
export type NoteType = "note" | "highlight" | "";

export interface NoteRow {
  key: string;
  bookKey: string;
  chapterIndex: number;
}

const typeFilters: Record<NoteType, string> = {
  note: "notes NOT IN ('', 'annotation')",
  highlight: "notes = ''",
  "": "notes <> 'annotation'",
};

export const ConfigUtil = {
  /** An empty book key stands for all books. */
  async getNotesByBookKeyAndType(bookKey: string, type: NoteType, direction = "DESC"): Promise<NoteRow[]> {
    if (direction !== "ASC" && direction !== "DESC") return [];
    const sql = `SELECT key, bookKey, chapterIndex FROM notes WHERE ${filter(bookKey, type)} ORDER BY key ${direction}`;
    return (await readRows("notes", sql, bookKey ? [bookKey] : [])).map(toNoteRow);
  },

  /** In the remarks and in the highlighted texts. */
  async searchNotesByKeyword(
    keyword: string,
    bookKey: string,
    type: NoteType,
  ): Promise<(NoteRow & { notes: string })[]> {
    const sql = `SELECT key, bookKey, chapterIndex, notes FROM notes WHERE (notes LIKE ? OR text LIKE ?) AND ${filter(bookKey, type)}`;
    const pattern = `%${keyword}%`;
    const values = [pattern, pattern, ...(bookKey ? [bookKey] : [])];
    const rows = await readRows("notes", sql, values);
    return rows.map((row) => ({ ...toNoteRow(row), notes: String(row.notes) }));
  },

  async getNoteList(): Promise<NoteRow[]> {
    const sql = `SELECT key, bookKey, chapterIndex FROM notes WHERE ${filter("", "")}`;
    return (await readRows("notes", sql)).map(toNoteRow);
  },

  async getBookmarkList(): Promise<{ key: string; bookKey: string }[]> {
    const rows = await readRows("bookmarks", "SELECT key, bookKey FROM bookmarks");
    return rows.map(({ key, bookKey }) => ({ key: String(key), bookKey: String(bookKey) }));
  },
};

function filter(bookKey: string, type: NoteType): string {
  return bookKey ? `bookKey = ? AND ${typeFilters[type]}` : typeFilters[type];
}

function toNoteRow({ key, bookKey, chapterIndex }: Row): NoteRow {
  return { key: String(key), bookKey: String(bookKey), chapterIndex: Number(chapterIndex) };
}
