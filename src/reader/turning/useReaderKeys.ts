// Keyboard shortcuts and volume keys of the readers. They work wherever the focus is.

import { useFocusEffect } from "expo-router";
import { useCallback, useRef } from "react";
import { SliderList } from "@/components/options/optionTables";
import { storeSetting } from "@/components/options/storeSetting";
import { listenToFind, listenToWindowKeys } from "@/device/screen/windowKeys";
import { takeVolumeKeys } from "@/device/sound/volume";
import { ConfigService } from "@/kit/settings/configService";
import { isOn, setting } from "@/kit/settings/setting";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { closeSelection } from "../selection/notes";
import { hideControls, openSearch, toggleMenu } from "../session/controls";
import { leaveReader } from "../session/leaveReader";
import type { ReadingSession } from "../session/readingSession";
import { extraPressTime } from "../session/usePageFocus";
import type { Step } from "./drawnTurn";
import { turnPage } from "./turnPage";

const steps = new Map<string, Step>([
  ["ArrowDown", 1],
  ["ArrowUp", -1],
  ["PageDown", 1],
  ["PageUp", -1],
]);
const growths = new Map<string, Step>([
  ["+", 1],
  ["=", 1],
  ["-", -1],
]);
const ends = new Map<string, Step>([
  ["Home", -1],
  ["End", 1],
]);

export function useReaderKeys(session: ReadingSession): void {
  // Stays true while the book is opened anew.
  const isThere = () => session.screen.getState().isLoaded;
  usePageKeys({
    turn: (step) => isThere() && turnPage(session, step, "key"),
    toggleMenu: () => {
      if (!isThere()) return false;
      toggleMenu(session);
      return true;
    },
    escape: () => {
      if (useReaderStore.getState().isShowSelectionMenu) closeSelection();
      else if (useManagerStore.getState().currentSheet === "autoReadingSheet") toggleMenu(session);
      else return false;
      return true;
    },
    isRightToLeft: () => session.isRightToLeft,
    find: () => isThere() && openSearch(),
    // The engine zooms fixed pages itself.
    enlarge: (step) => isThere() && !session.isPaginated && changeFontSize(step),
  });
}

function changeFontSize(step: Step): void {
  const range = SliderList.find(({ mode }) => mode === "fontSize");
  const inBook = useReaderStore.getState().textStyle?.fontSize ?? setting("fontSize");
  const size = (Number(ConfigService.getReaderConfig("fontSize")) || Math.round(inBook)) + step;
  if (!range || size < range.minValue || size > range.maxValue) return;
  storeSetting("fontSize", String(size));
}

interface KeyActions {
  turn: (step: Step) => void;
  /** These two return whether they have handled the key. */
  toggleMenu: () => boolean;
  escape?: () => boolean;
  isRightToLeft: () => boolean;
  /** Ctrl+F. Missing in readers without text. */
  find?: () => void;
  /** The keys + and −, unless the page has handled them. */
  enlarge?: (step: Step) => void;
  /** The keys Home and End, unless the page has handled them. */
  goToEnd?: (side: Step) => void;
}

/**
 * The keys that all three readers share. Escape hides the controls or, if they are hidden, leaves the book; an open sheet
 * handles it before it gets here.
 */
export function usePageKeys(actions: KeyActions): void {
  const latest = useRef(actions);
  latest.current = actions;
  const hiddenAt = useRef(Number.NEGATIVE_INFINITY);
  const listen = useCallback(() => {
    const stopKeys = listenToWindowKeys((key, shift) => {
      const reader = latest.current;
      if (key === "Escape") {
        if (reader.escape?.()) return true;
        if (!useReaderStore.getState().isHideFloatingButton) {
          hiddenAt.current = performance.now();
          hideControls();
        } else if (performance.now() - hiddenAt.current > extraPressTime) leaveReader();
        return true;
      }
      if (key === "Enter") return reader.toggleMenu();
      const growth = growths.get(key);
      if (growth) reader.enlarge?.(growth);
      const side = ends.get(key);
      if (side) reader.goToEnd?.(side);
      if (growth || side) return true;
      const step = stepOf(key, shift, reader.isRightToLeft());
      if (step) reader.turn(step);
      return step !== undefined;
    });
    const stopFind = listenToFind(() => latest.current.find?.());
    const stop = () => {
      stopKeys();
      stopFind();
    };
    if (!isOn("isVolumeKey")) return stop;
    let lastPress = 0;
    const stopVolumeKeys = takeVolumeKeys((key) => {
      // Holding the key down must not turn page after page.
      if (Date.now() - lastPress < 500) return;
      lastPress = Date.now();
      latest.current.turn(key === "up" ? -1 : 1);
    });
    return () => {
      stop();
      stopVolumeKeys();
    };
  }, []);
  // Not while another screen covers the book.
  useFocusEffect(listen);
}

function stepOf(key: string, shift: boolean, isRightToLeft: boolean): Step | undefined {
  if (key === " ") return shift ? -1 : 1;
  // With Shift, the arrow keys select text.
  if (shift && key.startsWith("Arrow")) return undefined;
  if (key === "ArrowRight") return isRightToLeft ? -1 : 1;
  if (key === "ArrowLeft") return isRightToLeft ? 1 : -1;
  return steps.get(key);
}
