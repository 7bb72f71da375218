// Fake of react-native-webview: a view without a browser. It imitates the replies of the reader engine's pages that the
// app needs.

import { useEffect, useImperativeHandle, useRef } from "react";
import { View, type ViewProps } from "react-native";

interface WebViewProps extends ViewProps {
  ref?: React.Ref<object>;
  source: { uri: string };
  onLoadStart?: () => void;
  onLoad?: () => void;
  onMessage?: (event: { nativeEvent: { url: string; data: string } }) => void;
}

export interface ShownPage {
  uri: string;
  /** The scripts that the app has injected. */
  scripts: string[];
}

/** The mounted web views, newest last. */
export const shownPages: ShownPage[] = [];

export function WebView({ ref, source: { uri }, ...props }: WebViewProps) {
  // Answers arrive from a timer, perhaps after another render, so handlers are looked up here when
  // they are called.
  const latest = useRef(props);
  latest.current = props;
  // Later renders keep the first object. `injectJavaScript` and `shownPages` thus share one list
  // of scripts, and the cleanup finds the page by identity.
  const page = useRef<ShownPage>({ uri, scripts: [] }).current;
  useImperativeHandle(ref, () => ({
    injectJavaScript(script: string) {
      page.scripts.push(script);
      const answer = answerOf(script);
      const event = { nativeEvent: { url: uri, data: JSON.stringify(answer) } };
      // The timer delivers the answer after `injectJavaScript` has returned. Scripts without an
      // answer send nothing.
      if (answer) setTimeout(() => latest.current.onMessage?.(event));
    },
    requestFocus() {},
  }));
  // `page` never changes, so the load events fire once per mount; only a new mount repeats them.
  useEffect(() => {
    shownPages.push(page);
    latest.current.onLoadStart?.();
    latest.current.onLoad?.();
    return () => void shownPages.splice(shownPages.indexOf(page), 1);
  }, [page]);
  return <View {...props} testID="web view" />;
}

function answerOf(script: string): object | null {
  if (script.includes("pavrik-")) return { event: "script-loaded" };
  const imported = /addMobileBook\((.*)\);\n/.exec(script);
  if (!imported) return null;
  // The call's arguments become a JSON array, so they must be JSON literals.
  // `addMobileBook("a.b.epub","epub","0f",5,"/x");` with a line break gives the name "a.b" and the
  // format "EPUB".
  const [, fileName, extension, md5, size, path] = JSON.parse(`[${imported[1]}]`);
  const format = String(extension).toUpperCase();
  const name = String(fileName).replace(/\.[^.]+$/, "");
  const key = String(Date.now());
  return { event: "metadata", bookInfo: { key, name, author: "Anyone", format, md5, size, path, page: 0 } };
}
