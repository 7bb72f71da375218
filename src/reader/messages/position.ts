// The reading position. Every position that the engine reports is saved at once, in case the app is killed.

import type { BookLocation, LocationLike } from "@engine/protocol";
import type { Book, Bookmark } from "@/kit/records/records";
import { ConfigService } from "@/kit/settings/configService";
import { useBookmarkStore } from "@/stores/bookmarkStore";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { WebViewUtil } from "../bridge/webViewUtil";
import { forgetListeningPlace } from "../session/listeningPlace";
import type { MessageHandlers, ReadingSession, ShownPage } from "../session/readingSession";
import { dropWayBack, keepWayBack } from "../session/wayBack";

export const startPosition: LocationLike = {
  text: "",
  chapterTitle: "",
  page: "",
  chapterHref: "",
  cfi: "",
  chapterDocIndex: 0,
  count: 0,
  percentage: "0",
  isFirst: true,
};

export const positionMessages: MessageHandlers = {
  "page-changed": ({ bookLocation, progress, pageRange }, session) => {
    const { book, webView, isPaginated, screen } = session;
    const reader = useReaderStore.getState();
    session.show();
    if (reader.isAudioPlaying && useManagerStore.getState().appState !== "active") return;
    moveTo(book.key, bookLocation);
    screen.setState({ progress });
    if (reader.isAudioPlaying) {
      WebViewUtil.visibleText(webView);
      if (isPaginated) {
        WebViewUtil.audioText(webView);
        WebViewUtil.getRestAudioText(webView, session.isConvertedScan);
      }
    }
    session.page = { location: bookLocation, number: progress?.currentPage, range: pageRange };
    session.drawnTurn?.prepare(240);
    showBookmark(session);
    if (!useReaderStore.getState().isShowBookmark) reader.setReaderHeaderTitle("");
  },

  "moved-bookmarks": ({ offsets }, session) => {
    session.movedBookmarks = offsets;
    showBookmark(session);
  },

  "scroll-text": ({ bookLocation, progress }, { book, screen }) => {
    moveTo(book.key, bookLocation);
    if (progress) screen.setState({ progress });
  },
};

export function savedLocation(bookKey: string): LocationLike | null {
  return ConfigService.getObjectConfig<LocationLike | null>(bookKey, "recordLocation", null);
}

/** The place on the screen. It isn't the saved one while the reader only looks at a note. */
export function currentLocation(bookKey: string): LocationLike | null {
  return useReaderStore.getState().visit?.place ?? savedLocation(bookKey);
}

/**
 * Opening a book without moving keeps the old timestamp, also if there is none yet. Otherwise this position would
 * overwrite a newer one from another device.
 */
export function saveLocation(bookKey: string, location: BookLocation | undefined): void {
  if (!location) return;
  const before = savedLocation(bookKey);
  const hasStayed = isUnmoved(before, location);
  // Whoever has not moved since a sync has brought another place only gets a new layout.
  if (!hasStayed && isUnmoved(useReaderStore.getState().ownPlace, location)) return;
  const place = hasStayed ? { ...location, timestamp: before?.timestamp } : location;
  ConfigService.setObjectConfig(bookKey, place, "recordLocation", !hasStayed);
  useReaderStore.setState({ ownPlace: place });
}

const isUnmoved = (before: LocationLike | null, location: BookLocation): boolean =>
  before ? isSamePlace(before, location) : isStart(location);

/** Where an unread book opens. One that fits on a single page has been read then. */
const isStart = ({ chapterDocIndex, count, pagePart, percentage }: BookLocation): boolean =>
  chapterDocIndex === "0" && Number(count) === 0 && !pagePart && percentage !== "1";

/** If another device has synced an `xpath`, the other fields may be older. */
function isSamePlace(before: LocationLike, location: BookLocation): boolean {
  // With a smaller font the same position can become the last page: that is progress.
  if (location.percentage === "1" && String(before.percentage) !== "1") return false;
  if (before.xpath) return before.xpath === location.xpath;
  const fields = ["chapterDocIndex", "count", "cfi", "pagePart"] as const;
  return fields.every((field) => String(before[field] ?? "") === (location[field] ?? ""));
}

/**
 * To be called before the open book gets a new reader screen, which begins at the saved place. A look at a note becomes a
 * jump within the book.
 */
export function keepCurrentLocation(bookKey: string): void {
  const { visit } = useReaderStore.getState();
  if (!visit?.place) return;
  forgetListeningPlace(bookKey);
  keepWayBack(bookKey, savedLocation(bookKey) ?? startPosition);
  saveLocation(bookKey, visit.place);
}

/** To be called when the book can be heard: listening to a note's page is reading, not only a look at it. */
export function endVisit(bookKey: string): void {
  const { visit } = useReaderStore.getState();
  if (!visit?.place) return;
  forgetListeningPlace(bookKey);
  dropWayBack(bookKey);
  saveLocation(bookKey, visit.place);
}

/** Saves the place, unless the reader only looks at a note there, and shows it in the bars. */
export function updatePosition(bookKey: string, location: BookLocation | undefined): void {
  if (!location) return;
  if (!useReaderStore.getState().visit) saveLocation(bookKey, location);
  const chapter = Number.parseInt(String(location.chapterDocIndex), 10);
  useReaderStore.setState({
    ...(chapter >= 0 && { currentChapterDocIndex: chapter }),
    percentage: Math.round((Number(location.percentage) || 0) * 10_000) / 100,
    currentChapter: location.chapterTitle,
  });
}

/**
 * The first page change after a jump is the jump itself. With the next one the user has moved on, and the way back
 * disappears.
 */
function moveTo(bookKey: string, location: BookLocation): void {
  const { isJumping, visit } = useReaderStore.getState();
  const before = currentLocation(bookKey);
  // A new layout reports the same place again.
  const hasMoved = !before || !isSamePlace(before, location);
  if (visit && (isJumping || !hasMoved)) {
    useReaderStore.setState({ isJumping: false, visit: { ...visit, place: location } });
  } else if (isJumping) {
    useReaderStore.setState({ isJumping: false });
  } else if (hasMoved) {
    if (visit) forgetListeningPlace(bookKey);
    dropWayBack(bookKey);
  }
  updatePosition(bookKey, location);
}

/** Shows the ribbon if the current page has a bookmark. */
export function showBookmark({ book, page, movedBookmarks }: ReadingSession): void {
  if (!page) return;
  const isHere = (mark: Bookmark) =>
    mark.key in movedBookmarks ? isWithin(page, movedBookmarks[mark.key]) : isOnPage(mark, page);
  const currentBookmark = bookmarksOf(book).find(isHere) ?? null;
  useReaderStore.setState({ currentBookmark, isShowBookmark: currentBookmark !== null });
}

const bookmarksOf = ({ key }: Book) =>
  useBookmarkStore.getState().bookmarks.filter(({ bookKey }) => bookKey === key);

/** Books without stable positions may be split into other chapters now than when the bookmark was set. */
export function findMovedBookmarks(session: ReadingSession): void {
  const { book, webView } = session;
  session.movedBookmarks = {};
  const places = bookmarksOf(book).filter(hasNoStablePosition);
  if (!places.length) return;
  WebViewUtil.findMovedBookmarks(webView, Object.fromEntries(places.map(({ key, cfi }) => [key, cfi])));
}

export const hasNoStablePosition = ({ cfi }: { cfi: string }) => readLocation(cfi).cfi === "";

const isWithin = ({ range }: ShownPage, offset = Number.NaN) =>
  !!range && offset >= range.start && offset < range.end;

/** Page breaks depend on the font size, so a bookmark matches the page whose text contains its position. */
function isOnPage(bookmark: Bookmark, page: ShownPage): boolean {
  const { location } = page;
  const marked = readLocation(bookmark.cfi);
  if (marked.chapterDocIndex !== location.chapterDocIndex || marked.page !== location.page) return false;
  if (marked.count === location.count) return true;
  return isWithin(page, typeof marked.count === "string" && marked.count ? Number(marked.count) : undefined);
}

/** Parses the position of a note, a bookmark or a search hit; empty if it is invalid. */
export function readLocation(text: string): LocationLike {
  try {
    return JSON.parse(text) ?? {};
  } catch {
    return {};
  }
}
