// Keys that are pressed together with Ctrl, Alt or ⌘. They belong to the browser, except Ctrl+F, or ⌘F: the browser's own
// search would find text without turning to its page. That one is passed to the app as "Find", the name of the key that
// some keyboards have, and the app opens its own search.

export const isShortcut = ({ ctrlKey, altKey, metaKey }: KeyboardEvent): boolean =>
  ctrlKey || altKey || metaKey;

/** A handler for a document's `keydown` events. */
export function passFindOn(event: KeyboardEvent): void {
  const { key, ctrlKey, metaKey, altKey, shiftKey } = event;
  if (key.toLowerCase() !== "f" || ctrlKey === metaKey || altKey || shiftKey) return;
  event.preventDefault();
  window.dispatchEvent(new KeyboardEvent("keydown", { key: "Find" }));
}
