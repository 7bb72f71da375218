// The open book: the current place, how the user moves through the book, and what the app is told about it.
//
// All commands run in one queue, in order, and each waits until the previous one has shown its page. A move posts at
// most one "content-loaded" and then exactly one "page-changed".

import { readPagePart } from "../src/kit/text/pagePart";
import { type Book, isFixedPage } from "./book/book";
import { BookPages } from "./bookPages";
import { BookTexts } from "./bookTexts";
import type { Feature } from "./feature";
import { BookError, post, postError } from "./host";
import { Locations, offsetIn, type Place, type Spot } from "./locations";
import { PageCounts } from "./pageCounts";
import {
  type BookLocation,
  type BookOpenOptions,
  engineErrorTexts,
  type LocationLike,
  type Progress,
} from "./protocol";
import type { Span } from "./text/blocks";
import { directionOfText, isLanguageFromRight } from "./text/direction";
import { SectionText } from "./text/sectionText";
import { offsetOfXpath, parseXpath, xpathAt } from "./text/xpath";
import { Fonts } from "./view/fonts";
import { type Geometry, measureWindow } from "./view/geometry";
import { addMarkSheet } from "./view/markSheet";
import type { PageView, PieceContent, TextSetting } from "./view/pageView";
import { copyPiece } from "./view/pieces";
import type { Pull } from "./view/pull";
import { Resources } from "./view/resources";
import { Stage } from "./view/stage";
import { textStyleOf } from "./view/textStyle";
import type { Zoom } from "./view/zoom";

/** Delay before the next pages are loaded, so that the browser paints the current one first. */
const aheadDelay = 60;

export interface Scroller {
  isAtStart: boolean;
  isAtEnd: boolean;
  room(): { before: number; after: number; screen: number };
  scrollBy(distance: number): void;
}

/** A piece, by its index in its document; -1 is the last one. */
interface PieceIndex {
  section: number;
  piece: number;
}

export class Reader {
  readonly features: Feature[] = [];
  readonly stage: Stage;
  readonly resources: Resources;
  readonly #texts: BookTexts;
  readonly locations: Locations;
  readonly fonts = new Fonts();
  geometry: Geometry;
  /** Where the user has moved to. A new layout does not change it. */
  place: Place = { section: 0, offset: 0 };
  #location: BookLocation | undefined;
  /** The style sheet that the app lays over the book's own. */
  appSheet = "";
  #isStarted = false;
  #isClosed = false;
  /** The layout has changed since the app was last told the page counts. */
  #isRelaid = true;
  #shownSection = -1;
  #isFromRight = false;
  #queue: Promise<unknown> = Promise.resolve();
  /** The piece that the user will probably turn to next, prepared for its frame. */
  #ahead: { text: SectionText; piece: Span; content: Promise<PieceContent> } | undefined;
  readonly #toldFaults = new Set<string>();
  readonly #pageCounts = new PageCounts();
  readonly #bookPages: BookPages;
  readonly #onResize = () => this.run(() => this.#resize());

  constructor(
    readonly book: Book,
    readonly options: BookOpenOptions,
    before?: Stage,
  ) {
    this.geometry = measureWindow(options.readerMode, options.pageGap);
    this.resources = new Resources(book);
    this.#texts = new BookTexts(book, this.resources);
    this.locations = new Locations(book);
    this.#bookPages = new BookPages(book.sections.map(({ size }) => Math.max(1, size)));
    this.stage = new Stage(this.geometry, before);
    window.addEventListener("resize", this.#onResize);
  }

  /** The current place in the form that the app stores. */
  get location(): BookLocation | undefined {
    return this.#location;
  }

  /** Runs a task after all earlier ones. Once the reader is closed, the promise never settles. */
  run<T>(task: () => T | Promise<T>): Promise<T> {
    const result = this.#queue.then(() => (this.#isClosed ? new Promise<never>(() => undefined) : task()));
    this.#queue = result.catch(() => undefined);
    return result;
  }

  /** For commands that return no promise: a failure is posted to the app. */
  do(task: () => unknown): void {
    this.run(async () => task()).catch(postError);
  }

  /** Posts an error about a page, but each message only once per book. */
  tellOnce(error: unknown): void {
    const fault = error instanceof BookError ? error : new BookError(engineErrorTexts.pageDamaged, error);
    if (!this.#isClosed && !this.#toldFaults.has(fault.text)) postError(fault);
    this.#toldFaults.add(fault.text);
  }

  /** Closes the book but leaves its last page on the stage, until the next book shows one and closes the stage. */
  close(): void {
    this.#isClosed = true;
    window.removeEventListener("resize", this.#onResize);
    for (const feature of this.features) feature.close?.();
    this.resources.close();
    this.fonts.close();
  }

  get view(): PageView | undefined {
    const view = this.stage.current;
    return view?.isEmpty ? undefined : view;
  }

  /** The visible pages in reading order: with fixed layout there can be two side by side. */
  get views(): PageView[] {
    return this.view ? [this.view] : [];
  }

  /** True where the next page lies to the left. One value holds for the whole book, whatever single chapters do. */
  get isReversed(): boolean {
    const isSwapped = this.options.revertDirection === "yes" && this.options.textOrientation !== "vertical";
    return this.#isFromRight !== isSwapped;
  }

  /**
   * Finds out on which side the next page lies. If the book does not say, its language and writing direction decide.
   */
  async findDirection(): Promise<void> {
    const { direction, metadata } = this.book;
    const { textOrientation } = this.options;
    const isInLines = textOrientation === "horizontal";
    this.#isFromRight =
      textOrientation === "vertical" ||
      (direction ? direction === "rtl" : isLanguageFromRight(metadata.language));
    // If the user has set a vertical book horizontally, it reads from left to right. Its text tells whether it is vertical.
    if (textOrientation === "vertical" || direction === "ltr" || (this.#isFromRight && !isInLines)) return;
    // Covers and title pages are often set differently, so the first chapter of average length decides.
    const { sections } = this.book;
    const chapters = sections.filter(({ isAside }, at) => !isAside && !isFixedPage(this.book, at));
    const usualSize = chapters.reduce((sum, { size }) => sum + size, 0) / chapters.length;
    const section = chapters.find(({ size }) => size >= usualSize);
    if (!section) return;
    const index = sections.indexOf(section);
    const doc = section.loadStart ? await section.loadStart() : (await this.textOf(index)).document;
    const sheets = await this.resources.sheets(doc, section.href, () => false);
    const view = await this.stage.spare((fresh) => this.attach(fresh));
    const writing = view.writingOf(doc, sheets, directionOfText(new SectionText(doc, index, "")) ?? "ltr");
    this.#isFromRight = writing.isVertical ? !isInLines : this.#isFromRight || writing.direction === "rtl";
  }

  /** Starts to load the pictures of the page that the app is about to ask for. */
  async readAhead(location: LocationLike): Promise<void> {
    if (!this.book.resourceBytes) return;
    const text = await this.textOf(this.locations.sectionOf(location));
    // In a long chapter, the first pictures may not be those on the wanted page.
    if (text.length > 2000 || this.#isClosed) return;
    const href = this.book.sections[text.index]?.href ?? "";
    await this.resources.fillPictures(copyPiece(text, { start: 0, end: text.length }), href);
  }

  /** A document's text, cached. */
  textOf(section: number): Promise<SectionText> {
    return this.#texts.get(section);
  }

  /** A document's text, not cached: for passes through the whole book. */
  loadText(section: number): Promise<SectionText> {
    return this.#texts.load(section);
  }

  /**
   * Loads what a document lacks, such as a scan's recognised text, and redraws the document if it is the current one.
   */
  async complete(index: number): Promise<void> {
    const section = this.book.sections[index];
    if (!section?.complete) return;
    await section.complete();
    await this.run(async () => {
      if (!(await this.#texts.refresh(index))) return;
      if (this.place.section !== index || !this.#location) return;
      this.#isRelaid = true;
      await this.goToLocation(this.#location);
    });
  }

  // Moves

  async goToLocation(location: LocationLike): Promise<void> {
    if (!Object.keys(location).length) return;
    const section = this.locations.sectionOf(location);
    const place = await this.#findAgain(location, section);
    if (place) return this.goTo(place);
    const text = await this.textOf(section);
    const share = this.locations.atFraction(Number(location.percentage));
    const offset = offsetIn(text, location, share.section === section ? share.inside : 0);
    const part = readPagePart(location.pagePart);
    // The saved position is reported unchanged until the user moves, so that no rounding alters it.
    const kept = isOwn(location) && !this.locations.isRecut(location, section) ? location : undefined;
    // A jump to a place from elsewhere is a move, made now.
    const timestamp = Math.floor(Date.now() / 1000);
    await this.goTo({ section, offset, part }, kept && !this.#isRelaid ? { ...kept, timestamp } : kept);
  }

  /** Finds a place that was saved when the text was split into other documents: in the likely document or beside it. */
  async #findAgain(location: LocationLike, likely: number): Promise<Place | null> {
    if (!this.locations.isRecut(location, Number(location.chapterDocIndex))) return null;
    for (const section of [likely, likely + 1, likely - 1]) {
      if (!this.book.sections[section]) continue;
      const offset = this.locations.findAgain(await this.textOf(section), location);
      if (offset !== null) return { section, offset };
    }
    return null;
  }

  async goToXpath(xpath: string): Promise<void> {
    // The app identifies a saved position by its XPath alone. If it is the stored one, the complete position is used.
    const saved = [this.#location, this.options.bookLocation].find((location) => location?.xpath === xpath);
    if (saved && isOwn(saved)) {
      // Another device may have replaced only the XPath of the stored position.
      const own = await this.textOf(this.locations.sectionOf(saved));
      if (xpathAt(own, offsetIn(own, saved)) === xpath) return this.goToLocation(saved);
    }
    const parsed = parseXpath(xpath);
    if (!parsed || !this.book.sections[parsed.section]) {
      // The XPath comes from another edition. The app still waits for a page: the best known one, or the first.
      return this.goToLocation({
        percentage: "0",
        ...(saved ?? this.#location ?? this.options.bookLocation),
      });
    }
    const text = await this.textOf(parsed.section);
    await this.goTo({ section: parsed.section, offset: offsetOfXpath(text, parsed.steps) });
  }

  async goToFraction(fraction: number): Promise<void> {
    const { section, inside } = this.locations.atFraction(fraction);
    const text = await this.textOf(section);
    const near = Math.min(Math.round(inside * text.length), Math.max(0, text.length - 1));
    const word = text.slice(Math.max(0, near - 40), near + 1).search(/\S+$/);
    await this.goTo({ section, offset: word < 0 ? near : Math.max(0, near - 40) + word });
  }

  async goToChapter(section: number, id: string, _label: string): Promise<void> {
    await this.goToAnchor(section, id);
  }

  async goToAnchor(section: number, id: string): Promise<void> {
    if (!this.book.sections[section]) return;
    const text = await this.textOf(section);
    await this.goTo({ section, offset: id ? (text.offsetOfId(id) ?? 0) : 0 });
  }

  async goTo(place: Place, kept?: BookLocation): Promise<void> {
    this.#isStarted = true;
    const view = await this.show(place);
    view.showOffset(place.offset);
    const { index } = view.text;
    this.place = index === place.section ? place : { section: index, offset: 0 };
    this.reveal(view);
    this.#location = kept?.chapterDocIndex === String(index) ? kept : this.#describe(view);
    this.announce(view);
  }

  /** One step forward or back. Reading aids, such as the reading ruler, may step within the page first. */
  async step(direction: 1 | -1): Promise<void> {
    if (this.features.some((feature) => feature.step?.(direction))) this.report();
    else await this.turn(direction);
  }

  /** One page forward or back, also across pieces and chapters. */
  async turn(step: 1 | -1): Promise<void> {
    const view = this.view;
    if (!view || !this.#isStarted) return;
    if (view.isScrolled) await this.#unroll(view, step);
    this.stage.finish();
    if (view.step(step)) {
      // The place is measured before the page is drawn aside again.
      const pulled = view.pull.take();
      this.#reportMove(view);
      this.stage.slide(view, view, step, this.options.animation, pulled);
      return;
    }
    const next = this.#beyond(view, step);
    if (!next) {
      // A resize may have made this the last page: the app learns only now that the book is finished.
      if (step > 0 && this.#location?.percentage !== "1") this.#reportMove(view);
      return;
    }
    await this.#enter(next, step);
  }

  async turnChapter(step: 1 | -1): Promise<void> {
    if (!this.#isStarted) return;
    const section = this.neighbour(this.place.section, step);
    if (section !== null) await this.#enter({ section, piece: 0 }, 0);
  }

  /** Goes to the first or the last page of the chapter. */
  async turnToEnd(side: 1 | -1): Promise<void> {
    if (!this.#isStarted) return;
    await this.#enter({ section: this.place.section, piece: side > 0 ? -1 : 0 }, 0, side > 0);
  }

  /** Enters a neighbouring document while turning pages: at its start or, going back, at its end. */
  protected turnInto(section: number, step: 1 | -1): Promise<void> {
    return this.#enter({ section, piece: step > 0 ? 0 : -1 }, step);
  }

  /** Shows the start of a piece or, when turning back, its end. Turning pages skips pieces without any content. */
  async #enter(first: PieceIndex, step: 1 | -1 | 0, isAtEnd = step < 0): Promise<void> {
    const before = this.view;
    for (let next: PieceIndex | null = first; next; ) {
      const { section } = next;
      if (isFixedPage(this.book, section)) return this.goTo({ section, offset: 0 });
      const wanted = this.#texts.piecesOf(await this.textOf(section)).at(next.piece);
      if (!wanted) return;
      const view = await this.show({ section, offset: wanted.start }, wanted);
      next = step && view.isBlank ? this.#beyond(view, step) : null;
      if (next) continue;
      if (isAtEnd) view.showEnd();
      else view.showOffset(wanted.start);
      this.reveal(view);
      if (before && step) this.stage.slide(before, view, step, this.options.animation);
      this.#reportMove(view);
    }
  }

  /** The next or previous piece, in this chapter or the neighbouring one. */
  #beyond(view: PageView, step: 1 | -1): PieceIndex | null {
    const index = this.#texts.pieceBeside(view.text, view.piece, step);
    if (index !== null) return { section: view.text.index, piece: index };
    const section = this.neighbour(view.text.index, step);
    return section === null ? null : { section, piece: step > 0 ? 0 : -1 };
  }

  /** Scroll mode shows a chapter as one column: its next piece is appended shortly before it scrolls into view. */
  async #unroll(view: PageView, step: 1 | -1): Promise<void> {
    const { before, after, screen } = view.room();
    if ((step > 0 ? after : before) < screen * 1.5) await this.extend(step);
  }

  async extend(step: 1 | -1): Promise<boolean> {
    const view = this.view;
    const index = view?.isScrolled ? this.#texts.pieceBeside(view.text, view.piece, step) : null;
    const piece = view && index !== null ? this.#texts.piecesOf(view.text)[index] : undefined;
    if (!view || !piece) return false;
    view.extend(await this.prepare(view.text, piece));
    for (const feature of this.features) feature.decorate?.(view, piece);
    await view.settle();
    return true;
  }

  protected neighbour(section: number, step: 1 | -1): number | null {
    for (let at = section + step; at >= 0 && at < this.book.sections.length; at += step) {
      if (!this.book.sections[at]?.isAside) return at;
    }
    return null;
  }

  protected reveal(view: PageView): void {
    this.stage.reveal(view);
  }

  // Showing

  /** Lays out the piece that contains a place, unless it is laid out already. */
  protected async show(place: Place, wanted?: Span): Promise<PageView> {
    const text = await this.textOf(place.section);
    const piece = wanted ?? this.#texts.pieceAt(text, place.offset);
    const current = this.view;
    if (current?.holds(text, piece)) return current;

    const ready = this.#ahead?.text === text && this.#ahead.piece === piece ? this.#ahead.content : undefined;
    this.#ahead = undefined;
    const content = (await ready?.catch(() => undefined)) ?? (await this.prepare(text, piece));
    const view = await this.stage.spare((fresh) => this.attach(fresh));
    await this.fill(view, content, this.geometry);
    this.#pageCounts.count(view);
    return view;
  }

  /** Prepares the next piece or chapter while the user is on the last pages before it. */
  protected async lookAhead(view: PageView): Promise<void> {
    if (this.#isClosed || this.view !== view) return;
    if (view.isScrolled) return this.#unrollAround(view);
    if (view.pageCount - view.page > 2) return;
    const next = this.#beyond(view, 1);
    if (!next || isFixedPage(this.book, next.section)) return;
    const text = await this.textOf(next.section);
    const piece = this.#texts.piecesOf(text)[next.piece];
    if (!piece || this.#isClosed || (this.#ahead?.text === text && this.#ahead.piece === piece)) return;
    this.#ahead = { text, piece, content: this.prepare(text, piece) };
    this.#ahead.content.catch(() => undefined);
  }

  /** In scroll mode, appends pieces on both sides of the visible part. */
  async #unrollAround(view: PageView): Promise<void> {
    for (const step of [1, -1] as const) {
      await this.run(async () => {
        if (this.view === view) await this.#unroll(view, step);
      });
    }
  }

  /** Lays out a piece in a frame, including everything that the features add to it. */
  protected async fill(view: PageView, content: PieceContent, geometry: Geometry): Promise<void> {
    // The frame may have been created before the fonts were loaded.
    this.fonts.addTo(view.document);
    view.fill(content, geometry, this.#settingFor(content.text), this.#sheetFor(content.text));
    for (const feature of this.features) feature.decorate?.(view, content.piece);
    await view.settle();
  }

  protected attach(view: PageView): void {
    addMarkSheet(view);
    for (const feature of this.features) feature.attach?.(view);
  }

  protected prepare(text: SectionText, piece: Span): Promise<PieceContent> {
    return this.#texts.prepare(
      text,
      piece,
      this.features.map((feature) => feature.prepare?.(text, piece)),
    );
  }

  /** The app's style sheet is made for flowing text and would break the layout of a fixed page. */
  #sheetFor({ index }: SectionText): string {
    const isAmongText = this.book.layout === "reflowable" && isFixedPage(this.book, index);
    return isAmongText ? "body{margin:0 !important}" : this.appSheet;
  }

  #settingFor(text: SectionText): TextSetting {
    const { textOrientation, isDarkMode, bookLayout } = this.options;
    return {
      orientation: textOrientation,
      direction: this.#texts.directionOf(text),
      isFromRight: this.#isFromRight,
      isDark: isDarkMode === "yes",
      layout: bookLayout,
    };
  }

  /** The user has turned to another page: updates the place and tells the app. */
  #reportMove(view: PageView): void {
    this.updatePlace();
    this.announce(view);
  }

  /** What the user can scroll, if anything. */
  get scroller(): Scroller | undefined {
    return this.view?.isScrolled ? this.view : undefined;
  }

  /** The pages' zoom, where they have one. */
  get zoom(): Zoom | undefined {
    return undefined;
  }

  /** What follows a horizontal swipe. Undefined if the next page would come in from the wrong side. */
  get pull(): Pull | undefined {
    const view = this.view;
    return view && (view.flow !== "ltr") === this.isReversed ? view.pull : undefined;
  }

  /** After scrolling: loads what is around the visible page. In fixed layout, that page becomes the place. */
  async followScroll(): Promise<void> {}

  /** Makes the first visible word the place, and returns its position. */
  updatePlace(): BookLocation | undefined {
    const view = this.view;
    if (!view || !this.#isStarted) return undefined;
    const offset = view.shownRange().start;
    this.place = { section: view.text.index, offset };
    this.#location = this.#describe(view);
    return this.#location;
  }

  #describe(view: PageView): BookLocation {
    return this.locations.describe(
      view.text,
      this.place.offset,
      this.isLastPage(view),
      this.spotOn(view.text.index),
    );
  }

  /** On a fixed page: what of it is on the screen. */
  protected spotOn(_page: number): Spot | undefined {
    return undefined;
  }

  /** Updates the place and tells the app, wherever the user has scrolled to. */
  report(): void {
    if (this.view && this.updatePlace()) this.announce(this.view);
  }

  protected isLastPage(view: PageView): boolean {
    return view.isAtEnd && view.piece.end >= view.text.length && this.neighbour(view.text.index, 1) === null;
  }

  protected announce(view: PageView): void {
    const bookLocation = this.#location;
    if (!bookLocation) return;
    const progress = this.progress(view);
    if (this.#isRelaid || this.#shownSection !== view.text.index) {
      post({
        event: "content-loaded",
        bookLocation: this.#loadedFrom(bookLocation),
        progress,
        sideRoom: view.sideRoom,
        headRoom: view.headRoom,
        textStyle: textStyleOf(view.document),
      });
      this.#isRelaid = false;
      this.#shownSection = view.text.index;
      if (this.options.isShowTotalPage === "yes") this.#tellPages(view, progress);
    }
    post({ event: "page-changed", bookLocation, progress, pageRange: view.shownRange() });
    for (const feature of this.features) feature.moved?.(view);
    setTimeout(() => this.lookAhead(view).catch(() => undefined), aheadDelay);
  }

  /** Posts the pages of the contents entries. */
  #tellPages(view: PageView, { currentPage }: Progress): void {
    const { start, end } = view.piece;
    const pageOf = (offset: number) =>
      offset >= start && offset < end ? currentPage + view.pageOf(offset) - view.page : undefined;
    const pages = this.locations.pagesOfEntries(this.#bookPages.chapterStarts(), view.text, pageOf);
    post({ event: "chapter-pages", pages });
  }

  /**
   * The app loads the notes of the reported document and the next. For two pages side
   * by side, the first one is reported.
   */
  #loadedFrom(location: BookLocation): BookLocation {
    const [first] = this.views;
    return first && first !== this.view
      ? this.locations.describe(first.text, 0, this.isLastPage(first))
      : location;
  }

  /** The current page and the page count of its chapter or, if the user has chosen so, of the whole book. */
  progress(view: PageView): Progress {
    const inChapter = this.pageInChapter(view);
    const isOfBook = this.options.isShowTotalPage === "yes" && this.book.layout === "reflowable";
    return isOfBook ? this.#bookPages.progress(view.text.index, inChapter) : inChapter;
  }

  protected pageInChapter(view: PageView): Progress {
    // The text may have changed its size since it was laid out.
    if (!view.isScrolled) this.#pageCounts.count(view);
    return this.#pageCounts.progress(view, this.#texts.piecesOf(view.text));
  }

  // Changes of the layout: the place stays the same, and nothing is posted until the app asks for a position again.

  async setStyle(css: string): Promise<void> {
    this.appSheet = css;
    await this.relayout((view) => view.setSheets(this.#sheetFor(view.text)));
  }

  async addFont(family: string, url: string): Promise<void> {
    if (!family || !url) return;
    await this.fonts.load(family, url);
    await this.relayout((view) => this.fonts.addTo(view.document));
  }

  async relayout(change: (view: PageView) => void | Promise<void>): Promise<void> {
    this.#isRelaid = true;
    this.#pageCounts.clear();
    this.#bookPages.clear();
    const view = this.view;
    if (!view) return;
    await change(view);
    await view.settle();
    this.#pageCounts.count(view);
    view.showOffset(this.place.offset);
    for (const feature of this.features) feature.moved?.(view);
  }

  /**
   * Changes the visible text from an offset on, at the app's request. The visible page
   * stays the same, and nothing is posted.
   */
  async redraw(from: number, change: (view: PageView) => void): Promise<void> {
    const view = this.view;
    if (!view) return;
    const { page } = view;
    const isBefore = from < view.shownRange().start;
    change(view);
    await view.settle();
    this.#pageCounts.count(view);
    // When text is scrolled, the browser's scroll anchoring keeps it in place.
    if (!view.isScrolled && isBefore) view.showOffset(this.place.offset);
    else if (!view.isScrolled) view.turnTo(page);
    for (const feature of this.features) feature.moved?.(view);
  }

  /** Lays out the visible text again after a resize. */
  protected async refit(geometry: Geometry): Promise<void> {
    this.stage.setGeometry(geometry);
    await this.relayout((view) => view.setGeometry(geometry, this.appSheet));
  }

  async #resize(): Promise<void> {
    const geometry = measureWindow(this.options.readerMode, this.options.pageGap);
    if (geometry.width === this.geometry.width && geometry.height === this.geometry.height) return;
    const before = this.view?.shownRange();
    this.geometry = geometry;
    await this.refit(geometry);
    const view = this.view;
    if (!view || !this.#location || !this.#isStarted) return;
    this.#isRelaid = false;
    const told = { bookLocation: this.#location, progress: this.progress(view) };
    const { sideRoom, headRoom } = view;
    post({ event: "content-loaded", ...told, sideRoom, headRoom, textStyle: textStyleOf(view.document) });
    // The place is the same, but the page may now contain other bookmarks.
    const pageRange = view.shownRange();
    if (pageRange.start === before?.start && pageRange.end === before.end) return;
    post({ event: "page-changed", ...told, pageRange });
  }
}

function isOwn(location: LocationLike): location is BookLocation {
  const texts = [
    "text",
    "chapterTitle",
    "chapterDocIndex",
    "chapterHref",
    "count",
    "percentage",
    "cfi",
    "page",
  ] as const;
  return texts.every((key) => typeof location[key] === "string") && /^\d+$/.test(String(location.count));
}
