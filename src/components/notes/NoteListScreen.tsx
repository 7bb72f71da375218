// The search screen for notes and highlights, in the whole library or limited to a book or type.

import { useEffect, useState } from "react";
import { StyleSheet } from "react-native";
import { useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { ConfigUtil, type NoteType } from "@/services/records/configUtil";
import { useNoteStore } from "@/stores/noteStore";
import { SearchHeader } from "../base/SearchHeader";
import { useAsyncValue } from "../base/useAsyncValue";
import { View } from "../base/View";
import { openListSheet } from "../sheets/sheetRequests";
import { chooseBook, useBookNames } from "./bookFilter";
import { FilterButton } from "./FilterButton";
import { NoteList } from "./NoteList";

/**
 * Combines a keyword, a book and a note type into one query and shows the result in a NoteList.
 * The three choices are local state, and a change to one of them runs the query again. The notes
 * in the store serve to find the book names and to signal that the data has changed; the rows
 * themselves come from ConfigUtil. An empty string means no limit for the book as well as for the
 * type.
 */
const kinds: readonly { label: TextKey; value: NoteType }[] = [
  { label: "Please select", value: "" },
  { label: "Note", value: "note" },
  { label: "Highlight", value: "highlight" },
];

export function NoteListScreen() {
  const t = useT();
  const [keyword, setKeyword] = useState("");
  const [bookKey, setBookKey] = useState("");
  const [kind, setKind] = useState<NoteType>("");
  const notes = useNoteStore((state) => state.notes);
  const names = useBookNames(notes);
  // `notes` is not used in the query, but is listed so that the rows are read again when the
  // store's notes change. A keyword of spaces alone counts as no search; otherwise it is passed on
  // untrimmed.
  const rows = useAsyncValue(async () => {
    if (keyword.trim()) return ConfigUtil.searchNotesByKeyword(keyword, bookKey, kind);
    return ConfigUtil.getNotesByBookKeyAndType(bookKey, kind);
  }, [keyword, bookKey, kind, notes]);

  // If the screen was opened by its URL, the notes tab has not loaded the notes yet.
  useEffect(() => {
    // Notes that are already in the store are used as they are, so coming from the notes tab
    // causes no second load.
    const store = useNoteStore.getState();
    if (store.notes.length === 0) void store.fetchNotes();
  }, []);

  // The sheet offers books that have notes of the current type. Closing it returns the current
  // key, which leaves the filter unchanged.
  const filterByBook = async () =>
    setBookKey(await chooseBook(kind, bookKey, { title: t("Select book"), target: "noteBook", height: 400 }));
  const filterByKind = async () => {
    const request = { title: t("Select note type"), target: "noteCategory", height: 300 };
    const answer = await openListSheet({ ...request, list: kinds, defaultValue: kind });
    // Looking the answer up in `kinds` gives it the NoteType type. A closed sheet finds nothing
    // and keeps the current type. "Please select" yields "", which `??` lets through, so the
    // filter is cleared; with `||` it would stay set.
    setKind(kinds.find(({ value }) => value === answer?.value)?.value ?? kind);
  };

  const title = t("Search notes and highlights");
  // The subject contains the filters and the keyword, so a changed search starts at the top of the
  // list.
  return (
    <View style={styles.screen}>
      <SearchHeader title={title} placeholder={title} autoFocus onChangeText={setKeyword} />
      <View style={styles.filters}>
        <FilterButton label={t("Filter by book")} isSet={!!bookKey} onPress={filterByBook} />
        <FilterButton label={t("Filter by type")} isSet={!!kind} onPress={filterByKind} />
      </View>
      <NoteList notes={rows} bookNamesMap={names} subject={`${kind} ${bookKey} ${keyword}`} />
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  filters: {
    flexDirection: "row",
    gap: 8,
    width: "100%",
    maxWidth: 720,
    alignSelf: "center",
    marginTop: -6,
    paddingHorizontal: 12,
  },
});
