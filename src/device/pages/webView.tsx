// A web view: a page inside the app, mostly one of the local server, with a message channel and scripts injected by the app. Only
// what the page itself says counts; a frame that wandered to another address is not heard.

import { type CSSProperties, type Ref, useEffect, useImperativeHandle, useRef } from "react";
import { tellOfFilesOverFrame } from "../exchange/givenFiles";
import { request } from "../network/http";
import { type PageFrame, showPage } from "./pageFrame";

export interface WebViewHandle {
  injectJavaScript: (script: string) => void;
  requestFocus: () => void;
}

export interface WebViewKey {
  key: string;
  shift: boolean;
  /** The page has acted on it already. */
  handled: boolean;
}

export interface WebViewProps {
  ref?: Ref<WebViewHandle>;
  /** Each URL gets a new frame, so that Back does not go through its earlier pages. */
  uri: string;
  /** The frame's accessible name. */
  title: string;
  onMessage: (text: string) => void;
  onLoadStart?: () => void;
  onLoadEnd?: () => void;
  /** The page cannot be had, or its server answers with an error. */
  onError?: () => void;
  /** Keys that were pressed inside the page. Those of the browser or the system, such as Ctrl with +, are not among them. */
  onKey?: (key: WebViewKey) => void;
  /** Outside the visible area, for pages that only work. */
  isHidden?: boolean;
}

export function WebView({ uri, ...props }: WebViewProps) {
  return <Frame key={uri} uri={uri} {...props} />;
}

function Frame({ ref, uri, title, isHidden, ...handlers }: WebViewProps) {
  const frame = useRef<PageFrame>(null);
  const box = useRef<HTMLDivElement>(null);
  const latest = useRef(handlers);
  latest.current = handlers;

  useImperativeHandle(ref, () => ({
    injectJavaScript: (script) => frame.current?.injectJavaScript(script),
    requestFocus: () => frame.current?.requestFocus(),
  }));

  useEffect(() => {
    if (!box.current) return;
    latest.current.onLoadStart?.();
    const page = showPage(uri, box.current, () => latest.current.onLoadEnd?.());
    frame.current = page;
    // What a page that was loaded ahead has said comes when its owner has set itself up, too.
    queueMicrotask(() =>
      page.listen((data) => {
        const { veldoMessage, veldoKey, veldoDrag, shift, handled } = data ?? {};
        if (typeof veldoMessage === "string") latest.current.onMessage(veldoMessage);
        if (typeof veldoKey === "string") latest.current.onKey?.({ key: veldoKey, shift, handled });
        if (veldoDrag === true) tellOfFilesOverFrame();
      }),
    );
    return page.remove;
  }, [uri]);
  useEffect(() => frame.current?.element.setAttribute("title", title), [title]);

  const isWatched = handlers.onError !== undefined;
  useEffect(() => {
    if (!isWatched) return;
    const stop = new AbortController();
    // A frame does not tell how its page was answered.
    request({ url: uri, timeout: 30_000, signal: stop.signal })
      .then(({ status, stream }) => {
        void stream?.cancel();
        return status < 400;
      })
      .catch(() => false)
      .then((isThere) => {
        if (!isThere && !stop.signal.aborted) latest.current.onError?.();
      });
    return () => stop.abort();
  }, [isWatched, uri]);

  return <div ref={box} inert={isHidden} style={isHidden ? hidden : shown} />;
}

const shown: CSSProperties = { width: "100%", height: "100%" };
// Above the window: a page that is read from the right would grow to the left to hold it.
const hidden: CSSProperties = { position: "fixed", top: -10_000, width: 800, height: 800 };
