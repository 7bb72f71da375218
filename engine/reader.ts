// The open book: which place is on show, how the reader moves, and what the app is told about it.
//
// Every command runs in one queue, in the order in which it came, and waits until the chapter before
// it stands. One move posts at most one "content-loaded" and then exactly one "page-changed".

import type { Book } from "./book/book";
import type { Feature } from "./feature";
import { post, postError } from "./host";
import { cfiStep, Locations, offsetIn, type Place } from "./locations";
import type { BookLocation, BookOpenOptions, LocationLike, Progress } from "./protocol";
import { SectionText } from "./text/sectionText";
import { offsetOfXpath, parseXpath } from "./text/xpath";
import { cleanTree } from "./view/contentFrame";
import { Fonts } from "./view/fonts";
import { type Geometry, measureWindow } from "./view/geometry";
import type { PageView } from "./view/pageView";
import { copyPiece, cutPieces, type Piece } from "./view/pieces";
import { Resources } from "./view/resources";
import { Stage } from "./view/stage";

export class Reader {
  readonly features: Feature[] = [];
  readonly stage: Stage;
  readonly resources: Resources;
  readonly locations: Locations;
  readonly fonts = new Fonts();
  geometry: Geometry;
  /** Where the reader has chosen to be; it survives every change of layout. */
  place: Place = { section: 0, offset: 0 };
  #location: BookLocation | undefined;
  #appSheet = "";
  #isStarted = false;
  #isClosed = false;
  /** The app's totals are those of an older layout. */
  #isRelaid = true;
  #shownSection = -1;
  #queue: Promise<unknown> = Promise.resolve();
  readonly #texts = new Map<number, Promise<SectionText>>();
  readonly #pieces = new WeakMap<SectionText, Piece[]>();
  #pageCounts = new Map<number, number>();
  readonly #onResize = () => this.run(() => this.#resize());

  constructor(
    readonly book: Book,
    readonly options: BookOpenOptions,
  ) {
    this.geometry = measureWindow(options.readerMode, options.pageGap);
    this.resources = new Resources(book);
    this.locations = new Locations(book);
    this.stage = new Stage(this.geometry);
    window.addEventListener("resize", this.#onResize);
  }

  /** Runs a task after all earlier ones. A closed reader answers nobody. */
  run<T>(task: () => T | Promise<T>): Promise<T> {
    const result = this.#queue.then(() => (this.#isClosed ? new Promise<never>(() => undefined) : task()));
    this.#queue = result.catch(() => undefined);
    return result;
  }

  /** For commands whose callers do not wait: a failure is told to the app. */
  do(task: () => unknown): void {
    this.run(async () => task()).catch(postError);
  }

  close(): void {
    this.#isClosed = true;
    window.removeEventListener("resize", this.#onResize);
    for (const feature of this.features) feature.close?.();
    this.stage.close();
    this.resources.close();
    this.fonts.close();
  }

  get view(): PageView | undefined {
    const view = this.stage.current;
    return view?.isEmpty ? undefined : view;
  }

  /** True where the next page lies to the left. */
  get isReversed(): boolean {
    const isRtl = this.view ? this.view.flow !== "ltr" : this.book.direction === "rtl";
    const isSwapped = this.options.revertDirection === "yes" && this.options.textOrientation !== "vertical";
    return isRtl !== isSwapped;
  }

  /** A document's own text. The last few stay in memory. */
  textOf(section: number): Promise<SectionText> {
    let text = this.#texts.get(section);
    if (text) this.#texts.delete(section);
    else text = this.#loadText(section);
    this.#texts.set(section, text);
    const oldest = this.#texts.keys().next().value;
    if (this.#texts.size > 6 && oldest !== undefined) this.#texts.delete(oldest);
    return text;
  }

  async #loadText(index: number): Promise<SectionText> {
    const section = this.book.sections[index];
    if (!section) throw new Error(`The book has no document ${index}`);
    return new SectionText(await section.load(), index, cfiStep(section.cfi, index));
  }

  #piecesOf(text: SectionText): Piece[] {
    let pieces = this.#pieces.get(text);
    if (!pieces) {
      pieces = cutPieces(text);
      this.#pieces.set(text, pieces);
    }
    return pieces;
  }

  // Moves

  async goToLocation(location: LocationLike): Promise<void> {
    if (!Object.keys(location).length) return;
    const section = this.locations.sectionOf(location);
    const text = await this.textOf(section);
    const share = this.locations.atFraction(Number(location.percentage));
    const offset = offsetIn(text, location, share.section === section ? share.inside : 0);
    // The place comes back as it was saved, and stays so until the reader moves.
    const kept = isOwn(location) ? location : undefined;
    await this.goTo({ section, offset }, kept);
  }

  async goToXpath(xpath: string): Promise<void> {
    const parsed = parseXpath(xpath);
    if (!parsed || !this.book.sections[parsed.section]) return;
    const text = await this.textOf(parsed.section);
    await this.goTo({ section: parsed.section, offset: offsetOfXpath(text, parsed.steps) });
  }

  async goToFraction(fraction: number): Promise<void> {
    const { section, inside } = this.locations.atFraction(fraction);
    const text = await this.textOf(section);
    const near = Math.min(Math.round(inside * text.length), Math.max(0, text.length - 1));
    const word = text.text.slice(Math.max(0, near - 40), near + 1).search(/\S+$/);
    await this.goTo({ section, offset: word < 0 ? near : Math.max(0, near - 40) + word });
  }

  async goToAnchor(section: number, id: string): Promise<void> {
    if (!this.book.sections[section]) return;
    const text = await this.textOf(section);
    await this.goTo({ section, offset: id ? (text.offsetOfId(id) ?? 0) : 0 });
  }

  async goTo(place: Place, kept?: BookLocation): Promise<void> {
    this.#isStarted = true;
    const view = await this.#show(place);
    view.turnTo(view.pageOf(place.offset));
    this.place = place;
    this.#location = kept ?? (await this.#describe(view, place.offset));
    this.stage.reveal(view);
    this.#postMove(view);
  }

  /** One page on or back, over the ends of pieces and chapters. */
  async turn(step: 1 | -1): Promise<void> {
    const view = this.view;
    if (!view || !this.#isStarted) return;
    const page = view.page + step;
    if (page >= 0 && page < view.pageCount) {
      const from = view.page;
      view.turnTo(page);
      this.stage.slide(view, view, view.page - from, this.options.animation);
      this.#arrive(view);
      return;
    }
    const next = await this.#beyond(view, step);
    if (!next) {
      // The last page may have been reached by a change of size: the app learns it now.
      if (step > 0 && this.#location?.percentage !== "1") this.#arrive(view);
      return;
    }
    await this.#enter(next.section, next.piece, step > 0 ? "first" : "last", step);
  }

  async turnChapter(step: 1 | -1): Promise<void> {
    if (!this.#isStarted) return;
    const section = this.#neighbour(this.place.section, step);
    if (section !== null) await this.#enter(section, 0, "first", 0);
  }

  async #enter(section: number, piece: number, end: "first" | "last", step: number): Promise<void> {
    const text = await this.textOf(section);
    const pieces = this.#piecesOf(text);
    const wanted = pieces.at(piece) ?? pieces[0];
    if (!wanted) return;
    const before = this.view;
    const view = await this.#show({ section, offset: wanted.from }, wanted);
    view.turnTo(end === "first" ? 0 : view.pageCount - 1);
    this.stage.reveal(view);
    if (before && step) this.stage.slide(before, view, step, this.options.animation);
    this.#arrive(view);
  }

  /** The piece that follows or precedes the shown one, in this chapter or the next. */
  async #beyond(view: PageView, step: 1 | -1): Promise<{ section: number; piece: number } | null> {
    const pieces = this.#piecesOf(view.text);
    const index = pieces.findIndex((piece) => piece.from === view.piece.from) + step;
    if (pieces[index] && index >= 0) return { section: view.text.index, piece: index };
    const section = this.#neighbour(view.text.index, step);
    return section === null ? null : { section, piece: step > 0 ? 0 : -1 };
  }

  #neighbour(section: number, step: 1 | -1): number | null {
    for (let at = section + step; at >= 0 && at < this.book.sections.length; at += step) {
      if (!this.book.sections[at]?.isAside) return at;
    }
    return null;
  }

  // Showing

  /** Lays out the piece that holds a place, unless it stands already. */
  async #show(place: Place, wanted?: Piece): Promise<PageView> {
    const text = await this.textOf(place.section);
    const pieces = this.#piecesOf(text);
    const piece = wanted ??
      pieces.findLast((candidate) => candidate.from <= place.offset) ?? { from: 0, to: text.length };
    const current = this.view;
    if (current?.isShowing(text, piece)) return current;

    const href = this.book.sections[place.section]?.href ?? "";
    const tree = copyPiece(text, piece);
    cleanTree(tree);
    const [sheets] = await Promise.all([
      this.resources.sheets(text.document, href),
      this.resources.fillPictures(tree, href),
    ]);
    const view = await this.stage.spare((fresh) => {
      this.fonts.addTo(fresh.document);
      for (const feature of this.features) feature.attach?.(fresh);
    });
    const setting = { orientation: this.options.textOrientation, direction: this.#textDirection() };
    view.fill({ text, piece, tree, sheets }, this.geometry, setting, this.#appSheet);
    for (const feature of this.features) feature.dress?.(view);
    await view.fontsReady();
    this.#countPages(view);
    return view;
  }

  #textDirection(): "ltr" | "rtl" {
    return /^(ar|he|fa|ur|yi|ps|sd|ug|dv)\b/i.test(this.book.metadata.language) ? "rtl" : "ltr";
  }

  #countPages(view: PageView): void {
    if (view.text.index !== this.#shownSection) this.#pageCounts = new Map();
    this.#pageCounts.set(view.piece.from, view.pageCount);
  }

  /** The reader has moved to the page on show: its first word is the new place. */
  #arrive(view: PageView): void {
    const offset = view.startOf(view.page);
    this.place = { section: view.text.index, offset };
    this.#location = this.locations.describe(view.text, offset, this.#isLastPage(view));
    this.#postMove(view);
  }

  async #describe(view: PageView, offset: number): Promise<BookLocation> {
    return this.locations.describe(view.text, offset, this.#isLastPage(view));
  }

  #isLastPage(view: PageView): boolean {
    return (
      view.page === view.pageCount - 1 &&
      view.piece.to >= view.text.length &&
      this.#neighbour(view.text.index, 1) === null
    );
  }

  #postMove(view: PageView): void {
    const bookLocation = this.#location;
    if (!bookLocation) return;
    const progress = this.progress(view);
    if (this.#isRelaid || this.#shownSection !== view.text.index) {
      post({ event: "content-loaded", bookLocation, progress });
      this.#isRelaid = false;
      this.#shownSection = view.text.index;
    }
    post({ event: "page-changed", bookLocation, progress, pageRange: view.shownRange() });
    for (const feature of this.features) feature.moved?.(view);
  }

  /** Pages of the chapter. Pieces that were never laid out count by the length of their text. */
  progress(view: PageView): Progress {
    const pieces = this.#piecesOf(view.text);
    let known = 0;
    let characters = 0;
    for (const piece of pieces) {
      const count = this.#pageCounts.get(piece.from);
      if (count === undefined) continue;
      known += count;
      characters += piece.to - piece.from;
    }
    const pagesOf = (piece: Piece) =>
      this.#pageCounts.get(piece.from) ??
      Math.max(1, Math.round(((piece.to - piece.from) * known) / Math.max(1, characters)));
    let before = 0;
    let total = 0;
    for (const piece of pieces) {
      if (piece.from < view.piece.from) before += pagesOf(piece);
      total += pagesOf(piece);
    }
    return { currentPage: before + view.page + 1, totalPage: total };
  }

  // Changes of layout: the place stays, and nothing is posted until the app comes back to it.

  async setStyle(css: string): Promise<void> {
    this.#appSheet = css;
    await this.relayout((view) => view.setSheets(css));
  }

  async addFont(family: string, url: string): Promise<void> {
    if (!family || !url) return;
    await this.fonts.load(family, url);
    await this.relayout((view) => this.fonts.addTo(view.document));
  }

  async relayout(change: (view: PageView) => void | Promise<void>): Promise<void> {
    this.#isRelaid = true;
    this.#pageCounts = new Map();
    const view = this.view;
    if (!view) return;
    await change(view);
    await view.fontsReady();
    this.#countPages(view);
    view.turnTo(view.pageOf(this.place.offset));
    for (const feature of this.features) feature.moved?.(view);
  }

  async #resize(): Promise<void> {
    const geometry = measureWindow(this.options.readerMode, this.options.pageGap);
    if (geometry.width === this.geometry.width && geometry.height === this.geometry.height) return;
    this.geometry = geometry;
    this.stage.setGeometry(geometry);
    await this.relayout((view) => view.setGeometry(geometry, this.#appSheet));
    const view = this.view;
    if (!view || !this.#location || !this.#isStarted) return;
    this.#isRelaid = false;
    post({ event: "content-loaded", bookLocation: this.#location, progress: this.progress(view) });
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
