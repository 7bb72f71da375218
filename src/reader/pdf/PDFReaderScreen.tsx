// The reader of very large and of scanned PDF files: the system's PDF view, with the readers' controls over it.

import type { ChapterItem, OutlineEntry, PdfViewSettings } from "@engine/protocol";
import { useIsFocused } from "expo-router";
import { useEffect, useReducer, useRef, useState } from "react";
import { StyleSheet } from "react-native";
import { CircleAnimation } from "@/components/base/CircleAnimation";
import { View as ThemedView } from "@/components/base/View";
import { PdfView, type PdfViewHandle } from "@/device/pages/pdfView";
import { getPdfPassword } from "@/kit/library/bookKind";
import type { Book } from "@/kit/records/records";
import { isOn, setting } from "@/kit/settings/setting";
import { i18n, useT } from "@/locales/i18n";
import type { TextKey } from "@/locales/textKey";
import { bookPath } from "@/services/library/libraryFolders";
import { toast } from "@/services/toast";
import { useManagerStore } from "@/stores/managerStore";
import { useReaderStore } from "@/stores/readerStore";
import { LeaveReaderButton, OpeningFailure } from "../OpeningFailure";
import { PagedScreen } from "../paged/PagedScreen";
import { followJumps, pageChapter, recordPage, startPlace } from "../paged/pagePlace";
import { type ChapterRow, flattenChapters } from "../panels/contents/chapters";
import { reopenReader, toggleControls } from "../session/controls";
import { useCurrentBook } from "../session/useCurrentBook";
import { PDFReaderStyleOption } from "./PDFReaderStyleOption";

/**
 * Shows the current book in the system's PDF view and keeps the reader's place, contents and
 * controls in step with it. The view reports that it has loaded, which fills the contents and lets
 * jumps through, then that it is shown, which lifts the loading cover, and after that each change
 * of place, which is recorded. `OpenPdf` keeps the place in a ref that all these callbacks share.
 * Its key is the book's, so another book starts with fresh state.
 */
export function PDFReaderScreen() {
  const book = useCurrentBook();
  // A flag that can only go up. If `reopen` is called while another screen has the focus, the
  // effect below waits until this one has it again.
  const [isOutdated, reopen] = useReducer(() => true, false);
  const isFocused = useIsFocused();
  useEffect(() => {
    if (isOutdated && isFocused) reopenReader("/pdf-reader");
  }, [isOutdated, isFocused]);
  return book && <OpenPdf key={book.key} {...{ book, reopen }} />;
}

/** Separates a page's address from the point that a contents entry leads to. */
const pointMark = "#at=";

/**
 * Lives in a ref, so a change of page causes no render and callbacks read the latest values.
 */
interface Place {
  /**
   * Counts from 0, whereas the view's pages count from 1. The conversions happen where the two
   * meet.
   */
  index: number;
  /** 0 until the file is loaded. */
  count: number;
  chapters: ChapterRow[];
  /** Where keys have sent the view, until it says that it is there: the next key counts from here. */
  wanted?: number;
}

function OpenPdf({ book, reopen }: { book: Book; reopen: () => void }) {
  const t = useT();
  const hasServer = useManagerStore((state) => state.serverUrl !== "");
  // Read once when the book opens. Later changes of these settings reach the view only by opening
  // the reader anew.
  const [settings] = useState(() => viewSettings(book));
  const view = useRef<PdfViewHandle>(null);
  const now = useRef<Place>({ index: settings.page - 1, count: 0, chapters: [] });
  const [isLoaded, setLoaded] = useState(false);
  const [isShown, setShown] = useState(false);
  const [failure, setFailure] = useState<TextKey | null>(null);

  // Jumps are followed only once the file is loaded. What `followJumps` returns is handed to React
  // as the effect's cleanup.
  useEffect(() => {
    if (!isLoaded) return;
    return followJumps((index, target) => {
      // A bare jump to the current page would do nothing useful, but one with a target may lead to
      // another part of that page.
      if (!target && index === now.current.index) return;
      const point = target?.href?.split(pointMark)[1];
      view.current?.goTo({ page: index + 1, pagePart: target?.pagePart, point });
    });
  }, [isLoaded]);

  // Without an outline each page becomes a chapter, so a file of 3 pages gets 3 entries. `count`
  // is filled before `setLoaded` lets jumps in.
  const showContents = (pageCount: number, outline: OutlineEntry[]) => {
    const contents = outline.length
      ? outline.map(chapterOf)
      : Array.from({ length: pageCount }, (_, index) => pageChapter(index));
    now.current = { ...now.current, count: pageCount, chapters: flattenChapters(contents) };
    useReaderStore.getState().setCurrentChapterList(contents);
    setLoaded(true);
  };
  const record = (page: number, pageCount: number, pagePart: string) => {
    now.current.index = page - 1;
    // Reports of other pages on the way leave `wanted` in place; only arrival clears it.
    if (now.current.wanted === page - 1) now.current.wanted = undefined;
    // The index counts from 0 and `page` from 1, so "less than" includes a chapter that begins on
    // this very page. With chapters at 0, 4 and 9, page 5 belongs to the one at 4.
    const chapter = now.current.chapters.findLast(({ index }) => index < page);
    recordPage(book.key, page - 1, pageCount, chapter, pagePart);
  };
  // Until the file is loaded `count` is 0, so every index is refused here.
  const goTo = (index: number) => {
    if (index < 0 || index >= now.current.count) return;
    now.current.wanted = index;
    view.current?.goTo({ page: index + 1 });
  };
  // Two quick presses at index 4 lead to 6: the first sets `wanted` to 5, and the second counts
  // from there even if the view still reports 4.
  const turn = (step: 1 | -1) => goTo((now.current.wanted ?? now.current.index) + step);
  // Once pages are loaded, an error is only a passing message over them. Before that, it takes the
  // place of the loading cover.
  const fail = (reason: TextKey, error: unknown) => {
    console.error("The PDF view failed", error);
    if (now.current.count > 0) toast.error(i18n.t(reason));
    else setFailure(reason);
  };

  return (
    <PagedScreen
      book={book}
      route="/pdf-reader"
      Settings={PDFReaderStyleOption}
      reopen={reopen}
      turn={turn}
      goToEnd={(side) => goTo(side > 0 ? now.current.count - 1 : 0)}
      takeFocus={isLoaded ? () => view.current?.requestFocus() : undefined}
      isRightToLeft={settings.isRtl}
    >
      {hasServer && (
        <PdfView
          ref={view}
          path={bookPath(book)}
          password={getPdfPassword(book)}
          title={book.name}
          settings={settings}
          onLoaded={showContents}
          onShown={() => setShown(true)}
          onPlaceChanged={record}
          onSingleTap={toggleControls}
          onLinkPressed={() => console.info("A link of the PDF was pressed")}
          onError={fail}
        />
      )}
      {!isShown && !failure && (
        <ThemedView style={styles.cover}>
          <CircleAnimation title={t("Book loading, please wait...")} />
          <LeaveReaderButton />
        </ThemedView>
      )}
      {failure && <OpeningFailure book={book} reason={failure} />}
    </PagedScreen>
  );
}

/**
 * The "disable" settings are turned round into "has" flags, and the spacing loses its fraction:
 * 7.8 becomes 7.
 */
function viewSettings(book: Book): PdfViewSettings {
  const { index, pagePart } = startPlace(book.key);
  return {
    page: index + 1,
    pagePart,
    isHorizontal: isOn("isPDFHorizontal"),
    isPaged: isOn("enablePDFPage"),
    // The second is the one that this reader's settings offer.
    isRtl: isOn("enablePDFRTL") || isOn("revertDirection"),
    hasAnnotations: !isOn("disablePDFAnnotation"),
    hasAntialiasing: !isOn("disablePDFAntialiasing"),
    spacing: Math.trunc(setting("pdfPageSpacing")),
  };
}

/**
 * Appends the point to the address, as in "address#at=point", for the jump handler in `OpenPdf` to
 * split off again. Children are converted the same way at every depth.
 */
function chapterOf({ title, pageIndex, point, children }: OutlineEntry): ChapterItem {
  const chapter = pageChapter(pageIndex, title, children.map(chapterOf));
  return point ? { ...chapter, href: chapter.href + pointMark + point } : chapter;
}

const styles = StyleSheet.create({
  cover: { ...StyleSheet.absoluteFill, alignItems: "center", justifyContent: "center" },
});
