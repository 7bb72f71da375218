// The actions for a book's file: download, clean up, share. They leave the details sheet open.

import { isSharingAvailable, shareFile } from "@/device/exchange/sharing";
import { cacheDirectory, files } from "@/device/storage/files";
import type { ListedFile } from "@/kit/drives/syncUtil";
import type { Book } from "@/kit/records/records";
import { syncBook } from "@/kit/sync/fileTasks";
import { getMimeType } from "@/kit/util/mimeTypes";
import { i18n } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { handleOfflneResult, showDownloadProgress } from "@/services/library/bookDownload";
import { BookUtil } from "@/services/library/bookUtil";
import { bookFileName, bookPath, hasDataSource } from "@/services/library/libraryFolders";
import { SyncService } from "@/services/sync/syncService";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { redrawLibrary } from "@/stores/refreshLibrary";

const id = "offline-book";

/** Shows the progress of a download, from 0 to 1. */
export function showDownloadToast(share: number | null): void {
  if (share) toast.loading(i18n.t("Downloading", { progress: Math.round(share * 100) }), { id });
}

/** Downloads a file and shows the progress. The caller has to replace or dismiss the toast. */
async function withProgress(book: Book, download: typeof BookUtil.downloadBook): Promise<boolean> {
  toast.loading(i18n.t("Downloading..."), { id });
  const { defaultSyncOption } = useManagerStore.getState();
  const poll = showDownloadProgress(defaultSyncOption, "cloud", book.size, showDownloadToast);
  const isDownloaded = await download(book.key, book.format, book.size).catch((error) => {
    console.error(error);
    return false;
  });
  clearInterval(poll);
  if (isDownloaded) redrawLibrary();
  return isDownloaded;
}

export async function downloadBook(book: Book): Promise<void> {
  await handleOfflneResult(await withProgress(book, BookUtil.offlineBook));
}

/**
 * Downloads the book's original file if it is not on the device. Returns whether it is there, and shows an error
 * otherwise.
 */
export async function ensureBookFile(book: Book): Promise<boolean> {
  if ((await files.info(bookPath(book))).exists) return true;
  const isDownloaded = await withProgress(book, BookUtil.downloadBook);
  if (isDownloaded) toast.dismiss(id);
  else await handleOfflneResult(false);
  return isDownloaded;
}

/** Deletes the book's file from the device, unless it is the only copy. */
export async function clearOfflineFiles(book: Book): Promise<void> {
  const obstacle = await reasonToKeepFile(book);
  if (obstacle || !(await BookUtil.deleteOfflineBook(book.key))) {
    const reason = obstacle && `: ${i18n.t(obstacle)}`;
    toast.error(i18n.t("Cleanup failed") + reason, { id });
    return;
  }
  redrawLibrary();
  toast.success(i18n.t("Cleanup successful"), { id });
}

/** Why the file cannot be deleted; "" if the drive has a complete copy. */
async function reasonToKeepFile(book: Book): Promise<TextKey | ""> {
  if (!hasDataSource()) return "Please add data source in the setting";
  try {
    const cloud = await (await SyncService.getSyncUtil()).listFileInfos("book");
    // An interrupted upload leaves an incomplete file on the drive, which does not count as a copy.
    const copies = syncBook({ local: [], cloud }, [book], true);
    const { size } = await files.info(bookPath(book));
    // A copy of another size is another text: the user has edited the file here. Some drives tell no sizes.
    const isSame = (copy: ListedFile) => copy.name === bookFileName(book) && [0, size].includes(copy.size);
    const isThere = copies.some(isSame);
    return isThere ? "" : "Book not exist in the cloud";
  } catch {
    return "Connection failed";
  }
}

/** The longest file name, in characters. File systems limit names to 255 bytes, and a character can take four. */
const MAX_NAME_LENGTH = 60;

export async function shareBook(book: Book): Promise<void> {
  try {
    if (!(await ensureBookFile(book))) return;
    if (!(await isSharingAvailable())) {
      toast.error(i18n.t("Sharing is not available"), { id: "share" });
      return;
    }
    const extension = book.format.toLowerCase();
    const name = [...book.name.replace(/[/\\]/g, "_")].slice(0, MAX_NAME_LENGTH).join("") || book.key;
    const copy = files.join(cacheDirectory, "temp", `${name}.${extension}`);
    await files.copy(bookPath(book), copy);
    const options = { title: i18n.t("Share this book"), mimeType: getMimeType(extension) };
    await shareFile(copy, options).finally(() => files.remove(copy));
  } catch (error) {
    console.error("The book could not be shared", error);
  }
}
