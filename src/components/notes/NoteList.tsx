// A list of notes and highlights, as cards or rows. A tap opens the book at the note, a long press opens the note.

import { useTheme } from "expo-router/react-navigation";
import { useCallback, useMemo } from "react";
import { ScrollView, StyleSheet, useWindowDimensions, View } from "react-native";
import { secondaryPress } from "@/device/screen/secondaryPress";
import type { Note } from "@/kit/records/records";
import { useT } from "@/locales/i18n";
import type { NoteRow } from "@/services/records/configUtil";
import { peekRecords } from "@/services/records/databaseService";
import { useManagerStore } from "@/stores/managerStore";
import { EmptyGeneralPage } from "../base/EmptyGeneralPage";
import { RecordList } from "../base/RecordList";
import { Text } from "../base/Text";
import { Touchable } from "../base/Touchable";
import { usePullToSync } from "../library/usePullToSync";
import type { BookNames } from "./bookFilter";
import { NoteCardItem } from "./NoteCardItem";
import { NoteListItem } from "./NoteListItem";
import { editNote, openBookAtNote } from "./openNote";

/**
 * Turns the notes it is given into keys, and lets RecordList read and draw the records for them.
 * The parent does the filtering and sorting; this component chooses between cards and rows, sets
 * the number of columns and handles the presses. Until both the notes and the book names have
 * arrived it draws nothing, while an empty result gets a page of its own. Both forms of the list
 * can be pulled to start a sync.
 */
interface NoteListProps {
  /** Undefined while they are being read. */
  notes: readonly NoteRow[] | undefined;
  /**
   * Undefined while the names are being read. A book that is missing from the map is shown as
   * unknown.
   */
  bookNamesMap: BookNames | undefined;
  /** Identifies the filter, sort order and search. When it changes, the list scrolls to the top. */
  subject: string;
}

/**
 * Defined outside the component, so that RecordList gets the same function on each render.
 */
const readNotes = (keys: readonly string[]) => peekRecords(keys, "notes");

export function NoteList({ notes, bookNamesMap, subject }: NoteListProps) {
  const t = useT();
  const { colors } = useTheme();
  const { width, height } = useWindowDimensions();
  const isList = useManagerStore((state) => state.noteDisplayMode === "list");
  const pullToSync = usePullToSync();
  // Stays undefined while the notes are being read, which the checks below tell apart from an
  // empty list.
  const keys = useMemo(() => notes?.map(({ key }) => key), [notes]);
  // The shorter side decides first, so a phone keeps one column when it is turned: 390 × 844 and
  // 844 × 390 both give 1. Larger windows get 3 columns in landscape, such as 1024 × 768, and 2 in
  // portrait.
  const columns = Math.min(width, height) < 600 ? 1 : width > height ? 3 : 2;

  const renderItem = useCallback(
    (note: Note) => {
      const bookName = bookNamesMap ? (bookNamesMap[note.bookKey] ?? t("Unknown book")) : "";
      // Shared by the long press and the secondary press, so both open the note.
      const edit = () => editNote(note);
      return (
        <Touchable
          {...secondaryPress(edit)}
          onPress={() => openBookAtNote(note)}
          onLongPress={edit}
          style={isList ? styles.row : styles.cell}
        >
          {isList ? (
            <NoteRowContent note={note} bookName={bookName} />
          ) : (
            <NoteCardItem note={note} bookName={bookName} hasDate={columns === 1} />
          )}
        </Touchable>
      );
    },
    [bookNamesMap, isList, columns, t],
  );

  // Checked before the names, because an empty list needs none. The page sits in a ScrollView so
  // that it can still be pulled to sync.
  if (keys?.length === 0) {
    return (
      <ScrollView refreshControl={pullToSync}>
        <View style={[styles.empty, { backgroundColor: colors.card, borderColor: colors.border }]}>
          <EmptyGeneralPage title="Empty note list" />
        </View>
      </ScrollView>
    );
  }
  // Waiting for the names as well avoids cards that first appear without a book name.
  if (!keys || !bookNamesMap) return null;
  // `isList` is part of the subject, so switching between cards and rows also scrolls to the top.
  return (
    <RecordList
      keys={keys}
      read={readNotes}
      renderItem={renderItem}
      columnsIn={() => columns}
      subject={`${subject} ${isList}`}
      refreshControl={pullToSync}
      contentContainerStyle={styles.list}
    />
  );
}

/**
 * Returns a fragment, so its parts become direct children of the Touchable and are spaced by the
 * gap of the `row` style. The date is not padded: 5 March 2024 reads "2024-3-5".
 */
function NoteRowContent({ note, bookName }: { note: Note; bookName: string }) {
  const { colors } = useTheme();
  const { year, month, day } = note.date;
  return (
    <>
      <Text isBold numberOfLines={1} style={styles.title}>{`${bookName} - ${note.chapter}`}</Text>
      <NoteListItem note={note} />
      <Text style={styles.date}>{`${year}-${month}-${day}`}</Text>
      <View style={[styles.line, { backgroundColor: colors.notification }]} />
    </>
  );
}

const styles = StyleSheet.create({
  list: { paddingHorizontal: 14, paddingBottom: 14 },
  empty: { marginHorizontal: 20, marginBottom: 20, borderWidth: 1, borderRadius: 16 },
  cell: { flexGrow: 1, padding: 6 },
  row: { flexGrow: 1, gap: 10, paddingHorizontal: 6, paddingTop: 12 },
  title: { fontSize: 16 },
  date: { alignSelf: "flex-end", marginTop: "auto", fontSize: 13, opacity: 0.6 },
  line: { height: 1, opacity: 0.4 },
});
