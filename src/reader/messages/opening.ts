// Opens a book in the reader engine, step by step: page and script load, the book is parsed, then style, fonts and
// position follow. The engine's reply to each step triggers the next one. A changed setting restarts this sequence at
// "script-loaded" or "style-loaded".

import { engineErrorTexts } from "@engine/protocol";
import { pdfPages } from "@/device/pages/pdfPages";
import { getPdfPassword, isConverted } from "@/kit/library/bookKind";
import type { Book } from "@/kit/records/records";
import { isOn, setting } from "@/kit/settings/setting";
import { bookPath } from "@/services/library/libraryFolders";
import { DatabaseService } from "@/services/records/databaseService";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { FontUtil } from "../bridge/fontUtil";
import { WebViewUtil } from "../bridge/webViewUtil";
import { listeningPlace } from "../session/listeningPlace";
import { getOpenOptions } from "../session/openOptions";
import { separatelyLoadedFormats } from "../session/pageAddress";
import { getTapZones } from "../session/readingMode";
import type { MessageHandlers, ReadingSession } from "../session/readingSession";
import { beginVisit, dropWayBack } from "../session/wayBack";
import {
  currentLocation,
  findMovedBookmarks,
  hasNoStablePosition,
  savedLocation,
  startPosition,
  updatePosition,
} from "./position";

export const openingMessages: MessageHandlers = {
  "script-loaded": (_, session) => {
    session.isScriptLoaded = true;
    return openWhenReady(session);
  },

  "pdf-js-ready": (_, session) => {
    // This flag stays set, while openWhenReady takes back isScriptLoaded, so a restart waits only
    // for the script.
    session.isPdfReady = true;
    return openWhenReady(session);
  },

  "book-inited": ({ chapterList, direction, documentCount }, session) => {
    const { book, webView, isPaginated } = session;
    session.stage = "parsed";
    session.documentCount = documentCount;
    session.isRightToLeft = direction === "rtl";
    WebViewUtil.setStyle(webView, true, book.key, isPaginated);
    useReaderStore.getState().setCurrentChapterList(chapterList);
    // The engine is still searching the text for chapters.
    if (book.format === "TXT" && chapterList[0]?.label !== "Chapter 0") {
      // Answered by "refresh-content", which replaces the chapter list. An empty list gets here
      // too, as its first label is undefined.
      session.later(1_500, () => WebViewUtil.refreshContent(webView));
    }
  },

  "refresh-content": ({ chapterList }) => useReaderStore.getState().setCurrentChapterList(chapterList),

  "style-loaded": async (_, { webView }) => {
    const main = setting("fontFamily");
    const second = setting("subFontFamily");
    // Sent even when the address is empty, because the engine's reply to it brings on
    // "font-loaded" and with it the position.
    WebViewUtil.displayFontUrl(webView, main, await fontAddress(main));
    if (second && second !== main) WebViewUtil.displaySubFontUrl(webView, second, await fontAddress(second));
  },

  "font-loaded": (_, session) => {
    const { book, webView, isPaginated, screen } = session;
    const { jumpPosition, setJumpPosition, visit } = useReaderStore.getState();
    // A requested jump wins over the current place, and startPosition serves when there is
    // neither.
    const position = jumpPosition ?? currentLocation(book.key) ?? startPosition;
    const isSynced = isOn("isEnableKoReaderSync");
    if (isSynced && position.xpath) WebViewUtil.goToXpath(webView, String(position.xpath));
    else WebViewUtil.goToPosition(webView, position);
    // A paginated book gets its animation here and its tap zones with "content-loaded"; any other
    // gets its tap zones here and its animation from settle.
    if (isPaginated) WebViewUtil.addPageAnimation(webView, pageColor(session));
    else WebViewUtil.addTouchEvent(webView, getTapZones());
    // The way back leads to the saved place, which has to be read before "content-loaded" saves
    // the new one.
    if (jumpPosition) beginVisit(savedLocation(book.key) ?? startPosition);
    // The book is opened anew before the note has shown, and at the saved place.
    else if (visit && !visit.place) dropWayBack(book.key);
    // Taken back only now, since openWhenReady and the choice above both read it. Left in place,
    // it would repeat the jump at the next restart.
    setJumpPosition(null);
    screen.setState({ isLoaded: true, failure: null });
    useReaderStore.getState().setWebviewRef(webView);
  },

  "content-loaded": async ({ bookLocation, progress, sideRoom = 0, headRoom = 20, textStyle }, session) => {
    const { book, webView, isPaginated, isRawPDF, isAutoReading, screen } = session;
    const { isAudioPlaying } = useReaderStore.getState();
    // Without a location this is NaN, which equals no note's chapterIndex, so no note is matched
    // by its chapter.
    const chapter = Number.parseInt(String(bookLocation?.chapterDocIndex), 10);
    session.show();
    // The engine will not report the chapter again when the app is back in front.
    if (isAudioPlaying && useManagerStore.getState().appState !== "active")
      return showNotes(session, chapter);
    // Saves the place before anything else can fail.
    if (!isRawPDF) {
      updatePosition(book.key, bookLocation);
      if (progress) screen.setState({ progress, sideRoom, headRoom });
      if (textStyle) useReaderStore.setState({ textStyle });
    }
    if (isAutoReading) {
      WebViewUtil.autoScroll(webView, "yes");
      WebViewUtil.autoScrollPDF(webView, "yes");
    }
    if (isPaginated) WebViewUtil.addTouchEvent(webView, getTapZones());
    else findMovedBookmarks(session);
    if (isAudioPlaying) WebViewUtil.visibleText(webView);
    if (isAudioPlaying && !isRawPDF) WebViewUtil.audioText(webView);
    if (isAudioPlaying && !isRawPDF) WebViewUtil.getRestAudioText(webView, session.isConvertedScan);
    session.drawnTurn?.prepare(600);
    session.later(500, () => settle(session));
    await showNotes(session, chapter);
  },
};

async function openWhenReady(session: ReadingSession): Promise<void> {
  const { book, webView, isScriptLoaded, isPdfReady } = session;
  // The two ready messages may come in either order. For a format that needs both, the first one
  // returns here and the second opens the book.
  if (!isScriptLoaded || (separatelyLoadedFormats.includes(book.format) && !isPdfReady)) return;
  // Used up at once, so that a late "pdf-js-ready" does not open the book a second time.
  session.isScriptLoaded = false;
  // Lets this run notice after its waits that a newer opening has begun; it then neither hands
  // over the book nor reports a failure.
  const isLatest = session.beginOpening();
  const reader = useReaderStore.getState();
  reader.fetchTextColor();
  reader.fetchBackgroundColor();
  try {
    // All three run at the same time. The third gives no value here, but it has to end before the
    // user's state is read below. A failed page count or user request is caught in its own
    // function and does not stop the book.
    const [url, pdfPageCount] = await Promise.all([
      session.bookUrl,
      scannedPages(session),
      refreshUser(book),
    ]);
    if (!isLatest()) return;
    // Read after the waits, so that a jump requested meanwhile still counts.
    const bookLocation = useReaderStore.getState().jumpPosition ?? currentLocation(book.key) ?? {};
    const { isAuthed } = useManagerStore.getState();
    const options = getOpenOptions(book, {
      reading: session.reading,
      isAuthed,
      backgroundColor: pageColor(session),
      bookLocation,
      pdfPageCount,
    });
    WebViewUtil.initBook(webView, url, options);
  } catch (error) {
    console.error("The book could not be handed to the reader", error);
    if (isLatest()) session.fail(engineErrorTexts.notFound);
  }
}

/** For a scanned PDF that is converted to text; 0 for all other books, and after a failure. */
async function scannedPages({ book, isConvertedScan }: ReadingSession): Promise<number> {
  if (!isConvertedScan) return 0;
  return pdfPages.count(bookPath(book), getPdfPassword(book)).catch((error) => {
    console.error("Error getting PDF page count:", error);
    return 0;
  });
}

/** The user's plan decides which services a converted PDF can use. */
async function refreshUser(book: Book): Promise<void> {
  const { isAuthed, fetchUserInfo } = useManagerStore.getState();
  // A failure is only logged, and the book opens with the user data at hand.
  if (isAuthed && isConverted(book)) await fetchUserInfo().catch(console.warn);
}

async function fontAddress(name: string): Promise<string> {
  if (!name) return "";
  const { customFonts, serverUrl } = useManagerStore.getState();
  // A font without a type on record is taken for a ttf file, so the name Serif becomes Serif.ttf.
  const type = customFonts[name]?.type || "ttf";
  try {
    // Awaited here, as a bare return would let a rejection pass by the catch below.
    return await FontUtil.getLocalFontUrl(serverUrl, `${name}.${type}`);
  } catch (error) {
    // The book opens in a default font.
    console.error("The font could not be handed to the reader", error);
    return "";
  }
}

/**
 * Draws the chapter's highlights, and those that may have moved here from another chapter. With two fixed pages side by
 * side, those of both.
 */
async function showNotes({ book, webView, isPaginated, reading }: ReadingSession, chapter: number) {
  const notes = await DatabaseService.getRecordsByBookKey(book.key, "notes");
  const shown = notes.filter((note) => note.notes !== "annotation");
  // In double mode chapter 4 gives 4 and 5, otherwise 4 alone.
  const chapters = isPaginated && reading.mode === "double" ? [chapter, chapter + 1] : [chapter];
  for (const index of chapters) {
    WebViewUtil.renderHighlighters(
      webView,
      shown.filter((note) => note.chapterIndex === index || (!isPaginated && hasNoStablePosition(note))),
    );
  }
}

/**
 * Runs half a second after "content-loaded", but not when that ended early because audio plays
 * while the app is not in front.
 */
function settle(session: ReadingSession): void {
  const { book, webView, isPaginated } = session;
  if (!isPaginated) WebViewUtil.addPageAnimation(webView, pageColor(session));
  WebViewUtil.goToTtsLocation(webView, listeningPlace(book.key), book.key);
}

/**
 * An empty background colour falls back to the session's theme colour. openWhenReady fetches the
 * colours before it builds the options, which use this.
 */
const pageColor = ({ themeColor }: ReadingSession) => useReaderStore.getState().backgroundColor || themeColor;
