// A swipe turns the page. With sliding turns, the page follows the finger and returns if the finger moves back. If the
// app draws the turns, it receives the finger's movement and asks for the page itself.

import type { Feature } from "../feature";
import { post } from "../host";
import { isDrawnByApp } from "../protocol";
import type { Reader } from "../reader";
import type { Pull } from "../view/pull";

/** A shorter movement counts as a tap. */
const startLength = 16;
/** The distance that turns the page. Moving back by as much cancels the turn. */
const turnLength = 40;
/** After this time without movement, a touch selects text. */
const restTime = 800;
/** The period at the end of a swipe over which its speed is measured. */
const trailTime = 100;

interface Finger {
  x: number;
  y: number;
  time: number;
  /** Horizontal distance from the start, once the touch is a swipe. */
  distance?: number;
  farthest: number;
  pull?: Pull;
  /** The latest positions. */
  trail: { distance: number; time: number }[];
}

export function swipes(reader: Reader): Feature {
  const closing = new AbortController();
  let finger: Finger | undefined;

  const isDrawn = isDrawnByApp(reader.options.animation);

  const giveUp = () => {
    if (isDrawn && finger?.distance !== undefined) post({ event: "drag", distance: 0, velocity: 0 });
    finger?.pull?.letGo();
    finger = undefined;
  };

  const begin = ({ touches, timeStamp }: TouchEvent) => {
    giveUp();
    const [touch] = touches;
    // A second finger starts another gesture.
    if (!touch || touches.length > 1 || !reader.view || reader.scroller || reader.zoom?.isZoomed) return;
    finger = {
      x: touch.screenX,
      y: touch.screenY,
      time: timeStamp,
      farthest: 0,
      trail: [{ distance: 0, time: timeStamp }],
    };
  };

  const move = ({ touches: [touch], timeStamp }: TouchEvent, doc: Document) => {
    if (!finger || !touch) return;
    if (doc.getSelection()?.isCollapsed === false) return giveUp();
    const across = touch.screenX - finger.x;
    if (finger.distance === undefined) {
      const down = touch.screenY - finger.y;
      if (Math.hypot(across, down) < startLength) return;
      if (Math.abs(across) < Math.abs(down) || timeStamp - finger.time > restTime) return giveUp();
    }
    const isSameSide = across * (finger.distance ?? 0) > 0;
    finger.farthest = Math.max(isSameSide ? finger.farthest : 0, Math.abs(across));
    finger.distance = across;
    if (reader.options.animation === "sliding") hold(finger, across);
    if (!isDrawn) return;
    finger.trail = [...finger.trail.slice(-20), { distance: across, time: timeStamp }];
    post({ event: "drag", distance: across });
  };

  const hold = (holding: Finger, distance: number) => {
    reader.stage.finish();
    // The previous turn may have loaded another chapter in the meantime.
    if (holding.pull !== reader.pull) holding.pull?.take();
    holding.pull = reader.pull;
    holding.pull?.hold(distance);
  };

  const end = ({ timeStamp }: TouchEvent) => {
    if (!finger) return;
    const { distance = 0, farthest, pull, trail } = finger;
    if (isDrawn && finger.distance !== undefined) {
      finger = undefined;
      const from = trail.find(({ time }) => timeStamp - time <= trailTime);
      const velocity = from ? (1_000 * (distance - from.distance)) / Math.max(1, timeStamp - from.time) : 0;
      return post({ event: "drag", distance, velocity });
    }
    if (Math.abs(distance) <= Math.max(turnLength, farthest - turnLength)) return giveUp();
    finger = undefined;
    const isForward = distance < 0 !== reader.isReversed;
    reader.do(() => reader.turn(isForward ? 1 : -1).finally(() => pull?.letGo()));
  };

  const watch = (doc: Document) => {
    const options = { passive: true, signal: closing.signal };
    doc.addEventListener("touchstart", begin, options);
    doc.addEventListener("touchmove", (event) => move(event, doc), options);
    doc.addEventListener("touchend", end, options);
    doc.addEventListener("touchcancel", giveUp, options);
  };
  // Covers the margins and the space beside a fixed page.
  watch(document);

  return {
    attach: (view) => watch(view.document),
    close: () => {
      giveUp();
      closing.abort();
    },
  };
}
