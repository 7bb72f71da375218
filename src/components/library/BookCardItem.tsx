// A book as a card of the grid.

import { StyleSheet } from "react-native";
import type { Book } from "@/kit/records";
import { Text } from "../Text";
import { BookButton } from "./BookButton";
import { BookCover } from "./BookCover";
import { COVER_WIDTH } from "./EmptyCover";
import { CARD_WIDTH } from "./listLayout";

/**
 * The name is limited to one line and to the width of the cover. A long title is therefore cut off
 * instead of widening the card or making it taller than its neighbours in the grid.
 */
export function BookCardItem({ book }: { book: Book }) {
  return (
    <BookButton book={book} style={styles.card}>
      <BookCover book={book} />
      <Text numberOfLines={1} style={styles.name}>
        {book.name}
      </Text>
    </BookButton>
  );
}

const styles = StyleSheet.create({
  card: { alignSelf: "center", width: CARD_WIDTH, alignItems: "center", gap: 6, paddingVertical: 10 },
  name: { width: COVER_WIDTH, fontSize: 12, textAlign: "center" },
});
