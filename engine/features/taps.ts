// Taps and swipes. A tap posts the action of the place that was hit, and the app does what it says; a swipe turns the
// page. Where the next page lies to the left, both are mirrored.

import type { Feature } from "../feature";
import { post } from "../host";
import type { TapAction, TapZones } from "../protocol";
import type { Reader } from "../reader";
import type { PageView } from "../view/pageView";

/** A shorter way is the trembling of a tap. */
const swipeLength = 40;
/** A finger that rests is about to select. */
const swipeTime = 800;

export function taps(reader: Reader): Feature {
  let zones: TapZones | undefined;

  /** Takes a point of the window. */
  const tap = (x: number, y: number) => {
    if (!zones) return;
    const across = Math.min(Math.max(x / window.innerWidth, 0), 0.999);
    const down = Math.min(Math.max(y / window.innerHeight, 0), 0.999);
    post({ event: actionAt(zones, reader.isReversed ? 0.999 - across : across, down) });
  };
  const hitMargin = (event: MouseEvent) => tap(event.clientX, event.clientY);
  document.addEventListener("click", hitMargin);

  const swipe = (distance: number) => {
    const isForward = distance < 0 !== reader.isReversed;
    // The app draws that turn and asks for the page itself.
    if (reader.options.animation === "mimical") post({ event: isForward ? "right" : "left" });
    else reader.do(() => reader.turn(isForward ? 1 : -1));
  };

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
      watchSwipes(view, (distance) => zones && reader.view === view && !view.isScrolled && swipe(distance));
    },
    close: () => document.removeEventListener("click", hitMargin),
    operations: {
      addTouchEvent: (flag, chosen) => {
        zones = flag === "yes" ? chosen : undefined;
      },
    },
  };
}

const hasSelection = (doc: Document) => !(doc.getSelection()?.isCollapsed ?? true);

/** `across` and `down` are parts of the window's width and height. */
function actionAt(zones: TapZones, across: number, down: number): TapAction {
  const column = Math.floor(across * 3);
  const cell = 1 + column + 3 * Math.floor(down * 3);
  const { layout } = zones;
  const areas = ["A", "B", "C"] as const;
  const area = layout ? areas.find((name) => layout[name].area.includes(cell)) : areas[column];
  return area ? zones[`touchControl${area}`] || (layout?.[area].default ?? "center") : "center";
}

function watchSwipes({ document: doc }: PageView, swipe: (distance: number) => void): void {
  let start: { x: number; y: number; time: number } | null = null;
  const begin = (event: TouchEvent) => {
    const [touch] = event.touches;
    // A second finger makes it something else.
    start =
      touch && event.touches.length === 1
        ? { x: touch.screenX, y: touch.screenY, time: event.timeStamp }
        : null;
  };
  const end = (event: TouchEvent) => {
    const [touch] = event.changedTouches;
    if (!start || !touch) return;
    const across = touch.screenX - start.x;
    const isSideways = Math.abs(across) > 2 * Math.abs(touch.screenY - start.y);
    const isQuick = event.timeStamp - start.time < swipeTime;
    if (Math.abs(across) > swipeLength && isSideways && isQuick && !hasSelection(doc)) swipe(across);
    start = null;
  };
  doc.addEventListener("touchstart", begin, { passive: true });
  doc.addEventListener("touchend", end, { passive: true });
  doc.addEventListener("touchcancel", () => {
    start = null;
  });
}
