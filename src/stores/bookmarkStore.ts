// The bookmarks of all books, for the readers and their panels.

import { create } from "zustand";
import type { Bookmark } from "@/kit/records/records";
import { DatabaseService } from "@/services/records/databaseService";

interface BookmarkStore {
  bookmarks: readonly Bookmark[];
  /** Reloads the bookmarks. The list object is kept if its keys are unchanged, so nothing renders. */
  fetchBookmarks: () => Promise<readonly Bookmark[]>;
}

export const useBookmarkStore = create<BookmarkStore>()((set, get) => ({
  bookmarks: [],
  async fetchBookmarks() {
    const read = await DatabaseService.getAllRecords("bookmarks");
    const { bookmarks: held } = get();
    const isSame = read.length === held.length && read.every(({ key }, at) => key === held[at]?.key);
    if (!isSame) set({ bookmarks: read });
    return read;
  },
}));
