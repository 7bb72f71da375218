// The record tables, in the order in which sync, backup and "Clear all data" process them.

export const databaseList = ["books", "notes", "bookmarks", "plugins", "words"] as const;

export type TableName = (typeof databaseList)[number];
