// The state of one book on the reader screen: its web view, how far it has been opened, and what the screen shows
// around it. It ends when the book is left.

import { type BookLocation, type EngineMessage, engineErrorTexts, type Progress } from "@engine/protocol";
import { createRef, type RefObject } from "react";
import { createStore } from "zustand";
import type { WebViewHandle } from "@/device/pages/webView";
import { languageOfTag } from "@/kit/languages/languageCodes";
import { isPaginatedBook, isReadingRawPDF } from "@/kit/library/bookKind";
import type { Book } from "@/kit/records/records";
import type { TextKey } from "@/locales/textKey";
import { bookPath } from "@/services/library/libraryFolders";
import { stageFile } from "@/services/localServer/stageFile";
import { useManagerStore } from "@/stores/managerStore";
import { BookTranslation } from "../aids/bookTranslation";
import { WordMeanings } from "../aids/wordMeanings";
import type { ReplyMessage } from "../bridge/webViewUtil";
import type { DrawnTurn } from "../turning/drawnTurn";
import { isConvertedScan } from "./openOptions";
import { getReadingMode, type ReadingMode } from "./readingMode";

/** After this time without a visible page, opening the book has failed. */
const PATIENCE = 60_000;

/** Shown when the engine's page or script cannot be loaded. */
export const engineUnavailable = "The reader could not be started";

export type ReaderMessage = EngineMessage | ReplyMessage;

type MessageOf<Event, Message = ReaderMessage> = Message extends { event: infer Name }
  ? Event extends Name
    ? Message
    : never
  : never;

/** Handlers for the engine's messages, by event. */
export type MessageHandlers = {
  [Event in ReaderMessage["event"]]?: (
    message: MessageOf<Event>,
    session: ReadingSession,
  ) => void | Promise<void>;
};

interface ScreenState {
  /** The book is open in the engine, and panels can send commands. */
  isLoaded: boolean;
  /** A page of the book is visible. Stays true while the book is opened anew in the same web page. */
  isPageVisible: boolean;
  /** How often the book was opened: each time the engine and the screen read the settings again. */
  openings: number;
  /** Why the book could not be opened. */
  failure: TextKey | null;
  /** Within the chapter; missing if the engine has not reported it. */
  progress: Progress | undefined;
  /** The space beside the text column, in addition to the page margin. */
  sideRoom: number;
  /** The height of the page's header and footer. */
  headRoom: number;
  /** The vertical extent of the current search hit on the page, while the search sheet is open. */
  hit: { top: number; bottom: number } | null;
  /** Null until the engine has sent it. */
  chapterText: string | null;
  footnote: string;
  imageFile: string;
  imageSource: string;
  chapterImageList: readonly string[];
}

export interface ShownPage {
  location: BookLocation;
  /** The page number within the chapter. */
  number: number | undefined;
  /** The character offsets of its text in the document. */
  range: { start: number; end: number } | undefined;
}

export class ReadingSession {
  readonly webView: RefObject<WebViewHandle | null> = createRef();
  readonly screen = createStore<ScreenState>(() => ({
    isLoaded: false,
    isPageVisible: false,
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
  readonly #ending = new AbortController();
  /** Aborts when the book is left, and with it all that is asked for it. */
  readonly left = this.#ending.signal;
  readonly translation: BookTranslation;
  readonly meanings = new WordMeanings(this.left);
  readonly isPaginated: boolean;
  readonly isRawPDF: boolean;
  readonly isConvertedScan: boolean;
  /** The next page is on the left. */
  isRightToLeft = false;
  /** The number of documents in the spine, or of fixed pages. */
  documentCount = 0;
  /** How far the latest opening has got: the book is parsed, then its first page is visible. */
  stage: "loading" | "parsed" | "shown" = "loading";
  page: ShownPage | null = null;
  /**
   * Character offsets in the current chapter, by bookmark key, of bookmarks from when the book was split into other
   * chapters.
   */
  movedBookmarks: Readonly<Record<string, number>> = {};
  /** Null unless the app animates the page turns itself. */
  drawnTurn: DrawnTurn | null = null;
  /** Called when the engine has processed all previous commands. */
  onEngineIdle: (() => void) | null = null;
  // The screen keeps these two up to date.
  /** The window is in landscape. */
  isWide = false;
  /** The background of pages without a colour of their own. */
  themeColor = "";
  isScriptLoaded = false;
  isPdfReady = false;
  #staged: Promise<string> | null = null;
  #waiting: (() => void) | null = null;
  readonly #timers = new Set<ReturnType<typeof setTimeout>>();

  constructor(
    readonly book: Book,
    /** Auto scrolling is on. */
    readonly isAutoReading: boolean,
  ) {
    this.translation = new BookTranslation(this.left, languageOfTag(book.language));
    this.isPaginated = isPaginatedBook(book);
    this.isRawPDF = isReadingRawPDF(book);
    this.isConvertedScan = isConvertedScan(book);
  }

  /** The book was left. Answers that arrive now must not change anything: the next book may be open. */
  get isClosed(): boolean {
    return this.left.aborted;
  }

  /** By the current settings. */
  get reading(): ReadingMode {
    const { isPaginated, isAutoReading, isWide } = this;
    return getReadingMode({
      isPaginated,
      isAutoReading,
      isWide,
      isEink: useManagerStore.getState().isEinkMode,
    });
  }

  /** Starts opening the book. The returned function tells whether this is still the latest attempt. */
  beginOpening(): () => boolean {
    const own = this.screen.getState().openings + 1;
    const isLatest = () => !this.isClosed && own === this.screen.getState().openings;
    this.stage = "loading";
    this.screen.setState({ openings: own });
    this.later(PATIENCE, () => isLatest() && this.stage !== "shown" && this.fail(engineErrorTexts.timeout));
    return isLatest;
  }

  /** A page is visible, possibly after the timeout. */
  show(): void {
    this.stage = "shown";
    this.screen.setState({ isPageVisible: true, failure: null });
    const act = this.#waiting;
    this.#waiting = null;
    act?.();
  }

  /**
   * Calls `act` now or, if the book is just being opened anew, when its page is visible. Only the latest call counts.
   */
  whenShown(act: () => void): void {
    if (this.stage === "shown") act();
    else this.#waiting = act;
  }

  fail(reason: TextKey): void {
    if (!this.isClosed) this.screen.setState({ failure: reason });
  }

  /** A new page is loading: forgets the state of the previous one. */
  startPage(): void {
    this.#clearTimers();
    this.beginOpening();
    this.screen.setState({ isPageVisible: false });
    this.isScriptLoaded = false;
    this.isPdfReady = false;
    // Copies the file while the page loads.
    this.#staged = this.#stageBook();
    this.#staged.catch(() => {});
  }

  /** The address from which the engine loads the book's file. Rejects if the file is missing. */
  get bookUrl(): Promise<string> {
    return this.#staged ?? this.#stageBook();
  }

  async #stageBook(): Promise<string> {
    const { key, md5, size, format } = this.book;
    // Without an MD5 the copy is named after the key, so that two such books do not share one.
    const name = `${md5 || key}.${format.toLowerCase()}`;
    const staged = await stageFile(
      { path: bookPath(this.book), size, name },
      useManagerStore.getState().serverUrl,
    );
    return staged.url;
  }

  /** A timeout that is cleared when the page is reloaded or the book is left. */
  later(delay: number, action: () => void): void {
    const timer = setTimeout(() => {
      this.#timers.delete(timer);
      action();
    }, delay);
    this.#timers.add(timer);
  }

  close(): void {
    this.#ending.abort();
    this.#clearTimers();
  }

  #clearTimers(): void {
    for (const timer of this.#timers) clearTimeout(timer);
    this.#timers.clear();
  }
}
