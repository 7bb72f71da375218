// A swipe turns the page. Where turns slide, the page follows the finger, and glides back when the finger returns.
// Where the app draws the turns, it is told of the finger and asks for the page itself.

import type { Feature } from "../feature";
import { post } from "../host";
import { isDrawnByApp } from "../protocol";
import type { Reader } from "../reader";
import type { Pull } from "../view/pull";

/** A shorter way is the trembling of a tap. */
const startLength = 16;
/** So far a finger goes to turn the page, and so far it comes back to take that back. */
const turnLength = 40;
/** A finger that rests is about to select. */
const restTime = 800;
/** The speed of a finger is that of its last moments. */
const trailTime = 100;

interface Finger {
  x: number;
  y: number;
  time: number;
  /** Sideways from where it came down, once it swipes. */
  distance?: number;
  farthest: number;
  pull?: Pull;
  /** Where it was a moment ago. */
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
    // A second finger makes it something else.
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
    // The turn before may have brought another chapter meanwhile.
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
  // The margins, and the room beside a fixed page.
  watch(document);

  return {
    attach: (view) => watch(view.document),
    close: () => {
      giveUp();
      closing.abort();
    },
  };
}
