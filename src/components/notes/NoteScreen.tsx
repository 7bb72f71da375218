// The notes tab: notes or highlights, of the whole library or a single book.

import { useFocusEffect } from "expo-router";
import { useCallback, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useT } from "@/locales/i18n";
import { ConfigUtil } from "@/services/records/configUtil";
import { useBookStore } from "@/stores/bookStore";
import { useManagerStore } from "@/stores/managerStore";
import { useNoteStore } from "@/stores/noteStore";
import { Text } from "../base/Text";
import { Touchable } from "../base/Touchable";
import { useAsyncValue } from "../base/useAsyncValue";
import { chooseBook, useBookNames } from "./bookFilter";
import { FilterButton } from "./FilterButton";
import { NoteList } from "./NoteList";

/**
 * Shows either notes or highlights, switched by two labels, with an optional limit to one book. On
 * each focus it loads the sort order, the display mode, the notes and the books into their stores.
 * The rows are then queried through ConfigUtil from the local choices and the stored sort order,
 * and handed to NoteList. Nothing is queried before the first load has finished.
 */
const kinds = [
  ["note", "Notes"],
  ["highlight", "Highlights"],
] as const;

export function NoteScreen() {
  const t = useT();
  const [kind, setKind] = useState<"note" | "highlight">("note");
  const [bookKey, setBookKey] = useState("");
  // Becomes true once both the notes and the books have been fetched, and stays true. Before that,
  // an empty store says nothing about whether the library is empty.
  const [isLoaded, setLoaded] = useState(false);
  const notes = useNoteStore((state) => state.notes);
  // Selecting a boolean instead of the count means that a render follows when the library becomes
  // empty or stops being so, not with each added book.
  const hasBooks = useBookStore((state) => state.bookCount > 0);
  // Order 2 is descending; any other value gives ascending.
  const direction = useManagerStore((state) => (state.noteSortCode.order === 2 ? "DESC" : "ASC"));
  const names = useBookNames(notes);
  // Undefined makes NoteList draw nothing, while an empty array brings up its empty page. Without
  // the first check, that page could flash up at the start. `notes` is listed so that a change in
  // the store reads the rows again.
  const rows = useAsyncValue(async () => {
    if (!isLoaded) return undefined;
    return hasBooks ? ConfigUtil.getNotesByBookKeyAndType(bookKey, kind, direction) : [];
  }, [isLoaded, notes, hasBooks, bookKey, kind, direction]);

  // The callback has no dependencies and so stays the same between renders. A new one each time
  // would run the effect again after every render, and the loading itself causes renders.
  useFocusEffect(
    useCallback(() => {
      // Read on each focus, since both settings may have been changed on another screen.
      useManagerStore.getState().fetchNoteSortCode();
      useManagerStore.getState().fetchNoteDisplayMode();
      // Loads the data here, because the app may have started on this tab.
      void Promise.all([useNoteStore.getState().fetchNotes(), useBookStore.getState().fetchBooks()]).then(
        () => setLoaded(true),
      );
    }, []),
  );

  // The chosen book stays set when the user switches between notes and highlights, so the other
  // list may be empty for it.
  const filter = async () =>
    setBookKey(
      await chooseBook(kind, bookKey, { title: t("Filter"), target: "filterNoteByBook", height: 500 }),
    );

  // The filter's label is the chosen book's name. "Unknown book" stands in for a deleted book, and
  // also while the names are still being read.
  return (
    <View style={styles.screen}>
      <View style={styles.bar}>
        {kinds.map(([each, label]) => (
          <Touchable
            key={each}
            aria-current={each === kind}
            onPress={() => setKind(each)}
            style={styles.kind}
          >
            <Text isBold style={[styles.label, each !== kind && styles.idle]}>
              {t(label)}
            </Text>
          </Touchable>
        ))}
        <View style={styles.end}>
          <FilterButton
            label={bookKey ? (names?.[bookKey] ?? t("Unknown book")) : t("Filter")}
            onPress={filter}
          />
        </View>
      </View>
      <NoteList notes={rows} bookNamesMap={names} subject={`${kind} ${bookKey} ${direction}`} />
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  // If there is not enough room, as with very large text, the filter wraps to the next line.
  bar: { flexDirection: "row", flexWrap: "wrap", alignItems: "center", paddingHorizontal: 12 },
  kind: { justifyContent: "center", minHeight: 44, paddingHorizontal: 8 },
  label: { fontSize: 17 },
  idle: { opacity: 0.45 },
  end: { flex: 1, minWidth: "auto", maxWidth: "100%", flexDirection: "row", justifyContent: "flex-end" },
});
