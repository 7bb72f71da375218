// What happens on a tap and a long press on a book.

import { getReaderPath } from "@/kit/library/bookKind";
import type { Book } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import { i18n } from "@/locales/i18n";
import { handlePrepareBook } from "@/services/library/bookDownload";
import { currentReader } from "@/services/library/currentReader";
import { navigation } from "@/services/navigation";
import { toast } from "@/services/toast";
import { fetchLibraryFiles, isLocal } from "@/stores/libraryFiles";
import { useManagerStore } from "@/stores/managerStore";

/**
 * Returns a function that tells whether the user has started something else since, such as another book, a note or an
 * import.
 */
export function watchForOtherWork(): () => boolean {
  const before = useManagerStore.getState().currentSheet;
  return () => !!currentReader() || !["", before].includes(useManagerStore.getState().currentSheet);
}

const openingBooks = new Set<string>();

/** Opens a book in its reader. A book that is only in the cloud is downloaded first. */
export async function openBook(book: Book): Promise<void> {
  if (openingBooks.has(book.key)) return;
  openingBooks.add(book.key);
  const { refreshing, defaultSyncOption, setBookDownloadProgress } = useManagerStore.getState();
  const showProgress = (progress: number | null) => setBookDownloadProgress(book.key, progress);
  const isElsewhere = watchForOtherWork();
  try {
    const wasLocal = isLocal(book);
    if (!wasLocal) {
      if (refreshing) {
        toast.plain(i18n.t("Syncing, please wait"), { id: "syncing" });
        return;
      }
      showProgress(0);
    }
    const isReady = await handlePrepareBook(book, defaultSyncOption, fetchLibraryFiles, showProgress);
    // The book's file was downloaded, or somebody has deleted it.
    if (isReady !== wasLocal) void fetchLibraryFiles();
    if (isReady && !isElsewhere()) showInReader(book);
  } finally {
    openingBooks.delete(book.key);
    showProgress(null);
  }
}

/** Opens a book whose file is on the device. */
export function showInReader(book: Book): void {
  ConfigService.setListConfig(book.key, "recentBooks");
  useManagerStore.setState({ currentSheet: "", currentBook: book });
  navigation.push(getReaderPath(book));
}

export function showBookDetails(book: Book): void {
  useManagerStore.setState({ currentBook: book, currentSheet: "bookDetailSheet" });
}
