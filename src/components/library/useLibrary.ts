// Keeps the library and what its rows show up to date while the home tab is there.

import { useFocusEffect, useLocalSearchParams, useRouter } from "expo-router";
import { useCallback, useEffect, useState } from "react";
import { useBookStore } from "@/stores/bookStore";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { syncChanges } from "@/stores/requestSync";

/** True once the library has been read for the first time. */
export function useLibrary(): boolean {
  const [isLoaded, setLoaded] = useState(false);
  useSyncOnReturn();

  // The order of the library follows its setting.
  useEffect(
    () =>
      useManagerStore.subscribe(({ bookSortCode: now }, { bookSortCode: before }) => {
        if (now.sort !== before.sort || now.order !== before.order) void useBookStore.getState().fetchBooks();
      }),
    [],
  );

  useFocusEffect(
    useCallback(() => {
      const store = useManagerStore.getState();
      store.fetchBookSortCode();
      store.fetchBookDisplayMode();
      store.fetchTheme();
      store.fetchDefaultSyncOption();
      store.fetchTxtParserList();
      store.fetchRecentBookList();
      store.fetchKindleDeviceList();
      useReaderStore.getState().fetchDefaultDictionary();
      useReaderStore.getState().fetchDefaultTranslator();
      // What was read in the meantime comes first now.
      void useBookStore
        .getState()
        .fetchBooks()
        .finally(() => setLoaded(true));
    }, []),
  );
  return isLoaded;
}

/** Screens that bind a drive or sign in ask for a sync when they lead back here. */
function useSyncOnReturn(): void {
  const router = useRouter();
  const { operation } = useLocalSearchParams<{ operation?: string }>();
  const isKnown = useManagerStore((state) => state.userInfo !== null);
  useFocusEffect(
    useCallback(() => {
      if (operation !== "fetchAll" || !isKnown) return;
      // Used up, so that the next return counts again.
      router.setParams({ operation: undefined });
      syncChanges();
    }, [operation, isKnown, router]),
  );
}
