// A page with nothing over it has the keyboard, whatever had it before: a bar, a sheet or the library.

import { useIsFocused } from "expo-router";
import { useEffect, useLayoutEffect, useRef } from "react";
import { listenToBackButton } from "@/device/screen/backButton";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";

/** Who closes something by one press too many does not mean to leave the book. */
export const reprieve = 700;

/** `takeFocus` is missing until the page is there, and where a reader needs no focus to hear keys. */
export function useFreePage(takeFocus?: () => void): void {
  const isFocused = useIsFocused();
  const hasSheet = useManagerStore((state) => state.currentSheet !== "");
  const hasControls = useReaderStore((state) => !state.isHideFloatingButton || state.isShowSelectionMenu);
  const isFree = isFocused && !hasSheet && !hasControls;
  const latest = useRef(takeFocus);
  latest.current = takeFocus;
  const isThere = !!takeFocus;
  useEffect(() => {
    if (isFree && isThere) latest.current?.();
  }, [isFree, isThere]);

  const wasCovered = useRef(false);
  // At once: the press too many may follow quickly.
  useLayoutEffect(() => {
    const hasClosed = isFree && wasCovered.current;
    wasCovered.current = isFocused && !isFree;
    if (!hasClosed) return;
    const stop = listenToBackButton(() => {});
    const timer = setTimeout(stop, reprieve);
    return () => {
      clearTimeout(timer);
      stop();
    };
  }, [isFocused, isFree]);
}
