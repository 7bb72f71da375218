// Books and collections as cards, rows or covers. The caller gives them in their order, and what stands above and below.

import { FlashList, type FlashListRef } from "@shopify/flash-list";
import { useTheme } from "expo-router/react-navigation";
import { type ReactElement, useMemo, useRef, useState } from "react";
import {
  type NativeScrollEvent,
  type NativeSyntheticEvent,
  type RefreshControlProps,
  StyleSheet,
  View,
} from "react-native";
import type { Book } from "@/kit/records/records";
import type { LibraryEntry } from "@/stores/bookStore";
import { useManagerStore } from "@/stores/managerStore";
import { BookCardItem } from "../books/BookCardItem";
import { BookCoverItem } from "../books/BookCoverItem";
import { BookListItem } from "../books/BookListItem";
import { CollectionItem } from "../books/CollectionItem";
import { listLayout, SIDE_MARGIN } from "./listLayout";
import { useShownBooks } from "./useShownBooks";

interface BookListProps {
  books: readonly LibraryEntry[];
  /** Books in the trash stand alone, whatever their collection. */
  isTrash?: boolean;
  headerComponent?: ReactElement;
  footerComponent?: ReactElement;
  refreshControl?: ReactElement<RefreshControlProps>;
}

interface Looks {
  displayMode: string;
  columns: number;
}

export function BookList({ books, isTrash = false, ...parts }: BookListProps) {
  const { headerComponent, footerComponent, refreshControl } = parts;
  const { colors } = useTheme();
  const displayMode = useManagerStore((state) => state.bookDisplayMode);
  const renderFlag = useManagerStore((state) => state.renderFlag);
  const [width, setWidth] = useState(0);
  // Under another screen a browser gives it no size, and every row would seem to fit.
  const [hasRoom, setHasRoom] = useState(false);
  const { columns, pageSize } = listLayout(width, displayMode);
  const { entries, readMore } = useShownBooks(books, isTrash, width > 0 ? pageSize : 0);
  const rows = useMemo(() => rowsOf(entries, columns), [entries, columns]);
  const looks = useMemo<Looks>(() => ({ displayMode, columns }), [displayMode, columns]);
  const listKey = `${columns}-${renderFlag}`;
  const place = useKeptPlace(listKey);

  return (
    <View
      onLayout={({ nativeEvent: { layout } }) => {
        setHasRoom(layout.width > 0);
        if (layout.width > 0) setWidth(layout.width);
      }}
      style={[styles.list, { backgroundColor: colors.background }]}
    >
      {hasRoom && (
        <FlashList
          key={listKey}
          {...place}
          data={rows}
          extraData={looks}
          renderItem={renderRow}
          onEndReached={readMore}
          onEndReachedThreshold={1}
          drawDistance={300}
          ListHeaderComponent={headerComponent}
          ListFooterComponent={footerComponent}
          refreshControl={refreshControl}
          showsVerticalScrollIndicator={false}
          bounces={false}
          overScrollMode="never"
          // One card under all the rows: a row that is not full looks like the others.
          contentContainerStyle={[styles.card, { backgroundColor: colors.card, borderColor: colors.border }]}
        />
      )}
    </View>
  );
}

/** A list that is drawn again under the same key shows the same rows, however high its header is by then. */
function useKeptPlace(key: string) {
  const ref = useRef<FlashListRef<readonly Book[]>>(null);
  const place = useRef({ key, offset: 0 });
  return {
    ref,
    onScroll: ({
      nativeEvent: { layoutMeasurement, contentOffset },
    }: NativeSyntheticEvent<NativeScrollEvent>) => {
      if (layoutMeasurement.height === 0 || !ref.current) return;
      place.current = { key, offset: contentOffset.y - ref.current.getFirstItemOffset() };
    },
    onLoad: () => {
      const { offset } = place.current;
      if (place.current.key !== key || offset <= 0) return;
      ref.current?.scrollToOffset({ offset, animated: false, skipFirstItemOffset: false });
    },
  };
}

/** The list measures and moves its items one by one; a whole row of cards is one of them. */
function rowsOf(entries: readonly Book[], columns: number): (readonly Book[])[] {
  const rows: (readonly Book[])[] = [];
  for (let at = 0; at < entries.length; at += columns) rows.push(entries.slice(at, at + columns));
  return rows;
}

function renderRow({ item: books, extraData }: { item: readonly Book[]; extraData?: Looks }) {
  const { displayMode, columns } = extraData ?? { displayMode: "card", columns: 1 };
  return (
    <View style={styles.row}>
      {books.map((book, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a row that has scrolled away takes other books into its views
        <View key={place} style={{ width: `${100 / columns}%` }}>
          <BookItem book={book} displayMode={displayMode} />
        </View>
      ))}
    </View>
  );
}

function BookItem({ book, displayMode }: { book: Book; displayMode: string }) {
  if (book.format === "COLLECTION") return <CollectionItem book={book} viewMode={displayMode} />;
  if (displayMode === "card") return <BookCardItem book={book} />;
  return displayMode === "list" ? <BookListItem book={book} /> : <BookCoverItem book={book} />;
}

/** For what stands above and below the books: it covers the card and reaches from edge to edge. */
export const outsideCard = { marginHorizontal: -SIDE_MARGIN - 1 };

const styles = StyleSheet.create({
  list: { flex: 1 },
  card: { marginHorizontal: SIDE_MARGIN, borderStartWidth: 1, borderEndWidth: 1 },
  row: { flexDirection: "row" },
});
