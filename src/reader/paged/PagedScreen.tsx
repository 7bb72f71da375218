// What the readers of large PDF files and of comics have around their pages.

import { useTheme } from "expo-router/react-navigation";
import { type ReactNode, useMemo } from "react";
import { StyleSheet, View } from "react-native";
import type { Book } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import type { CurrentReader } from "@/services/library/currentReader";
import { useReaderStore } from "@/stores/readerStore";
import { ReaderControls } from "../panels/ReaderControls";
import type { SettingsPage } from "../panels/ReaderMenuSheet";
import { BookmarkMarker, ReaderStatusBar } from "../ReaderMarks";
import { ReaderTheme } from "../ReaderTheme";
import { toggleControls } from "../session/controls";
import { usePageFocus } from "../session/usePageFocus";
import { useReaderLifecycle } from "../session/useReaderScreen";
import { useReadingTime } from "../session/useReadingTime";
import { usePageKeys } from "../turning/useReaderKeys";
import { showPageBookmark } from "./pagePlace";

/**
 * Puts the pages of a reader without the engine between the shared parts of the screen and
 * connects the book to the session hooks. The pages come in as children and the moves as
 * callbacks, so this component never turns a page itself. On each render the book's key goes to
 * ConfigService first, and only then do the hooks and the children run.
 */
interface PagedScreenProps {
  book: Book;
  route: CurrentReader["route"];
  Settings: SettingsPage;
  reopen?: () => void;
  /** For the keys. */
  turn: (step: 1 | -1) => void;
  goToEnd: (side: 1 | -1) => void;
  enlarge?: (step: 1 | -1) => void;
  /** Once the page is there, if it hears keys only then. */
  takeFocus?: () => void;
  isRightToLeft?: boolean;
  children: ReactNode;
}

export function PagedScreen({
  book,
  route,
  Settings,
  reopen,
  turn,
  goToEnd,
  enlarge,
  takeFocus,
  isRightToLeft = false,
  children,
}: PagedScreenProps) {
  // Before any setting is read: the book may have a style of its own.
  ConfigService.currentBookKey = book.key;
  const { colors } = useTheme();
  const page = useReaderStore((state) => state.backgroundColor);
  // Stays the same object while route and reopen stay the same. A reopen function written inline
  // by the caller would make a new one on each render.
  const reader = useMemo(() => ({ route, reopen }), [route, reopen]);
  // The callback looks up the page on show among the book's bookmarks again, and sets or clears
  // the marker.
  useReaderLifecycle(book, reader, () => showPageBookmark(book.key));
  const toggleMenu = () => {
    toggleControls();
    return true;
  };
  usePageKeys({
    turn,
    goToEnd,
    enlarge,
    toggleMenu,
    isRightToLeft: () => isRightToLeft,
  });
  usePageFocus(takeFocus);
  useReadingTime(book.key);
  // Only a fallback: a background colour in the store wins, and an empty one gives way to the card
  // colour for PDF files or the plain background for comics.
  const themeColor = route === "/pdf-reader" ? colors.card : colors.background;
  return (
    <View style={[styles.screen, { backgroundColor: page || themeColor }]}>
      <ReaderStatusBar />
      <ReaderTheme>{children}</ReaderTheme>
      <BookmarkMarker />
      <ReaderControls route={route} Settings={Settings} />
    </View>
  );
}

const styles = StyleSheet.create({ screen: { flex: 1, overflow: "hidden" } });
