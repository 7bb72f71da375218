// The record tables, in the order in which everything walks them: sync, backup, clearing.

export const databaseList = ["books", "notes", "bookmarks", "plugins", "words"] as const;

export type TableName = (typeof databaseList)[number];
