// Pages of the local server that only work.

import type { ReactNode } from "react";

/**
 * Loads a page out of sight, runs a script in it, and answers the first message that it posts. The page has a process of
 * its own: whatever a file does to it, the app's window goes on.
 */
export async function askPage(uri: string, script: string, patience: number): Promise<string> {
  const { origin } = new URL(uri);
  const frame = Object.assign(document.createElement("iframe"), { src: uri, hidden: true });
  frame.setAttribute("sandbox", "allow-scripts allow-same-origin");
  const stop = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  try {
    return await new Promise((resolve, reject) => {
      const hear = (event: MessageEvent) => {
        if (event.source !== frame.contentWindow || event.origin !== origin || !event.data?.veldoMessage)
          return;
        resolve(event.data.veldoMessage);
      };
      window.addEventListener("message", hear, { signal: stop.signal });
      frame.onload = () => frame.contentWindow?.postMessage({ veldoScript: script }, origin);
      timer = setTimeout(() => reject(new Error("The page takes too long")), patience);
      document.body.append(frame);
    });
  } finally {
    clearTimeout(timer);
    stop.abort();
    frame.remove();
  }
}

/** Stands once at the app's root. A browser needs no place for such pages. */
export const HiddenPages = (): ReactNode => null;
