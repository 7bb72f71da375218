// Keys that belong to the whole screen. A phone tells only the web view that has the focus of them.

import type { WebViewKey } from "../pages/webView";

type Act = (key: string, shift: boolean) => boolean;

const listeners: Act[] = [];

/** `act` answers whether the key was meant for it. Returns the way to stop listening. */
export function listenToWindowKeys(act: Act): () => void {
  listeners.push(act);
  return () => void listeners.splice(listeners.indexOf(act), 1);
}

const searches: (() => void)[] = [];

export function listenToFind(open: () => void): () => void {
  searches.push(open);
  return () => void searches.splice(searches.indexOf(open), 1);
}

/** Lets a key that was pressed inside a web view count as one pressed in the app. */
export function passKeyOn({ key, shift, handled }: WebViewKey): void {
  if (key === "Find") searches.at(-1)?.();
  else if (!handled) [...listeners].reverse().some((act) => act(key, shift));
}
