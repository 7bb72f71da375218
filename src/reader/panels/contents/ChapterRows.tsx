// The rows of a table of contents, opened at the marked one, below a field that sifts them.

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
import { useT } from "@/locales/i18n";
import { useReaderStore } from "@/stores/readerStore";
import { faded } from "../../readerColors";
import { jumpToChapter } from "../../session/jump";
import { findCurrent } from "./chapters";

type Row = ChapterItem & { level?: number };

interface ChapterRowsProps {
  rows: readonly Row[];
  /** So many entries decide whether there is a field to search. */
  size: number;
  marked: ChapterItem | undefined;
  /** So many rows stand above the marked one at first. */
  rowsAbove: number;
  /** How deep the rows lie, in a list that shows one level at a time. */
  depth?: number;
  /** Shows the entries below a row. */
  onOpen?: (row: ChapterItem) => void;
}

export function ChapterRows({ rows, size, marked, rowsAbove, depth = 0, onOpen }: ChapterRowsProps) {
  const t = useT();
  const { colors } = useTheme();
  const [text, setText] = useState("");
  const [isSifted, setSifted] = useState(false);
  const found = useMemo(() => {
    const wanted = text.toLowerCase();
    return wanted ? rows.filter(({ label }) => label.toLowerCase().includes(wanted)) : rows;
  }, [rows, text]);
  const clear = () => {
    setText("");
    setSifted(false);
  };
  const first = marked && !text ? rows.indexOf(marked) - rowsAbove : 0;

  return (
    <>
      {size > 20 && (
        <SearchField
          placeholder={t("Search from table of contents")}
          placeholderTextColor={faded(String(colors.text), 0.5)}
          value={text}
          onChangeText={setText}
          onSearch={() => setSifted(true)}
          onClear={isSifted ? clear : undefined}
        />
      )}
      <FlashList
        // Other rows are another list, which begins at its own place.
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

export function useCurrentChapter(rows: readonly ChapterItem[], withChildren = false) {
  const title = useReaderStore((state) => state.currentChapter);
  const index = useReaderStore((state) => state.currentChapterDocIndex);
  return useMemo(() => findCurrent(rows, { title, index }, withChildren), [rows, title, index, withChildren]);
}

interface ChapterLineProps extends Pick<ChapterRowsProps, "onOpen"> {
  row: Row;
  isMarked: boolean;
  isWrapped: boolean;
}

function ChapterLine({ row, isMarked, isWrapped, onOpen }: ChapterLineProps) {
  const t = useT();
  const { colors } = useTheme();
  const accent = useAccent();
  const page = useReaderStore((state) => state.chapterPages[row.href]);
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

const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center", marginHorizontal: 20, borderBottomWidth: 1 },
  entry: { flex: 1, minHeight: 44, flexDirection: "row", alignItems: "center", gap: 12, paddingVertical: 4 },
  label: { flex: 1, fontSize: 15 },
  page: { fontSize: 13, opacity: 0.6 },
});
