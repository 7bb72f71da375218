// Pages turn by the keyboard, too, wherever the focus is.

import { useFocusEffect } from "expo-router";
import { useCallback } from "react";
import { volumeKeys } from "@/device/volume";
import { listenToWindowKeys } from "@/device/windowKeys";
import { isOn } from "@/kit/settings/setting";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { closeSelection } from "../selection/notes";
import { leaveReader } from "../session/leaveReader";
import { hideMenu, toggleMenu } from "../session/menu";
import type { ReadingSession } from "../session/readingSession";
import type { Step } from "./drawnTurn";
import { turnPage } from "./turnPage";

const steps = new Map<string, Step>([
  ["ArrowDown", 1],
  ["ArrowUp", -1],
  ["PageDown", 1],
  ["PageUp", -1],
]);

export function useReaderKeys(session: ReadingSession): void {
  const listen = useCallback(() => {
    let lastPress = 0;
    return listenToWindowKeys((key, shift) => {
      if (key === "Escape") return closeOrLeave(session);
      if (key === "Enter" && session.stage === "shown") {
        toggleMenu(session);
        return true;
      }
      const volumeKey = volumeKeys[key];
      if (volumeKey) {
        if (!isOn("isVolumeKey")) return false;
        // Held down, it would leaf through the book.
        if (Date.now() - lastPress < 500) return true;
        lastPress = Date.now();
      }
      const step = volumeKey ? (volumeKey === "up" ? -1 : 1) : stepOf(key, shift, session.isRightToLeft);
      if (!step) return false;
      if (session.stage === "shown") turnPage(session, step, "key");
      return true;
    });
  }, [session]);
  // Not while another screen lies over the book.
  useFocusEffect(listen);
}

function stepOf(key: string, shift: boolean, isRightToLeft: boolean): Step | undefined {
  if (key === " ") return shift ? -1 : 1;
  if (key === "ArrowRight") return isRightToLeft ? -1 : 1;
  if (key === "ArrowLeft") return isRightToLeft ? 1 : -1;
  return steps.get(key);
}

/** Puts the controls away, and then the book. An open sheet takes the key before it comes here. */
function closeOrLeave(session: ReadingSession): boolean {
  const { isShowSelectionMenu, isHideFloatingButton } = useReaderStore.getState();
  if (isShowSelectionMenu) closeSelection();
  else if (useManagerStore.getState().currentSheet === "autoReadingSheet") toggleMenu(session);
  else if (isHideFloatingButton) leaveReader();
  else hideMenu();
  return true;
}
