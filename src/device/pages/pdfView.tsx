// The system's PDF view. A computer's browser has none that an app can steer, so a page of the local server is one.

import {
  type EngineErrorText,
  engineErrorTexts,
  type OutlineEntry,
  type PdfViewMessage,
  type PdfViewPlace,
  type PdfViewSettings,
} from "@engine/protocol";
import { type Ref, useEffect, useImperativeHandle, useRef, useState } from "react";
import { type Lent, lendFile } from "../network/localServer";
import { passKeyOn } from "../screen/windowKeys";
import { commandScript, viewerPage } from "./pdfRenderer";
import { WebView, type WebViewHandle } from "./webView";

export interface PdfViewHandle {
  goTo: (place: PdfViewPlace) => void;
  /** For its own keys. */
  requestFocus: () => void;
}

export interface PdfViewProps {
  ref?: Ref<PdfViewHandle>;
  path: string;
  password: string;
  /** The view's accessible name. */
  title: string;
  /** They hold from when the file is opened. */
  settings: PdfViewSettings;
  onLoaded: (pageCount: number, outline: OutlineEntry[]) => void;
  /** The first page can be seen. */
  onShown: () => void;
  /** `pagePart` is empty where the system's view does not tell it. */
  onPlaceChanged: (page: number, pageCount: number, pagePart: string) => void;
  onSingleTap: () => void;
  onLinkPressed: (target: string) => void;
  /** Once the file is loaded, `reason` is about single pages. */
  onError: (reason: EngineErrorText, error: unknown) => void;
}

export function PdfView({ ref, ...props }: PdfViewProps) {
  const { path, password, title, settings } = props;
  const view = useRef<WebViewHandle>(null);
  const latest = useRef(props);
  latest.current = props;
  const [lent, setLent] = useState<Lent>();
  useEffect(() => {
    lendFile(path).then(setLent, (error) => latest.current.onError(engineErrorTexts.notFound, error));
  }, [path]);
  useImperativeHandle(ref, () => ({
    goTo: (place) => view.current?.injectJavaScript(commandScript({ name: "goToPage", ...place })),
    requestFocus: () => view.current?.requestFocus(),
  }));
  if (!lent) return null;

  const hear = (text: string) => {
    const message: PdfViewMessage = JSON.parse(text);
    if (message.event === "loaded") props.onLoaded(message.pageCount, message.outline);
    if (message.event === "shown") props.onShown();
    if (message.event === "page") props.onPlaceChanged(message.page, message.pageCount, message.pagePart);
    if (message.event === "tap") props.onSingleTap();
    if (message.event === "link") props.onLinkPressed(message.target);
    if (message.event === "error") props.onError(message.message, message.error);
  };
  const show = () =>
    view.current?.injectJavaScript(commandScript({ name: "show", url: lent.url, password, settings }));
  return (
    <WebView
      ref={view}
      uri={viewerPage(lent)}
      title={title}
      onLoadEnd={show}
      onError={() => props.onError(engineErrorTexts.notFound, "The viewer's page cannot be had")}
      onMessage={hear}
      onKey={passKeyOn}
    />
  );
}
