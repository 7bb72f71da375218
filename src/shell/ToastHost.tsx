// Shows the toasts, over everything else. It stands beside the screens at the app's root.

import { useCallback, useEffect, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { holdToasts, setToastDisplay, type Toast } from "@/services/toast";
import { ToastItem } from "./ToastItem";

export interface ShownToast extends Toast {
  isLeaving: boolean;
}

/** Older ones wait until there is room. */
const mostAtOnce = 3;
/** The way back and the buttons at the top of a screen stay within reach. */
const headerHeight = 60;

export function ToastHost() {
  const [toasts, setToasts] = useState<readonly ShownToast[]>([]);
  const insets = useSafeAreaInsets();

  useEffect(() => {
    const show = (toast: Toast) => {
      const shown = { ...toast, isLeaving: false };
      setToasts((current) =>
        current.some(({ id }) => id === toast.id)
          ? current.map((other) => (other.id === toast.id ? shown : other))
          : [...current, shown],
      );
    };
    const hide = (id: string) =>
      setToasts((current) =>
        current.map((toast) => (toast.id === id ? { ...toast, isLeaving: true } : toast)),
      );
    setToastDisplay({ show, hide });
    return holdToasts;
  }, []);
  const remove = useCallback(
    (gone: ShownToast) => setToasts((current) => current.filter((toast) => toast !== gone)),
    [],
  );

  return (
    <View aria-live="polite" style={[styles.host, { top: insets.top + headerHeight }]}>
      {toasts.slice(-mostAtOnce).map((toast) => (
        <ToastItem key={toast.id} toast={toast} onGone={remove} />
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  host: {
    position: "absolute",
    start: 0,
    end: 0,
    zIndex: 1000,
    alignItems: "center",
    gap: 8,
    pointerEvents: "box-none",
  },
});
