// The frame of a web view. One can be loaded ahead of its use, out of sight: starting a frame of another site takes a
// browser longer than opening a book in it.

import type { WebViewHandle } from "./webView";

export interface PageFrame extends WebViewHandle {
  element: HTMLIFrameElement;
  /** From now on, and all that the page has said before. */
  listen: (hear: (data: MessageEvent["data"]) => void) => void;
  remove: () => void;
}

let spare: { uri: string; frame: PageFrame } | null = null;

/** Loads a page for the next web view that asks for this address. `onLoadEnd` takes the place of that view's own. */
export function preloadPage(uri: string, onLoadEnd: (view: WebViewHandle) => void): void {
  // Other ways to move a frame load its page anew.
  if (!("moveBefore" in document.body) || spare?.uri === uri) return;
  spare?.frame.remove();
  const frame = createFrame(uri, () => onLoadEnd(frame));
  frame.element.style.cssText = "position:fixed;top:-200vh;left:0;width:100vw;height:100vh;border:0";
  frame.element.inert = true;
  document.body.append(frame.element);
  spare = { uri, frame };
}

/**
 * Call this before a page that may be at work for long is removed. Browsers give all pages of the local server one process,
 * which ends with the last of them: until then, a new page would wait for the old one's work.
 */
export function dropPreloadedPage(): void {
  spare?.frame.remove();
  spare = null;
}

/** Puts a page into a box of the screen, which it fills. */
export function showPage(uri: string, box: HTMLElement, onLoadEnd: () => void): PageFrame {
  const ready = spare?.uri === uri ? spare.frame : null;
  const frame = ready ?? createFrame(uri, onLoadEnd);
  frame.element.style.cssText = "display:block;width:100%;height:100%;border:0;background:transparent";
  frame.element.inert = false;
  if (ready) {
    spare = null;
    box.moveBefore(frame.element, null);
  } else {
    box.append(frame.element);
  }
  return frame;
}

function createFrame(uri: string, onLoadEnd: () => void): PageFrame {
  const { origin } = new URL(uri);
  const element = Object.assign(document.createElement("iframe"), { src: uri, onload: onLoadEnd });
  // Everything except navigating the app's own window.
  element.setAttribute(
    "sandbox",
    "allow-scripts allow-same-origin allow-forms allow-modals allow-downloads allow-popups allow-popups-to-escape-sandbox",
  );
  const unheard: unknown[] = [];
  let hear = (data: unknown): void => void unheard.push(data);
  const onMessage = (event: MessageEvent) => {
    if (event.source === element.contentWindow && event.origin === origin) hear(event.data);
  };
  window.addEventListener("message", onMessage);
  return {
    element,
    injectJavaScript: (script) => element.contentWindow?.postMessage({ veldoScript: script }, origin),
    requestFocus() {
      const now = document.activeElement;
      // A sheet that is moving away needs it no more, but nobody is disturbed at another field.
      const isTyping = now?.matches("input, textarea, [contenteditable]") && !now.closest("[role=dialog]");
      if (isTyping) return;
      // A page that was loaded anew does not know that its frame has the focus.
      if (now === element) element.blur();
      element.focus({ preventScroll: true });
    },
    listen(listener) {
      hear = listener;
      for (const data of unheard.splice(0)) listener(data);
    },
    remove() {
      window.removeEventListener("message", onMessage);
      element.remove();
    },
  };
}
