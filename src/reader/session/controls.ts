// Shows and hides the controls over the page, and opens sheets and screens from them.

import { currentReader } from "@/services/library/currentReader";
import { navigation } from "@/services/navigation";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { WebViewUtil } from "../bridge/webViewUtil";
import { keepCurrentLocation } from "../messages/position";
import type { ReadingSession } from "./readingSession";

const MENU = "readerActionSheet";
const SCROLLING = "autoReadingSheet";

/** Shows or hides the controls. While auto scrolling, it stops or resumes and shows or hides the sheet for that. */
export function toggleMenu({ isAutoReading, webView }: ReadingSession): void {
  if (isAutoReading) {
    const { currentSheet, setCurrentSheet } = useManagerStore.getState();
    const runs = currentSheet === SCROLLING ? "yes" : "no";
    setCurrentSheet(currentSheet === SCROLLING ? "" : SCROLLING);
    WebViewUtil.autoScroll(webView, runs);
    WebViewUtil.autoScrollPDF(webView, runs);
  } else toggleControls();
}

export const areControlsShown = () => useManagerStore.getState().currentSheet === MENU;

export function toggleControls(): void {
  const { setCurrentSheet } = useManagerStore.getState();
  const isShown = areControlsShown() || useReaderStore.getState().menuPosition !== null;
  if (isShown) hideControls();
  else {
    setCurrentSheet(MENU);
    useReaderStore.setState({ actionMode: "", isHideFloatingButton: false });
  }
  useReaderStore.getState().setMenuPosition(null);
}

export function hideControls(): void {
  useManagerStore.getState().setCurrentSheet("");
  useReaderStore.setState({ actionMode: "", isHideFloatingButton: true });
}

export function openSearch(): void {
  hideControls();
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
  hideControls();
  navigation.push(path, parameters);
}

/** Replaces the reader screen by a new one, or by that of another reader. */
export function reopenReader(route = currentReader()?.route, parameters?: Record<string, string>): void {
  hideControls();
  keepCurrentLocation(useManagerStore.getState().currentBook.key);
  if (route) navigation.replace(route, parameters);
}
