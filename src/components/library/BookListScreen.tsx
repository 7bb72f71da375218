// The screen for the library's lists, such as favourites and trash, and for the search.

import { useLocalSearchParams } from "expo-router";
import { useState } from "react";
import { StyleSheet } from "react-native";
import { collectionUtil } from "@/kit/library/collectionUtil";
import { outsideTrash } from "@/kit/library/trash";
import { ConfigService } from "@/kit/settings/configService";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { BookUtil } from "@/services/library/bookUtil";
import { readKeys } from "@/services/records/databaseService";
import { type LibraryEntry, useBookStore } from "@/stores/bookStore";
import { useManagerStore } from "@/stores/managerStore";
import { EmptyGeneralPage } from "../base/EmptyGeneralPage";
import { SearchHeader } from "../base/SearchHeader";
import { useAsyncValue } from "../base/useAsyncValue";
import { View } from "../base/View";
import { BookList, TotalBooks } from "./BookList";

/**
 * The keys are the `mode` values that the route can carry, and `list` names the stored list to
 * read, which may differ: "recentRead" reads "recentBooks". "search" is missing on purpose of the
 * lookup below: without an entry, the screen takes the title "Search library" and reads no stored
 * list.
 */
const storedLists = new Map<string, { title: TextKey; list: string }>([
  ["recentAdd", { title: "Recently added", list: "recentAdd" }],
  ["recentRead", { title: "Recently read", list: "recentBooks" }],
  ["favorite", { title: "Favorites", list: "favoriteBooks" }],
  ["trash", { title: "Trash", list: "deletedBooks" }],
]);

/**
 * One shared array, so that the list gets the same object on every render until the first load is
 * done.
 */
const none: readonly LibraryEntry[] = [];

export function BookListScreen() {
  const t = useT();
  const { mode = "" } = useLocalSearchParams<{ mode?: string }>();
  const stored = storedLists.get(mode);
  const [query, setQuery] = useState("");
  const library = useBookStore((state) => state.books);
  // Read when the store changes: code that changes these lists also closes a sheet, which updates the store.
  const storedKeys = useManagerStore(() => stored && ConfigService.getAllListConfig(stored.list));
  // `loadBooks` does not take `library`, but as a dependency it makes the list load again when the
  // store's books change.
  const listed = useAsyncValue(() => loadBooks(mode, storedKeys), [mode, storedKeys, library]);
  // An empty query gives null, so that `found ?? listed` falls back to the whole list. A search
  // without matches gives an empty array, which is not replaced.
  const found = useAsyncValue(async () => (query ? searchBooks(mode, query) : null), [mode, query, library]);

  return (
    <View style={styles.screen}>
      <SearchHeader
        title={t(stored?.title ?? "Search library")}
        placeholder={t("Search books")}
        autoFocus={mode === "search"}
        onChangeText={(text) => setQuery(text.trim())}
      />
      <BookList
        books={found ?? listed ?? none}
        isTrash={mode === "trash"}
        subject={query}
        footerComponent={
          listed &&
          (listed.length > 0 ? (
            <TotalBooks count={listed.length} />
          ) : (
            <EmptyGeneralPage title="Empty book list" />
          ))
        }
      />
    </View>
  );
}

/**
 * Keeps the order of `storedKeys`. A mode that is neither stored nor "search" has no keys and
 * gives an empty list.
 */
async function loadBooks(mode: string, storedKeys: readonly string[] = []): Promise<LibraryEntry[]> {
  const books = (await readKeys("books")) ?? new Set<string>();
  // The list may contain books that another device has deleted.
  const isThere = (key: string) => books.has(key) || collectionUtil.isCollection(key);
  // Collections have no key among the books, so a stored key is also kept if it belongs to a
  // collection.
  const keys = mode === "search" ? [...books] : storedKeys.filter(isThere);
  return (mode === "trash" ? keys : outsideTrash(keys)).map((key) => ({ key }));
}

/**
 * Returns bare `{ key }` entries like `loadBooks`, so that either result can be passed to the
 * list.
 */
async function searchBooks(mode: string, query: string): Promise<LibraryEntry[]> {
  const found = (await BookUtil.searchBooksByKeyword(query)).map(({ key }) => key);
  return (mode === "trash" ? found : outsideTrash(found)).map((key) => ({ key }));
}

const styles = StyleSheet.create({ screen: { flex: 1 } });
