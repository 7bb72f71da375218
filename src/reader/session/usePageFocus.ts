// Gives the page the keyboard focus when nothing covers it any more, and swallows an extra press of the back button
// then.

import { useIsFocused } from "expo-router";
import { useEffect, useLayoutEffect, useRef } from "react";
import { listenToBackButton } from "@/device/screen/backButton";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";

/** For so many milliseconds after something was closed, another press does not leave the book. */
export const extraPressTime = 700;

/** `takeFocus` is undefined until the page is loaded, and in readers that need no focus to receive keys. */
export function usePageFocus(takeFocus?: () => void): void {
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
  // A layout effect, because the extra press may follow quickly.
  useLayoutEffect(() => {
    const hasClosed = isFree && wasCovered.current;
    wasCovered.current = isFocused && !isFree;
    if (!hasClosed) return;
    const stop = listenToBackButton(() => {});
    const timer = setTimeout(stop, extraPressTime);
    return () => {
      clearTimeout(timer);
      stop();
    };
  }, [isFocused, isFree]);
}
