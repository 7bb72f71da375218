// Shows the toasts, over everything else. It stands beside the screens at the app's root.
//
// A toast takes no press: what lies beneath it works as if it were not there. It stands in the middle of the screen's
// header, between the buttons, or above an open sheet. Where these have no room, it keeps away from the last press, which
// is mostly what it speaks of.

import { useCallback, useEffect, useState } from "react";
import { Dimensions, type GestureResponderEvent, StyleSheet, useWindowDimensions, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { readerPaths } from "@/components/sheets/loginVisit";
import { useOpenSheets } from "@/components/sheets/openSheets";
import { holdToasts, setToastDisplay, type Toast } from "@/services/toast";
import { ToastItem } from "./ToastItem";

export interface ShownToast extends Toast {
  isLeaving: boolean;
  /** At the window's lower end. */
  isLow: boolean;
}

/** Older ones wait until there is room. */
const mostAtOnce = 3;
/** Of a screen's header, and of the tabs at the lower end. */
const barHeight = 60;
/** From here on the middle of every header is free. */
const wide = 800;
/** The screens with more than the way back and a title in their header. */
const fullHeaders = ["/", "/shelf", "/note", "/setting", "/book-list", "/note-list", ...readerPaths];

let lastPress = 0;

/** For the app's root, which sees every press first and leaves it to others. */
export function notePress({ nativeEvent }: GestureResponderEvent): boolean {
  lastPress = nativeEvent.pageY;
  return false;
}

export function ToastHost({ path }: { path: string }) {
  const [toasts, setToasts] = useState<readonly ShownToast[]>([]);
  const insets = useSafeAreaInsets();
  const { width } = useWindowDimensions();
  const isFull = fullHeaders.includes(path);
  // Nothing beside an open sheet can be pressed, and a sheet begins with its title.
  const isBehindSheet = useOpenSheets((open) => open.some(({ isScreenUsable }) => !isScreenUsable));
  const isTopFree = isBehindSheet || width >= wide || !isFull;
  const besides = isBehindSheet || !isTopFree ? 20 : isFull ? 250 : 66;

  useEffect(() => {
    const show = (toast: Toast) => {
      const isLow = lastPress > barHeight && lastPress < Dimensions.get("window").height / 2;
      const shown = { ...toast, isLeaving: false, isLow };
      setToasts((current) => {
        const former = current.find(({ id }) => id === toast.id);
        if (!former) return [...current, shown];
        // What was waited for is told in the same place.
        const next = former.kind === "loading" ? { ...shown, isLow: former.isLow } : shown;
        return current.map((other) => (other === former ? next : other));
      });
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

  const shown = toasts.slice(-mostAtOnce);
  const isAtTop = ({ isLow }: ShownToast) => isTopFree || !isLow;
  const list = (part: readonly ShownToast[]) =>
    part.map((toast) => (
      <ToastItem key={toast.id} toast={toast} widest={Math.min(460, width - 2 * besides)} onGone={remove} />
    ));
  return (
    <>
      <View aria-live="polite" style={[styles.host, { top: insets.top + (isTopFree ? 6 : barHeight) }]}>
        {list(shown.filter(isAtTop))}
      </View>
      <View aria-live="polite" style={[styles.host, { bottom: insets.bottom + barHeight }]}>
        {list(shown.filter((toast) => !isAtTop(toast)))}
      </View>
    </>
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
    pointerEvents: "none",
  },
});
