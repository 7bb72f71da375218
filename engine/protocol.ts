// The interface between the app and the reader engine: options, the operations of the page object, and messages. It is
// the only module of the other side that either of them imports, so it contains only types and a few constants.

export type YesNo = "yes" | "no";
export type ReaderMode = "single" | "double" | "scroll";
export type TurnAnimation = "sliding" | "mimical" | "overlay" | "none";
/** The engine turns the page at once, while the app animates a picture of the old page above it. */
export const isDrawnByApp = (animation: TurnAnimation) => animation === "overlay" || animation === "mimical";
export type TapAction = "left" | "center" | "right";

/** A reading position. All values are strings, so that two positions can be compared without conversion. */
export interface BookLocation {
  /** The text at this place, also used as the label of a bookmark. */
  text: string;
  chapterTitle: string;
  /** Index of the document in the book, from "0"; in fixed layout, the index of the page. */
  chapterDocIndex: string;
  chapterHref: string;
  /** Offset in the document's text. */
  count: string;
  /** "0" to "1" for the whole book; exactly "1" on the last page. */
  percentage: string;
  cfi: string;
  page: string;
  /** The visible part of a fixed page, as `writePagePart` returns it; absent if the page is shown from its top. */
  pagePart?: string;
  /** The position in KOReader's format; absent if it can't be given exactly. */
  xpath?: string;
  /** Unix time in seconds at which the user came to this place. */
  timestamp?: number;
}

/** Any position that may be passed in: one of the engine's own, of any version, or one from another program. */
export type LocationLike = Partial<Record<keyof BookLocation, string | number | null>> & {
  isFirst?: boolean;
};

/** How most of a chapter's text looks, in pixels. */
export interface TextStyle {
  fontSize: number;
  letterSpacing: number;
  /** The distance between paragraphs. */
  paraSpacing: number;
}

export interface Progress {
  currentPage: number;
  totalPage: number;
}

export interface ChapterItem {
  label: string;
  /** Index of the document to which the entry leads. */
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
  /** A point on the page, in the file's own coordinates: "x,y". */
  point?: string;
  children: OutlineEntry[];
}

/** All options for opening a book. */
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

/** The fields of a note record that the engine needs. */
export interface NoteRecord {
  key: string;
  chapterIndex: number;
  text: string;
  /** The `range` of a "select-text" message as JSON, from any version. */
  range: string;
  notes: string;
  /** Style type, hyphen, colour; or the number of an old style. */
  color: string | number;
  cfi?: string;
}

/** Called with an object like an event, whose target has the note's key in `data-key`. */
export type NoteClickHandler = (event: { target: HTMLElement }) => void;

export interface SearchHit {
  excerpt: string;
  /** A `BookLocation` as JSON. */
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

/** One of the `results` of the account server: a word that is difficult at the user's level. */
export interface WordDefinition {
  /** As written in the text. */
  word: string;
  /** Short definitions by language code of the app's interface. */
  meanings: Record<string, string>;
}

/** Paragraphs around the current place. */
export interface NearbyTexts {
  /** On this page and the next one. */
  soon: string[];
  /** The same and those of some further pages, to be requested together. */
  texts: string[];
}

/** The record created by an import. The app stores it unchanged. */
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

  /** Takes a position as JSON. */
  goToPosition(location: string): void;
  goToXpath(xpath: string): void;
  /**
   * Takes positions under names of the app's choice. Returns those that are no longer valid, because a plain text has
   * been split into other chapters: their offsets in the current document, or -1 if they are in another one.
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
  /** Index, in the last answer of `audioText`, of the first text on the page, where reading starts. */
  audioStartIndex(): Promise<number>;
  /** The document to which the last answer of `audioText` belongs. */
  audioChapterDocIndex(): Promise<number>;
  getRestAudioText(count: number): Promise<{ audioText: string[] }[]>;
  highlightAudioNode(sentence: string, style: string): void;
  scrollToText(sentence: string): void;
  /** The current chapter or, if it is too long, its text around the current place. */
  chapterText(): Promise<string>;
  nearbyTexts(): Promise<NearbyTexts>;

  getImageList(chapterDocIndex: number): Promise<string[]>;
  getBatchTransTexts(): Promise<string[]>;
  /** A translation of null means that it failed. The text is no longer waited for, and is requested again later. */
  handleBatchTransResult(texts: string[], translations: (string | null)[]): void;
  /** Takes a list of `WordDefinition` as the server sent it. */
  handleWordDefinitionResult(results: unknown, language: string, uiLanguage: string): void;
}

/** The global object `Pavrik` of the engine's script. */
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

/** Messages that the engine posts by itself. The results of operations are posted by the app's own scripts. */
export type EngineMessage =
  | { event: "user-agent"; userAgent: string }
  | { event: "pdf-js-ready" }
  | {
      event: "book-inited";
      chapterList: ChapterItem[];
      /** Number of documents or, in fixed layout, of pages. */
      documentCount: number;
      /** "rtl": the next page lies to the left, which also applies to taps, drags and the page curl. */
      direction: "ltr" | "rtl";
    }
  | {
      event: "content-loaded";
      bookLocation: BookLocation;
      progress: Progress;
      /** Extra space beside the text, in addition to the page margin: on a wide window, line length is limited. */
      sideRoom?: number;
      /** Space between the top of the window and the glyphs of the first line. */
      headRoom?: number;
      textStyle?: TextStyle;
    }
  | {
      event: "page-changed";
      bookLocation: BookLocation;
      progress: Progress;
      /** Text offsets of the visible page. A bookmark is on it if its `count` is in [start, end). */
      pageRange: { start: number; end: number };
    }
  /** While the text is scrolling. `progress` is only sent when it scrolls by itself, with no "page-changed". */
  | { event: "scroll-text"; bookLocation: BookLocation; progress?: Progress }
  /**
   * If the app draws the turns: the horizontal distance of a finger from where it touched the page. `velocity`, in
   * pixels per second, is sent when the finger is lifted.
   */
  | { event: "drag"; distance: number; velocity?: number }
  /** If the app draws the turns: the mouse wheel asks for the next or the previous page. */
  | { event: "wheel-turn"; step: 1 | -1 }
  /** Page numbers by the `href` of the contents entry. Entries whose page is not known yet are missing. */
  | { event: "chapter-pages"; pages: Record<string, number> }
  /** Further results of a search that takes longer, in reading order. `doSearch` returns all of them at its end. */
  | { event: "search-hits"; term: string; hits: SearchHit[] }
  /**
   * The search result that was opened is marked, with its upper and lower edge at these
   * distances from the top of the window.
   */
  | { event: "hit-shown"; top: number; bottom: number }
  | { event: TapAction | "swipe" | "swipe-start" | "scroll-bottom" | "scroll-top" | "selection-change" }
  | {
      event: "select-text";
      selectedText: string;
      sentence: string;
      range: unknown;
      position: SelectionPosition;
      /** The position of the selection itself, for a note on it. */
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
      /** Part of the book is missing, but the rest can be read. */
      isIncomplete?: true;
    }
  | { event: "error"; error: string; message: EngineErrorText };

/** The answer of `tiff.html`: a JPEG as a data URL, or why there is none. */
export type TiffMessage = { url: string } | { error: string };

// `pdfview.html` is a plain PDF viewer, independent of the engine. Its global function `pdfView` takes the commands.

/** A page, counted from 1, and what of it to show. */
export interface PdfViewPlace {
  page: number;
  /** What was visible, as in a `BookLocation`. */
  pagePart?: string;
  /** A point, as in an `OutlineEntry`. */
  point?: string;
}

export interface PdfViewSettings extends PdfViewPlace {
  isHorizontal: boolean;
  /** Scrolls page by page. */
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
  | ({ name: "goToPage" } & PdfViewPlace);

export type PdfViewMessage =
  | { event: "loaded"; pageCount: number; outline: OutlineEntry[] }
  /** The first page has been painted. */
  | { event: "shown" }
  | { event: "page"; page: number; pageCount: number; pagePart: string }
  | { event: "tap" }
  | { event: "link"; target: string }
  | { event: "picture"; url: string }
  | { event: "error"; error: string; message: EngineErrorText };

/** What `picture.html` gets, and answers. */
export interface PictureRequest {
  picture: ArrayBuffer;
  mostPixels: number;
}
export interface PictureAnswer {
  drawn?: ArrayBuffer;
  problem?: string;
}

/** The texts in "error" messages, which the app translates. */
export const engineErrorTexts = {
  damaged: "This book is damaged and can't be read",
  empty: "This book is empty",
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
  pageUnsupported: "This page has a picture format that can't be shown here",
} as const;

export type EngineErrorText = (typeof engineErrorTexts)[keyof typeof engineErrorTexts];
