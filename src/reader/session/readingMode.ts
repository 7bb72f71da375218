// How a book shows, by the settings of the moment: in which mode, turned in which way, and which tap does what.

import { isDrawnByApp, type ReaderMode, type TapZones, type TurnAnimation } from "@engine/protocol";
import { TouchControlConfig } from "@/components/customise/touchControlConfig";
import { isOn, setting } from "@/kit/settings/setting";

export interface ReadingMode {
  mode: ReaderMode;
  animation: TurnAnimation;
  /** The app draws the turn: a picture of the page slides away, or the page curls. */
  drawnTurn: "overlay" | "mimical" | null;
}

interface Circumstances {
  isPaginated: boolean;
  isEink: boolean;
  isWide: boolean;
  /** The book scrolls by itself. */
  isAutoReading: boolean;
}

export function getReadingMode(now: Circumstances): ReadingMode {
  const mode = readerMode(now);
  const animation = now.isEink ? "none" : turnAnimation();
  const isDrawn = mode !== "scroll" && isDrawnByApp(animation);
  return {
    mode,
    animation,
    drawnTurn: isDrawn ? animation : null,
  };
}

function readerMode({ isPaginated, isWide, isAutoReading }: Circumstances): ReaderMode {
  if (isAutoReading) return "scroll";
  if (isWide && isOn("isAutoDoublePage")) return "double";
  return isPaginated ? setting("pdfReaderMode") : setting("readerMode");
}

function turnAnimation(): TurnAnimation {
  const animation = setting("animation");
  // These draw over the page, which a picture of it would hide.
  const isBusy = isOn("isSpeedReading") || isOn("isParagraphMode") || isOn("isReadingRuler");
  return animation === "overlay" && isBusy ? "none" : animation;
}

export function getTapZones(): TapZones {
  const chosen = setting("defaultTouch");
  const layout = TouchControlConfig.find(({ id }) => id === chosen)?.layout;
  return {
    touchControlA: setting("touchControlA"),
    touchControlB: setting("touchControlB"),
    touchControlC: setting("touchControlC"),
    ...(layout && { layout }),
  };
}
