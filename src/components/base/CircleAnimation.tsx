// The loading indicator: three rings, two of them rotating, above a line of text.

import { useTheme } from "expo-router/react-navigation";
import { useEffect } from "react";
import { StyleSheet, View } from "react-native";
import Animated, {
  cancelAnimation,
  Easing,
  type SharedValue,
  useAnimatedStyle,
  useSharedValue,
  withRepeat,
  withTiming,
} from "react-native-reanimated";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { Text } from "./Text";
import { themes } from "./themes";

interface CircleAnimationProps {
  /** The translated text. */
  title: string;
  /** The indicator is in a sheet of the reader and takes the reader's text colour. */
  isReaderSheet?: boolean;
}

export function CircleAnimation({ title, isReaderSheet }: CircleAnimationProps) {
  const { colors } = useTheme();
  const readerColor = useReaderStore((state) => (isReaderSheet ? state.textColor : ""));
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  return (
    <View role="status">
      {!isEinkMode && <Rings />}
      <Text style={[styles.title, { color: readerColor || colors.text }]}>{title}</Text>
    </View>
  );
}

function Rings() {
  const turn = useSharedValue(0);
  useEffect(() => {
    turn.value = withRepeat(withTiming(1, { duration: 1500, easing: Easing.linear }), -1, false);
    return () => cancelAnimation(turn);
  }, [turn]);
  return (
    <View style={styles.box}>
      <Ring accent="default" />
      <Ring accent="green" turn={turn} />
      <Ring accent="blue" turn={turn} offset={60} />
    </View>
  );
}

interface RingProps {
  accent: "default" | "green" | "blue";
  /** The rotation, from 0 to 1 for a full turn. Without it, the ring does not rotate. */
  turn?: SharedValue<number>;
  /** The start angle in radians. */
  offset?: number;
}

function Ring({ accent, turn, offset = 0 }: RingProps) {
  const isDark = useManagerStore((state) => state.isDarkMode);
  const movement = useAnimatedStyle(() => ({
    transform: [{ rotate: `${(turn?.value ?? 0) * 2 * Math.PI + offset}rad` }, { translateX: -3 }],
  }));
  const borderColor = isDark ? themes[accent].darkCard : themes[accent].background;
  return <Animated.View style={[styles.ring, { borderColor }, movement]} />;
}

const styles = StyleSheet.create({
  box: { height: 120, alignItems: "center", justifyContent: "center" },
  ring: { position: "absolute", width: 114, height: 114, borderRadius: 57, borderWidth: 4 },
  title: { paddingHorizontal: 20, fontSize: 18, textAlign: "center", opacity: 0.8 },
});
