// A sheet over the open book. Mount it while the store's `currentSheet` has its name, which it clears when it is
// closed.

import type { ComponentProps, ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { AppSheet } from "@/components/sheets/AppSheet";
import { useManagerStore } from "@/stores/managerStore";
import type { SheetName } from "@/stores/sheetName";

interface ReaderSheetFrameProps extends Omit<ComponentProps<typeof AppSheet>, "onDismiss"> {
  name: SheetName;
  /** Shown in a row at the bottom. */
  buttons?: ReactNode;
}

export function ReaderSheetFrame({ name, buttons, children, ...sheet }: ReaderSheetFrameProps) {
  const close = () => {
    const { currentSheet, setCurrentSheet } = useManagerStore.getState();
    // Another sheet may have opened during the closing animation.
    if (currentSheet === name) setCurrentSheet("");
  };
  return (
    <AppSheet {...sheet} onDismiss={close}>
      {children}
      {buttons && <View style={styles.buttons}>{buttons}</View>}
    </AppSheet>
  );
}

const styles = StyleSheet.create({
  buttons: {
    flexDirection: "row",
    flexWrap: "wrap",
    justifyContent: "flex-end",
    paddingHorizontal: 12,
    paddingVertical: 8,
  },
});
