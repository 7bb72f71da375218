// While a sheet is open, Back closes it and the screen stays. A sheet reports its position (-1 is closed) here.

import type { BottomSheetModal } from "@gorhom/bottom-sheet";
import { type RefObject, useCallback, useEffect, useRef } from "react";
import { listenToBackButton } from "@/device/screen/backButton";

interface SheetBackHandler {
  handleSheetPositionChange: (index: number) => void;
}

type SheetRef<Method extends "close" | "dismiss"> = RefObject<Pick<BottomSheetModal, Method> | null>;

/** For a sheet that goes away as a whole. */
export function useBottomSheetModalBackHandler(sheet: SheetRef<"dismiss">): SheetBackHandler {
  return useBackHandler(useCallback(() => sheet.current?.dismiss(), [sheet]));
}

/** For a sheet that moves to its closed position. @public */
export function useBottomSheetBackHandler(sheet: SheetRef<"close">): SheetBackHandler {
  return useBackHandler(useCallback(() => sheet.current?.close(), [sheet]));
}

function useBackHandler(close: () => void): SheetBackHandler {
  const stop = useRef<(() => void) | null>(null);
  const handleSheetPositionChange = useCallback(
    (index: number) => {
      const leave = () => {
        stop.current?.();
        stop.current = null;
      };
      if (index < 0) return leave();
      stop.current ??= listenToBackButton(() => {
        // A second press is for what lies beneath.
        leave();
        close();
      });
    },
    [close],
  );
  useEffect(() => () => handleSheetPositionChange(-1), [handleSheetPositionChange]);
  return { handleSheetPositionChange };
}
