// Keeps the library and what its rows show up to date while the home tab is there.

import { useFocusEffect, useLocalSearchParams } from "expo-router";
import { useCallback, useEffect, useState } from "react";
import { isOn } from "@/kit/settings/setting";
import { useBookStore } from "@/stores/bookStore";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";

/** True once the library has been read for the first time. */
export function useLibrary(): boolean {
  const sort = useManagerStore((state) => state.bookSortCode.sort);
  const order = useManagerStore((state) => state.bookSortCode.order);
  const [isLoaded, setLoaded] = useState(false);
  useSyncOnReturn();

  // biome-ignore lint/correctness/useExhaustiveDependencies: the order of the library follows its setting
  useEffect(() => {
    void useBookStore
      .getState()
      .fetchBooks()
      .finally(() => setLoaded(true));
  }, [sort, order]);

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
      store.setRenderBookKey((key) => key + 1);
      // What was read in the meantime comes first now.
      void useBookStore.getState().fetchBooks();
    }, []),
  );
  return isLoaded;
}

/** Screens that bind a drive or sign in ask for a sync when they lead back here. */
function useSyncOnReturn(): void {
  const { operation } = useLocalSearchParams<{ operation?: string }>();
  const isKnown = useManagerStore((state) => state.userInfo !== null);
  useEffect(() => {
    if (operation !== "fetchAll" || !isKnown) return;
    if (isOn("isEnableVeldoSync")) useManagerStore.getState().setRefreshing(true);
  }, [operation, isKnown]);
}
