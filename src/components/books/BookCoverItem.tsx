// A book as a wide row with cover and reading progress.

import { useTheme } from "expo-router/react-navigation";
import { type ColorValue, type DimensionValue, StyleSheet, View } from "react-native";
import type { Book } from "@/kit/records/records";
import { useT } from "@/locales/i18n";
import { useReaderStore } from "@/stores/readerStore";
import { useReadingProgress } from "@/stores/readingProgress";
import { Text } from "../base/Text";
import { BookButton } from "./BookButton";
import { BookCover } from "./BookCover";
import { ProgressLine } from "./ProgressLine";

/**
 * Lays out a cover next to the book's name, author and progress. By default the row is pressable
 * and shows the saved progress. In the audio player it is a plain view that shows the reader's
 * current position and chapter instead. The reader's text colour is used only in a reader sheet.
 */
interface BookCoverItemProps {
  book: Book;
  width?: DimensionValue;
  height?: DimensionValue;
  /** Shows the chapter that is being read aloud. */
  isAudioPlayer?: boolean;
  /** The row is in a sheet of the reader and takes the reader's colours. */
  isReaderSheet?: boolean;
}

export function BookCoverItem({ book, width, height, isAudioPlayer, isReaderSheet }: BookCoverItemProps) {
  const t = useT();
  const { colors } = useTheme();
  const pageColor = useReaderStore((state) => state.textColor);
  const saved = useReadingProgress(book.key);
  // Outside the audio player the selector returns undefined, so `shown ?? saved` takes the saved
  // progress. In the player a percentage of 42 becomes 0.42, and a position of 0 is kept, which
  // `||` would replace with the saved one.
  const shown = useReaderStore((state) => (isAudioPlayer ? state.percentage / 100 : undefined));
  // Falls back to the theme's text colour outside a reader sheet, and also when the reader has no
  // text colour set.
  const color = (isReaderSheet && pageColor) || colors.text;
  const frame = [styles.row, { width, height }];
  const content = (
    <>
      <BookCover book={book} />
      <View style={styles.texts}>
        <Text isBold numberOfLines={2} style={[styles.name, { color }]}>
          {book.name}
        </Text>
        <Text numberOfLines={1} style={[styles.author, { color }]}>
          {book.author || t("Unknown author")}
        </Text>
        <ProgressLine progress={shown ?? saved} color={color} />
        {isAudioPlayer && <CurrentChapter color={color} />}
      </View>
    </>
  );
  // Not pressable in the audio player, where the book is already open.
  if (isAudioPlayer) return <View style={frame}>{content}</View>;
  return (
    <BookButton book={book} style={frame}>
      {content}
    </BookButton>
  );
}

/**
 * A component of its own, so that only rows in the audio player subscribe to the current chapter.
 */
function CurrentChapter({ color }: { color: ColorValue }) {
  const chapter = useReaderStore((state) => state.currentChapter);
  return (
    <Text isBold numberOfLines={1} style={[styles.chapter, { color }]}>
      {chapter}
    </Text>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center", gap: 25, padding: 15 },
  texts: { width: "63%", flexShrink: 1, gap: 8 },
  name: { fontSize: 16 },
  author: { opacity: 0.5 },
  chapter: { fontSize: 17, textAlign: "center" },
});
