// A list whose rows can be reordered, by dragging their handles or with the arrow keys. It fills its screen; content
// above and below the rows scrolls with them.

import { type ReactNode, useRef } from "react";
import { ScrollView, StyleSheet } from "react-native";
import { SortableRow } from "./SortableRow";
import { type RowDrag, useRowDrag } from "./useRowDrag";

interface SortableListProps {
  rows: readonly string[];
  /** A row's text. */
  labelOf: (row: string) => string;
  onSort: (rows: string[]) => void;
  /** Shown between a row's text and its handle. */
  renderControl?: (row: string) => ReactNode;
  header?: ReactNode;
  footer?: ReactNode;
}

const rowHeight = 55;
const gap = 10;

export function SortableList(props: SortableListProps) {
  const { rows, labelOf, onSort, renderControl, header, footer } = props;
  const move = (from: number, to: number) => {
    const row = rows[from];
    if (row === undefined || to < 0 || to >= rows.length) return;
    onSort(rows.toSpliced(from, 1).toSpliced(to, 0, row));
  };
  const { drag, actions, scrollProperties } = useRowDrag(rows.length, rowHeight + gap, move);
  // A ref to the latest callbacks, so that re-rendering does not replace a gesture during the drag.
  const latest = useRef({ ...actions, move });
  latest.current = { ...actions, move };

  return (
    <ScrollView {...scrollProperties} contentContainerStyle={styles.column}>
      {header}
      {rows.map((row, index) => (
        <SortableRow
          key={row}
          index={index}
          label={labelOf(row)}
          height={rowHeight}
          gap={gap}
          shift={shiftOf(index, drag)}
          state={!drag ? "resting" : drag.from === index ? "dragged" : "yielding"}
          actions={latest}
        >
          {renderControl?.(row)}
        </SortableRow>
      ))}
      {footer}
    </ScrollView>
  );
}

/** The offset at which a row is drawn to make room for the dragged one. */
function shiftOf(index: number, drag: RowDrag | null): number {
  if (!drag) return 0;
  const { from, to, distance } = drag;
  if (index === from) return distance;
  if (from < index && index <= to) return -(rowHeight + gap);
  if (to <= index && index < from) return rowHeight + gap;
  return 0;
}

const styles = StyleSheet.create({
  column: { width: "100%", maxWidth: 720, alignSelf: "center", paddingHorizontal: 20, paddingBottom: 40 },
});
