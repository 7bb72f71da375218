// The controls over the page: bars and round buttons, which a tap in the middle of the page shows and hides.

import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { WebViewUtil } from "../bridge/webViewUtil";
import type { ReadingSession } from "./readingSession";

const MENU = "readerActionSheet";
const SCROLLING = "autoReadingSheet";

export function toggleMenu({ isAutoReading, webView }: ReadingSession): void {
  const { currentSheet, setCurrentSheet } = useManagerStore.getState();
  if (isAutoReading) {
    const runs = currentSheet === SCROLLING ? "yes" : "no";
    setCurrentSheet(currentSheet === SCROLLING ? "" : SCROLLING);
    WebViewUtil.autoScroll(webView, runs);
    WebViewUtil.autoScrollPDF(webView, runs);
    return;
  }
  const isShown = currentSheet === MENU || useReaderStore.getState().menuPosition !== null;
  if (isShown) hideMenu();
  else {
    setCurrentSheet(MENU);
    useReaderStore.setState({ actionMode: "", isHideFloatingButton: false });
  }
  useReaderStore.getState().setMenuPosition(null);
}

export function hideMenu(): void {
  useManagerStore.getState().setCurrentSheet("");
  useReaderStore.getState().setIsHideFloatingButton(true);
}
