// Keys pressed while the text has the focus: the app hears them from the page's own window. A scrolled text keeps those
// that move it, as long as there is something to move.

import type { Feature } from "../feature";
import type { Reader } from "../reader";
import type { PageView } from "../view/pageView";

const forward = ["ArrowDown", "PageDown", "End"];
const back = ["ArrowUp", "PageUp", "Home"];

export function keys(reader: Reader): Feature {
  return {
    attach: (view) =>
      view.document.addEventListener("keydown", (event) => {
        const { key, shiftKey, ctrlKey, altKey, metaKey } = event;
        if (ctrlKey || altKey || metaKey || event.defaultPrevented) return;
        if (key === "Enter" && view.document.activeElement?.matches("a[href]")) return;
        if (reader.view === view && view.isScrolled && scrolls(view, event)) return;
        window.dispatchEvent(new KeyboardEvent("keydown", { key, shiftKey }));
        if (key === " " || key.startsWith("Arrow") || key.startsWith("Page")) event.preventDefault();
      }),
  };
}

function scrolls(view: PageView, { key, shiftKey }: KeyboardEvent): boolean {
  const isBack = back.includes(key) || (key === " " && shiftKey);
  if (!isBack && !forward.includes(key) && key !== " ") return false;
  return !(isBack ? view.isAtStart : view.isAtEnd);
}
