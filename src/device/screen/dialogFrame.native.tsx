// Around what a sheet or dialog shows: to a screen reader there is nothing else while it is open.

import { type ReactNode, type RefObject, useRef } from "react";
import { StyleSheet, View } from "react-native";

type DialogRef = RefObject<unknown>;

/** A phone's system keeps the focus by itself. */
export const useDialogFocus = (): RefObject<null> => useRef(null);

export function DialogFrame({ title, children }: { frame: DialogRef; title: string; children: ReactNode }) {
  return (
    <View accessibilityViewIsModal accessibilityLabel={title} style={styles.frame}>
      {children}
    </View>
  );
}

const styles = StyleSheet.create({ frame: { flex: 1, minHeight: 0 } });
