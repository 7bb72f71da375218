// Makes the Back button close an open sheet instead of leaving the screen. Sheets report their position here; -1 means
// closed.

import type { BottomSheetModal } from "@gorhom/bottom-sheet";
import { type RefObject, useCallback, useEffect, useRef } from "react";
import { listenToBackButton } from "@/device/screen/backButton";

interface SheetBackHandler {
  handleSheetPositionChange: (index: number) => void;
}

type SheetRef<Method extends "close" | "dismiss"> = RefObject<Pick<BottomSheetModal, Method> | null>;

/** For sheets that are dismissed. */
export function useBottomSheetModalBackHandler(sheet: SheetRef<"dismiss">): SheetBackHandler {
  return useBackHandler(useCallback(() => sheet.current?.dismiss(), [sheet]));
}

/** For sheets that stay mounted and move to their closed position. @public */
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
        // Unregistered right away, so that a second press goes to what is behind the sheet.
        leave();
        close();
      });
    },
    [close],
  );
  useEffect(() => () => handleSheetPositionChange(-1), [handleSheetPositionChange]);
  return { handleSheetPositionChange };
}
