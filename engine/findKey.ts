// Ctrl+F, or ⌘F: a browser's own search finds words, and the page does not follow. The app hears of the key by the name
// that keyboards have for it, and opens its own search.

/** For the key presses of a document. */
export function passFindOn(event: KeyboardEvent): void {
  const { key, ctrlKey, metaKey, altKey, shiftKey } = event;
  if (key.toLowerCase() !== "f" || ctrlKey === metaKey || altKey || shiftKey) return;
  event.preventDefault();
  window.dispatchEvent(new KeyboardEvent("keydown", { key: "Find" }));
}
