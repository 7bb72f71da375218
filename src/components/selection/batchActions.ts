// The actions of the sheet for selecting books. Each shows its progress in a toast, and returns whether the sheet
// should close.

import { i18n } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { handlePrepareBook } from "@/services/library/bookDownload";
import { BookUtil } from "@/services/library/bookUtil";
import { joinCopies } from "@/services/library/joinBooks";
import { bookFileName } from "@/services/library/libraryFolders";
import { changeCovers, deleteBooks, type OnProgress } from "@/services/library/manyBooks";
import { DatabaseService } from "@/services/records/databaseService";
import { toast } from "@/services/toast";
import { fetchLibraryFiles } from "@/stores/libraryFiles";
import { useManagerStore } from "@/stores/managerStore";
import { useNoteStore } from "@/stores/noteStore";
import { refreshLibrary } from "@/stores/refreshLibrary";
import { changeCover } from "../details/bookEditing";

/**
 * Fixes text, toast and total first and returns the callback that takes the number done. With a
 * total of 12, a call with 3 shows "(3/12)" after the text.
 */
const counting =
  (text: TextKey, id: string, total: number): OnProgress =>
  (done) =>
    toast.loading(`${i18n.t(text)} (${done}/${total})`, { id });

/**
 * The id "clear" has to equal the one in `clear`, so that the count, the first message and the
 * result all go to the same toast.
 */
export const batchDelete = (keys: readonly string[]): Promise<boolean> =>
  clear(() => deleteBooks(keys, counting("Clearing...", "clear", keys.length)));

/** For duplicates: the copies that stay take over what belongs to these. */
export const batchJoin = (keys: readonly string[]): Promise<boolean> =>
  clear(async () => {
    // The file list is fetched again even if joining fails, as some copies may have been joined by
    // then. Notes are reloaded only after success, because the rejection skips the next line.
    await joinCopies(keys).finally(fetchLibraryFiles);
    await useNoteStore.getState().fetchNotes(true);
  });

/**
 * Frame for both kinds of deletion: turns the outcome of `work` into a toast and a boolean, so
 * callers need no error handling of their own.
 */
async function clear(work: () => Promise<void>): Promise<boolean> {
  const id = "clear";
  toast.loading(i18n.t("Clearing..."), { id });
  try {
    // The library is refreshed after a failure too, since part of the books may be gone. Success
    // is announced only after the refresh, and a refresh that rejects also ends in the catch
    // block.
    await work().finally(refreshLibrary);
    toast.success(i18n.t("Clear successfully"), { id });
    return true;
  } catch (error) {
    console.error("Books could not be deleted", error);
    toast.error(i18n.t("Deletion failed"), { id });
    return false;
  }
}

/**
 * `changeCover` supplies the picture. Both it and the counter get the same id, so they share one
 * toast.
 */
export function batchChangeCover(keys: readonly string[]): Promise<boolean> {
  const id = "change-cover";
  return changeCover(id, (picture) => changeCovers(keys, picture, counting("Modifying...", id, keys.length)));
}

/**
 * Downloads one book after another. A failed book does not stop the rest, and the result is true
 * in any case, so the sheet closes even after failures.
 */
export async function batchDownload(keys: readonly string[]): Promise<boolean> {
  const id = "offline-book";
  const local = await BookUtil.getBookNameList();
  const files = new Map((await BookUtil.getBookList()).map((book) => [book.key, book]));
  // Keeps the order of `keys`. A key without a listed file yields an empty array and drops out;
  // books whose file name is already local are skipped.
  const wanted = keys.flatMap((key) => files.get(key) ?? []).filter((book) => !local.has(bookFileName(book)));
  if (wanted.length === 0) return true;

  const total = wanted.length;
  // Sizes weight the progress, so a large book moves the percentage further than a small one.
  const allBytes = wanted.reduce((sum, { size }) => sum + size, 0);
  let doneBytes = 0;
  let hasFailed = false;
  for (const [completed, { key }] of wanted.entries()) {
    // The record is read just before its download. If it no longer exists, the book is passed over
    // without counting as a failure.
    const book = await DatabaseService.getRecord(key, "books");
    if (!book) continue;
    const show = (share: number | null) => {
      if (share === null) return;
      // With books of 30 and 10 MB, the first done and the second half loaded, this is (30 + 5) /
      // 40 = 0.875, shown as 88. The cap keeps it at 99 until the final toast. If no size is
      // known, whole books count: 1 of 4 gives 25.
      const done =
        allBytes > 0 ? Math.min((doneBytes + share * book.size) / allBytes, 0.99) : completed / total;
      const values = { name: book.name, count: completed + 1, total, progress: Math.round(done * 100) };
      toast.loading(i18n.t("Batch downloading", values), { id });
    };
    show(0);
    const { defaultSyncOption } = useManagerStore.getState();
    // Only successful downloads add their bytes, so a failed book leaves the percentage behind.
    if (await handlePrepareBook(book, defaultSyncOption, async () => {}, show)) doneBytes += book.size;
    else hasFailed = true;
  }
  await refreshLibrary();
  if (hasFailed) toast.error(i18n.t("Download failed"), { id });
  else toast.success(i18n.t("Download successful"), { id });
  return true;
}
