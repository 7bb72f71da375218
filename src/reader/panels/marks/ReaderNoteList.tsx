// The menu page with the open book's notes and, on a second tab, its highlights.

import { useTheme } from "expo-router/react-navigation";
import { useEffect, useMemo, useState } from "react";
import { StyleSheet, View } from "react-native";
import { Button } from "@/components/base/Button";
import { NoteListItem } from "@/components/notes/NoteListItem";
import type { Note } from "@/kit/records/records";
import { useT } from "@/locales/i18n";
import { DatabaseService } from "@/services/records/databaseService";
import { useManagerStore } from "@/stores/managerStore";
import { useNoteStore } from "@/stores/noteStore";
import { groupNotesByChapter } from "./byChapter";
import { MarkList } from "./MarkList";

/**
 * Shows the open book's records on two tabs: those with a text of their own in `notes`, and those
 * without. The note store only tells which keys belong to the book; the records themselves are
 * read from the database, again whenever the book or the store's list changes. Splitting by tab
 * and grouping by chapter happen in memory, so a change of tab reads nothing.
 */
const tabs = ["Notes", "Highlights"] as const;

export function ReaderNoteList() {
  const t = useT();
  const { colors } = useTheme();
  const notes = useNotesOfBook();
  const [tab, setTab] = useState<(typeof tabs)[number]>("Notes");
  // On "Highlights" the right side is false, so records with an empty or absent text pass. While
  // `notes` is null the groups are null as well, and nothing is drawn below the tabs, where an
  // empty array would show the page for an empty list.
  const groups = useMemo(
    () => notes && groupNotesByChapter(notes.filter((note) => !!note.notes === (tab === "Notes"))),
    [notes, tab],
  );
  return (
    <>
      <View role="tablist" style={styles.tabs}>
        {tabs.map((title) => (
          <Button
            key={title}
            role="tab"
            aria-selected={title === tab}
            label={t(title)}
            color={colors.text}
            onPress={() => setTab(title)}
            style={[styles.tab, title === tab ? { borderColor: colors.text } : styles.resting]}
          />
        ))}
      </View>
      {groups && (
        <MarkList
          key={tab}
          groups={groups}
          renderEntry={(note) => <NoteListItem note={note} isReaderSheet />}
        />
      )}
    </>
  );
}

/** Null until they are read. */
function useNotesOfBook(): readonly Note[] | null {
  const bookKey = useManagerStore((state) => state.currentBook.key);
  const listed = useNoteStore((state) => state.notes);
  const [notes, setNotes] = useState<readonly Note[] | null>(null);
  useEffect(() => {
    // Each run of the effect has its own flag. A slow read for an earlier book or list may end
    // after a newer one, and would then overwrite the newer result.
    let isWanted = true;
    const keys = listed.filter((note) => note.bookKey === bookKey).map(({ key }) => key);
    void DatabaseService.getRecordsByKeys(keys, "notes").then((read) => isWanted && setNotes(read));
    return () => {
      isWanted = false;
    };
  }, [bookKey, listed]);
  return notes;
}

const styles = StyleSheet.create({
  tabs: { flexDirection: "row", paddingHorizontal: 20 },
  tab: { flex: 1, borderRadius: 0, borderBottomWidth: 2 },
  resting: { borderColor: "transparent", opacity: 0.5 },
});
