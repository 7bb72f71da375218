// Keeps the library's data up to date while the home tab is mounted.

import { useFocusEffect, useLocalSearchParams, useRouter } from "expo-router";
import { useCallback, useEffect } from "react";
import { useBookStore } from "@/stores/bookStore";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { requestSync } from "@/stores/requestSync";

export function useLibrary(): void {
  useSyncOnReturn();

  // Reads the library again when the sort order changes.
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
      // The book that was just read now comes first.
      void useBookStore.getState().fetchBooks();
    }, []),
  );
}

/**
 * Starts a sync when the user returns from a screen that has bound a drive or signed in, even if automatic sync is off.
 * These screens pass `operation: "fetchAll"`.
 */
function useSyncOnReturn(): void {
  const router = useRouter();
  const { operation } = useLocalSearchParams<{ operation?: string }>();
  const isKnown = useManagerStore((state) => state.userInfo !== null);
  useFocusEffect(
    useCallback(() => {
      if (operation !== "fetchAll" || !isKnown) return;
      // Cleared, so that the next return triggers a sync again.
      router.setParams({ operation: undefined });
      requestSync();
    }, [operation, isKnown, router]),
  );
}
