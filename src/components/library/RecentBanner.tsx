// A carousel of the recently read books.

import { useState } from "react";
import { ScrollView, StyleSheet, useWindowDimensions, View } from "react-native";
import { isOn } from "@/kit/settings/setting";
import { DatabaseService } from "@/services/records/databaseService";
import { useBookStore } from "@/stores/bookStore";
import { useManagerStore } from "@/stores/managerStore";
import { useAccent } from "../base/themes";
import { useAsyncValue } from "../base/useAsyncValue";
import { BookCoverItem } from "../books/BookCoverItem";

const margin = 20;
const gap = 12;
/** All three cards are visible where this width is enough for each. */
const leastWidth = 300;

export function RecentBanner() {
  const accent = useAccent();
  const { width, height } = useWindowDimensions();
  const recent = useManagerStore((state) => state.recentBookList);
  const library = useBookStore((state) => state.books);
  const books = useAsyncValue(
    () => DatabaseService.getRecordsByKeys(recent.slice(0, 3), "books"),
    [recent, library],
  );
  const [room, setRoom] = useState(0);
  if (recent.length === 0 || books?.length === 0 || isOn("isHideRecentBanner")) return null;
  // Keeps the menu below in place, which can be used while the books load.
  if (!books) return <View style={styles.card} />;
  const isWide = Math.min(width, height) >= 600 || width > height;
  const third = (room - 2 * margin - 2 * gap) / 3;
  const cardWidth = !isWide ? width - 2 * margin : third < leastWidth ? 360 : Math.min(360, third);
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      snapToInterval={cardWidth + gap}
      onLayout={({ nativeEvent }) => setRoom(nativeEvent.layout.width)}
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

const styles = StyleSheet.create({
  row: { gap, paddingHorizontal: margin },
  // Only a minimum, because large text needs more height.
  card: { minHeight: 180, justifyContent: "center", borderRadius: 16, overflow: "hidden" },
});
