// A book as a card in a grid.

import { StyleSheet } from "react-native";
import type { Book } from "@/kit/records/records";
import { CARD_WIDTH } from "../library/listLayout";
import { BookButton } from "./BookButton";
import { BookCover } from "./BookCover";
import { CardName } from "./CardName";

/**
 * Puts the cover and the title into one pressable area, so that a press on either acts on the
 * book. The card has a fixed width and centres itself when its grid cell is wider.
 */
export function BookCardItem({ book }: { book: Book }) {
  return (
    <BookButton book={book} style={styles.card}>
      <BookCover book={book} />
      <CardName name={book.name} />
    </BookButton>
  );
}

const styles = StyleSheet.create({
  card: { alignSelf: "center", width: CARD_WIDTH, alignItems: "center", gap: 6, paddingVertical: 10 },
});
