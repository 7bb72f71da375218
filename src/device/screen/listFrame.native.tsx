// Around a long list and its rows. A phone's list needs nothing more than itself.

import { type ReactNode, type Ref, useImperativeHandle } from "react";
import { StyleSheet, View } from "react-native";
import type { ListFrameHandle } from "./listFrame";

export const showsScrollBar = false;
export const coveredScreensHaveSize = true;

interface ListFrameProps {
  ref: Ref<ListFrameHandle>;
  /**
   * Taken so that a caller passes the same props on both platforms; only the browser's list keys
   * call it, for End.
   */
  scrollToEnd: () => void;
  children: ReactNode;
}

export function ListFrame({ ref, children }: ListFrameProps) {
  // The empty method keeps the handle's shape, so a caller can ask for the focus after a new
  // drawing without checking the platform.
  useImperativeHandle(ref, () => ({ restoreFocus() {} }));
  return <View style={styles.column}>{children}</View>;
}

export function RowFrame({ children }: { children: ReactNode }) {
  return <View style={styles.row}>{children}</View>;
}

const styles = StyleSheet.create({
  column: { flex: 1, minHeight: 0 },
  row: { flexDirection: "row" },
});
