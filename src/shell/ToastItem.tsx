// One toast: it comes from above, stays its time, and can be pushed up or pressed away before.

import Feather from "@expo/vector-icons/Feather";
import { useTheme } from "expo-router/react-navigation";
import { useEffect } from "react";
import { ActivityIndicator, type ColorValue, StyleSheet } from "react-native";
import { Gesture, GestureDetector } from "react-native-gesture-handler";
import Animated, { useAnimatedStyle, useSharedValue, withSpring, withTiming } from "react-native-reanimated";
import { Text } from "@/components/base/Text";
import { Touchable } from "@/components/base/Touchable";
import { AppLightTheme } from "@/components/base/themes";
import { type ToastKind, toast as toasts } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import type { ShownToast } from "./ToastHost";

interface ToastItemProps {
  toast: ShownToast;
  /** It has left the screen. */
  onGone: (toast: ShownToast) => void;
}

const spring = { stiffness: 100, damping: 10, mass: 0.85 };
const above = -100;
const timing = { duration: 280 };

export function ToastItem({ toast, onGone }: ToastItemProps) {
  const { colors } = useTheme();
  const isEinkMode = useManagerStore((state) => state.isEinkMode);
  const offset = useSharedValue(above);
  const opacity = useSharedValue(0);

  useEffect(() => {
    opacity.value = withTiming(toast.isLeaving ? 0 : 1, timing);
    if (toast.isLeaving) offset.value = withTiming(above, timing);
    else offset.value = withSpring(0, spring);
    if (!toast.isLeaving && toast.duration === Number.POSITIVE_INFINITY) return;
    const next = () => (toast.isLeaving ? onGone(toast) : toasts.dismiss(toast.id));
    const timer = setTimeout(next, toast.isLeaving ? timing.duration : toast.duration);
    return () => clearTimeout(timer);
  }, [toast, offset, opacity, onGone]);

  const push = Gesture.Pan()
    .runOnJS(true)
    .onUpdate(({ translationY }) => {
      offset.value = Math.min(0, translationY);
    })
    .onEnd(({ translationY, velocityY }) => {
      if (translationY < -20 || velocityY < -500) toasts.dismiss(toast.id);
      else offset.value = withTiming(0, { duration: 200 });
    });
  const movement = useAnimatedStyle(() => ({
    opacity: opacity.value,
    transform: [{ translateY: offset.value }],
  }));

  const textColor = isEinkMode ? AppLightTheme.colors.text : colors.card;
  return (
    <GestureDetector gesture={push}>
      <Animated.View
        role={toast.kind === "error" ? "alert" : "status"}
        style={[styles.toast, isEinkMode ? styles.eink : { backgroundColor: colors.text }, movement]}
      >
        {!isEinkMode && <ToastIcon kind={toast.kind} color={textColor} />}
        <Touchable role="none" onPress={() => toasts.dismiss(toast.id)} style={styles.content}>
          <Text style={[{ color: textColor }, isEinkMode && styles.centred]}>{toast.text}</Text>
        </Touchable>
      </Animated.View>
    </GestureDetector>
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
    minHeight: 60,
    maxWidth: 480,
    width: "90%",
    paddingHorizontal: 16,
    paddingVertical: 10,
    borderRadius: 12,
    boxShadow: "0 4px 12px rgba(0, 0, 0, 0.2)",
  },
  eink: {
    backgroundColor: AppLightTheme.colors.card,
    borderColor: AppLightTheme.colors.text,
    borderWidth: 2,
    boxShadow: "none",
  },
  content: { flex: 1 },
  centred: { textAlign: "center" },
});
