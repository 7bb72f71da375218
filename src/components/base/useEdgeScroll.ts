// Scrolls a list automatically while something is dragged near its upper or lower edge.

import { useEffect, useRef } from "react";
import type { NativeScrollEvent, NativeSyntheticEvent, ScrollView } from "react-native";

/**
 * While a drag runs, an interval reads the pointer and the list's measurements from one shared ref
 * and moves the list by a step. The returned `properties` must be on the scroll view, because
 * their handlers supply the measurements. `follow` only stores the pointer, so the list keeps
 * scrolling while the finger rests near an edge. `stop` must be called when the drag ends.
 */
const edge = 60;
/** The largest scroll step for each frame, reached at the very edge. */
const maxStep = 12;

export function useEdgeScroll(onScrolled: () => void) {
  const scrollView = useRef<ScrollView>(null);
  const state = useRef({ offset: 0, height: 0, content: 0, top: 0, pointer: 0 });
  const timer = useRef<ReturnType<typeof setInterval> | undefined>(undefined);
  const report = useRef(onScrolled);
  // The interval keeps calling the `scroll` of the render in which it was started. Through this
  // ref it still reaches the newest callback.
  report.current = onScrolled;

  const stop = () => clearInterval(timer.current);
  useEffect(() => () => clearInterval(timer.current), []);

  const scroll = () => {
    const { offset, height, content, top, pointer } = state.current;
    // How far the pointer is inside each edge zone; zero or less means outside. With top 100,
    // height 600 and pointer 130, `above` is 30 and `below` is -510, so the speed is -6.
    const above = edge - (pointer - top);
    const below = edge - (top + height - pointer);
    const speed = (Math.min(Math.max(above, below), edge) / edge) * maxStep * (above > below ? -1 : 1);
    if (Math.max(above, below) <= 0) return;
    // The inner `Math.max` keeps the limit at 0 for content that is shorter than the list.
    const next = Math.min(Math.max(offset + speed, 0), Math.max(content - height, 0));
    if (next === offset) return;
    state.current.offset = next;
    scrollView.current?.scrollTo({ y: next, animated: false });
    report.current();
  };

  return {
    /** The list's scroll position. */
    offset: () => state.current.offset,
    start(pointer: number) {
      state.current.pointer = pointer;
      scrollView.current?.getNativeScrollRef()?.measureInWindow((_x, y) => {
        state.current.top = y;
      });
      // Without this, a second start would leave the earlier interval running with no way to clear
      // it.
      stop();
      timer.current = setInterval(scroll, 16);
    },
    /** Call this when the finger moves, with its position in the window. */
    follow(pointer: number) {
      state.current.pointer = pointer;
    },
    stop,
    properties: {
      ref: scrollView,
      scrollEventThrottle: 16,
      onScroll: ({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) => {
        state.current.offset = nativeEvent.contentOffset.y;
      },
      onContentSizeChange: (_width: number, height: number) => {
        state.current.content = height;
      },
      onLayout: ({ nativeEvent }: { nativeEvent: { layout: { height: number } } }) => {
        state.current.height = nativeEvent.layout.height;
      },
    },
  };
}
