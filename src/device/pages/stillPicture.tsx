// A still picture of what a web view shows, which the app can move while the page beneath it changes.
//
// A browser gives no pixels of a frame. So the picture is a second frame of the same origin, which copies the first
// one's documents into itself, without their scripts. It copies them again only when they have changed: after a turn
// within a chapter it merely scrolls.

import { type ReactNode, type Ref, useImperativeHandle, useRef } from "react";
import { WebView, type WebViewHandle } from "./webView";

export interface StillPictureHandle {
  /** Makes the picture show what the web view shows now. False when that cannot be done. Quick where it already does. */
  take: () => Promise<boolean>;
}

/** `uri` is that of the web view. The picture has the size of its parent, which has to be that of the web view. */
export function StillPicture({ ref, uri }: { ref: Ref<StillPictureHandle>; uri: string }): ReactNode {
  const view = useRef<WebViewHandle>(null);
  const state = useRef({ isReady: false, waiting: [] as ((isTaken: boolean) => void)[] }).current;

  useImperativeHandle(ref, () => ({
    take: () =>
      new Promise((resolve) => {
        if (!state.isReady) return resolve(false);
        state.waiting.push(resolve);
        view.current?.injectJavaScript("takeStill()");
      }),
  }));

  return (
    <div inert style={{ position: "absolute", inset: 0 }}>
      <WebView
        ref={view}
        uri={`${uri}#still`}
        title=""
        onLoadStart={() => {
          state.isReady = false;
          for (const resolve of state.waiting.splice(0)) resolve(false);
        }}
        onLoadEnd={() => {
          view.current?.injectJavaScript(`(${copier})(${JSON.stringify(uri)})`);
          state.isReady = true;
        }}
        onMessage={(text) => state.waiting.shift()?.(text === "taken")}
      />
    </div>
  );
}

/** Runs in the picture's frame, and answers each `takeStill()` in turn. */
const copier = `(address) => {
  let isChanged = true;
  let pairs = [];
  let size = "";
  let queue = Promise.resolve();
  const watcher = new MutationObserver(() => { isChanged = true; });
  const isSource = (other) => { try { return other.location.href === address; } catch { return false; } };

  async function copy(from, to) {
    watcher.observe(from, { subtree: true, childList: true, attributes: true, characterData: true });
    const root = to.importNode(from.documentElement, true);
    const wanted = to === document ? "*" : "iframe, canvas";
    const copies = root.querySelectorAll(wanted);
    const own = [...from.documentElement.querySelectorAll(wanted)].map((element, at) => [element, copies[at]]);
    const frames = own.filter(([element]) => element.localName === "iframe");
    const isSeen = (frame) => from.defaultView.getComputedStyle(frame).visibility === "visible";
    for (const script of root.querySelectorAll("script")) script.remove();
    const inner = frames.map(async ([frame, twin]) => {
      if (!isSeen(frame)) return twin.remove();
      await new Promise((loaded) => twin.addEventListener("load", loaded, { once: true }));
      await copy(frame.contentDocument, twin.contentDocument);
    });
    to.documentElement.replaceWith(root);
    to.adoptedStyleSheets = from.adoptedStyleSheets.map((sheet) => {
      const twin = new to.defaultView.CSSStyleSheet();
      twin.replaceSync([...sheet.cssRules].map((rule) => rule.cssText).join(""));
      return twin;
    });
    pairs.push([from.scrollingElement, to.scrollingElement], ...own);
    const pictures = [...to.images].map((image) => image.complete || new Promise((done) => { image.onload = image.onerror = done; }));
    await Promise.all([...inner, ...pictures]);
    // Fonts are asked for when the text is laid out.
    root.getBoundingClientRect();
    await to.fonts.ready;
  }

  async function take() {
    const source = Array.from({ length: parent.length }, (_, at) => parent[at]).find(isSource);
    let isNew = isChanged || watcher.takeRecords().length > 0 || size !== innerWidth + " " + innerHeight;
    if (isNew) {
      watcher.disconnect();
      isChanged = false;
      size = innerWidth + " " + innerHeight;
      pairs = [];
      await copy(source.document, document);
    }
    for (const [element, twin] of pairs) {
      if (element.localName === "canvas" && element.width && element.height) twin.getContext("2d").drawImage(element, 0, 0);
      if (twin.scrollLeft === element.scrollLeft && twin.scrollTop === element.scrollTop) continue;
      twin.scrollTo(element.scrollLeft, element.scrollTop);
      isNew = true;
    }
    // Until it has been painted. A window out of sight paints nothing.
    if (isNew) await new Promise((done) => { requestAnimationFrame(() => requestAnimationFrame(done)); setTimeout(done, 200); });
  }

  window.takeStill = () => {
    queue = queue
      .then(take)
      .then(() => "taken", (error) => { isChanged = true; console.warn("No picture of the page", error); return "failed"; })
      .then((answer) => ReactNativeWebView.postMessage(answer));
  };
}`;
