// The list of a table of contents, scrolled to the current chapter, with a search field for long ones.

import type { ChapterItem } from "@engine/protocol";
import { FlashList } from "@shopify/flash-list";
import { useTheme } from "expo-router/react-navigation";
import { useMemo, useState } from "react";
import { StyleSheet, View } from "react-native";
import { Button } from "@/components/base/Button";
import { Chevron } from "@/components/base/Chevron";
import { SearchField } from "@/components/base/SearchField";
import { Text } from "@/components/base/Text";
import { Touchable } from "@/components/base/Touchable";
import { useAccent } from "@/components/base/themes";
import { containsText } from "@/kit/records/searchPattern";
import { useT } from "@/locales/i18n";
import { useReaderStore } from "@/stores/readerStore";
import { withOpacity } from "../../readerColors";
import { jumpToChapter } from "../../session/jump";
import { findCurrent } from "./chapters";

/**
 * Shows rows of a table of contents, filters them by a typed text and jumps to the chapter that is
 * pressed. The caller picks the rows and the marked one, so the same list serves a whole table or
 * one nesting level. Each line looks up its page number in the store by the row's href. With
 * `onOpen`, rows that have entries below them get a second button that leads there.
 */
type Row = ChapterItem & { level?: number };

interface ChapterRowsProps {
  rows: readonly Row[];
  /** The number of entries in the whole table: long ones get a search field. */
  size: number;
  /**
   * Has to be the very object from `rows`, as it is found and compared by identity. An equal copy
   * would be neither marked nor scrolled to.
   */
  marked: ChapterItem | undefined;
  /** How many rows are visible above the current chapter at first. */
  rowsAbove: number;
  /** The nesting level of the rows, in a list that shows one level at a time. */
  depth?: number;
  /** Opens the entries nested below a row. */
  onOpen?: (row: ChapterItem) => void;
}

export function ChapterRows({ rows, size, marked, rowsAbove, depth = 0, onOpen }: ChapterRowsProps) {
  const t = useT();
  const { colors } = useTheme();
  const [text, setText] = useState("");
  // Decides only whether the field is given `onClear`. The rows are filtered by the text at each
  // change, without waiting for a search.
  const [isSifted, setSifted] = useState(false);
  // An empty text gives back the `rows` array itself, without a copy.
  const found = useMemo(
    () => (text ? rows.filter(({ label }) => containsText(label, text)) : rows),
    [rows, text],
  );
  // With the marked row at 30 and 4 rows above, the list starts at 26. At row 2 the result is -2,
  // and a row that is not in the list also comes out negative; both start at the top, as does a
  // search.
  const first = marked && !text ? rows.indexOf(marked) - rowsAbove : 0;

  return (
    <>
      {size > 20 && (
        <SearchField
          placeholder={t("Search from table of contents")}
          placeholderTextColor={withOpacity(String(colors.text), 0.5)}
          onChangeText={setText}
          onSearch={() => setSifted(true)}
          onClear={isSifted ? () => setSifted(false) : undefined}
        />
      )}
      <FlashList
        // A new key, so that each set of rows starts at its own scroll position.
        key={`${depth} ${text}`}
        data={found}
        initialScrollIndex={first > 0 ? first : undefined}
        renderItem={({ item }) => (
          <ChapterLine row={item} isMarked={item === marked} isWrapped={depth > 0} onOpen={onOpen} />
        )}
        keyboardShouldPersistTaps="always"
      />
    </>
  );
}

/**
 * Finds the row for the current chapter from the store's title and index. The memo holds only
 * while `rows` is the same array, so callers should not build a new one on each render.
 */
export function useCurrentChapter(rows: readonly ChapterItem[], withChildren = false) {
  const title = useReaderStore((state) => state.currentChapter);
  const index = useReaderStore((state) => state.currentChapterDocIndex);
  return useMemo(() => findCurrent(rows, { title, index }, withChildren), [rows, title, index, withChildren]);
}

interface ChapterLineProps extends Pick<ChapterRowsProps, "onOpen"> {
  row: Row;
  isMarked: boolean;
  /**
   * True in a list of one nesting level below the top, where long labels may take several lines
   * instead of being cut off after one.
   */
  isWrapped: boolean;
}

/**
 * FlashList reuses a line for other rows while scrolling, so what it shows has to come from its
 * props and the store, not from state of its own.
 */
function ChapterLine({ row, isMarked, isWrapped, onOpen }: ChapterLineProps) {
  const t = useT();
  const { colors } = useTheme();
  const accent = useAccent();
  // Selects one entry, so new page numbers render only the lines whose number changed. Undefined
  // leaves the number out, while 0 would still be shown.
  const page = useReaderStore((state) => state.chapterPages[row.href]);
  // The indent is 20 for each level and stops growing at level 8: level 3 gives 60, and level 12
  // gives 160, which leaves room for the label.
  return (
    <View style={[styles.row, { borderColor: colors.border }]}>
      <Touchable
        aria-label={row.label}
        aria-current={isMarked}
        onPress={() => jumpToChapter(row)}
        style={[styles.entry, { paddingStart: 20 * Math.min(row.level ?? 0, 8) }]}
      >
        <Text
          isBold={isMarked}
          numberOfLines={isWrapped ? undefined : 1}
          style={[styles.label, isMarked && { color: accent.text }]}
        >
          {row.label}
        </Text>
        {page !== undefined && <Text style={styles.page}>{page}</Text>}
      </Touchable>
      {onOpen && !!row.subitems?.length && (
        <Button
          kind="icon"
          icon={<Chevron color={colors.text} />}
          label={`${t("More")}: ${row.label}`}
          onPress={() => onOpen(row)}
        />
      )}
    </View>
  );
}

/**
 * The entry has a minimum height of 44 for the finger, and grows when a label wraps.
 */
const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center", marginHorizontal: 20, borderBottomWidth: 1 },
  entry: { flex: 1, minHeight: 44, flexDirection: "row", alignItems: "center", gap: 12, paddingVertical: 4 },
  label: { flex: 1, fontSize: 15 },
  page: { fontSize: 13, opacity: 0.6 },
});
