// Keys that belong to the whole screen, wherever the focus is, as long as nobody nearer to it has taken them.

import type { WebViewKey } from "../pages/webView";

/** `act` answers whether the key was meant for it. Returns the way to stop listening. */
export function listenToWindowKeys(act: (key: string, shift: boolean) => boolean): () => void {
  const hear = (event: KeyboardEvent) => {
    if (event.defaultPrevented || event.isComposing || event.ctrlKey || event.altKey || event.metaKey) return;
    // An open dialog has the keyboard to itself.
    if (document.querySelector("[aria-modal=true]") || needsKey(event.target, event.key)) return;
    if (act(event.key, event.shiftKey)) event.preventDefault();
  };
  window.addEventListener("keydown", hear);
  return () => window.removeEventListener("keydown", hear);
}

/** Lets a key that was pressed inside a web view count as one pressed in the app. */
export function passKeyOn({ key, shift, handled }: WebViewKey): void {
  if (handled) return;
  window.dispatchEvent(new KeyboardEvent("keydown", { key, shiftKey: shift, cancelable: true }));
}

const fields = "input, textarea, select, [contenteditable], [role=slider]";

function needsKey(target: EventTarget | null, key: string): boolean {
  if (!(target instanceof Element)) return false;
  if (target.matches(fields)) return key !== "Escape";
  return (key === " " || key === "Enter") && target.matches("button, a[href], [role=button], [role=link]");
}
