// The columns of the record tables. Database files are synced between devices, so columns, their order and their types
// must not change.

import type { TableName } from "./databaseList";

/**
 * The type goes into CREATE TABLE as written. SQLite accepts any word there and takes it as a
 * preference for conversion, not as a restriction, so "object" and "array" columns can hold JSON
 * text, and the integer column `color` can hold a style text.
 */
type Column = readonly [name: string, type: string];

/**
 * The creating, saving and updating statements are all built from these lists. The column named
 * "key" becomes the primary key, and INSERT OR REPLACE relies on it to replace a record instead of
 * adding a second one.
 */
export const columns: Record<TableName, readonly Column[]> = {
  books: [
    ["key", "text"],
    ["name", "text"],
    ["author", "text"],
    ["description", "text"],
    ["md5", "text"],
    ["cover", "text"],
    ["format", "text"],
    ["publisher", "text"],
    ["size", "integer"],
    ["page", "integer"],
    ["path", "text"],
    ["charset", "text"],
    ["published", "text"],
    ["modified", "text"],
    ["identifier", "text"],
    ["language", "text"],
    ["subject", "text"],
    ["rights", "text"],
    ["isbn", "text"],
    ["layout", "text"],
  ],
  notes: [
    ["key", "text"],
    ["bookKey", "text"],
    ["date", "object"],
    ["chapter", "text"],
    ["chapterIndex", "integer"],
    ["text", "text"],
    ["cfi", "text"],
    ["range", "text"],
    ["notes", "text"],
    ["percentage", "text"],
    ["color", "integer"],
    ["tag", "array"],
  ],
  bookmarks: [
    ["key", "text"],
    ["bookKey", "text"],
    ["cfi", "text"],
    ["label", "text"],
    ["percentage", "text"],
    ["chapter", "text"],
  ],
  plugins: [
    ["key", "text"],
    ["type", "text"],
    ["displayName", "text"],
    ["icon", "text"],
    ["version", "text"],
    ["config", "object"],
    ["autoValue", "string"],
    ["langList", "text"],
    ["voiceList", "text"],
    ["scriptSHA256", "text"],
    ["script", "text"],
  ],
  words: [
    ["key", "text"],
    ["bookKey", "text"],
    ["date", "object"],
    ["word", "text"],
    ["sentence", "text"],
    ["chapter", "text"],
  ],
};

/** Columns that were added later and are missing in older databases. */
export const lateColumns = {
  books: ["published", "modified", "identifier", "language", "subject", "rights", "isbn", "layout"],
  words: ["sentence"],
} as const;

/**
 * Keeps the order of the table and returns a new array for each call, so callers can change theirs
 * freely.
 */
export function columnNames(table: TableName): string[] {
  return columns[table].map(([name]) => name);
}
