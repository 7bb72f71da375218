// What the home tab does once after the app has started: it opens the book that was read last, and looks for new books
// in the watched folders. Where the app syncs by itself, both wait for the first sync to end.

import { usePathname } from "expo-router";
import { useEffect, useRef } from "react";
import { loadAutoImportFolders } from "@/kit/library/autoImportFolders";
import { ConfigService } from "@/kit/settings/configService";
import { isOn } from "@/kit/settings/setting";
import { i18n } from "@/locales/i18n";
import { scanAllAutoImportFolders } from "@/services/import/folderScan";
import { BookUtil } from "@/services/library/bookUtil";
import { DatabaseService } from "@/services/records/databaseService";
import { toast } from "@/services/toast";
import { useBookStore } from "@/stores/bookStore";
import { useManagerStore } from "@/stores/managerStore";
import { isImporting } from "@/stores/waitingImports";
import { landingPath } from "../base/tabConfig";
import { showInReader } from "../books/openBook";
import { openAddBookSheet } from "../import/importSources";
import { openWhenFree } from "../sheets/sheetRequests";

/** Of this run of the app. The home tab may be made anew while it lasts. */
const launch = { isPending: true, isGivenUp: false };

export function useLaunch(): void {
  const lastBook = useManagerStore((state) => state.recentBookList[0]);
  const refreshing = useManagerStore((state) => state.refreshing);
  const hasBooks = useBookStore((state) => state.bookCount > 0);
  const wasRefreshing = useRef(false);
  const landing = useManagerStore((state) => landingPath(state.sortedTabList));
  // The app leads from the one to the other itself.
  const isAtStart = ["/", landing].includes(usePathname());
  const hasImport = useManagerStore((state) => state.addBookConfigs !== null);

  // Who has gone somewhere else or brought books has other plans, also when that is over.
  useEffect(() => {
    if (!isAtStart || hasImport) launch.isGivenUp = true;
  }, [isAtStart, hasImport]);

  useEffect(() => {
    if (launch.isPending && !(syncsByItself() && refreshing)) void importFromWatchedFolders();
  }, [refreshing]);

  useEffect(() => {
    const hasSyncEnded = wasRefreshing.current && !refreshing;
    wasRefreshing.current = refreshing;
    if (!launch.isPending || !lastBook || !hasBooks || (syncsByItself() && !hasSyncEnded)) return;
    launch.isPending = false;
    const mayOpen = () => !launch.isGivenUp && !isImporting();
    setTimeout(() => void openLastReadBook(lastBook, mayOpen), 100);
  }, [lastBook, hasBooks, refreshing]);
}

function syncsByItself(): boolean {
  const isBound = !!ConfigService.getItem("defaultSyncOption");
  return isBound && !isOn("disableAutoSync");
}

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
