// Draws markdown with the app's own text. While an answer grows, only its last block is drawn again.

import { useTheme } from "expo-router/react-navigation";
import type { Token, Tokens } from "marked";
import { memo, useMemo, useState } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { Text, type TextProps } from "@/components/base/Text";
import { isDarkColor } from "@/reader/readerColors";
import { useManagerStore } from "@/stores/managerStore";
import { getMarkdownStyle, type MarkdownStyle } from "./getMarkdownStyle";
import type { MarkdownProps } from "./Markdown";
import { markdownReader, type Piece, piecesOf } from "./readMarkdown";
import { inOrder, monospace, Spans } from "./Spans";

/**
 * Indexed by depth minus one, so a heading of depth 3 takes 18. Like the headings of MarkdownStyle
 * it needs six entries, for the depths 1 to 6.
 */
const headingSizes = [22, 20, 18, 17, 16, 16];

/**
 * The reader turns the text into pieces, Blocks makes a Block of each, and Line and Spans draw
 * what is within. Quotes and list items lead from Block back to Blocks.
 */
export function MarkdownView({ text, isGrowing }: MarkdownProps) {
  const { card, text: ink } = useTheme().colors;
  // The page may be dark in a light app, and the other way round.
  const colors = useMemo(() => getMarkdownStyle(isDarkColor(String(card)), String(ink)), [card, ink]);
  // React calls markdownReader once and keeps the function it returns. That function remembers the
  // finished blocks of this answer; a new one at each drawing would have to read the whole text
  // again.
  const [read] = useState(markdownReader);
  const pieces = useMemo(() => read(text, isGrowing), [read, text, isGrowing]);
  // Without pieces nothing is drawn, as for an empty text or a growing one that is still just "-".
  return pieces.length > 0 && <Blocks tokens={pieces} colors={colors} />;
}

function Blocks({ tokens, colors }: { tokens: readonly Token[]; colors: MarkdownStyle }) {
  // An answer grows at its end, so the place is a steady key and a finished block keeps its
  // component. The tokens within a quote or an item have not been filtered yet, hence piecesOf
  // here.
  const blocks = piecesOf(tokens).map((piece, place) => <Block key={String(place)} {...{ piece, colors }} />);
  return <View style={styles.blocks}>{blocks}</View>;
}

interface BlockProps<Kind = Piece> {
  piece: Kind;
  colors: MarkdownStyle;
}

/**
 * Blocks that are still open are read again with each new text and come as new objects, so raw is
 * compared instead. Colours are compared by identity, which is why MarkdownView memoizes them.
 */
const Block = memo(
  function Block({ piece, colors }: BlockProps) {
    switch (piece.type) {
      case "heading": {
        const look = { color: colors.headings[piece.depth - 1], fontSize: headingSizes[piece.depth - 1] };
        return (
          <Text isBold role="heading" style={look}>
            <Spans tokens={piece.tokens} colors={colors} />
          </Text>
        );
      }
      case "blockquote": {
        // The text colour is no style of a View, so it is taken out and handed down to the blocks
        // inside. That makes a new colours object, so these are drawn again whenever the quote is.
        const { color, ...box } = colors.quote;
        return (
          <View style={[styles.quote, box]}>
            <Blocks tokens={piece.tokens} colors={{ ...colors, text: color }} />
          </View>
        );
      }
      case "code": {
        const { color, ...box } = colors.codeBlock;
        return (
          <ScrollView horizontal style={[styles.box, styles.framed, box]}>
            <Text style={[styles.code, { color }]}>{piece.text}</Text>
          </ScrollView>
        );
      }
      case "formulaBlock":
        return (
          <ScrollView
            horizontal
            style={[styles.box, { backgroundColor: colors.formula }]}
            contentContainerStyle={styles.formula}
          >
            <Line tokens={[piece]} colors={colors} />
          </ScrollView>
        );
      case "hr":
        return <View style={[styles.rule, { backgroundColor: colors.rule }]} />;
      case "list":
        return <List piece={piece} colors={colors} />;
      case "list_item":
        // List has already drawn the tick as the item's marker; with the checkbox token left in,
        // it would show twice.
        return <Blocks tokens={piece.tokens.filter(({ type }) => type !== "checkbox")} colors={colors} />;
      case "table":
        return <Table piece={piece} colors={colors} />;
      // A paragraph, for one, goes whole to Spans, which descends into its tokens.
      default:
        return <Line tokens={[piece]} colors={colors} />;
    }
  },
  (before, now) => before.piece.raw === now.piece.raw && before.colors === now.colors,
);

function Line({
  tokens,
  colors,
  style,
  ...text
}: TextProps & { tokens: readonly Token[]; colors: MarkdownStyle }) {
  const lineHeight = 24 * useManagerStore((state) => state.systemFontSize);
  return (
    <Text {...text} style={[styles.line, { color: colors.text, lineHeight }, style]}>
      <Spans tokens={tokens} colors={colors} />
    </Text>
  );
}

function List({ piece: { items, ordered, start }, colors }: BlockProps<Tokens.List>) {
  const rows = items.map((item, place) => {
    // A list that starts at 3 gives its second item 3 + 1, so "4.".
    const number = ordered ? `${Number(start) + place}.` : "•";
    const text = item.task ? (item.checked ? "☑" : "☐") : number;
    return (
      <View key={String(place)} style={styles.item}>
        <Line
          tokens={[{ type: "text", raw: text, text }]}
          colors={colors}
          style={[styles.marker, { color: colors.marker }]}
        />
        <View style={styles.itemText}>
          <Block piece={item} colors={colors} />
        </View>
      </View>
    );
  });
  return <View style={styles.list}>{rows}</View>;
}

/** Its columns are of one width, so that a new row moves nothing. */
function Table({ piece: { header, rows }, colors }: BlockProps<Tokens.Table>) {
  const { head, headText, evenRow } = colors.table;
  const lines = [header, ...rows].map((cells, place) => (
    <View
      key={String(place)}
      role="row"
      style={[
        styles.row,
        place % 2 === 0 && { backgroundColor: place ? evenRow : head },
        { borderColor: colors.rule },
      ]}
    >
      {inOrder(
        cells.map(({ tokens, align }, column) => (
          <View key={String(column)} role={place ? "cell" : "columnheader"} style={styles.cell}>
            <Line
              {...{ tokens, colors }}
              isBold={!place}
              style={[align && { textAlign: align }, !place && { color: headText }]}
            />
          </View>
        )),
      )}
    </View>
  ));
  // Three columns make the table 330 wide, and flexGrow stretches it when the page has more room.
  // Beyond the page's width it scrolls sideways.
  return (
    <ScrollView horizontal style={styles.box} contentContainerStyle={styles.wide}>
      <View role="table" style={[styles.table, { width: header.length * 110 }]}>
        {lines}
      </View>
    </ScrollView>
  );
}

/**
 * A ScrollView grows by default, so box sets flexGrow to 0 to keep it as high as its content.
 */
const styles = StyleSheet.create({
  blocks: { gap: 10 },
  line: { fontSize: 16 },
  quote: { borderStartWidth: 3, paddingHorizontal: 12, paddingVertical: 6 },
  box: { flexGrow: 0, borderRadius: 8 },
  framed: { borderWidth: 1 },
  code: { fontFamily: monospace, fontSize: 14, padding: 10, writingDirection: "ltr", textAlign: "left" },
  formula: { flexGrow: 1, justifyContent: "center", padding: 10 },
  rule: { height: 1, marginVertical: 4 },
  list: { gap: 4 },
  item: { flexDirection: "row", gap: 6 },
  marker: { minWidth: 18 },
  itemText: { flex: 1 },
  wide: { flexGrow: 1 },
  table: { flexGrow: 1 },
  row: { flexDirection: "row", borderBottomWidth: 1 },
  cell: { flex: 1, paddingHorizontal: 8, paddingVertical: 6 },
});
