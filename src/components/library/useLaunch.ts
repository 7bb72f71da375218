// Runs once after the app has started: opens the book that was read last, and imports new books from the auto-import
// folders. With automatic sync, both wait until the first sync has finished.

import { usePathname } from "expo-router";
import { useEffect, useRef } from "react";
import { loadAutoImportFolders } from "@/kit/library/autoImportFolders";
import { isOn } from "@/kit/settings/setting";
import { i18n } from "@/locales/i18n";
import { scanAllAutoImportFolders } from "@/services/import/folderScan";
import { BookUtil } from "@/services/library/bookUtil";
import { hasDataSource } from "@/services/library/libraryFolders";
import { DatabaseService } from "@/services/records/databaseService";
import { toast } from "@/services/toast";
import { useBookStore } from "@/stores/bookStore";
import { useManagerStore } from "@/stores/managerStore";
import { isImporting } from "@/stores/waitingImports";
import { landingPath } from "../base/tabConfig";
import { showInReader } from "../books/openBook";
import { openAddBookSheet } from "../import/importSources";
import { openWhenFree } from "../sheets/sheetRequests";

/** Module state, because the home tab may be mounted several times while the app runs. */
const launch = { isPending: true, isGivenUp: false };

export function useLaunch(): void {
  const lastBook = useManagerStore((state) => state.recentBookList[0]);
  const refreshing = useManagerStore((state) => state.refreshing);
  const hasBooks = useBookStore((state) => state.bookCount > 0);
  const wasRefreshing = useRef(false);
  const landing = useManagerStore((state) => landingPath(state.sortedTabList));
  // At start the app itself redirects from "/" to the landing tab.
  const isAtStart = ["/", landing].includes(usePathname());
  const hasImport = useManagerStore((state) => state.addBookConfigs !== null);

  // If the user has opened another screen or started an import, the last book is not opened any more, even if the user
  // comes back.
  useEffect(() => {
    if (!isAtStart || hasImport) launch.isGivenUp = true;
  }, [isAtStart, hasImport]);

  useEffect(() => {
    if (launch.isPending && !(hasAutoSync() && refreshing)) void importFromWatchedFolders();
  }, [refreshing]);

  useEffect(() => {
    const hasSyncEnded = wasRefreshing.current && !refreshing;
    wasRefreshing.current = refreshing;
    if (!launch.isPending || !lastBook || !hasBooks || (hasAutoSync() && !hasSyncEnded)) return;
    launch.isPending = false;
    const mayOpen = () => !launch.isGivenUp && !isImporting();
    setTimeout(() => void openLastReadBook(lastBook, mayOpen), 100);
  }, [lastBook, hasBooks, refreshing]);
}

const hasAutoSync = (): boolean => hasDataSource() && !isOn("disableAutoSync");

async function openLastReadBook(key: string, mayOpen: () => boolean): Promise<void> {
  if (!isOn("isOpenLastBook")) return;
  const book = await DatabaseService.getRecord(key, "books");
  if (book && (await BookUtil.isBookOfflineFast(book)) && mayOpen()) showInReader(book);
}

async function importFromWatchedFolders(): Promise<void> {
  if (loadAutoImportFolders().length === 0) return;
  try {
    const found = await scanAllAutoImportFolders((name) =>
      toast.error(`${i18n.t("Failed to read folder")}: ${name}`, { id: "autoImport" }),
    );
    if (found.length > 0) openWhenFree(() => openAddBookSheet(found));
  } catch (error) {
    console.error("auto import on launch error", error);
  }
}
