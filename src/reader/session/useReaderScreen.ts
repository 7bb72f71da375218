// The lifecycle of the reader screens.

import { activateKeepAwakeAsync, deactivateKeepAwake } from "expo-keep-awake";
import { useNavigation } from "expo-router";
import { useEffect, useEffectEvent, useMemo } from "react";
import { showNavigationBar } from "@/device/screen/navigationBar";
import type { Book } from "@/kit/records/records";
import { isOn } from "@/kit/settings/setting";
import { handleNavBar } from "@/services/display/handleNavBar";
import { applyReaderBrightness, restoreOriginalBrightness } from "@/services/display/readerBrightness";
import type { CurrentReader } from "@/services/library/currentReader";
import { useManagerStore } from "@/stores/managerStore";
import { syncChanges } from "@/stores/requestSync";
import { WebViewUtil } from "../bridge/webViewUtil";
import { findMovedBookmarks, showBookmark } from "../messages/position";
import { setUpReader, tearDownReader } from "./readerSetup";
import type { ReadingSession } from "./readingSession";

export function useReaderScreen(session: ReadingSession): void {
  const navigation = useNavigation();
  const reader = useMemo(() => engineReader(session), [session]);
  useReaderLifecycle(session.book, reader, () => {
    showBookmark(session);
    if (session.page && !session.isPaginated) findMovedBookmarks(session);
  });
  useEffect(() => {
    let wasCovered = false;
    const stops = [
      navigation.addListener("blur", () => {
        wasCovered = true;
      }),
      // The screens that can cover a book change settings, so the book is opened anew afterwards.
      navigation.addListener("focus", () => wasCovered && reader.engine?.render()),
      useManagerStore.subscribe(({ isDarkMode }, before) => {
        // The book was opened for the previous theme.
        if (isDarkMode !== before.isDarkMode && session.stage !== "loading") reader.engine?.render();
      }),
    ];
    return () => {
      for (const stop of stops) stop();
      session.close();
    };
  }, [session, reader, navigation]);
}

function engineReader({ book, webView, isPaginated }: ReadingSession): CurrentReader {
  return {
    route: "/reader",
    engine: {
      render: () => WebViewUtil.render(webView),
      setStyle: () => WebViewUtil.setStyle(webView, true, book.key, isPaginated),
    },
  };
}

/** The lifecycle that all three readers share. */
export function useReaderLifecycle(book: Book, reader: CurrentReader, onBookmarks: () => void): void {
  const navigation = useNavigation();
  const markPage = useEffectEvent(onBookmarks);
  const { key } = book;
  useEffect(() => {
    const keepAwake = wakeLock(key);
    keepAwake(isOn("isDisableLock"));
    setUpReader(key, reader, () => markPage());
    let isReplaced = false;
    const stops = [
      navigation.addListener("beforeRemove", ({ data }) => {
        isReplaced = data.action.type === "REPLACE";
      }),
      navigation.addListener("focus", () => {
        // The setting may have been changed on the options screen.
        keepAwake(isOn("isDisableLock"));
        // The system shows its navigation bar again when another screen or app was in front.
        void handleNavBar();
      }),
      navigation.addListener("blur", () => void showNavigationBar()),
      useManagerStore.subscribe(({ appState }, before) => {
        if ((appState === "active") === (before.appState === "active")) return;
        // The reader's brightness is not for other apps.
        if (appState !== "active") return void restoreOriginalBrightness();
        void applyReaderBrightness();
        void handleNavBar();
      }),
    ];
    return () => {
      for (const stop of stops) stop();
      keepAwake(false);
      tearDownReader(reader);
      if (!isReplaced) syncChanges();
    };
  }, [key, reader, navigation]);
}

/** Keeps the screen from turning off while it is called with true. */
function wakeLock(tag: string): (isWanted: boolean) => void {
  let isHeld = false;
  return (isWanted) => {
    if (isWanted === isHeld) return;
    isHeld = isWanted;
    const change = isWanted ? activateKeepAwakeAsync(tag) : deactivateKeepAwake(tag);
    change.catch((error) => console.warn("The screen's lock could not be changed", error));
  };
}
