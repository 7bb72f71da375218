// The mouse wheel turns pages where nothing can be scrolled: one for each notch of the
// wheel, or for each swipe on a touch pad.

import type { Feature } from "../feature";
import { post } from "../host";
import { isDrawnByApp } from "../protocol";
import type { Reader } from "../reader";

/** Smaller movements come from a finger resting on the touch pad. */
const turnLength = 30;
/** The momentum of a swipe causes ever smaller events. The swipe is over after a pause of this length. */
const pause = 150;
/** The minimum time between two turns, however fast the wheel is spun. */
const shortestTurn = 120;

export function wheel(reader: Reader): Feature {
  const closing = new AbortController();
  let sum = 0;
  let last = { time: Number.NEGATIVE_INFINITY, distance: 0 };
  let turnedAt: number | undefined;

  const roll = ({ deltaX, deltaY, deltaMode, ctrlKey, defaultPrevented }: WheelEvent) => {
    if (ctrlKey || defaultPrevented || !reader.view || reader.scroller || reader.zoom?.isZoomed) return;
    const sideways = reader.isReversed ? -deltaX : deltaX;
    const distance = (Math.abs(deltaX) > Math.abs(deltaY) ? sideways : deltaY) * (deltaMode ? turnLength : 1);
    const time = performance.now();
    const isNotch =
      distance === last.distance && Math.abs(distance) >= 50 && time - (turnedAt ?? 0) > shortestTurn;
    if (isNotch || time - last.time > pause || distance * last.distance < 0) {
      sum = 0;
      turnedAt = undefined;
    }
    last = { time, distance };
    sum += distance;
    if (turnedAt !== undefined || Math.abs(sum) < turnLength) return;
    turnedAt = time;
    const step = sum > 0 ? 1 : -1;
    // The app draws this turn and asks for the page itself.
    if (isDrawnByApp(reader.options.animation)) post({ event: "wheel-turn", step });
    else reader.do(() => reader.step(step));
  };

  const watch = (doc: Document) =>
    doc.addEventListener("wheel", roll, { passive: true, signal: closing.signal });
  watch(document);
  return { attach: (view) => watch(view.document), close: () => closing.abort() };
}
