// Shows and hides the controls over the page, and opens sheets and screens from them.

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

/** Opens a page of the menu sheet, or closes it if it is open, which leaves only the bars. */
export function toggleMenuPage(page: string): void {
  const isOpen = useReaderStore.getState().actionMode === page;
  useReaderStore.setState({ actionMode: isOpen ? "" : page, isHideFloatingButton: !isOpen });
  useManagerStore.getState().setCurrentSheet(isOpen ? MENU : "readerMenuSheet");
}

/** Opens a screen over the reader, which stays mounted. */
export function openOverReader(path: string, parameters?: Record<string, string>): void {
  hideMenu();
  navigation.push(path, parameters);
}

/** Replaces the reader screen by a new one, or by that of another reader. */
export function reopenReader(route = currentReader()?.route, parameters?: Record<string, string>): void {
  hideMenu();
  if (route) navigation.replace(route, parameters);
}
