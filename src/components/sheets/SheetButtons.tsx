// The button bar at the bottom of a sheet.

import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { MaxFontSize } from "../base/Text";

/** `aside` is placed at the start of the bar, the other buttons at its end. */
export function SheetButtons({ aside, children }: { aside?: ReactNode; children: ReactNode }) {
  return (
    <MaxFontSize value={18}>
      <View style={styles.buttons}>
        {aside && <View style={styles.aside}>{aside}</View>}
        {children}
      </View>
    </MaxFontSize>
  );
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
  aside: { flexGrow: 1, alignItems: "flex-start" },
});
