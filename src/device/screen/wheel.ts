// A mouse wheel or two fingers on a touch pad, as properties for the view that they move.

import type { WheelEvent } from "react";

/** A turn of the wheel ends with a pause. */
const pause = 150;
/** Some mice count in lines. */
const lineHeight = 30;

/** `act` gets the distance in pixels, downwards above 0, and whether a new turn of the wheel begins with it. */
export function wheel(act: (distance: number, isNew: boolean) => void): object {
  return {
    onWheel({ deltaX, deltaY, deltaMode, ctrlKey, timeStamp }: WheelEvent) {
      if (ctrlKey || Math.abs(deltaX) > Math.abs(deltaY)) return;
      const isNew = timeStamp - lastTime > pause;
      lastTime = timeStamp;
      act(deltaY * (deltaMode ? lineHeight : 1), isNew);
    },
  };
}

/** There is one wheel, whichever view it moves. */
let lastTime = Number.NEGATIVE_INFINITY;
