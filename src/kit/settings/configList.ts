// The settings items that are synced and backed up, in the order in which the synced document lists them. Reader
// settings and the styles of single books stay on the device. This app never writes "themeColors", "lastSyncTime" and
// "noteTags", but keeps them when another device has synced them.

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
  "joinedBooks",
  "thirdpartyToken",
  "sortedShelfList",
  "kindleDeviceList",
  "kindleDevices",
  "opdsCatalogs",
  "opdsCatalogList",
] as const;
