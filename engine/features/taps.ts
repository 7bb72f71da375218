// A tap posts the action of the place that was hit, and the app does what it says. Where the next page lies to the left,
// the places are mirrored.

import type { Feature } from "../feature";
import { post } from "../host";
import type { TapAction, TapZones } from "../protocol";
import type { Reader } from "../reader";
import { doubleTapTime } from "../view/zoom";

/** They outlast the reader: whoever comes back to a book that opens anew taps on it before the app has spoken again. */
let zones: TapZones | undefined;

export function taps(reader: Reader): Feature {
  let waiting: ReturnType<typeof setTimeout> | undefined;

  /** Takes a point of the window. */
  const tap = (x: number, y: number) => {
    if (!zones) return;
    const across = Math.min(Math.max(x / window.innerWidth, 0), 0.999);
    const down = Math.min(Math.max(y / window.innerHeight, 0), 0.999);
    const event = actionAt(zones, reader.isReversed ? 0.999 - across : across, down);
    const { zoom } = reader;
    if (zoom && waiting) {
      clearTimeout(waiting);
      waiting = undefined;
      return zoom.toggle({ x, y });
    }
    // Turning pages is not held up by the wait for a double tap.
    if (!zoom || (event !== "center" && !zoom.isZoomed)) return post({ event });
    waiting = setTimeout(() => {
      waiting = undefined;
      post({ event });
    }, doubleTapTime);
  };
  const hitMargin = (event: MouseEvent) => tap(event.clientX, event.clientY);
  document.addEventListener("click", hitMargin);

  return {
    attach: (view) => {
      const doc = view.document;
      let isTapping = false;
      doc.addEventListener("mousedown", (event) => {
        if (event.detail < 2) isTapping = false;
        // Who clicks on quickly turns pages: no word is to be selected by the second click.
        if (isTapping) event.preventDefault();
      });
      doc.addEventListener("click", (event) => {
        isTapping = zones !== undefined;
        // Links, pictures, notes and what ends a selection have stopped theirs before.
        const { left, top } = view.frame.getBoundingClientRect();
        tap(left + event.clientX * view.scale, top + event.clientY * view.scale);
      });
    },
    close: () => document.removeEventListener("click", hitMargin),
    operations: {
      addTouchEvent: (flag, chosen) => {
        zones = flag === "yes" ? chosen : undefined;
      },
    },
  };
}

/** `across` and `down` are parts of the window's width and height. */
function actionAt(zones: TapZones, across: number, down: number): TapAction {
  const column = Math.floor(across * 3);
  const cell = 1 + column + 3 * Math.floor(down * 3);
  const { layout } = zones;
  const areas = ["A", "B", "C"] as const;
  const area = layout ? areas.find((name) => layout[name].area.includes(cell)) : areas[column];
  return area ? zones[`touchControl${area}`] || (layout?.[area].default ?? "center") : "center";
}
