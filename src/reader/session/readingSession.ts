// One book on the reader screen, from the first page load to the last message: the web view that shows it, how far it
// has been opened, and what the screen draws around it.

import { type BookLocation, type EngineMessage, engineErrorTexts, type Progress } from "@engine/protocol";
import { createRef, type RefObject } from "react";
import { createStore } from "zustand";
import type { WebViewHandle } from "@/device/pages/webView";
import { isPaginatedBook, isReadingRawPDF } from "@/kit/library/bookKind";
import type { Book } from "@/kit/records/records";
import { bookPath } from "@/services/library/libraryFolders";
import { stageFile } from "@/services/localServer/stageFile";
import { useManagerStore } from "@/stores/managerStore";
import { BookTranslation } from "../aids/bookTranslation";
import { WordMeanings } from "../aids/wordMeanings";
import type { ReplyMessage } from "../bridge/webViewUtil";
import type { DrawnTurn } from "../turning/drawnTurn";
import { isConvertedScan } from "./openOptions";
import { getReadingMode, type ReadingMode } from "./readingMode";

/** A book that has not come on show by then will not come by itself. */
const PATIENCE = 60_000;

/** Said when the engine's page or script cannot be had. */
export const noReader = "The reader could not be started";

export type ReaderMessage = EngineMessage | ReplyMessage;

type MessageOf<Event, Message = ReaderMessage> = Message extends { event: infer Name }
  ? Event extends Name
    ? Message
    : never
  : never;

/** What the reader screen does about the messages that it knows. */
export type MessageHandlers = {
  [Event in ReaderMessage["event"]]?: (
    message: MessageOf<Event>,
    session: ReadingSession,
  ) => void | Promise<void>;
};

interface ScreenState {
  /** The book stands in the page; panels may send commands. */
  isLoaded: boolean;
  /** A page of the book stands on the screen. It stays while the book opens anew, but not when its frame does. */
  isSeen: boolean;
  /** Counts the openings: each one takes up the settings of its moment, and so does the screen. */
  openings: number;
  /** Why the book could not be opened, as a translation key. */
  failure: string | null;
  /** Of the chapter; absent when the engine did not tell it. */
  progress: Progress | undefined;
  /** Beside the text column, beyond the page's margin. */
  sideRoom: number;
  /** Above the first line, and as much below the last: the app's own lines stand in the middle of it. */
  headRoom: number;
  /** Of the search, while its sheet is open: its upper and lower edge on the page. */
  hit: { top: number; bottom: number } | null;
  /** Null until the engine has brought it. */
  chapterText: string | null;
  footnote: string;
  imageFile: string;
  imageSource: string;
  chapterImageList: readonly string[];
}

export interface ShownPage {
  location: BookLocation;
  /** In its chapter. */
  number: number | undefined;
  /** Its text, as offsets in the document. */
  range: { start: number; end: number } | undefined;
}

export class ReadingSession {
  readonly webView: RefObject<WebViewHandle | null> = createRef();
  readonly screen = createStore<ScreenState>(() => ({
    isLoaded: false,
    isSeen: false,
    openings: 0,
    failure: null,
    progress: { currentPage: 0, totalPage: 0 },
    sideRoom: 0,
    headRoom: 20,
    hit: null,
    chapterText: null,
    footnote: "",
    imageFile: "",
    imageSource: "",
    chapterImageList: [],
  }));
  readonly translation = new BookTranslation();
  readonly meanings = new WordMeanings();
  readonly isPaginated: boolean;
  readonly isRawPDF: boolean;
  readonly isConvertedScan: boolean;
  /** The next page lies to the left. */
  isRightToLeft = false;
  /** Of documents, or of fixed pages. */
  documentCount = 0;
  /** How far the latest opening has come: the book is parsed, then its first page shows. */
  stage: "loading" | "parsed" | "shown" = "loading";
  page: ShownPage | null = null;
  /** Where bookmarks lie in the chapter on show that were set when the book had other chapters, by their keys. */
  movedBookmarks: Readonly<Record<string, number>> = {};
  /** While the app draws the turns. */
  drawnTurn: DrawnTurn | null = null;
  /** Waits for the engine to have done all that it was asked. */
  onEngineIdle: (() => void) | null = null;
  // These two follow the screen.
  /** The window is wider than high. */
  isWide = false;
  /** What lies behind a page without a colour of its own. */
  themeColor = "";
  isScriptLoaded = false;
  isPdfReady = false;
  #staged: Promise<string> | null = null;
  /** The book was left. What arrives now must change nothing: the screen may show the next book. */
  isClosed = false;
  #waiting: (() => void) | null = null;
  readonly #timers = new Set<ReturnType<typeof setTimeout>>();

  constructor(
    readonly book: Book,
    /** The book scrolls by itself. */
    readonly isAutoReading: boolean,
  ) {
    this.isPaginated = isPaginatedBook(book);
    this.isRawPDF = isReadingRawPDF(book);
    this.isConvertedScan = isConvertedScan(book);
  }

  /** As the settings have it now. */
  get reading(): ReadingMode {
    const { isPaginated, isAutoReading, isWide } = this;
    return getReadingMode({
      isPaginated,
      isAutoReading,
      isWide,
      isEink: useManagerStore.getState().isEinkMode,
    });
  }

  /** Begins an opening and answers whether it is still the latest one: others may follow while files are copied. */
  beginOpening(): () => boolean {
    const own = this.screen.getState().openings + 1;
    const isLatest = () => !this.isClosed && own === this.screen.getState().openings;
    this.stage = "loading";
    this.screen.setState({ openings: own });
    this.later(PATIENCE, () => isLatest() && this.stage !== "shown" && this.fail(engineErrorTexts.timeout));
    return isLatest;
  }

  /** The book is on show, late or not. */
  show(): void {
    this.stage = "shown";
    this.screen.setState({ isSeen: true, failure: null });
    const act = this.#waiting;
    this.#waiting = null;
    act?.();
  }

  /** Now or, while the book on the screen opens anew, as soon as it can move. The latest wish counts. */
  whenShown(act: () => void): void {
    if (this.stage === "shown") act();
    else this.#waiting = act;
  }

  fail(reason: string): void {
    if (!this.isClosed) this.screen.setState({ failure: reason });
  }

  /** The page loads: nothing of the one before counts any more. */
  startPage(): void {
    this.#clearTimers();
    this.beginOpening();
    this.screen.setState({ isSeen: false });
    this.isScriptLoaded = false;
    this.isPdfReady = false;
    // The copy is there by the time that the page is.
    this.#staged = this.#stageBook();
    this.#staged.catch(() => {});
  }

  /** The address of the book's file for the engine. Rejects when the library has no such file. */
  get bookUrl(): Promise<string> {
    return this.#staged ?? this.#stageBook();
  }

  async #stageBook(): Promise<string> {
    const { key, md5, size, format } = this.book;
    // Without an MD5 the key names the copy: two such books are not the same.
    const name = `${md5 || key}.${format.toLowerCase()}`;
    const staged = await stageFile(
      { path: bookPath(this.book), size, name },
      useManagerStore.getState().serverUrl,
    );
    return staged.url;
  }

  /** A timer that ends with the page. */
  later(delay: number, action: () => void): void {
    const timer = setTimeout(() => {
      this.#timers.delete(timer);
      action();
    }, delay);
    this.#timers.add(timer);
  }

  close(): void {
    this.isClosed = true;
    this.#clearTimers();
  }

  #clearTimers(): void {
    for (const timer of this.#timers) clearTimeout(timer);
    this.#timers.clear();
  }
}
