// How a book shows, by the settings of the moment: in which mode, turned in which way, and which tap does what.

import type { ReaderMode, TapAction, TapZones, TurnAnimation } from "@engine/protocol";
import { TouchControlConfig } from "@/components/customise/touchControlConfig";
import { ConfigService } from "@/kit/settings/configService";

export interface ReadingMode {
  mode: ReaderMode;
  animation: TurnAnimation;
  /** The app draws the turn: a picture of the page slides away, or the page curls. */
  drawnTurn: "overlay" | "mimical" | null;
  /** The next page lies to the left, apart from the book's own direction. */
  isReverted: boolean;
}

interface Circumstances {
  isPaginated: boolean;
  isEink: boolean;
  isWide: boolean;
  /** The book scrolls by itself. */
  isAutoReading: boolean;
}

const isOn = (key: string) => ConfigService.getReaderConfig(key) === "yes";

/** A stored choice, or the default where nothing sensible is stored. */
export function choice<Value extends string>(key: string, values: readonly Value[], standard: Value): Value {
  const stored = ConfigService.getReaderConfig(key);
  return values.find((value) => value === stored) ?? standard;
}

const modes = ["single", "double", "scroll"] as const;
const animations = ["sliding", "mimical", "overlay", "none"] as const;

export function getReadingMode(now: Circumstances): ReadingMode {
  const mode = readerMode(now);
  const animation = now.isEink ? "none" : turnAnimation();
  const isDrawn = mode !== "scroll" && (animation === "overlay" || animation === "mimical");
  return {
    mode,
    animation,
    drawnTurn: isDrawn ? animation : null,
    isReverted: isOn("revertDirection") && ConfigService.getReaderConfig("textOrientation") !== "vertical",
  };
}

function readerMode({ isPaginated, isWide, isAutoReading }: Circumstances): ReaderMode {
  if (isAutoReading) return "scroll";
  if (isWide && isOn("isAutoDoublePage")) return "double";
  return isPaginated ? choice("pdfReaderMode", modes, "scroll") : choice("readerMode", modes, "single");
}

function turnAnimation(): TurnAnimation {
  const animation = choice("animation", animations, "sliding");
  // These draw over the page, which a picture of it would hide.
  const isBusy = isOn("isSpeedReading") || isOn("isParagraphMode") || isOn("isReadingRuler");
  return animation === "overlay" && isBusy ? "none" : animation;
}

const tapActions: readonly TapAction[] = ["left", "center", "right"];

export function getTapZones(): TapZones {
  const chosen = ConfigService.getReaderConfig("defaultTouch") || "1";
  const layout = TouchControlConfig.find(({ id }) => id === chosen)?.layout;
  return {
    touchControlA: choice("touchControlA", tapActions, "left"),
    touchControlB: choice("touchControlB", tapActions, "center"),
    touchControlC: choice("touchControlC", tapActions, "right"),
    ...(layout && { layout }),
  };
}
