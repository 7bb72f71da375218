// Pages of the local server that only work. A phone's web view works nowhere but in the app's tree of views.

import { useRef, useSyncExternalStore } from "react";
import type { WebViewHandle } from "./webView";
import { WebView } from "./webView.native";

interface Work {
  id: number;
  uri: string;
  script: string;
  resolve: (message: string) => void;
  reject: (error: Error) => void;
}

let works: readonly Work[] = [];
let count = 0;
/**
 * Until HiddenPages is mounted this does nothing: works wait in the list while their time already
 * runs.
 */
let redraw = () => {};

/**
 * Needs a new array each time. useSyncExternalStore compares by identity, so a list changed in
 * place would not be drawn.
 */
function setWorks(next: readonly Work[]): void {
  works = next;
  redraw();
}

/**
 * Adding the work makes HiddenPages mount a web view for it. The first message, a load error or
 * the end of `patience` milliseconds settles the promise, and later ones change nothing. In every
 * case the work then leaves the list, which unmounts its page.
 */
export async function askPage(uri: string, script: string, patience: number): Promise<string> {
  count += 1;
  const id = count;
  let timer: ReturnType<typeof setTimeout> | undefined;
  try {
    return await new Promise((resolve, reject) => {
      timer = setTimeout(() => reject(new Error("The page takes too long")), patience);
      setWorks([...works, { id, uri, script, resolve, reject }]);
    });
  } finally {
    clearTimeout(timer);
    setWorks(works.filter((work) => work.id !== id));
  }
}

/**
 * Holds one listener: a second HiddenPages would take the first one's place.
 */
function subscribe(listener: () => void): () => void {
  redraw = listener;
  return () => {
    redraw = () => {};
  };
}

export function HiddenPages() {
  return useSyncExternalStore(subscribe, () => works).map((work) => <HiddenPage key={work.id} {...work} />);
}

function HiddenPage({ uri, script, resolve, reject }: Work) {
  const view = useRef<WebViewHandle>(null);
  return (
    <WebView
      ref={view}
      uri={uri}
      title=""
      isHidden
      onLoadEnd={() => view.current?.injectJavaScript(script)}
      onMessage={resolve}
      onError={() => reject(new Error("The page cannot be had"))}
    />
  );
}
