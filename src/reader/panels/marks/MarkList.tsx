// A list of notes or bookmarks, grouped by chapter. A tap on one jumps to its place.

import { FlashList } from "@shopify/flash-list";
import { type ReactNode, useMemo } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { EmptyGeneralPage } from "@/components/base/EmptyGeneralPage";
import { Text } from "@/components/base/Text";
import { Touchable } from "@/components/base/Touchable";
import { readLocation } from "../../messages/position";
import { jumpToLocation } from "../../session/jump";
import type { ChapterGroup, Mark } from "./byChapter";

/**
 * Draws chapter groups as one virtualized list. The groups are flattened into rows, and the first
 * entry of a group carries the chapter title, so headings are part of an entry's row and not rows
 * of their own. The caller decides how an entry looks. A tap on it parses its `cfi` and jumps
 * there, while the optional control sits beside the touchable part, so that pressing it is not a
 * jump.
 */
interface MarkListProps<Entry> {
  groups: readonly ChapterGroup<Entry>[];
  renderEntry: (entry: Entry) => ReactNode;
  /** A control at the end of the entry's row. */
  renderControl?: (entry: Entry) => ReactNode;
}

export function MarkList<Entry extends Mark>({ groups, renderEntry, renderControl }: MarkListProps<Entry>) {
  // Groups "Two" with a and b, and "Ten" with c, give a with heading "Two", b with `false` and c
  // with "Ten".
  const rows = useMemo(
    () =>
      groups.flatMap(({ group, entries }) =>
        entries.map((entry, at) => ({ entry, heading: at === 0 && group })),
      ),
    [groups],
  );
  // Groups without entries yield no rows, so they end here too.
  if (rows.length === 0) {
    return (
      <ScrollView>
        <EmptyGeneralPage title="Empty" height={280} isReaderSheet />
      </ScrollView>
    );
  }
  return (
    <FlashList
      data={rows}
      keyExtractor={({ entry }) => entry.key}
      renderItem={({ item: { entry, heading } }) => (
        <View style={styles.item}>
          {!!heading && (
            <Text isBold role="heading" numberOfLines={2} style={styles.heading}>
              {heading}
            </Text>
          )}
          <View style={styles.row}>
            <Touchable onPress={() => jumpToLocation(readLocation(entry.cfi))} style={styles.entry}>
              {renderEntry(entry)}
            </Touchable>
            {renderControl?.(entry)}
          </View>
        </View>
      )}
    />
  );
}

const styles = StyleSheet.create({
  item: { paddingHorizontal: 20 },
  heading: { fontSize: 15, paddingTop: 12, paddingBottom: 2 },
  row: { flexDirection: "row", alignItems: "center" },
  entry: { flex: 1, minHeight: 44, justifyContent: "center", paddingVertical: 8 },
});
