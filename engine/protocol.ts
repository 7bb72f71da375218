// What the app and the reader engine say to each other: open options, operations of the page
// object, and messages. Both sides import this module and nothing else of the other, so it holds
// types and a few constants only.

export type YesNo = "yes" | "no";
export type ReaderMode = "single" | "double" | "scroll";
export type TurnAnimation = "sliding" | "mimical" | "overlay" | "none";
/** The engine turns at once, beneath a picture of the page that the app moves. */
export const isDrawnByApp = (animation: TurnAnimation) => animation === "overlay" || animation === "mimical";
export type TapAction = "left" | "center" | "right";

/** A reading position. All values are texts, so that two positions compare without conversion. */
export interface BookLocation {
  /** The words at the place; the label of a bookmark. */
  text: string;
  chapterTitle: string;
  /** Index of the document in the book, from "0"; the page in books of fixed pages. */
  chapterDocIndex: string;
  chapterHref: string;
  /** Offset of the place in the document's own text. */
  count: string;
  /** "0" to "1" through the whole book; exactly "1" on the last page. */
  percentage: string;
  cfi: string;
  page: string;
  /** Position as KOReader writes it; absent where it could not be exact. */
  xpath?: string;
  /** Whole seconds since the epoch at which the reader came here. */
  timestamp?: number;
}

/** What may come in as a position: an own one of any age, or one built by another reader. */
export type LocationLike = Partial<Record<keyof BookLocation, string | number | null>> & {
  isFirst?: boolean;
};

export interface Progress {
  currentPage: number;
  totalPage: number;
}

export interface ChapterItem {
  label: string;
  /** Index of the document that the entry leads to. */
  index: number;
  href: string;
  subitems: ChapterItem[];
}

export interface TapZone {
  /** Cells 1 to 9 of a 3 × 3 grid, row by row. */
  area: number[];
  default: TapAction;
}

export interface TapZones {
  touchControlA: TapAction;
  touchControlB: TapAction;
  touchControlC: TapAction;
  layout?: { A: TapZone; B: TapZone; C: TapZone };
}

export interface TextRule {
  type: "replace" | "delete" | "highlight";
  pattern: string;
  matchType: "plain" | "regex";
  replacement?: string;
  highlightStyle?: string;
  highlightColor?: string;
}

export interface PageCrop {
  top: number;
  bottom: number;
  left: number;
  right: number;
}

/** An entry of a PDF file's outline. */
export interface OutlineEntry {
  title: string;
  pageIndex: number;
  children: OutlineEntry[];
}

/** Everything that the app says when it opens a book. */
export interface BookOpenOptions {
  format: string;
  isFixedLayout: YesNo;
  readerMode: ReaderMode;
  charset: string;
  animation: TurnAnimation;
  convertChinese: "Default" | "Simplified To Traditional" | "Traditional To Simplified";
  revertDirection: YesNo;
  bookLayout: "" | "pavrik" | "heti" | "han" | "typo" | "tufte" | "typebase";
  codeHighlight: string;
  fullTranslationMode?: "no" | "both" | "target";
  isBionic: YesNo;
  isShowTotalPage: YesNo;
  isParagraphMode: YesNo;
  isReadingRuler: YesNo;
  readingRulerLineHeight: number;
  readingRulerBackgroundOpacity: number;
  isSpeedReading: YesNo;
  speedReadingSpeed: number;
  isKeepPDFBackground: YesNo;
  enablePDFSelectionOptimization: YesNo;
  textOrientation: "default" | "horizontal" | "vertical";
  parserRegex: string;
  textRules: TextRule[];
  isIndent: YesNo;
  bookLocation: LocationLike;
  isDarkMode: YesNo;
  password: string;
  platform: string;
  backgroundColor: string;
  isScannedPDF: string;
  isConvertPDF: string;
  paraSpacingValue: string;
  titleSizeValue: string;
  ocrEngine: "external-engine" | "system-ocr";
  pdfPageCount: number;
  pdfCrop?: PageCrop;
  pageGap?: string;
}

/** The fields of a note record that the engine reads. */
export interface NoteRecord {
  key: string;
  chapterIndex: number;
  text: string;
  /** JSON text of the `range` of a "select-text" message, of any age. */
  range: string;
  notes: string;
  /** Style type, hyphen, colour; or an old style number. */
  color: string | number;
  cfi?: string;
}

/** Called with an event-like value whose target carries the note's `data-key`. */
export type NoteClickHandler = (event: { target: HTMLElement }) => void;

export interface SearchHit {
  excerpt: string;
  /** JSON text of a `BookLocation`. */
  cfi: string;
}

export interface SelectionPosition {
  top: number;
  left: number;
  width: number;
  height: number;
  screenWidth: number;
  sectionHeight: number;
  chapterDocIndex: number;
  scale: number;
  offsetTop: number;
  offsetLeft: number;
}

/** One of the `results` that the account server finds for a text: a word that is hard at the user's level. */
export interface WordDefinition {
  /** As it stands in the text. */
  word: string;
  /** Its meaning in a few words, by the app's language codes. */
  meanings: Record<string, string>;
}

/** Paragraphs around the place. */
export interface NearbyTexts {
  /** On the page and the next one. */
  soon: string[];
  /** These, and those of some pages more, to be asked for at one go. */
  texts: string[];
}

/** The record that an import yields; the app stores it as it is. */
export interface BookInfo {
  key: string;
  name: string;
  author: string;
  description: string;
  md5: string;
  cover: string;
  format: string;
  publisher: string;
  size: number;
  page: number;
  path: string;
  charset: string;
  published: string;
  modified: string;
  identifier: string;
  language: string;
  subject: string;
  rights: string;
  isbn: string;
  layout: string;
}

/** The page object `rendition` of the open book. */
export interface Rendition {
  setStyle(css: string): void;
  displayFontBase64(family: string, data: string, format?: string, weight?: string): Promise<void>;
  displayFontUrl(family: string, url: string): Promise<void>;
  addPageAnimation(colour: string): void;

  /** Takes the JSON text of a position. */
  goToPosition(location: string): void;
  goToXpath(xpath: string): void;
  /**
   * Takes positions by names of the app's own. Answers those that no longer hold, since plain text was cut into other
   * chapters: their offsets in the document on show, or -1 where they lie in another.
   */
  findMoved(positions: Record<string, string>): Promise<Record<string, number>>;
  goToChapter(index: number, href: string, label: string): Promise<void>;
  goToChapterDocIndex(index: number): void;
  goToPercentage(fraction: number): Promise<void>;
  next(platform?: string): void;
  prev(platform?: string): void;
  slideTo(direction: "left" | "right"): void;
  nextChapter(): void;
  prevChapter(): void;
  autoScroll(rate: number, flag: YesNo): void;
  autoScrollPDF(flag: YesNo): void;
  record(): void;
  getProgress(): Promise<Progress>;
  refreshContent(): Promise<ChapterItem[]>;

  renderHighlighters(notes: NoteRecord[], onClick: NoteClickHandler): void;
  createOneNote(note: NoteRecord, onClick: NoteClickHandler): Promise<void>;
  removeOneNote(key: string, chapterIndex: number): void;
  clearSelection(): void;
  addTouchEvent(flag: YesNo, zones: TapZones): void;

  doSearch(term: string): Promise<SearchHit[]>;
  highlightSearchNode(term: string, style: string): void;

  visibleText(): Promise<string[]>;
  audioText(): Promise<string[]>;
  /** Index in the last answer of `audioText` of the text that began the page: reading starts there. */
  audioStartIndex(): Promise<number>;
  /** The document that the last answer of `audioText` is the text of. */
  audioChapterDocIndex(): Promise<number>;
  getRestAudioText(count: number): Promise<{ audioText: string[] }[]>;
  highlightAudioNode(sentence: string, style: string): void;
  scrollToText(sentence: string): void;
  /** Of the chapter that the header names; of a long one, what stands around the place. */
  chapterText(): Promise<string>;
  nearbyTexts(): Promise<NearbyTexts>;

  getImageList(chapterDocIndex: number): Promise<string[]>;
  getBatchTransTexts(): Promise<string[]>;
  /** A text whose translation is null failed: it is no longer waited for, and asked for again later. */
  handleBatchTransResult(texts: string[], translations: (string | null)[]): void;
  /** Takes a list of `WordDefinition`, as the server sent it. */
  handleWordDefinitionResult(results: unknown, language: string, uiLanguage: string): void;
}

/** The script's global `Pavrik`. */
export interface PavrikGlobal {
  BookHelper: {
    initMobileBook(url: string, options: BookOpenOptions): void;
    addMobileBook(
      url: string,
      bookName: string,
      extension: string,
      md5: string,
      size: number,
      path: string,
      parserRegex: string,
    ): Promise<void>;
  };
}

/** What the engine posts by itself. Replies to operations are posted by the app's own scripts. */
export type EngineMessage =
  | { event: "user-agent"; userAgent: string }
  | { event: "pdf-js-ready" }
  | {
      event: "book-inited";
      chapterList: ChapterItem[];
      /** Number of documents, or of pages in a book of fixed pages. */
      documentCount: number;
      /** "rtl": the next page lies to the left, for taps, drags and curls alike. */
      direction: "ltr" | "rtl";
    }
  | {
      event: "content-loaded";
      bookLocation: BookLocation;
      progress: Progress;
      /** Room beside the text beyond the page's margin: on a wide window lines are not as long as they could be. */
      sideRoom?: number;
      /** Above the letters of the first line, up to the window's edge. */
      headRoom?: number;
    }
  | {
      event: "page-changed";
      bookLocation: BookLocation;
      progress: Progress;
      /** Text offsets of the page on show: a bookmark whose `count` lies in [start, end) is on it. */
      pageRange: { start: number; end: number };
    }
  | { event: "scroll-text"; bookLocation: BookLocation }
  /**
   * Where the app draws the turns: a finger is so far to the right of where it came down. `velocity`, in pixels a
   * second, comes when it is lifted.
   */
  | { event: "drag"; distance: number; velocity?: number }
  /** Where the app draws the turns: the mouse wheel asks for the next page or the one before. */
  | { event: "wheel-turn"; step: 1 | -1 }
  /** By the `href` of the contents entry; those whose place is not known yet are missing. */
  | { event: "chapter-pages"; pages: Record<string, number> }
  /** The hit that was gone to is marked: how far its upper and lower edge are from the top of the window. */
  | { event: "hit-shown"; top: number; bottom: number }
  | { event: TapAction | "swipe" | "swipe-start" | "scroll-bottom" | "scroll-top" | "selection-change" }
  | {
      event: "select-text";
      selectedText: string;
      sentence: string;
      range: unknown;
      position: SelectionPosition;
      /** The place of the selection itself, for the note that may be made of it. */
      bookLocation: BookLocation;
    }
  | { event: "select-text-after-touch"; selectedText: string }
  | {
      event: "link-clicked";
      external?: boolean;
      href?: string;
      isJump?: boolean;
      redirectChapter?: boolean;
      bookLocation?: BookLocation;
      isShowMenu?: boolean;
      footnote?: string;
    }
  | { event: "view-image"; imgSrc: string }
  | { event: "get-ocr-result"; index: number }
  | {
      event: "metadata";
      bookInfo: BookInfo;
      /** A part of the book is missing; the rest can be read. */
      isIncomplete?: true;
    }
  | { event: "error"; error: string; message: EngineErrorText };

// The page `pdfview.html` is a plain PDF viewer beside the engine. Its global `pdfView` takes the commands.

export interface PdfViewSettings {
  /** The one to begin with; pages count from 1. */
  page: number;
  isHorizontal: boolean;
  /** One page at a time. */
  isPaged: boolean;
  isRtl: boolean;
  hasAnnotations: boolean;
  hasAntialiasing: boolean;
  spacing: number;
}

export type PdfViewCommand =
  | { name: "show"; url: string; password: string; settings: PdfViewSettings }
  | { name: "count"; url: string; password: string }
  | { name: "render"; url: string; password: string; index: number; scale: number }
  | { name: "goToPage"; page: number };

export type PdfViewMessage =
  | { event: "loaded"; pageCount: number; outline: OutlineEntry[] }
  /** The first page is painted. */
  | { event: "shown" }
  | { event: "page"; page: number; pageCount: number }
  | { event: "tap" }
  | { event: "link"; target: string }
  | { event: "picture"; url: string }
  | { event: "error"; error: string; message: string };

/** The texts that "error" messages carry; the app translates them. */
export const engineErrorTexts = {
  damaged: "This book is damaged and can't be read",
  protected: "This book is protected and can't be opened",
  unsupported: "This format can't be opened yet",
  notFound: "The book file can't be read",
  timeout: "The book is taking too long to open",
  password:
    "This PDF is password-protected. Edit the book and add the password to its description like this: protected PDF: #password#",
  noPictures: "This archive has no pictures",
  noText: "The text of this page can't be recognized, so it is shown as a picture",
  pageDamaged: "This page is damaged and can't be shown",
  pageTooLarge: "This page is too large to be shown",
} as const;

export type EngineErrorText = (typeof engineErrorTexts)[keyof typeof engineErrorTexts];
