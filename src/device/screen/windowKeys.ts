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

const searches: (() => void)[] = [];

/**
 * Takes Ctrl+F, or ⌘F, from the browser, whose own search knows only what is drawn. The search field that is in sight gets
 * the keyboard, or else the newest listener opens one. Returns the way to stop listening.
 */
export function listenToFind(open: () => void): () => void {
  const search = () => open();
  if (!searches.length) window.addEventListener("keydown", find);
  searches.push(search);
  return () => {
    searches.splice(searches.indexOf(search), 1);
    if (!searches.length) window.removeEventListener("keydown", find);
  };
}

function find(event: KeyboardEvent): void {
  const { key, ctrlKey, metaKey, altKey, shiftKey } = event;
  const isShortcut = key.toLowerCase() === "f" && ctrlKey !== metaKey && !altKey && !shiftKey;
  if (!isShortcut && key !== "Find") return;
  event.preventDefault();
  const place = [...document.querySelectorAll("[aria-modal=true]")].at(-1) ?? document;
  const field = [...place.querySelectorAll<HTMLInputElement>("input[role=searchbox]")].findLast(
    (each) =>
      each.checkVisibility({ visibilityProperty: true }) && !each.closest("[inert], [aria-hidden=true]"),
  );
  if (!field) searches.at(-1)?.();
  field?.focus();
  field?.select();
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
