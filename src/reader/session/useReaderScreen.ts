// What a reader screen does when it shows and when it is left.

import { activateKeepAwakeAsync, deactivateKeepAwake } from "expo-keep-awake";
import { useNavigation } from "expo-router";
import { useEffect, useEffectEvent, useMemo } from "react";
import { showNavigationBar } from "@/device/screen/navigationBar";
import type { Book } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import { isOn } from "@/kit/settings/setting";
import { handleNavBar } from "@/services/display/handleNavBar";
import { applyReaderBrightness, restoreOriginalBrightness } from "@/services/display/readerBrightness";
import { type CurrentReader, currentReader, setCurrentReader } from "@/services/library/currentReader";
import { useBookmarkStore } from "@/stores/bookmarkStore";
import { useManagerStore } from "@/stores/managerStore";
import { useNoteStore } from "@/stores/noteStore";
import { usePluginStore } from "@/stores/pluginStore";
import { useReaderStore } from "@/stores/readerStore";
import { syncChanges } from "@/stores/requestSync";
import { WebViewUtil } from "../bridge/webViewUtil";
import { findMovedBookmarks, showBookmark } from "../messages/position";
import type { ReadingSession } from "./readingSession";

export function useReaderScreen(session: ReadingSession): void {
  const navigation = useNavigation();
  const reader = useMemo(() => engineReader(session), [session]);
  useShownReader(session.book, reader, () => {
    showBookmark(session);
    if (session.page && !session.isPaginated) findMovedBookmarks(session);
  });
  useEffect(() => {
    let wasCovered = false;
    const stops = [
      navigation.addListener("blur", () => {
        wasCovered = true;
      }),
      // The screens that open over a book are all settings.
      navigation.addListener("focus", () => wasCovered && reader.engine?.render()),
      useManagerStore.subscribe(({ isDarkMode }, before) => {
        // The pages were opened for the looks of before.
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

/** The part that all three readers share. */
export function useShownReader(book: Book, reader: CurrentReader, onBookmarks: () => void): void {
  const navigation = useNavigation();
  const markPage = useEffectEvent(onBookmarks);
  const { key } = book;
  useEffect(() => {
    const keepAwake = wakeLock(key);
    keepAwake(isOn("isDisableLock"));
    show(key, reader, () => markPage());
    let isReplaced = false;
    const stops = [
      navigation.addListener("beforeRemove", ({ data }) => {
        isReplaced = data.action.type === "REPLACE";
      }),
      navigation.addListener("focus", () => {
        // The options over the reader may have changed it.
        keepAwake(isOn("isDisableLock"));
        // The system brings its bar back when another screen or app was in front.
        void handleNavBar();
      }),
      navigation.addListener("blur", () => void showNavigationBar()),
      useManagerStore.subscribe(({ appState }, before) => {
        if (appState === "active" && before.appState !== "active") void handleNavBar();
      }),
    ];
    return () => {
      for (const stop of stops) stop();
      keepAwake(false);
      leave(reader);
      if (!isReplaced) syncChanges();
    };
  }, [key, reader, navigation]);
}

/** Keeps the screen from going dark while that is wanted. */
function wakeLock(tag: string): (isWanted: boolean) => void {
  let isHeld = false;
  return (isWanted) => {
    if (isWanted === isHeld) return;
    isHeld = isWanted;
    const change = isWanted ? activateKeepAwakeAsync(tag) : deactivateKeepAwake(tag);
    change.catch((error) => console.warn("The screen's lock could not be changed", error));
  };
}

function show(bookKey: string, reader: CurrentReader, onBookmarks: () => void): void {
  setCurrentReader(reader);
  // A reader whose place this one took has just cleared it.
  ConfigService.currentBookKey = bookKey;
  const store = useReaderStore.getState();
  useReaderStore.setState(newBook);
  store.fetchFontFamily();
  store.fetchTextColor();
  store.fetchBackgroundColor();
  store.fetchBackgroundImage();
  store.fetchMobileMargin();
  store.fetchFooterMargin();
  void store.fetchCurerntVolume();
  void store.fetchSystemBrightness();
  useManagerStore.getState().fetchCustomFonts();
  void useNoteStore.getState().fetchNotes();
  void usePluginStore.getState().fetchPlugins();
  // The first page may be there before them.
  void useBookmarkStore.getState().fetchBookmarks().then(onBookmarks);
  void applyReaderBrightness();
  void handleNavBar();
}

/** What the store may still hold of the book before. */
const newBook = {
  currentChapter: "",
  currentChapterDocIndex: 0,
  currentChapterList: [],
  chapterPages: {},
  percentage: 0,
  isShowBookmark: false,
  currentBookmark: null,
  readerHeaderTitle: "",
  returnPosition: null,
  isShowReturnButton: false,
  isJumping: false,
  searchResult: null,
};

function leave(reader: CurrentReader): void {
  // When the reader was opened anew, the screen belongs to the new one already.
  if (currentReader() !== reader) return;
  setCurrentReader(null);
  void showNavigationBar();
  ConfigService.currentBookKey = "";
  void restoreOriginalBrightness();
  useManagerStore.getState().setCurrentSheet("");
  useReaderStore.setState({
    isHideFloatingButton: true,
    actionMode: "",
    webviewRef: null,
    // A book that did not open has not used it up, and the next one has a place of its own.
    jumpPosition: null,
    isShowSelectionMenu: false,
    menuPosition: null,
    isAudioPlaying: false,
    audioNodeList: [],
    rawNodeList: [],
    backgroundAudioNodeList: null,
    audioStartSentence: "",
  });
}
