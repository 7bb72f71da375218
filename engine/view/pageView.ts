// One laid-out piece of a chapter in a content frame: which place is on which page, and the reverse.

import type { BookOpenOptions } from "../protocol";
import { isText, type SectionText, UnitList } from "../text/sectionText";
import { type Flow, type Geometry, pageStep } from "./geometry";
import type { Piece } from "./pieces";
import { correctingSheet, fitAppSheet, pageSheet } from "./sheet";

export interface PieceContent {
  text: SectionText;
  piece: Piece;
  /** Clean copy of the piece, pictures in place. */
  tree: DocumentFragment;
  sheets: string[];
}

/** What holds beside the book's own sheets. */
export interface TextSetting {
  orientation: BookOpenOptions["textOrientation"];
  /** Of a text whose markup says nothing. */
  direction: "ltr" | "rtl";
}

export class PageView {
  readonly document: Document;
  #content: PieceContent | undefined;
  #geometry: Geometry | undefined;
  #flow: Flow = "ltr";
  #units: UnitList | undefined;
  #range: Range;
  #sheetTexts: string[] = [];
  #pages: number | undefined;
  page = 0;

  constructor(readonly frame: HTMLIFrameElement) {
    const doc = frame.contentDocument;
    if (!doc) throw new Error("The content frame has no document");
    this.document = doc;
    this.#range = doc.createRange();
  }

  get text(): SectionText {
    if (!this.#content) throw new Error("Nothing is on show");
    return this.#content.text;
  }

  get piece(): Piece {
    return this.#content?.piece ?? { from: 0, to: 0 };
  }

  get isEmpty(): boolean {
    return !this.#content;
  }

  get flow(): Flow {
    return this.#flow;
  }

  get geometry(): Geometry {
    if (!this.#geometry) throw new Error("Nothing is on show");
    return this.#geometry;
  }

  isShowing(text: SectionText, piece: Piece): boolean {
    return this.#content?.text === text && this.#content.piece.from === piece.from;
  }

  /** Puts a piece into the frame. Nothing is laid out before the first question about places. */
  fill(content: PieceContent, geometry: Geometry, setting: TextSetting, appSheet: string): void {
    this.#content = content;
    this.#geometry = geometry;
    const source = content.text.document;
    const root = this.document.documentElement;
    const body = this.document.body;
    body.replaceChildren();
    takeAttributes(root, source.documentElement);
    takeAttributes(body, content.text.root === source.documentElement ? null : content.text.root);
    this.#flow = this.#findFlow(content.sheets, setting);
    this.setSheets(appSheet);
    body.append(this.document.adoptNode(content.tree));
  }

  /** How the book itself sets its text, asked of its own sheets while the page is still empty. */
  #findFlow(sheets: string[], { orientation, direction }: TextSetting): Flow {
    if (orientation === "vertical") return "vertical";
    this.#putSheets(sheets);
    const own = getComputedStyle(this.document.body);
    if (orientation !== "horizontal" && own.writingMode.startsWith("vertical")) return "vertical";
    return own.direction === "rtl" ? "rtl" : direction;
  }

  /** Book, app and engine sheets, in this order; only those that changed are parsed again. */
  setSheets(appSheet: string): void {
    this.#putSheets([
      ...(this.#content?.sheets ?? []),
      fitAppSheet(appSheet, this.#flow),
      pageSheet(this.geometry, this.#flow) + correctingSheet,
    ]);
    this.changed();
  }

  #putSheets(sheets: string[]): void {
    const head = this.document.head;
    const elements = [...head.querySelectorAll("style")].filter((style) => !style.dataset.font);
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
    this.#pages = undefined;
  }

  /** The shown copy's text nodes and pictures; offsets are those of the whole document's own text. */
  get units(): UnitList {
    this.#units ??= new UnitList(this.document.body, this.piece.from);
    return this.#units;
  }

  /** Fonts that the laid-out text waits for. */
  async fontsReady(): Promise<void> {
    this.document.body.getBoundingClientRect();
    const loading = [...this.document.fonts].filter((font) => font.status === "loading");
    await Promise.all(loading.map((font) => font.loaded.catch(() => undefined)));
    if (loading.length) this.#pages = undefined;
  }

  /** The DOM range of [start, end) of the document's own text, as far as it is on show here. */
  rangeOf(start: number, end: number): Range {
    const range = this.document.createRange();
    const from = this.units.pointAt(Math.max(start, this.piece.from));
    range.setStart(from.node, from.offset);
    const to = this.units.pointAt(Math.min(end, this.piece.to) - 1);
    range.setEnd(to.node, to.offset + 1);
    return range;
  }

  get isScrolled(): boolean {
    return this.geometry.mode === "scroll";
  }

  get pageCount(): number {
    this.#pages ??= this.#countPages();
    return this.#pages;
  }

  #countPages(): number {
    if (this.isScrolled) {
      const root = this.document.documentElement;
      const [full, seen] =
        this.#flow === "vertical"
          ? [root.scrollWidth, root.clientWidth]
          : [root.scrollHeight, root.clientHeight];
      return Math.max(1, Math.ceil((full - 1) / Math.max(seen, 1)));
    }
    const { units, starts } = this.units;
    for (let i = units.length - 1; i >= 0; i--) {
      const page = this.#pageOfUnit(i, true);
      if (page === null) continue;
      // An odd number of columns leaves half a screen, which has to be there to scroll to.
      const isHalf = this.geometry.mode === "double" && starts[i] !== undefined;
      this.document.documentElement.toggleAttribute("data-pavrik-odd", isHalf);
      return page + 1;
    }
    return 1;
  }

  /** Page on which the place is; places that are not shown count with the next one that is. */
  pageOf(offset: number): number {
    const units = this.units;
    const inner = Math.max(this.piece.from, Math.min(offset, this.piece.to));
    for (let i = units.indexAt(inner); i < units.units.length; i++) {
      const page = this.#pageOfUnit(i, false, inner - (units.starts[i] ?? 0));
      if (page !== null) return Math.min(page, this.pageCount - 1);
    }
    return this.pageCount - 1;
  }

  /** Offset of the first thing on a page. */
  startOf(page: number): number {
    if (page <= 0) return this.#firstShown();
    if (page >= this.pageCount) return this.piece.to;
    const units = this.units;
    let low = 0;
    let high = units.units.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      let at = middle;
      let found: number | null = null;
      for (; at < high && found === null; at++) found = this.#pageOfUnit(at, true);
      if (found === null) high = middle;
      else if (found < page) low = at;
      else high = middle;
    }
    const unit = units.units[low];
    const start = units.starts[low] ?? this.piece.to;
    if (!unit || !isText(unit)) return start;
    let from = 0;
    let to = unit.length;
    while (from < to) {
      const middle = (from + to) >> 1;
      let at = middle;
      let found: number | null = null;
      for (; at < to && found === null; at++) found = this.#pageOfRect(this.#charRect(unit, at));
      if (found === null) to = middle;
      else if (found < page) from = at;
      else to = middle;
    }
    while (from < unit.length - 1 && /\s/.test(unit.data[from] ?? "")) from++;
    return start + from;
  }

  #firstShown(): number {
    const { units, starts } = this.units;
    for (let i = 0; i < units.length; i++) {
      const unit = units[i];
      if (!unit || this.#pageOfUnit(i, false) === null) continue;
      return (starts[i] ?? 0) + (isText(unit) ? Math.max(0, unit.data.search(/\S/)) : 0);
    }
    return this.piece.from;
  }

  /** Page of a unit's first or last shown character, or of the one at `inner`. */
  #pageOfUnit(index: number, isLast: boolean, inner = 0): number | null {
    const unit = this.units.units[index];
    if (!unit) return null;
    if (!isText(unit)) return this.#pageOfRect(unit.getBoundingClientRect());
    const data = unit.data;
    if (isLast) {
      const end = data.trimEnd().length;
      return end ? this.#pageOfRect(this.#charRect(unit, end - 1)) : null;
    }
    let at = Math.max(0, Math.min(inner, data.length - 1));
    while (at < data.length && /\s/.test(data[at] ?? "")) at++;
    return at < data.length ? this.#pageOfRect(this.#charRect(unit, at)) : null;
  }

  #charRect(unit: Text, at: number): DOMRect | undefined {
    this.#range.setStart(unit, at);
    this.#range.setEnd(unit, Math.min(at + 1, unit.length));
    return this.#range.getClientRects()[0];
  }

  #pageOfRect(rect: DOMRect | undefined): number | null {
    if (!rect || (!rect.width && !rect.height)) return null;
    const { width, height, gap } = this.geometry;
    const view = this.#window;
    if (this.isScrolled) {
      const distance =
        this.#flow === "vertical" ? width - rect.right - view.scrollX : rect.top + view.scrollY;
      return Math.max(0, Math.floor((distance + 1) / (this.#flow === "vertical" ? width : height)));
    }
    const distance = {
      ltr: rect.left + view.scrollX,
      rtl: width - rect.right - view.scrollX,
      vertical: rect.top + view.scrollY,
    }[this.#flow];
    // Hanging marks and indents reach into the gap before their page.
    return Math.max(0, Math.floor((distance + gap / 2 + 1) / pageStep(this.geometry, this.#flow)));
  }

  get #window(): Window {
    const view = this.frame.contentWindow;
    if (!view) throw new Error("The content frame is gone");
    return view;
  }

  turnTo(page: number): void {
    this.page = Math.max(0, Math.min(page, this.pageCount - 1));
    const distance = this.page * pageStep(this.geometry, this.#flow);
    if (this.#flow === "vertical") this.#window.scrollTo(0, distance);
    else this.#window.scrollTo(this.#flow === "rtl" ? -distance : distance, 0);
  }

  /** Text on show: [start, end) offsets. */
  shownRange(): { start: number; end: number } {
    return { start: this.startOf(this.page), end: this.startOf(this.page + 1) };
  }
}

const kept = /^(class|id|lang|xml:lang|dir|style|epub:type)$/;

function takeAttributes(target: Element, source: Element | null): void {
  for (const { name } of [...target.attributes]) target.removeAttribute(name);
  for (const { name, value } of source?.attributes ?? []) {
    if (kept.test(name)) target.setAttribute(name === "xml:lang" ? "lang" : name, value);
  }
}
