// A carousel of the recently read books.

import { ScrollView, StyleSheet, useWindowDimensions, View } from "react-native";
import type { Book } from "@/kit/records/records";
import { isOn } from "@/kit/settings/setting";
import { DatabaseService } from "@/services/records/databaseService";
import { useBookStore } from "@/stores/bookStore";
import { useManagerStore } from "@/stores/managerStore";
import { useAccent } from "../base/themes";
import { useAsyncValue } from "../base/useAsyncValue";
import { BookCoverItem } from "../books/BookCoverItem";

export function RecentBanner() {
  const accent = useAccent();
  const { width, height } = useWindowDimensions();
  const books = useRecentBooks();
  if (books.length === 0 || isOn("isHideRecentBanner")) return null;
  const isWide = Math.min(width, height) >= 600 || width > height;
  const cardWidth = isWide ? 360 : width - 40;
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      snapToInterval={cardWidth + 12}
      contentContainerStyle={styles.row}
    >
      {books.map((book) => (
        <View key={book.key} style={[styles.card, { width: cardWidth, backgroundColor: accent.card }]}>
          <BookCoverItem book={book} height="auto" />
        </View>
      ))}
    </ScrollView>
  );
}

function useRecentBooks(): readonly Book[] {
  const recentBookList = useManagerStore((state) => state.recentBookList);
  const library = useBookStore((state) => state.books);
  return (
    useAsyncValue(
      () => DatabaseService.getRecordsByKeys(recentBookList.slice(0, 3), "books"),
      [recentBookList, library],
    ) ?? []
  );
}

const styles = StyleSheet.create({
  row: { gap: 12, paddingHorizontal: 20 },
  // Only a minimum, because large text needs more height.
  card: { minHeight: 180, justifyContent: "center", borderRadius: 16, overflow: "hidden" },
});
