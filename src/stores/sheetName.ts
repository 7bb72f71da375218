/** The names of sheets for the app store's `currentSheet`. */
export type SheetName =
  // Anywhere
  | "folderSheet"
  | "generalInputSheet"
  | "generalListSheet"
  | "updateAppSheet"
  // The library
  | "addLocalSheet"
  | "bookDetailSheet"
  | "collectionDetailSheet"
  | "selectBookSheet"
  // Account and sync
  | "allowThirdSheet"
  | "deleteAccountSheet"
  | "selectDeviceSheet"
  | "veldoSyncSheet"
  // Over an open book
  | "addNoteSheet"
  | "aiToolSheet"
  | "audioOptionSheet"
  | "audioPlayerSheet"
  | "autoReadingSheet"
  | "dictionarySheet"
  | "footnoteSheet"
  | "imageViewerSheet"
  | "inBookSearchSheet"
  | "readerActionSheet"
  | "readerMenuSheet"
  | "translationSheet";
