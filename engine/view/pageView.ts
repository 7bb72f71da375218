// A part of a chapter that is laid out in a content frame. Maps offsets in the text to pages, and back.

import type { BookOpenOptions } from "../protocol";
import type { Span } from "../text/blocks";
import type { Direction } from "../text/direction";
import { isText, type SectionText, UnitList } from "../text/sectionText";
import { bookLayoutSheet } from "./bookLayouts";
import { fitStart, fitToPage, keepShapes } from "./fitToPage";
import { border, type Flow, type Geometry, overlap, pageStep } from "./geometry";
import { sizeMark } from "./imageSize";
import { hasOrnament, ornamentsIn } from "./ornaments";
import { forgetOverflow } from "./overflow";
import { Pull } from "./pull";
import { againstFlow, baseSheet, engineSheet, fitAppSheet, scrollTail } from "./sheet";
import type { Point } from "./zoom";

/** Pictures that come later than this make room for themselves when they are there. */
const longestWait = 10_000;

export interface PieceContent {
  text: SectionText;
  /** The part of the document's text that the tree contains. */
  piece: Span;
  /** A clean copy of the piece, with its pictures loaded. */
  tree: DocumentFragment;
  sheets: string[];
}

/** Settings for the text beside the style sheets. */
export interface TextSetting {
  orientation: BookOpenOptions["textOrientation"];
  /** The writing direction, used if the markup does not give one. */
  direction: Direction;
  /** The side on which the book's next page lies. */
  isFromRight: boolean;
  isDark: boolean;
  layout: BookOpenOptions["bookLayout"];
}

export class PageView {
  readonly document: Document;
  readonly pull: Pull;
  readonly #range: Range;
  #content: Omit<PieceContent, "tree"> | undefined;
  #geometry: Geometry | undefined;
  #flow: Flow = "ltr";
  #direction: Direction = "ltr";
  #isDark = false;
  #layout: BookOpenOptions["bookLayout"] = "";
  #units: UnitList | undefined;
  #sheetTexts: string[] = [];
  #pages: number | undefined;
  /** The size of the text when its pages were counted. */
  #countedSize = "";
  /** The addresses of the ornaments in the book's style sheets and attributes. */
  #ornaments = new Set<string>();
  /** The offset at which each page starts, cached. */
  readonly #starts = new Map<number, number>();
  #page = 0;
  /** The side on which a neighbouring page is visible during a turn. */
  #beside: -1 | 0 | 1 = 0;
  /** A wider frame has changed the layout of this text. */
  #isWidthBound = false;

  constructor(readonly frame: HTMLIFrameElement) {
    const doc = frame.contentDocument;
    if (!doc) throw new Error("The content frame has no document");
    this.document = doc;
    this.pull = new Pull(frame, (side) => this.showBeside(side));
    this.#range = doc.createRange();
    // A broken picture has another size than its header said.
    doc.addEventListener("error", () => this.#remeasure(), true);
  }

  get text(): SectionText {
    if (!this.#content) throw new Error("Nothing is on show");
    return this.#content.text;
  }

  /** The part of the document's text that is laid out here. */
  get piece(): Span {
    return this.#content?.piece ?? { start: 0, end: 0 };
  }

  get isEmpty(): boolean {
    return !this.#content;
  }

  /** There is neither visible text nor a picture. */
  get isBlank(): boolean {
    // Web pages keep their menus beside the window until somebody opens them.
    const isInSight = (index: number) => (this.#unitDistance(index, false) ?? -1e9) > -this.geometry.gap;
    if (this.units.units.some((_, index) => isInSight(index))) return false;
    const mayHavePicture =
      this.#ornaments.size > 0 || this.mayHave(/background[^;}]{0,80}url\(/, '[style*="url("]');
    return !mayHavePicture || !this.#hasSheetPicture;
  }

  get #hasSheetPicture(): boolean {
    return [...this.document.querySelectorAll("body, body *")].some(
      (element) =>
        element.getClientRects().length &&
        (getComputedStyle(element).backgroundImage.includes("url(") || hasOrnament(element)),
    );
  }

  /** Whether the book's style sheets or elements match: saves a measurement where they don't. */
  mayHave(inSheets: RegExp, elements: string): boolean {
    return Boolean(
      this.#content?.sheets.some((css) => inSheets.test(css)) || this.document.body.querySelector(elements),
    );
  }

  /** The page is dark, with light text. */
  get isDark(): boolean {
    return this.#isDark;
  }

  get flow(): Flow {
    return this.#flow;
  }

  get geometry(): Geometry {
    if (!this.#geometry) throw new Error("Nothing is on show");
    return this.#geometry;
  }

  get isScrolled(): boolean {
    return this.geometry.mode === "scroll";
  }

  get window(): Window {
    const view = this.frame.contentWindow;
    if (!view) throw new Error("The content frame is gone");
    return view;
  }

  /** The scale at which a fixed page is displayed. */
  get scale(): number {
    return this.frame.getBoundingClientRect().width / this.frame.clientWidth || 1;
  }

  /** Converts a point of the frame, such as an event's, to the window. */
  inWindow({ x, y }: Point): Point {
    const { left, top } = this.frame.getBoundingClientRect();
    return { x: left + x * this.scale, y: top + y * this.scale };
  }

  inFrame({ x, y }: Point): Point {
    const { left, top } = this.frame.getBoundingClientRect();
    return { x: (x - left) / this.scale, y: (y - top) / this.scale };
  }

  holds(text: SectionText, piece: Span): boolean {
    const own = this.#content;
    return own?.text === text && own.piece.start <= piece.start && own.piece.end >= piece.end;
  }

  // Content

  /** Puts a piece into the frame. The browser lays it out only when a position is asked for. */
  fill(content: PieceContent, geometry: Geometry, setting: TextSetting, appSheet: string): void {
    const { text, piece, sheets, tree } = content;
    this.#content = { text, piece, sheets };
    this.#geometry = geometry;
    this.#page = 0;
    const { isVertical, direction } = this.writingOf(text.document, sheets, setting.direction);
    const { orientation, isFromRight } = setting;
    const isDown = orientation === "vertical" || (orientation !== "horizontal" && isVertical);
    this.#flow = isDown ? "vertical" : isFromRight ? "rtl" : "ltr";
    this.#direction = direction;
    this.#isDark = setting.isDark;
    this.#layout = setting.layout;
    this.setSheets(appSheet);
    this.#ornaments = new Set(sheets.flatMap(ornamentsIn));
    this.#findOrnaments(tree);
    this.document.body.append(this.document.adoptNode(tree));
  }

  #findOrnaments(tree: DocumentFragment): void {
    for (const element of tree.querySelectorAll('[style*="url("]')) {
      for (const address of ornamentsIn(element.getAttribute("style") ?? "")) this.#ornaments.add(address);
    }
  }

  /**
   * Adds the previous or next piece to a scrolled chapter. The browser's scroll
   * anchoring keeps the visible text in place.
   */
  extend({ piece, tree }: PieceContent): void {
    if (!this.#content) return;
    const { body } = this.document;
    const own = this.piece;
    this.#findOrnaments(tree);
    const { before, length } = { before: this.#scrolled, length: this.#bandLength };
    if (piece.start >= own.end) body.append(this.document.adoptNode(tree));
    else body.prepend(this.document.adoptNode(tree));
    // At scroll position 0 there is no scroll anchoring.
    if (piece.start < own.start && before < 1) this.#scrollTo(before + this.#bandLength - length);
    const whole = { start: Math.min(own.start, piece.start), end: Math.max(own.end, piece.end) };
    this.#content = { ...this.#content, piece: whole };
    this.changed();
  }

  /**
   * The writing mode and direction that a document's own style sheets result in, tested in
   * this frame, whose content is removed.
   */
  writingOf(
    doc: Document,
    sheets: string[],
    usual: Direction,
  ): { isVertical: boolean; direction: Direction } {
    const { body, documentElement: root } = this.document;
    body.replaceChildren();
    takeAttributes(root, doc.documentElement);
    takeAttributes(body, doc.querySelector("body"));
    const isTold = [root, body].some((element) => element.matches("[dir],[style]"));
    if (!isTold && !sheets.some((css) => /writing-mode|direction/.test(css)))
      return { isVertical: false, direction: usual };
    this.#putSheets([`${baseSheet}:where(html:not([dir])){direction:${usual}}`, ...sheets]);
    const { writingMode, direction } = getComputedStyle(body);
    return { isVertical: writingMode.startsWith("vertical"), direction: direction === "rtl" ? "rtl" : "ltr" };
  }

  /** Sets the style sheets of the book, the app and the engine, in this order. Only changed ones are parsed again. */
  setSheets(appSheet: string): void {
    this.#putSheets([
      ...this.#bookSheets,
      fitAppSheet(appSheet, this.#flow),
      engineSheet(this.geometry, this.#flow, this.#isDark, appSheet),
      this.geometry.mode !== "page" && this.#flow !== "vertical" && this.#flow !== this.#direction
        ? againstFlow(this.#direction)
        : "",
    ]);
    forgetOverflow(this);
    this.changed();
  }

  /** The space above the first line's glyphs. The app centres its header line in it. */
  get headRoom(): number {
    const { mode, top } = this.geometry;
    if (mode === "page") return border;
    if (mode === "scroll") return top;
    const { paddingTop } = this.window.getComputedStyle(this.document.documentElement);
    const { lineHeight, fontSize } = this.window.getComputedStyle(this.document.body);
    const [line, letters] = [Number.parseFloat(lineHeight), Number.parseFloat(fontSize)];
    const leading = line > letters && this.#flow !== "vertical" ? (line - letters) / 2 : 0;
    return top + (Number.parseFloat(paddingTop) || 0) + leading;
  }

  get sideRoom(): number {
    if (this.geometry.mode === "page" || this.#flow === "vertical") return 0;
    return Number.parseFloat(this.window.getComputedStyle(this.document.body).paddingLeft) || 0;
  }

  /** Fixed pages rely on the browser's default styles. */
  get #bookSheets(): string[] {
    const sheets = this.#content?.sheets ?? [];
    return this.geometry.mode === "page" ? sheets : [baseSheet, ...sheets, bookLayoutSheet(this.#layout)];
  }

  #putSheets(sheets: string[]): void {
    const head = this.document.head;
    const elements = [...head.querySelectorAll("style")].filter((style) => !("font" in style.dataset));
    for (const [i, css] of sheets.entries()) {
      let element = elements[i];
      if (!element) {
        element = this.document.createElement("style");
        head.append(element);
      } else if (this.#sheetTexts[i] === css) continue;
      element.textContent = css;
    }
    for (const element of elements.slice(sheets.length)) element.remove();
    this.#sheetTexts = sheets;
  }

  setGeometry(geometry: Geometry, appSheet: string): void {
    this.#geometry = geometry;
    this.setSheets(appSheet);
  }

  /** To be called after any change to the displayed tree. */
  changed(): void {
    this.#units = undefined;
    this.#remeasure();
  }

  #remeasure(): void {
    this.#isWidthBound = false;
    this.#pages = undefined;
    this.#countedSize = "";
    this.#starts.clear();
  }

  /** The number of columns, and how far the text goes in the last one. */
  get #textSize(): string {
    const columns = this.document.body.getClientRects();
    const last = columns[columns.length - 1];
    return `${columns.length} ${last?.width} ${last?.height}`;
  }

  /**
   * Counts the pages again if the text has changed its size since then, as by a picture or a font that came late. The
   * page that begins with the same word stays visible.
   */
  recount(): void {
    if (!this.#countedSize || this.#countedSize === this.#textSize) return;
    const start = this.#starts.get(this.#page);
    this.#remeasure();
    if (!this.isScrolled) this.turnTo(start === undefined ? this.#page : this.pageOf(start));
  }

  /** The displayed text nodes and pictures, with their offsets in the whole document's text. */
  get units(): UnitList {
    this.#units ??= new UnitList(this.document.body, this.piece.start);
    return this.#units;
  }

  /** Waits for the fonts and pictures that affect the layout, and then fixes overflow. */
  async settle(): Promise<void> {
    if (this.geometry.mode !== "page") {
      fitStart(this);
      keepShapes(this);
    }
    // The size of most pictures is known before they are loaded, and on a fixed page it does not matter.
    const unsized =
      this.geometry.mode === "page"
        ? []
        : this.document.querySelectorAll<HTMLImageElement>(`img:not([${sizeMark}])`);
    const pictures = [...unsized, ...this.#loadOrnaments()].filter(({ complete }) => !complete);
    if (pictures.length) await Promise.race([Promise.all(pictures.map(loaded)), pause(longestWait)]);
    // If a font lacks a glyph, the browser loads the next one.
    for (let loading = this.#loadingFonts(); loading.length; loading = this.#loadingFonts()) {
      await Promise.all(loading.map((font) => font.loaded.catch(() => undefined)));
    }
    this.#remeasure();
    if (this.geometry.mode === "page") return;
    this.#fitNotes();
    fitToPage(this);
    this.#remeasure();
  }

  /** Loads the pictures that are no `img` of their own into some, which tell when they are there. */
  #loadOrnaments(): HTMLImageElement[] {
    if (this.geometry.mode === "page") return [];
    const buttons = this.document.querySelectorAll<HTMLInputElement>(
      `input[type=image][src]:not([${sizeMark}])`,
    );
    const addresses = [...this.#ornaments, ...[...buttons].map(({ src }) => src)];
    // The browser requests what the text really has when it is laid out.
    if (addresses.length) this.document.body.getBoundingClientRect();
    return addresses.map((address) => {
      const picture = this.document.createElement("img");
      picture.src = address;
      return picture;
    });
  }

  /** The fonts that the current layout has requested. */
  #loadingFonts(): FontFace[] {
    if (!this.document.fonts.size) return [];
    this.document.body.getBoundingClientRect();
    return [...this.document.fonts].filter((font) => font.status === "loading");
  }

  /** Notes are hidden in the text, but in a chapter that consists only of notes they are shown. */
  #fitNotes(): void {
    const root = this.document.documentElement;
    root.removeAttribute("data-pavrik-notes");
    if (!this.document.querySelector("aside") || this.#lastShown() !== null) return;
    root.setAttribute("data-pavrik-notes", "");
  }

  /** The DOM range for the offsets [start, end), as far as that text is displayed here. */
  rangeOf(start: number, end: number): Range {
    const range = this.document.createRange();
    const from = this.units.pointAt(Math.max(start, this.piece.start));
    range.setStart(from.node, from.offset);
    const to = this.units.pointAt(Math.min(end, this.piece.end) - 1);
    range.setEnd(to.node, to.offset + 1);
    return range;
  }

  // Pages. The layout is one long band: pages side by side, or one scrolled column.

  get pageCount(): number {
    this.#pages ??= this.isScrolled
      ? Math.max(1, Math.ceil(this.#bandLength / this.#screen - 0.02))
      : this.#countPages();
    this.#countedSize ||= this.#textSize;
    return this.#pages;
  }

  get page(): number {
    if (!this.isScrolled) return this.#page;
    return this.isAtEnd
      ? this.pageCount - 1
      : Math.min(Math.floor(this.#scrolled / this.#screen + 0.02), this.pageCount - 1);
  }

  get isAtEnd(): boolean {
    if (!this.isScrolled) return this.#page >= this.pageCount - 1;
    return this.#scrolled + this.#screen >= this.#bandLength - scrollTail;
  }

  get isAtStart(): boolean {
    return this.isScrolled ? this.#scrolled <= 1 : this.#page === 0;
  }

  #countPages(): number {
    if (this.geometry.mode === "page") return 1;
    const last = this.#lastShown();
    if (last === null) return 1;
    let page = this.#pageAt(last);
    // A tall table cell or a floating picture may extend beyond the last text.
    const { scrollWidth, scrollHeight } = this.document.documentElement;
    const { mode, width, gap } = this.geometry;
    const band =
      this.#flow === "vertical" ? scrollHeight : scrollWidth - (mode === "double" ? (width + gap) / 2 : 0);
    const end = this.#pageAt(band - gap / 2 - 20);
    for (let i = this.units.units.length - 1; i >= 0 && page < end; i--) {
      page = Math.max(page, Math.min(end, this.#pageAt(this.#unitDistance(i, true) ?? 0)));
    }
    if (this.#ornaments.size && page < end)
      page = Math.max(page, Math.min(end, this.#pageAt(this.#lastOrnament())));
    return page + 1;
  }

  /** The distance of the last ornament after all text, or 0. */
  #lastOrnament(): number {
    const last = this.units.units.at(-1);
    const distances = [...this.document.querySelectorAll("body,body *")].map((element) => {
      const isAround = last && element.contains(last);
      const isAfter = last && last.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING;
      if (!isAround && !isAfter) return 0;
      if (!hasOrnament(element, isAround ? ["::after"] : undefined)) return 0;
      return this.#rectDistance([...element.getClientRects()].at(-1)) ?? 0;
    });
    return Math.max(...distances);
  }

  #lastShown(): number | null {
    for (let i = this.units.units.length - 1; i >= 0; i--) {
      const distance = this.#unitDistance(i, true);
      if (distance !== null) return distance;
    }
    return null;
  }

  /** The page of an offset. Hidden text counts as part of the next visible text. */
  pageOf(offset: number): number {
    const distance = this.#distanceOf(offset);
    return distance === null ? this.pageCount - 1 : Math.min(this.#pageAt(distance), this.pageCount - 1);
  }

  #pageAt(distance: number): number {
    // Hanging punctuation and indents extend into the gap before the page.
    const reach = this.isScrolled ? 1 : this.geometry.gap / 2 + 1;
    return Math.max(0, Math.floor((distance + reach) / this.#step));
  }

  #distanceOf(offset: number): number | null {
    const units = this.units;
    const inner = Math.max(this.piece.start, Math.min(offset, this.piece.end));
    for (let i = units.indexAt(inner); i < units.units.length; i++) {
      const distance = this.#unitDistance(i, false, Math.max(0, inner - (units.starts[i] ?? 0)));
      if (distance !== null) return distance;
    }
    return null;
  }

  /** Offset of the first visible text or picture on a page. */
  startOf(page: number): number {
    if (page <= 0) return this.#firstFrom(Number.NEGATIVE_INFINITY);
    if (page >= this.pageCount) return this.piece.end;
    let start = this.#starts.get(page);
    if (start === undefined) {
      start = this.#firstFrom(page * this.#step - this.geometry.gap / 2 - 1);
      this.#starts.set(page, start);
    }
    return start;
  }

  /** The offsets [start, end) of the visible text. */
  shownRange(): Span {
    if (!this.isScrolled) return { start: this.startOf(this.page), end: this.startOf(this.page + 1) };
    const top = this.#scrolled;
    const start = top < 2 ? this.startOf(0) : this.#firstFrom(top - 2);
    return { start, end: this.isAtEnd ? this.piece.end : this.#firstFrom(top + this.#screen - 8) };
  }

  /** Offset of the first character at or after this distance from the start of the band. */
  #firstFrom(distance: number): number {
    const { units, starts } = this.units;
    const index = firstIndex(units.length, distance, (i) => this.#unitDistance(i, true));
    const unit = units[index];
    const start = starts[index] ?? this.piece.end;
    if (!unit || !isText(unit)) return start;
    const data = unit.data;
    let at = firstIndex(data.length, distance, (i) =>
      /\s/.test(data[i] ?? "") ? null : this.#charDistance(unit, i),
    );
    while (at < data.length - 1 && /\s/.test(data[at] ?? "")) at++;
    return start + at;
  }

  /**
   * The distance of a unit's first or last visible character from the start of the band;
   * or of the first one from `inner` on.
   */
  #unitDistance(index: number, isLast: boolean, inner = 0): number | null {
    const unit = this.units.units[index];
    if (!unit) return null;
    if (!isText(unit)) return this.#rectDistance(unit.getBoundingClientRect());
    const data = unit.data;
    if (isLast) {
      const end = data.trimEnd().length;
      return end ? this.#charDistance(unit, end - 1) : null;
    }
    let at = Math.min(inner, data.length);
    while (at < data.length && /\s/.test(data[at] ?? "")) at++;
    return at < data.length ? this.#charDistance(unit, at) : null;
  }

  #charDistance(unit: Text, at: number): number | null {
    this.#range.setStart(unit, at);
    this.#range.setEnd(unit, Math.min(at + 1, unit.length));
    return this.#rectDistance(this.#range.getClientRects()[0]);
  }

  #rectDistance(rect: DOMRect | undefined): number | null {
    if (!rect || (!rect.width && !rect.height)) return null;
    const { scrollX, scrollY } = this.window;
    const width = this.#beside ? this.frame.clientWidth : this.geometry.width;
    const isSideways = this.isScrolled ? this.#flow === "vertical" : this.#flow !== "vertical";
    if (!isSideways) return rect.top + scrollY;
    return this.#flow === "ltr" ? rect.left + scrollX : width - rect.right - scrollX;
  }

  get #step(): number {
    return this.isScrolled ? this.#screen : pageStep(this.geometry, this.#flow);
  }

  /** The visible length of a scrolled chapter. */
  get #screen(): number {
    return this.#flow === "vertical" ? this.geometry.width : this.geometry.height;
  }

  get #bandLength(): number {
    const root = this.document.documentElement;
    return this.#flow === "vertical" ? root.scrollWidth : root.scrollHeight;
  }

  get #scrolled(): number {
    return this.#flow === "vertical" ? -this.window.scrollX : this.window.scrollY;
  }

  // Moving

  turnTo(page: number): void {
    this.#page = Math.max(0, Math.min(page, this.pageCount - 1));
    // The frame starts with the previous page.
    const first = this.#beside && this.#beside === this.#sideOf(-1) ? this.#page - 1 : this.#page;
    const distance = first * pageStep(this.geometry, this.#flow);
    if (this.#flow === "vertical") this.window.scrollTo(0, distance);
    else this.window.scrollTo(this.#flow === "rtl" ? -distance : distance, 0);
  }

  #sideOf(step: 1 | -1): 1 | -1 {
    return (this.#flow === "rtl") === step > 0 ? -1 : 1;
  }

  /**
   * Extends the frame over the neighbouring page on one side, so that both pages are complete while a turn is animated.
   */
  showBeside(side: -1 | 0 | 1): void {
    const shown = side && this.#canWiden && this.#hasPageAt(side) ? side : 0;
    // After moving a frame that has kept its width, Chromium may leave the new page blank until its drawing changes.
    this.document.documentElement.style.willChange = side && !shown ? "transform" : "";
    if (shown === this.#beside) return;
    const end = shown ? this.#lastShown() : null;
    this.#extendTo(shown);
    // The style sheets' text does not tell all that they do with the width of their window.
    this.#isWidthBound = end !== null && Math.abs((this.#lastShown() ?? 0) - end) > 1;
    if (this.#isWidthBound) this.#extendTo(0);
  }

  /** For the first page of a document, which has no page beside it. */
  redraw(): void {
    if (this.isEmpty || this.#canWiden) return;
    const { style } = this.document.documentElement;
    style.willChange = "transform";
    requestAnimationFrame(() => {
      style.willChange = "";
    });
  }

  #extendTo(shown: -1 | 0 | 1): void {
    this.#beside = shown;
    const { inset, width } = this.geometry;
    const more = shown ? pageStep(this.geometry, this.#flow) : 0;
    this.frame.style.left = `${inset - (shown < 0 ? more : 0)}px`;
    this.frame.style.width = `${width + more}px`;
    this.turnTo(this.#page);
  }

  #hasPageAt(side: 1 | -1): boolean {
    return side === this.#sideOf(1) ? this.#page < this.pageCount - 1 : this.#page > 0;
  }

  /** Not possible where pages lie below each other, or where a book's layout depends on the width of its window. */
  get #canWiden(): boolean {
    if (this.isEmpty || this.isScrolled || this.#flow === "vertical" || this.#isWidthBound) return false;
    return !this.mayHave(
      /\d[sld]?v(?:w|i|min|max)\b|@media[^{]*(?:width|aspect|orientation)/,
      '[style*="vw"]',
    );
  }

  /** Shows the page with this offset. In scroll mode, scrolls the offset to the top. */
  showOffset(offset: number): void {
    if (!this.isScrolled) this.turnTo(this.pageOf(offset));
    else this.#scrollTo(offset <= this.startOf(0) ? 0 : (this.#distanceOf(offset) ?? this.#bandLength) - 4);
  }

  showEnd(): void {
    if (this.isScrolled) this.#scrollTo(this.#bandLength);
    else this.turnTo(this.pageCount - 1);
  }

  /** Turns one page forward or back. False if there is none. */
  step(direction: 1 | -1): boolean {
    this.recount();
    if (direction > 0 ? this.isAtEnd : this.isAtStart) return false;
    if (this.isScrolled) this.#scrollTo(this.#scrolled + direction * (this.#screen - overlap));
    else this.turnTo(this.#page + direction);
    return true;
  }

  /** The scrollable distance before and after the visible part, in pixels. */
  room(): { before: number; after: number; screen: number } {
    const before = this.#scrolled;
    return { before, after: this.#bandLength - before - this.#screen, screen: this.#screen };
  }

  scrollBy(distance: number): void {
    this.#scrollTo(this.#scrolled + distance);
  }

  #scrollTo(distance: number): void {
    if (this.#flow === "vertical") this.window.scrollTo(-distance, 0);
    else this.window.scrollTo(0, distance);
  }
}

/** Binary search for the first of `count` indices at or after `wanted`. Hidden items have no distance. */
function firstIndex(count: number, wanted: number, distanceOf: (index: number) => number | null): number {
  let low = 0;
  let high = count;
  while (low < high) {
    const middle = (low + high) >> 1;
    let at = middle;
    let found: number | null = null;
    for (; at < high && found === null; at++) found = distanceOf(at);
    if (found === null) high = middle;
    else if (found < wanted) low = at;
    else high = middle;
  }
  // Skips hidden items before the result.
  while (low < count && distanceOf(low) === null) low++;
  return low;
}

function loaded(picture: HTMLImageElement): Promise<unknown> {
  return new Promise((resolve) => {
    for (const event of ["load", "error"]) picture.addEventListener(event, resolve, { once: true });
  });
}

function pause(time: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, time));
}

const kept = /^(class|id|lang|xml:lang|dir|style|epub:type)$/;

function takeAttributes(target: Element, source: Element | null): void {
  for (const { name } of [...target.attributes]) target.removeAttribute(name);
  for (const { name, value } of source?.attributes ?? []) {
    if (kept.test(name)) target.setAttribute(name === "xml:lang" ? "lang" : name, value);
  }
}
