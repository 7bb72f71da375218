// A note as a card. In narrow windows the date is placed next to the note.

import { useTheme } from "expo-router/react-navigation";
import { StyleSheet, View } from "react-native";
import type { Note } from "@/kit/records/records";
import { getMonthByLang } from "@/kit/util/formatting";
import { i18n } from "@/locales/i18n";
import { Text } from "../base/Text";
import { useAccent } from "../base/themes";

/**
 * Lays out one note as a card: the book's name, the quoted text beside an accent bar, the user's
 * own text if there is any, and the chapter. It handles no taps, which belong to the Touchable
 * that NoteList puts around it. NoteList also decides on the date column and asks for it when
 * there is a single column.
 */
interface NoteCardItemProps {
  note: Note;
  bookName: string;
  /**
   * Adds a column with the month and day before the card. The year is not shown.
   */
  hasDate: boolean;
}

export function NoteCardItem({ note, bookName, hasDate }: NoteCardItemProps) {
  const { colors } = useTheme();
  const accent = useAccent();
  // The month is passed on as an index from 0, so month 3 goes in as 2. The language is cut to its
  // first two letters: "en-US" becomes "en".
  return (
    <View style={styles.item}>
      {hasDate && (
        <View style={styles.date}>
          <Text style={styles.quiet}>{getMonthByLang(note.date.month - 1, i18n.language.slice(0, 2))}</Text>
          <Text isBold style={[styles.day, { color: accent.text }]}>
            {note.date.day}
          </Text>
        </View>
      )}
      <View style={[styles.card, { backgroundColor: colors.card, borderColor: colors.border }]}>
        <Text isBold numberOfLines={2} style={styles.name}>
          {bookName}
        </Text>
        <View style={[styles.quote, { borderColor: accent.text }]}>
          <Text numberOfLines={10} style={[styles.text, !!note.notes && styles.quoted]}>
            {note.text}
          </Text>
        </View>
        {note.notes ? (
          <Text isBold numberOfLines={10} style={styles.text}>
            {note.notes}
          </Text>
        ) : null}
        <Text numberOfLines={1} style={[styles.quiet, styles.chapter]}>
          {note.chapter}
        </Text>
      </View>
    </View>
  );
}

/**
 * `quoted` fades the quote if the note has text of its own, so that this text stands out. The
 * chapter's automatic top margin keeps it at the lower edge when the card is stretched beyond its
 * content.
 */
const styles = StyleSheet.create({
  item: { flexGrow: 1, flexDirection: "row", gap: 10 },
  date: { minWidth: 36, alignItems: "center", paddingTop: 14 },
  day: { fontSize: 22 },
  card: { flex: 1, gap: 10, padding: 15, borderWidth: 1, borderRadius: 16 },
  name: { fontSize: 16 },
  quote: { borderStartWidth: 3, paddingStart: 10 },
  text: { fontSize: 15 },
  quoted: { opacity: 0.7 },
  quiet: { fontSize: 13, opacity: 0.6 },
  chapter: { alignSelf: "flex-end", maxWidth: "100%", marginTop: "auto" },
});
