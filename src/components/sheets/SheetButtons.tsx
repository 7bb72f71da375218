// The row of buttons at the foot of a sheet.

import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";

export function SheetButtons({ children }: { children: ReactNode }) {
  return <View style={styles.buttons}>{children}</View>;
}

const styles = StyleSheet.create({
  buttons: {
    flexDirection: "row",
    flexWrap: "wrap",
    justifyContent: "flex-end",
    columnGap: 8,
    paddingHorizontal: 20,
    paddingVertical: 10,
  },
});
