// The state of a drag in a sortable list: the dragged row, and the position where it would be dropped.

import { useRef, useState } from "react";
import { useEdgeScroll } from "./useEdgeScroll";

export interface RowDrag {
  from: number;
  /** The index at which the row would be dropped. */
  to: number;
  /** The row's distance from its original position. */
  distance: number;
}

export interface RowDragActions {
  start: (row: number, pointer: number) => void;
  follow: (distance: number, pointer: number) => void;
  end: () => void;
}

/** `pitch` is the distance from the top of one row to the top of the next. */
export function useRowDrag(rowCount: number, pitch: number, onDrop: (from: number, to: number) => void) {
  const [drag, setDrag] = useState<RowDrag | null>(null);
  const state = useRef({ from: 0, moved: 0, scrolled: 0 });

  const dragAt = (): RowDrag => {
    const { from, moved, scrolled } = state.current;
    const wanted = moved + edgeScroll.offset() - scrolled;
    const distance = Math.min(Math.max(wanted, -from * pitch), (rowCount - 1 - from) * pitch);
    return { from, to: from + Math.round(distance / pitch), distance };
  };
  const edgeScroll = useEdgeScroll(() => setDrag(dragAt()));

  const actions: RowDragActions = {
    start(row, pointer) {
      state.current = { from: row, moved: 0, scrolled: edgeScroll.offset() };
      edgeScroll.start(pointer);
      setDrag(dragAt());
    },
    follow(distance, pointer) {
      state.current.moved = distance;
      edgeScroll.follow(pointer);
      setDrag(dragAt());
    },
    end() {
      edgeScroll.stop();
      const { from, to } = dragAt();
      setDrag(null);
      if (to !== from) onDrop(from, to);
    },
  };
  return { drag, actions, scrollProperties: edgeScroll.properties };
}
