// Keys pressed while the book has the focus. Scrolled pages keep the keys that scroll them until they have reached their
// end, Home and End are handled here, and the others are passed to the app through the page's own window.

import type { Feature } from "../feature";
import { FixedReader } from "../fixedReader";
import type { Reader } from "../reader";
import { isShortcut, passFindOn } from "../shortcuts";
import { overlap } from "../view/geometry";
import type { PageView } from "../view/pageView";

const lines = new Map<string, 1 | -1>([
  ["ArrowUp", -1],
  ["ArrowDown", 1],
]);
const screens = new Map<string, 1 | -1>([
  ["PageUp", -1],
  ["PageDown", 1],
]);
const ends = new Map<string, 1 | -1>([
  ["Home", -1],
  ["End", 1],
]);

/** The distance that browsers scroll for an arrow key. */
const lineStep = 40;

export function keys(reader: Reader): Feature {
  const closing = new AbortController();

  /** Gives the focus to the visible text, also after a turn has swapped the frames. */
  const takeFocus = () => {
    const { view } = reader;
    if (!view || !document.hasFocus() || view.document.hasFocus()) return;
    // Keeps the browser from scrolling to the frame.
    view.frame.focus({ preventScroll: true });
    view.window.focus();
  };
  // While the event runs, the browser would mark the frame as focused but leave the keyboard with the page.
  window.addEventListener("focus", () => setTimeout(takeFocus), { signal: closing.signal });
  // A click outside the text would remove the focus.
  document.addEventListener("click", takeFocus, { signal: closing.signal });
  // A key that comes before the text has the focus counts as pressed in the text.
  document.addEventListener(
    "keydown",
    (event) => {
      const { view } = reader;
      if (!view) return;
      event.stopPropagation();
      if (!view.document.dispatchEvent(new KeyboardEvent("keydown", event))) event.preventDefault();
    },
    { capture: true, signal: closing.signal },
  );

  const press = (view: PageView, event: KeyboardEvent) => {
    const { key, shiftKey } = event;
    if (isShortcut(event) || event.defaultPrevented) return;
    if (key === "Enter" && view.document.activeElement?.matches("a[href]")) return;
    if (reader.view === view && scrolls(reader, view, event)) return;
    const end = shiftKey ? undefined : ends.get(key);
    if (end) reader.do(() => reader.turnToEnd(end));
    else window.dispatchEvent(new KeyboardEvent("keydown", { key, shiftKey }));
    if (key === " " || key.startsWith("Arrow") || key.startsWith("Page") || ends.has(key))
      event.preventDefault();
  };

  return {
    attach: (view) => {
      view.document.addEventListener("keydown", passFindOn);
      view.document.addEventListener("keydown", (event) => press(view, event));
    },
    moved: takeFocus,
    close: () => closing.abort(),
  };
}

/** Whether the key has scrolled, or the browser will. */
function scrolls(reader: Reader, view: PageView, event: KeyboardEvent): boolean {
  const { key, shiftKey, isTrusted } = event;
  const line = lines.get(key);
  const step = line ?? screens.get(key) ?? (key === " " ? (shiftKey ? -1 : 1) : undefined);
  const isEnlarged = !reader.scroller && reader.zoom?.isZoomed === true;
  const scroller = isEnlarged && reader instanceof FixedReader ? reader.strip : reader.scroller;
  if (!scroller || !step || (step > 0 ? scroller.isAtEnd : scroller.isAtStart)) return false;
  if (isTrusted && view.isScrolled && view.flow !== "vertical") return true;
  // A whole screen is a turn, which skips nothing between fixed pages. For one that is enlarged, it would skip the rest.
  if (!line && !isEnlarged) return false;
  scroller.scrollBy(step * (line ? lineStep : scroller.room().screen - overlap));
  event.preventDefault();
  return true;
}
