// Queries for notes and bookmarks that read only a few columns. For whole records use `DatabaseService`.

import { containsKeyword } from "@/kit/records/searchPattern";
import { readColumns } from "./databaseService";

/** "" means both. */
export type NoteType = "note" | "highlight" | "";

export interface NoteRow {
  key: string;
  bookKey: string;
  chapterIndex: number;
}

const lightColumns = ["key", "bookKey", "chapterIndex"] as const;

const typeFilters: Record<NoteType, string> = {
  note: "notes NOT IN ('', 'annotation')",
  highlight: "notes = ''",
  "": "notes <> 'annotation'",
};

/** Queries for notes and bookmarks, not for the configuration. */
export const ConfigUtil = {
  /** An empty book key means all books. */
  async getNotesByBookKeyAndType(bookKey: string, type: NoteType, direction = "DESC"): Promise<NoteRow[]> {
    if (direction !== "ASC" && direction !== "DESC") return [];
    const sql = `SELECT key, bookKey, chapterIndex FROM notes WHERE ${filter(bookKey, type)} ORDER BY key ${direction}`;
    return (await readColumns("notes", lightColumns, sql, bookKey ? [bookKey] : [])).map(toNoteRow);
  },

  /** Searches in the notes' own text and in the highlighted text. The newest come first. */
  async searchNotesByKeyword(
    keyword: string,
    bookKey: string,
    type: NoteType,
  ): Promise<(NoteRow & { notes: string })[]> {
    const found = containsKeyword(["notes", "text"], keyword);
    const columns = "key, bookKey, chapterIndex, notes";
    const sql = `SELECT ${columns} FROM notes WHERE ${found.sql} AND ${filter(bookKey, type)} ORDER BY key DESC`;
    const values = [...found.values, ...(bookKey ? [bookKey] : [])];
    const rows = await readColumns("notes", [...lightColumns, "notes"], sql, values);
    return rows.map((row) => Object.assign(toNoteRow(row), { notes: row.notes }));
  },

  async getNoteList(): Promise<NoteRow[]> {
    const sql = `SELECT key, bookKey, chapterIndex FROM notes WHERE ${filter("", "")}`;
    return (await readColumns("notes", lightColumns, sql)).map(toNoteRow);
  },

  async getBookmarkList(): Promise<{ key: string; bookKey: string }[]> {
    return readColumns("bookmarks", ["key", "bookKey"], "SELECT key, bookKey FROM bookmarks");
  },
};

function filter(bookKey: string, type: NoteType): string {
  return bookKey ? `bookKey = ? AND ${typeFilters[type]}` : typeFilters[type];
}

function toNoteRow({ key, bookKey, chapterIndex }: Record<keyof NoteRow, string>): NoteRow {
  return { key, bookKey, chapterIndex: Number(chapterIndex) };
}
