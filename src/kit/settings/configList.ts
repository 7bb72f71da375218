// The settings items that travel to other devices and into backups, in the order of the document that
// carries them. Reader settings and books' own styles stay on the device. Nothing here writes
// "themeColors", "lastSyncTime" and "noteTags": they pass through when another device sent them.

export const configList = [
  "themeColors",
  "readingTime",
  "appVersion",
  "cloudSyncTime",
  "lastSyncTime",
  "recentBooks",
  "koreaderBooks",
  "recentAdd",
  "deletedBooks",
  "favoriteBooks",
  "bookCollection",
  "shelfList",
  "txtParsers",
  "aiModelConfig",
  "readingStats",
  "noteTags",
  "recordLocation",
  "bookCovers",
  "thirdpartyToken",
  "sortedShelfList",
  "kindleDeviceList",
  "kindleDevices",
  "opdsCatalogs",
  "opdsCatalogList",
] as const;
