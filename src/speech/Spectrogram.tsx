// An animation of three bars, shown while the book is read aloud.

import { useEffect } from "react";
import { type ColorValue, StyleSheet, View } from "react-native";
import Animated, {
  cancelAnimation,
  useAnimatedStyle,
  useSharedValue,
  withRepeat,
  withTiming,
} from "react-native-reanimated";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";

/**
 * Each peak also serves as the React key of its bar, so the peaks must differ. None may exceed 25,
 * the height of the row.
 */
const bars = [
  { peak: 20, duration: 500 },
  { peak: 25, duration: 600 },
  { peak: 15, duration: 700 },
];

export function Spectrogram({ color }: { color: ColorValue }) {
  return (
    <View style={styles.row}>
      {bars.map((bar) => (
        <Bar key={bar.peak} {...bar} color={color} />
      ))}
    </View>
  );
}

function Bar({ peak, duration, color }: (typeof bars)[number] & { color: ColorValue }) {
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  const isHidden = useReaderStore((state) => state.isHideFloatingButton);
  const height = useSharedValue(peak);
  useEffect(() => {
    if (isEinkMode || isHidden) return;
    // The repeat swings between the value it starts from and 10. A cancelled run can leave the bar
    // at 13, say, which would become its new top without this reset.
    height.value = peak;
    // -1 repeats without end and `true` reverses every other run: the first bar falls from 20 to
    // 10 in 500 ms, then rises again in 500 ms.
    height.value = withRepeat(withTiming(10, { duration }), -1, true);
    return () => cancelAnimation(height);
  }, [isEinkMode, isHidden, height, peak, duration]);
  const movement = useAnimatedStyle(() => ({ height: height.value }));
  return <Animated.View style={[styles.bar, { backgroundColor: color }, movement]} />;
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "flex-end", height: 25 },
  bar: { width: 2.5, marginHorizontal: 2, borderRadius: 2 },
});
