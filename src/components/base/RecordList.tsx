// A virtualised list for thousands of records. It only holds their keys; each row reads its records when it becomes
// visible. This keeps sorting and jumping to the end fast.

import { FlashList, type FlashListProps, type FlashListRef } from "@shopify/flash-list";
import { useIsFocused } from "expo-router";
import { type ReactNode, useCallback, useLayoutEffect, useMemo, useRef, useState } from "react";
import { type NativeScrollEvent, type NativeSyntheticEvent, StyleSheet, View } from "react-native";
import {
  coveredScreensHaveSize,
  ListFrame,
  type ListFrameHandle,
  RowFrame,
  showsScrollBar,
} from "@/device/screen/listFrame";
import { Boundary } from "./Boundary";

type Row = readonly string[];
type Parts = "ListHeaderComponent" | "ListFooterComponent" | "refreshControl" | "contentContainerStyle";

interface RecordListProps<Item> extends Pick<FlashListProps<Row>, Parts> {
  /** Pass a new array, even with the same keys, to make the rows read their records again. */
  keys: readonly string[];
  read: (keys: readonly string[]) => readonly Item[];
  renderItem: (item: Item) => ReactNode;
  /** The number of columns for a list of this width. */
  columnsIn?: (width: number) => number;
  /**
   * Identifies what the keys show, such as the sort order and the search. When it changes, the list scrolls to the top.
   */
  subject?: string;
}

const noScrollAnchor = { disabled: true };

export function RecordList<Item>({
  keys,
  read,
  renderItem,
  columnsIn,
  subject,
  ...parts
}: RecordListProps<Item>) {
  const [width, setWidth] = useState(0);
  const hasRoom = (useIsFocused() || coveredScreensHaveSize) && width > 0;
  const columns = columnsIn?.(width) ?? 1;
  const rows = useMemo(() => rowsOf(hasRoom ? keys : [], columns), [hasRoom, keys, columns]);
  const { frame, scrollToEnd, ...place } = useScrollRestoration(`${columns} ${subject}`);

  const renderRow = useCallback(
    ({ item: row }: { item: Row }) => {
      const items = read(row);
      return (
        <RowFrame>
          {items.length === 0 && <View style={styles.gap} />}
          {items.map((item, column) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the list recycles its row views for other records
            <View key={column} style={{ width: `${100 / columns}%` }}>
              <Boundary of={item}>{renderItem(item)}</Boundary>
            </View>
          ))}
        </RowFrame>
      );
    },
    [read, renderItem, columns],
  );

  return (
    <View
      onLayout={({ nativeEvent: { layout } }) => {
        if (layout.width > 0) setWidth(layout.width);
      }}
      style={styles.list}
    >
      <ListFrame ref={frame} scrollToEnd={scrollToEnd}>
        {hasRoom && (
          <FlashList
            key={columns}
            {...parts}
            {...place}
            data={rows}
            renderItem={renderRow}
            drawDistance={300}
            maintainVisibleContentPosition={noScrollAnchor}
            showsVerticalScrollIndicator={showsScrollBar}
            keyboardShouldPersistTaps="handled"
            bounces={false}
            overScrollMode="never"
          />
        )}
      </ListFrame>
    </View>
  );
}

/**
 * Keeps the first visible row in place when the list is mounted again for the same subject, even if the header's height
 * has changed.
 */
function useScrollRestoration(subject: string) {
  const ref = useRef<FlashListRef<Row>>(null);
  const frame = useRef<ListFrameHandle>(null);
  const place = useRef<{ index: number; viewOffset: number } | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new subject is the reason
  useLayoutEffect(() => {
    if (place.current) ref.current?.scrollToTop({ animated: false });
    place.current = null;
  }, [subject]);
  const onScroll = useCallback(({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) => {
    const list = ref.current;
    if (nativeEvent.layoutMeasurement.height === 0 || !list) return;
    const { y } = nativeEvent.contentOffset;
    const index = Math.max(0, list.getFirstVisibleIndex());
    const row = y > 0 && list.getLayout(index);
    place.current = row ? { index, viewOffset: y - list.getFirstItemOffset() - row.y } : null;
  }, []);
  const onLoad = useCallback(async () => {
    if (place.current) await ref.current?.scrollToIndex({ ...place.current, animated: false });
    frame.current?.restoreFocus();
  }, []);
  const scrollToEnd = useCallback(() => ref.current?.scrollToEnd({ animated: false }), []);
  return { ref, frame, onScroll, onLoad, scrollToEnd };
}

/** Groups the keys into rows, because the list component measures and recycles whole rows. */
function rowsOf(keys: readonly string[], columns: number): Row[] {
  const rows: Row[] = [];
  for (let at = 0; at < keys.length; at += columns) rows.push(keys.slice(at, at + columns));
  return rows;
}

const styles = StyleSheet.create({
  list: { flex: 1 },
  // For records that were just deleted. With a height of 0, all rows would become visible and be rendered at once.
  gap: { height: 100 },
});
