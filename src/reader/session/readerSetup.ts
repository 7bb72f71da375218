// Sets up the app for an open book, and back when the book is left. All three readers use it.

import { showNavigationBar } from "@/device/screen/navigationBar";
import { ConfigService } from "@/kit/settings/configService";
import { handleNavBar } from "@/services/display/handleNavBar";
import { applyReaderBrightness, restoreOriginalBrightness } from "@/services/display/readerBrightness";
import { type CurrentReader, currentReader, setCurrentReader } from "@/services/library/currentReader";
import { useBookmarkStore } from "@/stores/bookmarkStore";
import { useManagerStore } from "@/stores/managerStore";
import { useNoteStore } from "@/stores/noteStore";
import { usePluginStore } from "@/stores/pluginStore";
import { useReaderStore } from "@/stores/readerStore";
import { savedLocation } from "../messages/position";
import { keptWayBack } from "./wayBack";

/** `onBookmarks` is called once the bookmarks are read, unless the book has been left by then. */
export function setUpReader(bookKey: string, reader: CurrentReader, onBookmarks: () => void): void {
  setCurrentReader(reader);
  // The previous reader has just cleared it if this one replaces it.
  ConfigService.currentBookKey = bookKey;
  const store = useReaderStore.getState();
  // A tap in the list of notes sets the place before it opens the book.
  const ownPlace = savedLocation(bookKey);
  store.resetBook({ jumpPosition: store.jumpPosition, ownPlace, ...keptWayBack(bookKey) });
  store.fetchSettings();
  void store.fetchCurerntVolume();
  void store.fetchSystemBrightness();
  useManagerStore.getState().fetchCustomFonts();
  void useNoteStore.getState().fetchNotes();
  void usePluginStore.getState().fetchPlugins();
  // The first page may be shown before the bookmarks are read, and the book may be left by then.
  void useBookmarkStore
    .getState()
    .fetchBookmarks()
    .then(() => currentReader() === reader && onBookmarks());
  void applyReaderBrightness();
  void handleNavBar();
}

export function tearDownReader(reader: CurrentReader): void {
  // Another reader may have replaced this one.
  if (currentReader() !== reader) return;
  setCurrentReader(null);
  void showNavigationBar();
  ConfigService.currentBookKey = "";
  void restoreOriginalBrightness();
  useManagerStore.getState().setCurrentSheet("");
  useReaderStore.getState().resetBook();
  useReaderStore.getState().fetchSettings();
}
