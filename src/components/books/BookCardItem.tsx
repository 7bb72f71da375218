// A book as a card of the grid.

import { StyleSheet } from "react-native";
import type { Book } from "@/kit/records/records";
import { Text } from "../base/Text";
import { CARD_WIDTH } from "../library/listLayout";
import { BookButton } from "./BookButton";
import { BookCover } from "./BookCover";
import { COVER_WIDTH } from "./EmptyCover";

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
