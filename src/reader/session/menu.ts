// The controls over the page: bars and round buttons, which a tap in the middle of the page shows and hides.

import { currentReader } from "@/services/library/currentReader";
import { navigation } from "@/services/navigation";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { WebViewUtil } from "../bridge/webViewUtil";
import type { ReadingSession } from "./readingSession";

const MENU = "readerActionSheet";
const SCROLLING = "autoReadingSheet";

export function toggleMenu({ isAutoReading, webView }: ReadingSession): void {
  if (isAutoReading) {
    const { currentSheet, setCurrentSheet } = useManagerStore.getState();
    const runs = currentSheet === SCROLLING ? "yes" : "no";
    setCurrentSheet(currentSheet === SCROLLING ? "" : SCROLLING);
    WebViewUtil.autoScroll(webView, runs);
    WebViewUtil.autoScrollPDF(webView, runs);
  } else toggleBars();
}

export const areBarsShown = () => useManagerStore.getState().currentSheet === MENU;

export function toggleBars(): void {
  const { setCurrentSheet } = useManagerStore.getState();
  const isShown = areBarsShown() || useReaderStore.getState().menuPosition !== null;
  if (isShown) hideMenu();
  else {
    setCurrentSheet(MENU);
    useReaderStore.setState({ actionMode: "", isHideFloatingButton: false });
  }
  useReaderStore.getState().setMenuPosition(null);
}

export function hideMenu(): void {
  useManagerStore.getState().setCurrentSheet("");
  useReaderStore.setState({ actionMode: "", isHideFloatingButton: true });
}

export function openSearch(): void {
  hideMenu();
  useManagerStore.getState().setCurrentSheet("inBookSearchSheet");
}

/** Opens a page of the menu sheet. The one that is open already gives way to the bare bars. */
export function toggleMenuPage(page: string): void {
  const isOpen = useReaderStore.getState().actionMode === page;
  useReaderStore.setState({ actionMode: isOpen ? "" : page, isHideFloatingButton: !isOpen });
  useManagerStore.getState().setCurrentSheet(isOpen ? MENU : "readerMenuSheet");
}

/** A screen over the reader, which stays open beneath it. */
export function openOverReader(path: string, parameters?: Record<string, string>): void {
  hideMenu();
  navigation.push(path, parameters);
}

/** Builds the reader's screen anew, or another reader's in its place. */
export function reopenReader(route = currentReader()?.route, parameters?: Record<string, string>): void {
  hideMenu();
  if (route) navigation.replace(route, parameters);
}
