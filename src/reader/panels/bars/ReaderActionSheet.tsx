// The action bar at the bottom of the readers: the buttons of the menu pages and the progress slider.

import { useTheme } from "expo-router/react-navigation";
import { StyleSheet, View } from "react-native";
import Animated from "react-native-reanimated";
import type { CurrentReader } from "@/services/library/currentReader";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { actionBarHeight, useSlideIn } from "./actionBar";
import { ProgressSlider } from "./ProgressSlider";
import { ReaderActionButton } from "./ReaderActionButton";

/**
 * Fixes the menu buttons and the progress slider to the bottom of the screen in one bar. Its look
 * depends on whether a menu page is open above it: alone it has round corners, and with a page it
 * joins the sheet with a plain edge. Only the "/reader" route counts as having the engine.
 */
export function ReaderActionSheet({ route }: { route: CurrentReader["route"] }) {
  const { colors } = useTheme();
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  const hasPage = useReaderStore((state) => state.actionMode !== "");
  // 200 is more than the bar's height of 140, so the bar starts wholly off the screen. In e-ink
  // mode it starts in place.
  const entrance = useSlideIn(200);
  // Drawn instead of the shadow when a page is open or in e-ink mode, where the line takes the
  // text colour for contrast.
  const edge = { borderTopWidth: 1, borderColor: isEinkMode ? colors.text : colors.border };
  return (
    <Animated.View
      style={[
        styles.bar,
        { backgroundColor: colors.card },
        !hasPage && styles.alone,
        hasPage || isEinkMode ? edge : styles.shadow,
        entrance,
      ]}
    >
      <View style={styles.column}>
        <ReaderActionButton hasEngine={route === "/reader"} />
        <ProgressSlider />
      </View>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  bar: { position: "absolute", left: 0, right: 0, bottom: 0, height: actionBarHeight, alignItems: "center" },
  alone: { borderTopLeftRadius: 15, borderTopRightRadius: 15 },
  shadow: { boxShadow: "0 -6px 4px rgba(23,23,23,0.05)" },
  column: { flex: 1, width: "100%", maxWidth: 640, paddingHorizontal: 10 },
});
