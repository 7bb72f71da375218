// The place in the two readers that show a file's pages without the engine: large PDF files, and comics.

import type { ChapterItem } from "@engine/protocol";
import { currentReader } from "@/services/library/currentReader";
import { useBookmarkStore } from "@/stores/bookmarkStore";
import { type PageTarget, useReaderStore } from "@/stores/readerStore";
import { readLocation, savedLocation, saveLocation } from "../messages/position";
import type { ChapterRow } from "../panels/contents/chapters";

export const pageChapter = (
  index: number,
  label = ` ${index + 1}`,
  subitems: ChapterItem[] = [],
): ChapterItem => ({
  label,
  index,
  href: `title${index}`,
  subitems,
});

/** Where to open: at a note that leads here, else at the saved place. */
export function startPlace(bookKey: string): { index: number; pagePart: string } {
  const location = useReaderStore.getState().jumpPosition ?? savedLocation(bookKey);
  return {
    index: Math.max(0, Number.parseInt(String(location?.chapterDocIndex), 10) || 0),
    pagePart: String(location?.pagePart ?? ""),
  };
}

/** Saves a page as the place, and shows it in the bars. One that no chapter holds is saved without. */
export function recordPage(
  bookKey: string,
  index: number,
  count: number,
  chapter: ChapterRow | undefined,
  pagePart = "",
): void {
  const location = {
    bookKey,
    text: String(index + 1),
    chapterTitle: chapter?.label ?? "",
    chapterDocIndex: String(index),
    chapterHref: chapter?.href ?? "",
    count: "0",
    percentage: String((index + 1) / count),
    cfi: "",
    page: "",
    ...(pagePart && { pagePart }),
  };
  saveLocation(bookKey, location);
  useReaderStore.setState({
    pageCount: count,
    currentChapterDocIndex: index,
    currentChapter: location.chapterTitle,
    percentage: Math.round(((index + 1) / count) * 100),
    jumpPosition: null,
    readerHeaderTitle: "",
  });
  showPageBookmark(bookKey);
}

/** Lights the marker when the page on show has a bookmark. */
export function showPageBookmark(bookKey: string): void {
  const page = String(useReaderStore.getState().currentChapterDocIndex);
  const { bookmarks } = useBookmarkStore.getState();
  const currentBookmark =
    bookmarks.find((mark) => mark.bookKey === bookKey && readLocation(mark.cfi).chapterDocIndex === page) ??
    null;
  useReaderStore.setState({ currentBookmark, isShowBookmark: currentBookmark !== null });
}

/**
 * The panels move these readers by setting the store's page, and what to show of it. Answers the way to stop listening.
 */
export function followJumps(jump: (index: number, target: PageTarget | null) => void): () => void {
  return useReaderStore.subscribe(({ currentChapterDocIndex: index, pageTarget }, before) => {
    const target = pageTarget === before.pageTarget ? null : pageTarget;
    // Leaving the book empties the store, which is no jump to the first page.
    if ((target || index !== before.currentChapterDocIndex) && currentReader()) jump(index, target);
  });
}
