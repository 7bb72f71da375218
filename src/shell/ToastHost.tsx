// Shows the toasts on top of everything else.
//
// Toasts never receive touches. They appear in the middle of the screen's header, between its buttons, or at the top of
// the window if a sheet is open. Where the header has no room, they appear at the end of the window that is farther
// from the last touch, as they are mostly about what was touched.

import { useCallback, useEffect, useState } from "react";
import { Dimensions, type GestureResponderEvent, StyleSheet, useWindowDimensions, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { readerPaths } from "@/components/sheets/loginVisit";
import { useOpenSheets } from "@/components/sheets/openSheets";
import { holdToasts, setToastDisplay, type Toast } from "@/services/toast";
import { ToastItem } from "./ToastItem";

export interface ShownToast extends Toast {
  isLeaving: boolean;
  /** At the bottom of the window. */
  isLow: boolean;
}

/** Older ones reappear when there is room. */
const mostAtOnce = 3;
/** The height of a screen's header and of the tab bar. */
const barHeight = 60;
/** From this width on, every header has room in the middle. */
const wide = 800;
/** The screens whose header has more than a back button and a title. */
const fullHeaders = ["/", "/shelf", "/note", "/setting", "/book-list", "/note-list", ...readerPaths];

let lastPress = 0;

/** Notes where the last touch was. Returns false, so that the touch is handled as usual. */
export function notePress({ nativeEvent }: GestureResponderEvent): boolean {
  lastPress = nativeEvent.pageY;
  return false;
}

export function ToastHost({ path }: { path: string }) {
  const [toasts, setToasts] = useState<readonly ShownToast[]>([]);
  const insets = useSafeAreaInsets();
  const { width } = useWindowDimensions();
  const isFull = fullHeaders.includes(path);
  // Behind a sheet no header button is in use, so the top of the window is free.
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
        // The result appears where the loading toast was.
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
