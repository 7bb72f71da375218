// A note's quoted text and its own text, with a coloured bar that distinguishes notes from highlights.

import { useTheme } from "expo-router/react-navigation";
import { StyleSheet, View } from "react-native";
import type { Note } from "@/kit/records/records";
import { useReaderStore } from "@/stores/readerStore";
import { Text } from "../base/Text";
import { themes } from "../base/themes";

interface NoteListItemProps {
  note: Note;
  /** The item is in a sheet of the reader and takes the reader's colours. */
  isReaderSheet?: boolean;
}

export function NoteListItem({ note, isReaderSheet }: NoteListItemProps) {
  const { colors } = useTheme();
  const pageColor = useReaderStore((state) => state.textColor);
  const color = (isReaderSheet && pageColor) || colors.text;
  return (
    <View style={styles.item}>
      <View style={[styles.bar, { backgroundColor: (note.notes ? themes.green : themes.blue).text }]} />
      <View style={styles.texts}>
        <Text numberOfLines={10} style={[styles.text, { color }]}>
          {note.text}
        </Text>
        {note.notes ? (
          <Text isBold style={[styles.text, { color }]}>
            {note.notes}
          </Text>
        ) : null}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  item: { flexDirection: "row", gap: 10 },
  bar: { width: 4, borderRadius: 2, opacity: 0.5 },
  texts: { flex: 1, gap: 8 },
  text: { fontSize: 15 },
});
