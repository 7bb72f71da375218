// Three dots that bounce one after the other.

import { useTheme } from "expo-router/react-navigation";
import { useEffect } from "react";
import { StyleSheet, View } from "react-native";
import Animated, {
  cancelAnimation,
  useAnimatedStyle,
  useSharedValue,
  withDelay,
  withRepeat,
  withSequence,
  withTiming,
} from "react-native-reanimated";
import { useManagerStore } from "@/stores/managerStore";

const starts = [0, 180, 360];

export function LoadingDots() {
  return (
    <View style={styles.row}>
      {starts.map((start) => (
        <Dot key={start} start={start} />
      ))}
    </View>
  );
}

function Dot({ start }: { start: number }) {
  // The colour is read outside the animated style, so a change of theme re-renders the dot without
  // restarting its movement.
  const backgroundColor = useTheme().colors.text;
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  const offset = useSharedValue(0);
  useEffect(() => {
    // On an e-ink display no animation is started, so the dots stand still.
    if (isEinkMode) return;
    // One round takes 350 + 350 + 360 = 1060 ms for each dot, so the dots keep their distance. The
    // start delay lies outside the repeat and counts once: the third dot starts at 360 and lands
    // at 1060, just when the first rises again.
    const to = (place: number, duration = 350) => withTiming(place, { duration });
    // Each rests while the others finish.
    offset.value = withDelay(start, withRepeat(withSequence(to(-6), to(0), withDelay(360, to(0, 0))), -1));
    // The repeat count of -1 never ends by itself, so the animation has to be cancelled on unmount
    // and before a new one starts.
    return () => cancelAnimation(offset);
  }, [offset, start, isEinkMode]);
  const movement = useAnimatedStyle(() => ({ transform: [{ translateY: offset.value }] }));
  return <Animated.View style={[styles.dot, { backgroundColor }, movement]} />;
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center" },
  dot: { width: 3, height: 3, borderRadius: 1.5, marginHorizontal: 1.5 },
});
