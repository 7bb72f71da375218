// The reader screen for books that the reader engine shows: the web view, the page's header and footer, and the
// controls that a tap brings up.

import { useIsFocused, useLocalSearchParams } from "expo-router";
import { useTheme } from "expo-router/react-navigation";
import { type ComponentType, useState } from "react";
import { StyleSheet, useWindowDimensions, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { useStore } from "zustand";
import { CircleAnimation } from "@/components/base/CircleAnimation";
import { SheetBoundary } from "@/components/sheets/SheetBoundary";
import { WebView } from "@/device/pages/webView";
import { passKeyOn } from "@/device/screen/windowKeys";
import type { Book } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import { setting } from "@/kit/settings/setting";
import { useT } from "@/locales/i18n";
import { fetchScript } from "@/services/localServer/fetchScript";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import type { SheetName } from "@/stores/sheetName";
import { receiveMessage } from "./messages/receive";
import { LeaveReaderButton, OpeningFailure } from "./OpeningFailure";
import { PageBackgroundImage } from "./PageBackgroundImage";
import { PageHeaderAndFooter } from "./PageHeaderAndFooter";
import { ReaderControls } from "./panels/ReaderControls";
import { ReaderStyleOption } from "./panels/style/ReaderStyleOption";
import type { FloatingButtons } from "./ReaderFloatingButton";
import { BookmarkMarker, ReaderStatusBar } from "./ReaderMarks";
import { ReaderTheme } from "./ReaderTheme";
import { ReturnButton } from "./ReturnButton";
import { TextSelectedMenu } from "./selection/TextSelectedMenu";
import { pageAddress } from "./session/pageAddress";
import { engineUnavailable, ReadingSession } from "./session/readingSession";
import { useCurrentBook } from "./session/useCurrentBook";
import { usePageFocus } from "./session/usePageFocus";
import { useReaderScreen } from "./session/useReaderScreen";
import { useReadingTime } from "./session/useReadingTime";
import { AutoReadingSheet } from "./sheets/AutoReadingSheet";
import { FootnoteSheet } from "./sheets/FootnoteSheet";
import { ImageViewerSheet } from "./sheets/ImageViewerSheet";
import { InBookSearchSheet, liftForHit } from "./sheets/InBookSearchSheet";
import { TurnOverlay } from "./turning/TurnOverlay";
import { useReaderKeys } from "./turning/useReaderKeys";
import { useDebounced } from "./useDebounced";

export type ReaderSheet = ComponentType<{ session: ReadingSession }>;

/** Features from the folders above this one, which the route passes in. They all get the page's colours. */
export interface ReaderProps {
  /** Each is mounted while `currentSheet` has its name. */
  sheets?: Partial<Record<SheetName, ReaderSheet>>;
  /** Mounted as long as the book is open, such as the read-aloud player, which goes on when its sheet is closed. */
  companions?: Readonly<Record<string, ReaderSheet>>;
  floatingButtons?: FloatingButtons;
}

const ownSheets: ReaderProps["sheets"] = {
  autoReadingSheet: AutoReadingSheet,
  footnoteSheet: FootnoteSheet,
  imageViewerSheet: ImageViewerSheet,
  inBookSearchSheet: InBookSearchSheet,
};

export function Reader(props: ReaderProps) {
  const book = useCurrentBook();
  const { operation } = useLocalSearchParams<{ operation?: string }>();
  if (!book) return null;
  const isAutoReading = operation === "enableAutoReading";
  return (
    <OpenBook key={`${book.key} ${isAutoReading}`} book={book} isAutoReading={isAutoReading} {...props} />
  );
}

function OpenBook(props: ReaderProps & { book: Book; isAutoReading: boolean }) {
  const { book, isAutoReading, sheets, companions = {}, floatingButtons } = props;
  // Before any setting is read: the book may have a style of its own.
  ConfigService.currentBookKey = book.key;
  const t = useT();
  const [session] = useState(() => new ReadingSession(book, isAutoReading));
  const isLoaded = useStore(session.screen, (state) => state.isLoaded);
  const isPageVisible = useStore(session.screen, (state) => state.isPageVisible);
  const failure = useStore(session.screen, (state) => state.failure);
  // Draws the screen again with the current settings whenever the book is opened anew.
  useStore(session.screen, (state) => state.openings);
  const serverUrl = useManagerStore((state) => state.serverUrl);
  const uri = usePageAddress(session, serverUrl);
  const { drawnTurn } = session.reading;
  const hit = useStore(session.screen, (state) => state.hit);
  const window = useWindowDimensions();
  const lift = hit ? liftForHit(hit, window.height) : 0;
  useReaderScreen(session);
  useReaderKeys(session);
  usePageFocus(isPageVisible ? () => session.webView.current?.requestFocus() : undefined);
  useReadingTime(book.key);

  return (
    <View style={styles.screen}>
      <ReaderStatusBar />
      {/* In a browser each screen has an opaque background, which hides the background image at the app's root. */}
      <PageBackgroundImage />
      <View style={[styles.page, { transform: [{ translateY: -lift }] }]}>
        <PageHeaderAndFooter session={session} />
        {serverUrl !== "" && (
          <View style={styles.page}>
            <WebView
              ref={session.webView}
              uri={uri}
              title={book.name}
              onLoadStart={() => session.startPage()}
              onLoadEnd={() => void fetchScript(session.webView, serverUrl)}
              onError={() => session.fail(engineUnavailable)}
              onMessage={(text) => void receiveMessage(text, session)}
              onKey={passKeyOn}
            />
          </View>
        )}
        {isLoaded && drawnTurn && <TurnOverlay session={session} kind={drawnTurn} uri={uri} />}
      </View>
      {!isPageVisible && !failure && (
        <View style={styles.cover}>
          <CircleAnimation title={t("Book loading, please wait...")} isReaderSheet />
          <LeaveReaderButton />
        </View>
      )}
      {failure && <OpeningFailure book={book} reason={failure} />}
      <BookmarkMarker />
      {isPageVisible && (
        <ReaderTheme>
          <ReturnButton />
        </ReaderTheme>
      )}
      <ReaderControls route="/reader" Settings={ReaderStyleOption} floatingButtons={floatingButtons} />
      <TextSelectedMenu session={session} />
      <ReaderTheme>
        {Object.entries(companions).map(([name, Companion]) => (
          <Companion key={name} session={session} />
        ))}
        <CurrentSheet sheets={{ ...ownSheets, ...sheets }} session={session} />
      </ReaderTheme>
    </View>
  );
}

function CurrentSheet({ sheets, session }: Pick<ReaderProps, "sheets"> & { session: ReadingSession }) {
  const name = useManagerStore((state) => state.currentSheet);
  const Sheet = name && sheets?.[name];
  if (!Sheet) return null;
  return (
    <SheetBoundary>
      <Sheet key={name} session={session} />
    </SheetBoundary>
  );
}

/** A new address reloads the page, so the address changes only after the window has stopped being resized. */
function usePageAddress(session: ReadingSession, serverUrl: string): string {
  const { book } = session;
  const insets = useSafeAreaInsets();
  const window = useWindowDimensions();
  useManagerStore((state) => state.isEinkMode);
  // The store has the margin of the previous book until this one has rendered.
  const mobileMargin = useReaderStore(() => Math.trunc(setting("mobileMargin")));
  const width = useDebounced(window.width - insets.left - insets.right, 300);
  session.themeColor = String(useTheme().colors.background);
  session.isWide = useDebounced(window.width > window.height, 300);

  // Behind another screen the page has no size for the layout, so it is reloaded when the reader is back in front.
  const wanted = pageAddress(serverUrl, { margin: mobileMargin, width, mode: session.reading.mode }, book);
  const [address, setAddress] = useState(wanted);
  const isFocused = useIsFocused();
  if (isFocused && address !== wanted) setAddress(wanted);
  return address;
}

const styles = StyleSheet.create({
  screen: { flex: 1, overflow: "hidden" },
  page: StyleSheet.absoluteFill,
  cover: { ...StyleSheet.absoluteFill, alignItems: "center", justifyContent: "center" },
});
