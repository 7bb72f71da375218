// Keys pressed while the book has the focus. Home and End are handled here; the others are passed to the app through
// the page's own window. Scrolled text keeps the keys that scroll it until it has reached its end.

import type { Feature } from "../feature";
import { passFindOn } from "../findKey";
import type { Reader } from "../reader";
import type { PageView } from "../view/pageView";

const forward = ["ArrowDown", "PageDown"];
const back = ["ArrowUp", "PageUp"];
const ends = new Map<string, 1 | -1>([
  ["Home", -1],
  ["End", 1],
]);

export function keys(reader: Reader): Feature {
  const closing = new AbortController();
  const goToEnd = (event: KeyboardEvent) => {
    const side = ends.get(event.key);
    if (!side || isShortcut(event) || event.shiftKey || event.defaultPrevented) return;
    event.preventDefault();
    reader.do(() => reader.turnToEnd(side));
  };
  window.addEventListener("keydown", goToEnd, { signal: closing.signal });
  window.addEventListener("keydown", passFindOn, { signal: closing.signal });

  /** Gives the focus to the visible frame, also after a turn has swapped the frames. */
  const takeFocus = () => {
    const frame = reader.view?.frame;
    if (frame && document.hasFocus() && document.activeElement !== frame)
      frame.focus({ preventScroll: true });
  };
  window.addEventListener("focus", takeFocus, { signal: closing.signal });
  // A click outside the text would remove the focus.
  document.addEventListener("click", takeFocus, { signal: closing.signal });

  return {
    attach: (view) => {
      view.document.addEventListener("keydown", passFindOn);
      view.document.addEventListener("keydown", (event) => {
        const { key, shiftKey } = event;
        if (isShortcut(event) || event.defaultPrevented) return;
        if (key === "Enter" && view.document.activeElement?.matches("a[href]")) return;
        if (reader.view === view && view.isScrolled && scrolls(view, event)) return;
        window.dispatchEvent(new KeyboardEvent("keydown", { key, shiftKey }));
        if (key === " " || key.startsWith("Arrow") || key.startsWith("Page") || ends.has(key))
          event.preventDefault();
      });
    },
    moved: takeFocus,
    close: () => closing.abort(),
  };
}

const isShortcut = ({ ctrlKey, altKey, metaKey }: KeyboardEvent) => ctrlKey || altKey || metaKey;

function scrolls(view: PageView, { key, shiftKey }: KeyboardEvent): boolean {
  const isBack = back.includes(key) || (key === " " && shiftKey);
  if (!isBack && !forward.includes(key) && key !== " ") return false;
  return !(isBack ? view.isAtStart : view.isAtEnd);
}
