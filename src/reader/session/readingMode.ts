// Derives the reading mode, the page turn and the tap zones from the settings.

import { isDrawnByApp, type ReaderMode, type TapZones, type TurnAnimation } from "@engine/protocol";
import { TouchControlConfig } from "@/components/customise/touchControlConfig";
import { isOn, setting } from "@/kit/settings/setting";

export interface ReadingMode {
  mode: ReaderMode;
  animation: TurnAnimation;
  /** The turn that the app animates itself: a cover turn or a page curl. */
  drawnTurn: "overlay" | "mimical" | null;
}

interface Circumstances {
  isPaginated: boolean;
  isEink: boolean;
  isWide: boolean;
  /** Auto scrolling is on. */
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
  // These draw over the page, and the snapshot of a cover turn would hide them.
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
