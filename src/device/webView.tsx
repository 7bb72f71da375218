// A web view: a page of the local server inside the app, with a message channel and scripts injected by the app. Only
// what the page itself says counts; a frame that wandered to another address is not heard.

import { type CSSProperties, type Ref, useEffect, useImperativeHandle, useRef } from "react";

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

interface WebViewProps {
  ref?: Ref<WebViewHandle>;
  /** An address of the local server. Another one gets a fresh frame, so that Back does not lead through old pages. */
  uri: string;
  /** Names the frame for people who cannot see it. */
  title: string;
  onMessage: (text: string) => void;
  onLoadStart?: () => void;
  onLoadEnd?: () => void;
  /** Keys that were pressed inside the page. */
  onKey?: (key: WebViewKey) => void;
  /** Outside the visible area, for pages that only work. */
  isHidden?: boolean;
}

export function WebView({ uri, ...props }: WebViewProps) {
  return <Frame key={uri} uri={uri} {...props} />;
}

function Frame({ ref, uri, title, isHidden, ...handlers }: WebViewProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  const latest = useRef(handlers);
  latest.current = handlers;
  const origin = new URL(uri).origin;

  useImperativeHandle(ref, () => ({
    injectJavaScript: (script) => frame.current?.contentWindow?.postMessage({ veldoScript: script }, origin),
    requestFocus: () => frame.current?.focus(),
  }));

  useEffect(() => {
    latest.current.onLoadStart?.();
    const hear = (event: MessageEvent) => {
      if (event.source !== frame.current?.contentWindow || event.origin !== origin) return;
      const { veldoMessage, veldoKey, shift, handled } = event.data ?? {};
      if (typeof veldoMessage === "string") latest.current.onMessage(veldoMessage);
      if (typeof veldoKey === "string") latest.current.onKey?.({ key: veldoKey, shift, handled });
    };
    window.addEventListener("message", hear);
    return () => window.removeEventListener("message", hear);
  }, [origin]);

  return (
    <iframe
      ref={frame}
      src={uri}
      title={title}
      onLoad={() => latest.current.onLoadEnd?.()}
      style={isHidden ? hidden : shown}
      aria-hidden={isHidden}
      tabIndex={isHidden ? -1 : 0}
    />
  );
}

const shown: CSSProperties = {
  border: 0,
  width: "100%",
  height: "100%",
  display: "block",
  background: "transparent",
};
const hidden: CSSProperties = { ...shown, position: "absolute", left: -10_000, width: 800, height: 800 };
