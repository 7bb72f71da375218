// The shelf tab: chips with all shelves, and the books of the selected one.

import { useFocusEffect } from "expo-router";
import { useCallback, useEffect } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { setting } from "@/kit/settings/setting";
import { getSortedBookKeys, type LibraryEntry, useBookStore } from "@/stores/bookStore";
import { useManagerStore } from "@/stores/managerStore";
import { EmptyGeneralPage, type Offer } from "../base/EmptyGeneralPage";
import { useAsyncValue } from "../base/useAsyncValue";
import { startImport } from "../import/importSources";
import { BookList, TotalBooks } from "../library/BookList";
import { askForNewShelf, openBookSelection } from "../library/headerMenus";
import { ShelfChips } from "./ShelfChips";

/**
 * For when there is no shelf at all; firstBooks is for a shelf that exists but holds nothing.
 */
const firstShelf: readonly Offer[] = [{ icon: "plus", label: "Create shelf", onPress: askForNewShelf }];
const firstBooks: readonly Offer[] = [
  { icon: "plus", label: "Add existing books", onPress: () => openBookSelection("shelf") },
  { icon: "upload", label: "Import local books", onPress: () => startImport("local") },
];

const AddShelfPage = () => <EmptyGeneralPage title="Empty shelf" offers={firstShelf} />;
const EmptyShelfPage = () => <EmptyGeneralPage title="Empty shelf" offers={firstBooks} />;

/**
 * One lasting array, so BookList does not get a new empty list on each render while the entries
 * are still being fetched.
 */
const none: readonly LibraryEntry[] = [];

export function ShelfScreen() {
  const shelves = useManagerStore((state) => state.sortedShelfList);
  const current = useCurrentShelf(shelves);
  // Undefined when the current name has no entry in shelfList; it is then treated as a shelf
  // without books.
  const members = useManagerStore((state) => state.shelfList[current]);
  const library = useBookStore((state) => state.books);
  const renderFlag = useManagerStore((state) => state.renderFlag);
  // The library and renderFlag are not used in the call. They are listed so that the entries are
  // fetched and sorted again when either changes, even if the shelf's own members stay the same.
  const entries = useAsyncValue(() => getSortedBookKeys(members ?? []), [members, library, renderFlag]);

  // Runs each time the tab comes to the front. useCallback is needed here: a new function on each
  // render would count as a new effect, and every store update would start the fetches again.
  useFocusEffect(
    useCallback(() => {
      const store = useManagerStore.getState();
      store.fetchShelfList();
      store.fetchSortedShelfList();
      store.fetchBookSortCode();
      void useBookStore.getState().fetchBooks();
    }, []),
  );

  // This return has to stay below the hooks, which React needs in the same order on every render.
  if (shelves.length === 0) {
    return (
      <ScrollView contentContainerStyle={styles.centred}>
        <AddShelfPage />
      </ScrollView>
    );
  }
  // The footer waits for the entries. Without that check a full shelf would show the page for an
  // empty one until its books have been sorted.
  return (
    <View style={styles.screen}>
      <ShelfChips shelves={shelves} current={current} />
      <BookList
        books={entries ?? none}
        subject={current}
        canSync
        footerComponent={
          entries && (entries.length > 0 ? <TotalBooks count={entries.length} /> : <EmptyShelfPage />)
        }
      />
    </View>
  );
}

/** The selected shelf: the one that was pressed last, or else the first. Empty only if there are no shelves. */
function useCurrentShelf(shelves: readonly string[]): string {
  const chosen = useManagerStore((state) => state.currentShelfName);
  // With shelves A, B and C and an unknown name, a stored index of 2 gives C, and an index of 5,
  // which is past the end, gives A.
  const current = shelves.includes(chosen)
    ? chosen
    : (shelves[setting("currentShelfIndex")] ?? shelves[0] ?? "");
  // Writes a fallback back to the store, so that other readers of currentShelfName see the shelf
  // shown here. Once both agree the effect does nothing, which keeps it from looping.
  useEffect(() => {
    if (current !== chosen) useManagerStore.getState().setCurrentShelfName(current);
  }, [current, chosen]);
  return current;
}

const styles = StyleSheet.create({ screen: { flex: 1 }, centred: { flexGrow: 1, justifyContent: "center" } });
