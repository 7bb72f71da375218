// A list of books and collections, shown as cards, rows or covers in the order given by the caller.

import { useFocusEffect } from "expo-router";
import { useTheme } from "expo-router/react-navigation";
import { type ReactNode, useCallback, useMemo } from "react";
import { StyleSheet, View } from "react-native";
import type { Book } from "@/kit/records/records";
import { isOn } from "@/kit/settings/setting";
import { useT } from "@/locales/i18n";
import type { LibraryEntry } from "@/stores/bookStore";
import { useManagerStore } from "@/stores/managerStore";
import { RecordList } from "../base/RecordList";
import { Text } from "../base/Text";
import { BookCardItem } from "../books/BookCardItem";
import { BookCoverItem } from "../books/BookCoverItem";
import { BookListItem } from "../books/BookListItem";
import { CollectionItem } from "../books/CollectionItem";
import { displayKeys } from "./displayKeys";
import { hydrateBooks } from "./hydrateBooks";
import { columnsOf, SIDE_MARGIN } from "./listLayout";
import { usePullToSync } from "./usePullToSync";

interface BookListProps {
  /** Keys of books in the database or of collections. */
  books: readonly LibraryEntry[];
  /** In the trash, books are listed one by one, not grouped into collections. */
  isTrash?: boolean;
  /** Identifies the sort order, shelf or search. When it changes, the list scrolls to the top. */
  subject?: string;
  /** Pulling the list down starts a sync. */
  canSync?: boolean;
  headerComponent?: ReactNode;
  footerComponent?: ReactNode;
}

export function BookList({ books, isTrash = false, subject, canSync, ...parts }: BookListProps) {
  const { colors } = useTheme();
  const displayMode = useManagerStore((state) => state.bookDisplayMode);
  const renderFlag = useManagerStore((state) => state.renderFlag);
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  const pullToSync = usePullToSync(isOn("hideSyncProgress"));
  // biome-ignore lint/correctness/useExhaustiveDependencies: `renderFlag` changes with pins, collections and records
  const keys = useMemo(() => displayKeys(books, isTrash), [books, isTrash, renderFlag]);
  const renderItem = useCallback(
    (book: Book) => <BookItem book={book} displayMode={displayMode} />,
    [displayMode],
  );
  // Updates the reading progress when the user comes back from a book.
  useFocusEffect(useCallback(() => useManagerStore.getState().setRenderBookKey((key) => key + 1), []));
  const card = { backgroundColor: colors.card, borderColor: colors.border };
  const outside = [styles.outside, { backgroundColor: colors.background }];

  return (
    <RecordList
      keys={keys}
      read={hydrateBooks}
      renderItem={renderItem}
      columnsIn={(width) => columnsOf(width, displayMode)}
      subject={`${subject} ${displayMode} ${renderFlag}`}
      ListHeaderComponent={
        <View style={outside}>
          {parts.headerComponent}
          {keys.length > 0 && <View style={[styles.edge, styles.top, card]} />}
        </View>
      }
      ListFooterComponent={
        <View style={outside}>
          {keys.length > 0 && <View style={[styles.edge, styles.bottom, card]} />}
          {parts.footerComponent}
        </View>
      }
      refreshControl={canSync && !isEinkMode ? pullToSync : undefined}
      // The card's background and borders cover all rows, including incomplete ones.
      contentContainerStyle={[styles.card, card]}
    />
  );
}

/** The default footer. */
export function TotalBooks({ count }: { count: number }) {
  const t = useT();
  return <Text style={styles.total}>{t("Total books", { count })}</Text>;
}

function BookItem({ book, displayMode }: { book: Book; displayMode: string }) {
  if (book.format === "COLLECTION") return <CollectionItem book={book} viewMode={displayMode} />;
  if (displayMode === "card") return <BookCardItem book={book} />;
  return displayMode === "list" ? <BookListItem book={book} /> : <BookCoverItem book={book} />;
}

const styles = StyleSheet.create({
  card: { marginHorizontal: SIDE_MARGIN, borderStartWidth: 1, borderEndWidth: 1 },
  // Header and footer span the full width and hide the card's borders.
  outside: { marginHorizontal: -SIDE_MARGIN - 1 },
  edge: { height: 12, marginHorizontal: SIDE_MARGIN, borderWidth: 1 },
  top: { borderBottomWidth: 0, borderTopStartRadius: 16, borderTopEndRadius: 16 },
  bottom: { borderTopWidth: 0, borderBottomStartRadius: 16, borderBottomEndRadius: 16 },
  total: { textAlign: "center", opacity: 0.5, paddingVertical: 20 },
});
