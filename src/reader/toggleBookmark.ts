// Adds a bookmark to the current page, or removes the one that it has.

import type { LocationLike } from "@engine/protocol";
import { isPaginatedBook } from "@/kit/library/bookKind";
import { type Book, Bookmark } from "@/kit/records/records";
import { formatTextAsPlainText } from "@/kit/text/textConversion";
import { createQueue } from "@/kit/util/serialQueue";
import { currentReader } from "@/services/library/currentReader";
import { DatabaseService } from "@/services/records/databaseService";
import { useBookmarkStore } from "@/stores/bookmarkStore";
import { useReaderStore } from "@/stores/readerStore";
import { currentLocation } from "./messages/position";

/** One at a time: a quick second tap must find the bookmark that the first one has added. */
const inTurn = createQueue();

export function toggleBookmark(book: Book): Promise<void> {
  // Read at the tap and not when the queue gets to it, because the book may be left in between.
  const reader = currentReader();
  // Once the book is left, the store describes another one.
  const isOpen = () => currentReader() === reader;
  return inTurn(async () => {
    if (isOpen()) await toggle(book, isOpen);
  });
}

async function toggle(book: Book, isOpen: () => boolean): Promise<void> {
  // Read inside the queue, so it already contains what the previous toggle has set.
  const { isShowBookmark, currentBookmark } = useReaderStore.getState();
  if (isShowBookmark && currentBookmark) {
    // The stores change only if the database reports success. Otherwise the page keeps its
    // bookmark and the header its title.
    if (await DatabaseService.deleteRecord(currentBookmark.key, "bookmarks")) await show(null, isOpen);
    return;
  }
  const bookmark = bookmarkAt(book, currentLocation(book.key) ?? {});
  if (await DatabaseService.saveRecord(bookmark, "bookmarks")) await show(bookmark, isOpen);
}

async function show(currentBookmark: Bookmark | null, isOpen: () => boolean): Promise<void> {
  // The list is fetched even if the book has been left, since the stored records have changed.
  // Only the state of the reader depends on `isOpen`, which is asked again because time has
  // passed.
  await useBookmarkStore.getState().fetchBookmarks();
  if (!isOpen()) return;
  useReaderStore.setState({
    currentBookmark,
    isShowBookmark: currentBookmark !== null,
    readerHeaderTitle: currentBookmark ? "Bookmark added" : "Bookmark deleted",
  });
}

function bookmarkAt(book: Book, location: LocationLike): Bookmark {
  // The index counts from 0: "4" is labelled "p. 5". A missing or unreadable index becomes 0, thus
  // "p. 1".
  const page = Number.parseInt(String(location.chapterDocIndex), 10) || 0;
  // The label of other books is the first of these that is not empty.
  const words = String(location.text || location.chapterTitle || location.chapterDocIndex || "");
  return new Bookmark(
    book.key,
    JSON.stringify(location),
    isPaginatedBook(book) ? `p. ${page + 1}` : formatTextAsPlainText(words),
    String(location.percentage || "0"),
    String(location.chapterTitle || ""),
  );
}
