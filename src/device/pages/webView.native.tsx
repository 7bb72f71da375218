// A phone's web view. What `webView.tsx` promises holds here too. Of the local server's pages it shows the one that it
// was given, and no link leads it elsewhere; a page of the web may lead on.

import { type Ref, type RefObject, useEffect, useImperativeHandle, useRef, useState } from "react";
import { StyleSheet, View } from "react-native";
import { WebView as SystemWebView, type WebViewMessageEvent } from "react-native-webview";
import type { WebViewHandle, WebViewProps } from "./webView";

/** While the app comes back to the front, the local server may not be there yet. */
const MOST_TRIES = 10;
const PAUSE = 300;
const PATIENCE = 30_000;

export interface ShownPage {
  box: RefObject<View | null>;
  /** How many scripts the app has injected: until the next one, the page looks as it does. */
  scripts: number;
  onScript?: () => void;
}

/** By address. */
export const shownPages = new Map<string, ShownPage>();

export function WebView({ uri, ...props }: WebViewProps) {
  return <Loaded key={uri} uri={uri} {...props} />;
}

/** Loads the page again when it could not be had, or when the system has ended it to save memory. */
function Loaded({ onError, ...props }: WebViewProps) {
  const [loads, setLoads] = useState(0);
  const failures = useRef<number[]>([]);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  const retry = () => {
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setLoads((count) => count + 1), PAUSE);
  };
  const fail = () => {
    const now = Date.now();
    failures.current = [...failures.current.filter((time) => now - time < PATIENCE), now];
    if (isLocal(props.uri) && failures.current.length <= MOST_TRIES) retry();
    else onError?.();
  };
  return <Page key={loads} {...props} onUnreachable={fail} onError={onError} onGone={retry} />;
}

interface PageProps extends WebViewProps {
  onUnreachable: () => void;
  onGone: () => void;
}

function Page({ ref, uri, title, isHidden, onUnreachable, onGone, ...handlers }: PageProps) {
  const { onMessage, onKey, onLoadStart, onLoadEnd, onError } = handlers;
  const isOwn = isLocal(uri);
  const box = useRef<View>(null);
  const [page] = useState<ShownPage>(() => ({ box, scripts: 0 }));
  const view = useHandle(ref, page);
  useEffect(() => {
    shownPages.set(uri, page);
    return () => void (shownPages.get(uri) === page && shownPages.delete(uri));
  }, [uri, page]);

  const hear = ({ nativeEvent: { url, data } }: WebViewMessageEvent) => {
    if (originOf(url) !== originOf(uri)) return;
    if (data.startsWith(keyMark)) onKey?.(JSON.parse(data.slice(keyMark.length)));
    else onMessage(data);
  };
  return (
    <View
      ref={box}
      collapsable={false}
      style={isHidden ? styles.hidden : styles.shown}
      accessibilityElementsHidden={isHidden}
      importantForAccessibility={isHidden ? "no-hide-descendants" : "auto"}
    >
      <SystemWebView
        ref={view}
        source={{ uri }}
        accessibilityLabel={title}
        style={styles.page}
        onMessage={hear}
        onLoadStart={() => onLoadStart?.()}
        onLoad={() => onLoadEnd?.()}
        onError={onUnreachable}
        onHttpError={() => onError?.()}
        onRenderProcessGone={onGone}
        onContentProcessDidTerminate={onGone}
        renderError={() => <View />}
        injectedJavaScript={isOwn && onKey ? keyTeller : undefined}
        {...(isOwn ? ownPage(uri) : webPage)}
      />
    </View>
  );
}

function useHandle(ref: Ref<WebViewHandle> | undefined, page: ShownPage) {
  const view = useRef<SystemWebView>(null);
  useImperativeHandle(ref, () => ({
    injectJavaScript(script) {
      // The system wants a value that it can carry.
      view.current?.injectJavaScript(`${script}\n;true;`);
      page.scripts += 1;
      page.onScript?.();
    },
    requestFocus: () => view.current?.requestFocus(),
  }));
  return view;
}

const originOf = (address: string) => /^https?:\/\/[^/]+/.exec(address)?.[0];
const isLocal = (address: string) => address.startsWith("http://127.0.0.1:");
const withoutPlace = (address: string) => address.replace(/#.*/, "");

/** A page of the app's own has the app's manners: no zoom, bounce or menu but its own. */
const ownPage = (uri: string) => ({
  originWhitelist: ["*"],
  onShouldStartLoadWithRequest: ({ url }: { url: string }) =>
    /^(about|blob):/.test(url) || withoutPlace(url) === withoutPlace(uri),
  cacheEnabled: false,
  textZoom: 100,
  setBuiltInZoomControls: false,
  setSupportMultipleWindows: false,
  overScrollMode: "never" as const,
  bounces: false,
  automaticallyAdjustContentInsets: false,
  contentInsetAdjustmentBehavior: "never" as const,
  hideKeyboardAccessoryView: true,
  allowsLinkPreview: false,
  menuItems: [],
});

const webPage = { sharedCookiesEnabled: true, thirdPartyCookiesEnabled: true, allowsLinkPreview: true };

const keyMark = "veldoKey";
const keyTeller = `addEventListener("keydown", (event) => {
  const typing = event.target.closest?.("input, textarea, select, [contenteditable]");
  if (typing || event.ctrlKey || event.altKey || event.metaKey) return;
  const key = { key: event.key, shift: event.shiftKey, handled: event.defaultPrevented };
  ReactNativeWebView.postMessage("${keyMark}" + JSON.stringify(key));
  if (/^( |Arrow|Page|Home|End)/.test(event.key)) event.preventDefault();
});
true;`;

const styles = StyleSheet.create({
  shown: { flex: 1 },
  // It only works, but needs a size to lay things out in.
  hidden: { position: "absolute", top: -10_000, width: 800, height: 800 },
  page: { backgroundColor: "transparent" },
});
