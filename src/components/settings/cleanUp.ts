// The clean-up actions on the general settings page: invalid books, duplicates, and orphaned notes.

import { i18n } from "@/locales/i18n";
import { deleteOrphans, findOrphans } from "@/services/library/leftovers";
import { hasDataSource } from "@/services/library/libraryFolders";
import { toast } from "@/services/toast";
import { useBookmarkStore } from "@/stores/bookmarkStore";
import { useNoteStore } from "@/stores/noteStore";
import { openBookSelection } from "../library/headerMenus";
import { openConfirmSheet } from "../sheets/sheetRequests";
import type { LinkRow } from "./rows";

/**
 * Defines the rows for clearing out the library. The two for books open a selection of the books
 * concerned, while the one for notes finds, confirms and deletes the orphans itself in
 * clearOrphans. The titles are text keys, but the messages are translated when an action runs, so
 * they follow the current language.
 */
export const cleanUpRows: readonly LinkRow[] = [
  {
    title: "Clear invalid books",
    subtitle:
      "Books of which source files are not found in the cloud or local may be invalid, you can clear them here",
    // The data source is checked at each press, as it may be added after this table is created.
    // Without one, the user gets a message instead of the selection.
    onPress() {
      if (hasDataSource()) openBookSelection("deleteInvalid");
      else toast.plain(i18n.t("Please add data source in the setting"));
    },
  },
  { title: "Clear duplicate books", onPress: () => openBookSelection("deleteDuplicate") },
  {
    title: "Clear invalid notes, highlights, and bookmarks",
    subtitle:
      "Notes, highlights, and bookmarks linked to books that are deleted may also be invalid, you can clear them here",
    onPress: clearOrphans,
  },
];

/**
 * Finds the orphans, asks, deletes them and then fetches notes and bookmarks again. The object
 * from findOrphans is passed on to deleteOrphans, so the deletion works on what was counted in the
 * question.
 */
async function clearOrphans(): Promise<void> {
  // Shared by all toasts here, so that they count as one message that changes as the work goes on.
  const id = "clear";
  try {
    const orphans = await findOrphans();
    const counts = { noteCount: orphans.notes.length, bookmarkCount: orphans.bookmarks.length };
    // One kind is enough to go on: 2 notes and 0 bookmarks still lead to the question.
    if (counts.noteCount + counts.bookmarkCount === 0) {
      toast.success(i18n.t("No invalid notes, highlights, or bookmarks found"), { id });
      return;
    }
    const question = i18n.t("Comfirm delete invalid notes, highlights, and bookmarks", counts);
    // Declining ends the function before anything is changed, so the fetch at the end isn't needed
    // either.
    if (!(await openConfirmSheet(question, "confirmClearInvalidNotes", 230))) return;
    toast.loading(i18n.t("Clearing..."), { id });
    await deleteOrphans(orphans);
    toast.success(i18n.t("Cleanup successful"), { id });
  } catch (error) {
    console.error("The notes of deleted books could not be cleared", error);
    toast.error(i18n.t("Cleanup failed"), { id });
  }
  // Also reached after an error, because part of the notes may already be gone by then and the
  // stores would still list them.
  await Promise.all([useNoteStore.getState().fetchNotes(), useBookmarkStore.getState().fetchBookmarks()]);
}
