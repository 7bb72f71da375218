// A laid-out part of a chapter in a content frame: which place is where on the pages, and the reverse.

import type { BookOpenOptions } from "../protocol";
import type { Span } from "../text/blocks";
import type { Direction } from "../text/direction";
import { isText, type SectionText, UnitList } from "../text/sectionText";
import { bookLayoutSheet } from "./bookLayouts";
import { fitStart, fitToPage } from "./fitToPage";
import { border, type Flow, type Geometry, overlap, pageStep } from "./geometry";
import { sizeMark } from "./imageSize";
import { forgetOverflow } from "./overflow";
import { Pull } from "./pull";
import { againstFlow, baseSheet, engineSheet, fitAppSheet, scrollTail } from "./sheet";

export interface PieceContent {
  text: SectionText;
  /** The part of the document's text that is in the tree. */
  piece: Span;
  /** Clean copy of the piece, pictures in place. */
  tree: DocumentFragment;
  sheets: string[];
}

/** What holds beside the book's own sheets. */
export interface TextSetting {
  orientation: BookOpenOptions["textOrientation"];
  /** Of a text whose markup says nothing. */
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
  /** Where pages start, as far as it was asked. */
  readonly #starts = new Map<number, number>();
  #page = 0;
  /** The side on which another page is in sight, too, while this one moves. */
  #beside: -1 | 0 | 1 = 0;

  constructor(readonly frame: HTMLIFrameElement) {
    const doc = frame.contentDocument;
    if (!doc) throw new Error("The content frame has no document");
    this.document = doc;
    this.pull = new Pull(frame, (side) => this.showBeside(side));
    this.#range = doc.createRange();
    // A picture that turns out broken has another size than its first bytes told.
    doc.addEventListener("error", () => this.#remeasure(), true);
  }

  get text(): SectionText {
    if (!this.#content) throw new Error("Nothing is on show");
    return this.#content.text;
  }

  /** The part of the document's own text that is laid out here. */
  get piece(): Span {
    return this.#content?.piece ?? { start: 0, end: 0 };
  }

  get isEmpty(): boolean {
    return !this.#content;
  }

  /** Nothing of the text is to be seen, and no picture. */
  get isBlank(): boolean {
    if (this.#lastShown() !== null) return false;
    return !this.mayHave(/background[^;}]{0,80}url\(/, '[style*="url("]') || !this.#hasBackdrop;
  }

  get #hasBackdrop(): boolean {
    return [...this.document.querySelectorAll("body, body *")].some(
      (element) =>
        element.getClientRects().length && getComputedStyle(element).backgroundImage.includes("url("),
    );
  }

  /** Whether the book's sheets or its elements say something that is worth measuring for. */
  mayHave(inSheets: RegExp, elements: string): boolean {
    return Boolean(
      this.#content?.sheets.some((css) => inSheets.test(css)) || this.document.body.querySelector(elements),
    );
  }

  /** Letters are light there. */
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

  /** A fixed page is shown larger or smaller than it is laid out. */
  get scale(): number {
    return this.frame.getBoundingClientRect().width / this.frame.clientWidth || 1;
  }

  holds(text: SectionText, piece: Span): boolean {
    const own = this.#content;
    return own?.text === text && own.piece.start <= piece.start && own.piece.end >= piece.end;
  }

  // Content

  /** Puts a piece into the frame. Nothing is laid out before the first question about places. */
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
    this.document.body.append(this.document.adoptNode(tree));
  }

  /** Adds the piece before or after to a scrolled chapter. The browser keeps the text on show in place. */
  extend({ piece, tree }: PieceContent): void {
    if (!this.#content) return;
    const { body } = this.document;
    const own = this.piece;
    const { before, length } = { before: this.#scrolled, length: this.#bandLength };
    if (piece.start >= own.end) body.append(this.document.adoptNode(tree));
    else body.prepend(this.document.adoptNode(tree));
    // At the very start there is nothing above that the browser could hold on to.
    if (piece.start < own.start && before < 1) this.#scrollTo(before + this.#bandLength - length);
    const whole = { start: Math.min(own.start, piece.start), end: Math.max(own.end, piece.end) };
    this.#content = { ...this.#content, piece: whole };
    this.changed();
  }

  /** How a document itself sets its text, asked of its own sheets in the frame, which is emptied for it. */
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

  /** Book, app and engine sheets, in this order; only those that changed are parsed again. */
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

  /** Above the letters of a page's first line: the app's own line stands in the middle of it. */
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

  /** Fixed pages count with what browsers do by themselves. */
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

  /** To be called after any change of the shown tree. */
  changed(): void {
    this.#units = undefined;
    this.#remeasure();
  }

  #remeasure(): void {
    this.#pages = undefined;
    this.#starts.clear();
  }

  /** The shown copy's text nodes and pictures; offsets are those of the whole document's own text. */
  get units(): UnitList {
    this.#units ??= new UnitList(this.document.body, this.piece.start);
    return this.#units;
  }

  /** Waits for the fonts and pictures that the text needs, then makes what is too wide fit its column. */
  async settle(): Promise<void> {
    if (this.geometry.mode !== "page") fitStart(this);
    // Most pictures have their size without being loaded. A fixed page counts nothing.
    const unsized =
      this.geometry.mode === "page"
        ? []
        : this.document.querySelectorAll<HTMLImageElement>(`img:not([${sizeMark}])`);
    await Promise.all([...unsized].filter(({ complete }) => !complete).map(loaded));
    // A font that lacks some letters calls for the next.
    for (let loading = this.#loadingFonts(); loading.length; loading = this.#loadingFonts()) {
      await Promise.all(loading.map((font) => font.loaded.catch(() => undefined)));
    }
    this.#remeasure();
    if (this.geometry.mode === "page") return;
    this.#fitNotes();
    fitToPage(this);
    this.#remeasure();
  }

  /** Those that a layout asks for. */
  #loadingFonts(): FontFace[] {
    if (!this.document.fonts.size) return [];
    this.document.body.getBoundingClientRect();
    return [...this.document.fonts].filter((font) => font.status === "loading");
  }

  /** Notes are hidden where they stand in a text; a chapter of nothing but notes shows them. */
  #fitNotes(): void {
    const root = this.document.documentElement;
    root.removeAttribute("data-pavrik-notes");
    if (!this.document.querySelector("aside") || this.#lastShown() !== null) return;
    root.setAttribute("data-pavrik-notes", "");
  }

  /** The DOM range of [start, end) of the document's own text, as far as it is on show here. */
  rangeOf(start: number, end: number): Range {
    const range = this.document.createRange();
    const from = this.units.pointAt(Math.max(start, this.piece.start));
    range.setStart(from.node, from.offset);
    const to = this.units.pointAt(Math.min(end, this.piece.end) - 1);
    range.setEnd(to.node, to.offset + 1);
    return range;
  }

  // Pages. Everything lies on one long band: pages side by side, or one scrolled column.

  get pageCount(): number {
    this.#pages ??= this.isScrolled
      ? Math.max(1, Math.ceil(this.#bandLength / this.#screen - 0.02))
      : this.#countPages();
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
    // A long cell of a table, or a picture at the side, may go on beyond the last words.
    const { scrollWidth, scrollHeight } = this.document.documentElement;
    const { mode, width, gap } = this.geometry;
    const band =
      this.#flow === "vertical" ? scrollHeight : scrollWidth - (mode === "double" ? (width + gap) / 2 : 0);
    const end = this.#pageAt(band - gap / 2 - 20);
    for (let i = this.units.units.length - 1; i >= 0 && page < end; i--) {
      page = Math.max(page, Math.min(end, this.#pageAt(this.#unitDistance(i, true) ?? 0)));
    }
    return page + 1;
  }

  #lastShown(): number | null {
    for (let i = this.units.units.length - 1; i >= 0; i--) {
      const distance = this.#unitDistance(i, true);
      if (distance !== null) return distance;
    }
    return null;
  }

  /** Page on which the place is; places that are not shown count with the next one that is. */
  pageOf(offset: number): number {
    const distance = this.#distanceOf(offset);
    return distance === null ? this.pageCount - 1 : Math.min(this.#pageAt(distance), this.pageCount - 1);
  }

  #pageAt(distance: number): number {
    // Hanging marks and indents reach into the gap before their page.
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

  /** Offset of the first thing on a page. */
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

  /** Text on show: [start, end) offsets. */
  shownRange(): Span {
    if (!this.isScrolled) return { start: this.startOf(this.page), end: this.startOf(this.page + 1) };
    const top = this.#scrolled;
    const start = top < 2 ? this.startOf(0) : this.#firstFrom(top - 2);
    return { start, end: this.isAtEnd ? this.piece.end : this.#firstFrom(top + this.#screen - 8) };
  }

  /** Offset of the first character that lies at or after a distance along the band. */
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

  /** Where a unit's first or last shown character lies, or the one from `inner` on. */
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

  /** Length of what is seen of a scrolled chapter. */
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

  // Moves

  turnTo(page: number): void {
    this.#page = Math.max(0, Math.min(page, this.pageCount - 1));
    // The frame begins with the page before.
    const first = this.#beside && this.#beside === this.#sideOf(-1) ? this.#page - 1 : this.#page;
    const distance = first * pageStep(this.geometry, this.#flow);
    if (this.#flow === "vertical") this.window.scrollTo(0, distance);
    else this.window.scrollTo(this.#flow === "rtl" ? -distance : distance, 0);
  }

  #sideOf(step: 1 | -1): 1 | -1 {
    return (this.#flow === "rtl") === step > 0 ? -1 : 1;
  }

  /**
   * Draws the frame out over the page at one side. For the eye only: a page that moves takes that one along, and both pass
   * the window's edges whole.
   */
  showBeside(side: -1 | 0 | 1): void {
    const shown = side && this.#canWiden && this.#hasPageAt(side) ? side : 0;
    if (shown === this.#beside) return;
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

  /** Not where the pages lie below each other, or where a book asks for the width of its window. */
  get #canWiden(): boolean {
    if (this.isEmpty || this.isScrolled || this.#flow === "vertical") return false;
    return !this.mayHave(/\dv(?:w|i|min|max)\b|@media[^{]*(?:width|aspect)/, '[style*="vw"]');
  }

  /** Shows the page that holds a place; when scrolling, the place stands at the top. */
  showOffset(offset: number): void {
    if (!this.isScrolled) this.turnTo(this.pageOf(offset));
    else this.#scrollTo(offset <= this.startOf(0) ? 0 : (this.#distanceOf(offset) ?? this.#bandLength) - 4);
  }

  showEnd(): void {
    if (this.isScrolled) this.#scrollTo(this.#bandLength);
    else this.turnTo(this.pageCount - 1);
  }

  /** One page on or back; false when there is none. */
  step(direction: 1 | -1): boolean {
    if (direction > 0 ? this.isAtEnd : this.isAtStart) return false;
    if (this.isScrolled) this.#scrollTo(this.#scrolled + direction * (this.#screen - overlap));
    else this.turnTo(this.#page + direction);
    return true;
  }

  /** What is laid out before and after the screen, in pixels. */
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

/** First of `count` indices that lies at or after `wanted`; those that are not shown have no place. */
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
  // What is not shown before the found one does not count as the start.
  while (low < count && distanceOf(low) === null) low++;
  return low;
}

function loaded(picture: HTMLImageElement): Promise<unknown> {
  return new Promise((resolve) => {
    for (const event of ["load", "error"]) picture.addEventListener(event, resolve, { once: true });
  });
}

const kept = /^(class|id|lang|xml:lang|dir|style|epub:type)$/;

function takeAttributes(target: Element, source: Element | null): void {
  for (const { name } of [...target.attributes]) target.removeAttribute(name);
  for (const { name, value } of source?.attributes ?? []) {
    if (kept.test(name)) target.setAttribute(name === "xml:lang" ? "lang" : name, value);
  }
}
