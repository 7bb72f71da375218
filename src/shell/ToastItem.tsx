// A single toast. It slides in from the nearer edge and out again after its duration.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import { useEffect } from "react";
import { ActivityIndicator, type ColorValue, StyleSheet } from "react-native";
import Animated, { useAnimatedStyle, useSharedValue, withSpring, withTiming } from "react-native-reanimated";
import { Text } from "@/components/base/Text";
import { AppLightTheme } from "@/components/base/themes";
import { type ToastKind, toast as toasts } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import type { ShownToast } from "./ToastHost";

interface ToastItemProps {
  toast: ShownToast;
  widest: number;
  /** Called after the toast has slid out. */
  onGone: (toast: ShownToast) => void;
}

/**
 * With this stiffness and mass, critical damping would be about 18 (2 * sqrt(100 * 0.85)), so a
 * damping of 10 lets the toast overshoot a little before it rests.
 */
const spring = { stiffness: 100, damping: 10, mass: 0.85 };
const away = 100;
/**
 * Also sets the delay before onGone, so a longer slide out keeps the toast mounted for longer too.
 */
const timing = { duration: 280 };

export function ToastItem({ toast, widest, onGone }: ToastItemProps) {
  const { colors } = useTheme();
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  // translateY grows downwards: a low toast starts and ends 100 below its place, any other 100
  // above it.
  const outside = toast.isLow ? away : -away;
  const offset = useSharedValue(outside);
  const opacity = useSharedValue(0);

  // Runs again for each new toast object, which is how changes in the host arrive. A replaced text
  // restarts the timer, and the copy with isLeaving set turns the way in into the way out.
  useEffect(() => {
    opacity.value = withTiming(toast.isLeaving ? 0 : 1, timing);
    if (toast.isLeaving) offset.value = withTiming(outside, timing);
    else offset.value = withSpring(0, spring);
    // setTimeout cannot hold an infinite delay and would fire almost at once.
    if (!toast.isLeaving && toast.duration === Number.POSITIVE_INFINITY) return;
    // The first timer only asks the service to dismiss the toast. The one after the slide out
    // passes on this very object, as the host removes by identity: a newer toast with the same id
    // stays.
    const next = () => (toast.isLeaving ? onGone(toast) : toasts.dismiss(toast.id));
    const timer = setTimeout(next, toast.isLeaving ? timing.duration : toast.duration);
    // Without this, the timer of a replaced toast would dismiss its successor, which has the same
    // id.
    return () => clearTimeout(timer);
  }, [toast, outside, offset, opacity, onGone]);

  const movement = useAnimatedStyle(() => ({
    opacity: opacity.value,
    transform: [{ translateY: offset.value }],
  }));

  const textColor = isEinkMode ? AppLightTheme.colors.text : colors.card;
  return (
    <Animated.View
      role={toast.kind === "error" ? "alert" : "status"}
      style={[
        styles.toast,
        { maxWidth: widest },
        isEinkMode ? styles.eink : { backgroundColor: colors.text },
        movement,
      ]}
    >
      {!isEinkMode && <ToastIcon kind={toast.kind} color={textColor} />}
      <Text style={[styles.text, { color: textColor }]}>{toast.text}</Text>
    </Animated.View>
  );
}

function ToastIcon({ kind, color }: { kind: ToastKind; color: ColorValue }) {
  if (kind === "plain") return null;
  if (kind === "loading") return <ActivityIndicator aria-hidden size="small" color={color} />;
  return (
    <Feather
      name={kind === "success" ? "check-circle" : "alert-circle"}
      size={20}
      color={color}
      aria-hidden
    />
  );
}

const styles = StyleSheet.create({
  toast: {
    flexDirection: "row",
    alignItems: "center",
    gap: 10,
    minHeight: 48,
    paddingHorizontal: 16,
    paddingVertical: 8,
    borderRadius: 12,
    boxShadow: "0 4px 12px rgba(0, 0, 0, 0.2)",
  },
  eink: {
    backgroundColor: AppLightTheme.colors.card,
    borderColor: AppLightTheme.colors.text,
    borderWidth: 2,
    boxShadow: "none",
  },
  text: { flexShrink: 1 },
});
