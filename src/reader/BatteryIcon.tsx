// The battery indicator in the page's footer.

import Ionicons from "@expo/vector-icons/Ionicons";
import { type ColorValue, StyleSheet, View } from "react-native";

/**
 * Draws a small battery from plain views: a bordered body, a nub beside it, and inside the body
 * either a bar as long as the charge or, while charging, a flash. The caller passes the values in
 * and no state is kept here.
 */
interface BatteryIconProps {
  /** Charge in per cent. */
  level?: number;
  color?: ColorValue;
  width?: number;
  height?: number;
  isCharging?: boolean;
}

export function BatteryIcon(props: BatteryIconProps) {
  const { level = 100, color = "#333", width = 24, height = 12, isCharging = false } = props;
  // The 6 taken off the width keeps a full bar inside the frame: at width 24, level 50 gives 9 and
  // level 100 gives 18. An empty battery still shows a bar of 2. At 20 per cent and below the bar
  // is red.
  const bar = {
    width: Math.max(2, Math.round(((width - 6) * level) / 100)),
    height: height - 4,
    backgroundColor: level > 20 ? color : "#ff5252",
  };
  return (
    <View style={styles.icon} aria-hidden>
      <View style={[styles.body, { width, height, borderColor: color }]}>
        {isCharging ? (
          <Ionicons name="flash" size={width - 8} color={color} style={styles.flash} />
        ) : (
          <View style={[styles.bar, bar]} />
        )}
      </View>
      <View style={[styles.nub, { height: height / 2, backgroundColor: color }]} />
    </View>
  );
}

const styles = StyleSheet.create({
  icon: { flexDirection: "row", alignItems: "center", gap: 2, marginEnd: 8 },
  body: { borderWidth: 1, borderRadius: 2 },
  bar: { position: "absolute", left: 1, top: 1, borderRadius: 1 },
  flash: { position: "absolute", left: 2, top: -4, transform: [{ rotate: "90deg" }] },
  nub: { width: 2, borderRadius: 1 },
});
