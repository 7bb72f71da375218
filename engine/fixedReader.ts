// A book with fixed-layout pages, each a document of its own. Chapters of flowing text can stand between them.

import { type Book, isFixedPage } from "./book/book";
import type { Place, Spot } from "./locations";
import type { BookOpenOptions, Progress } from "./protocol";
import { Reader, type Scroller } from "./reader";
import { blockSpans, type Span } from "./text/blocks";
import type { SectionText } from "./text/sectionText";
import type { Geometry } from "./view/geometry";
import type { Size } from "./view/imageSize";
import { fillPage, isMadeForScreen, pageSize, pictureSize } from "./view/pageSize";
import { PageStrip, type Run, spreadsOf } from "./view/pageStrip";
import type { PageView } from "./view/pageView";
import type { Pull } from "./view/pull";
import type { Stage } from "./view/stage";
import type { Aim } from "./view/viewpoint";
import type { Zoom } from "./view/zoom";

/** Options that would move the invisible text of a painted page away from the painted glyphs are switched off. */
const asPainted: Partial<BookOpenOptions> = {
  isBionic: "no",
  isIndent: "no",
  textRules: [],
  textOrientation: "horizontal",
};

/** How long a jump waits for the page's painting before it shows the page without. */
const paintTime = 300;

/**
 * Two surfaces share the window: the inherited stage shows chapters of flowing text, and the strip
 * shows runs of fixed pages. Most overrides ask `isFlowing` or `isFixedPage` and hand flowing text
 * to the base class. A jump goes through `show`, which fills the page's frame, and `reveal`, which
 * brings up the right surface and hides the other. `place` names the current page; in a strip that
 * scrolls, `followScroll` updates it from the viewpoint.
 */
export class FixedReader extends Reader {
  readonly strip: PageStrip;
  /**
   * The page whose content a view was last filled with. The number is compared too, so a view
   * recorded for another page is filled again.
   */
  readonly #filled = new WeakMap<PageView, number>();

  constructor(book: Book, options: BookOpenOptions, before?: Stage) {
    // `asPainted` is spread last, so it wins over the user's choices.
    super(book, book.pageCount ? { ...options, ...asPainted } : options, before);
    const isSwapped = options.revertDirection === "yes";
    // True if exactly one of the two holds: a right-to-left book with swapped direction runs left
    // to right.
    const isRtl = (book.direction === "rtl") !== isSwapped;
    const { gap, inset } = this.geometry;
    // Sections of flowing text get "center" as a filler, so that the list keeps one entry for each
    // section and can be indexed by page.
    const sides = book.sections.map(({ spread }, index) => (isFixedPage(book, index) ? spread : "center"));
    const setting = {
      mode: options.readerMode,
      margin: inset - 20,
      gap,
      isRtl,
      sides,
      spreads: spreadsOf(sides, isRtl),
      isForReading: Boolean(book.sections[0]?.paint),
    };
    this.strip = new PageStrip(setting, book.sections.length);
    this.stage.adopt(this.strip.element);
  }

  /** The visible page belongs to a chapter of flowing text. */
  get isFlowing(): boolean {
    return this.stage.current !== undefined;
  }

  override get view(): PageView | undefined {
    return this.isFlowing ? super.view : this.strip.view(this.place.section);
  }

  override get views(): PageView[] {
    if (this.isFlowing) return super.views;
    // Pages that have no frame yet are left out.
    return this.#pagesAt(this.place.section).flatMap((page) => this.strip.view(page) ?? []);
  }

  /** A page, and the one beside it in double-page mode. */
  #pagesAt(page: number): number[] {
    return this.strip.isScrolled ? [page] : this.strip.pagesWith(page);
  }

  override get isReversed(): boolean {
    // A reflowable book leaves its direction to the base class even while one of its fixed pages
    // is visible.
    return this.book.layout === "reflowable" ? super.isReversed : this.strip.setting.isRtl;
  }

  override async findDirection(): Promise<void> {
    const hasText = this.book.sections.some((_, section) => !isFixedPage(this.book, section));
    if (hasText) await super.findDirection();
  }

  /**
   * Resolves once the page is filled and, in a visible window, also painted or out of patience.
   * `wanted` matters only for flowing text.
   */
  protected override async show(place: Place, wanted?: Span): Promise<PageView> {
    const { section } = place;
    if (!isFixedPage(this.book, section)) return super.show(place, wanted);
    // The run is kept while the jump stays within it, and replaced only when the page lies
    // outside.
    if (!this.#isInRun(section)) this.strip.setRun(this.#runAround(section));
    // Painting takes time, so the wanted page comes first and the neighbouring ones follow.
    if (this.book.pageCount && this.strip.isScrolled)
      await this.#fillPage(section, this.strip.pagesWith(section));
    else await this.#fillAround(section);
    const view = this.strip.view(section);
    if (!view) throw new Error(`Page ${section} has no frame`);
    // Browsers don't paint hidden pages, and slow down their timers.
    if (document.visibilityState === "visible") {
      const patience = new Promise((resolve) => setTimeout(resolve, paintTime));
      await Promise.race([this.strip.painted(this.#pagesAt(section)), patience]);
    }
    return view;
  }

  #isInRun(page: number): boolean {
    return page >= this.strip.run.first && page <= this.strip.run.last;
  }

  /**
   * Grows from the page in both directions until a section is not a fixed page. If sections 0 to 3
   * and 5 to 8 are fixed and 4 is flowing text, page 6 gives the run 5 to 8.
   */
  #runAround(page: number): Run {
    let [first, last] = [page, page];
    while (isFixedPage(this.book, first - 1)) first--;
    while (isFixedPage(this.book, last + 1)) last++;
    return { first, last };
  }

  async #fillAround(page: number): Promise<void> {
    // Twice: the first pass measures the pages, which may bring others near enough to be visible.
    await this.#fillPages(this.strip.pagesWith(page));
    // `pagesWith` is asked again because the sizes have changed. Pages filled in the first pass
    // return at once.
    await this.#fillPages(this.strip.pagesWith(page));
  }

  async #surround(page: number): Promise<void> {
    await this.#fillAround(page);
    this.strip.reveal(this.strip.pagesWith(page));
  }

  async #fillPages(pages: number[]): Promise<void> {
    for (const page of pages) await this.#fillPage(page, pages);
  }

  /**
   * If the section can be measured without its text, the frame is made and painting starts before
   * the text is ready. Otherwise the size comes from the document, a picture in it, the screen, or
   * what the strip already assumes, in that order.
   */
  async #fillPage(page: number, wanted: number[]): Promise<void> {
    const known = this.strip.view(page);
    if (known && this.#filled.get(known) === page) return;
    const { paint, measure } = this.book.sections[page] ?? {};
    // Not awaited here, so the text loads while the page is being measured.
    const reading = this.textOf(page);
    // A failed measurement is no error: the size is then taken from the text's document below.
    const early = await measure?.().catch(() => undefined);
    if (paint && early) {
      await this.#frameFor(page, wanted, early);
      this.strip.paint(page, paint, (error) => this.tellOnce(error));
    }
    const text = await reading;
    const content = await this.prepare(text, { start: 0, end: text.length });
    this.strip.setSide(page, this.book.sections[page]?.spread);
    const told = early ?? pageSize(text.document) ?? pictureSize(content.tree);
    const isForScreen = !told && isMadeForScreen(text.document);
    const size = told ?? (isForScreen ? this.#screen : this.strip.sizeOf(page));
    fillPage(content.tree, text.document);
    // If the frame was made early, this returns the same one and sets its size once more.
    const view = await this.#frameFor(page, wanted, size);
    // The book's own text is black and needs a white page, also in dark mode.
    if (this.book.hasCfi && this.options.isDarkMode === "yes") view.frame.style.backgroundColor = "white";
    // The counterpart of the early painting above: a page is painted in one of the two places, not
    // in both.
    if (paint && !early) this.strip.paint(page, paint, (error) => this.tellOnce(error));
    // `size` is spread after the geometry, so the content is laid out to the page's dimensions and
    // not the window's.
    await this.fill(view, content, { ...this.geometry, ...size, mode: "page" });
    if (isForScreen) await this.#showWhole(view, page, size);
    // Recorded last, so that a page whose filling failed is tried again the next time it is
    // wanted.
    this.#filled.set(view, page);
  }

  get #screen(): Size {
    const { mode, width, height } = this.geometry;
    // In double-page mode a page gets half the width: 600 of 1200.
    return { width: mode === "double" ? width / 2 : width, height };
  }

  /** A fixed page does not scroll, so a page made for a scrolling screen gets the height of its whole content. */
  async #showWhole(view: PageView, page: number, { width, height }: Size): Promise<void> {
    // The height is known only after a first filling, so a longer page is filled twice: at 800 by
    // 600 with 2000 of content, the second time is at 800 by 2000.
    const whole = { width, height: view.document.documentElement.scrollHeight };
    if (whole.height <= height) return;
    this.strip.setSize(page, whole);
    const content = await this.prepare(view.text, { start: 0, end: view.text.length });
    await this.fill(view, content, { ...this.geometry, ...whole, mode: "page" });
  }

  async #frameFor(page: number, wanted: number[], size: Size): Promise<PageView> {
    const view =
      this.strip.view(page) ?? (await this.strip.frameFor(page, wanted, (fresh) => this.attach(fresh)));
    // Set for an existing frame as well, since a page's size may become known only after its frame
    // was made.
    this.strip.setSize(page, size);
    return view;
  }

  protected override async lookAhead(view: PageView): Promise<void> {
    if (this.isFlowing) return super.lookAhead(view);
    // The view is compared inside the callback: if another page has become the current one by
    // then, there is nothing to prepare.
    if (this.strip.isScrolled)
      return this.run(() => (this.view === view ? this.#surround(view.text.index) : undefined));
    // The page after the visible spread: with 4 and 5 open, page 6 and any page beside it are
    // filled. Beyond the run nothing is prepared.
    const next = Math.max(...this.strip.pagesWith(view.text.index)) + 1;
    if (this.#isInRun(next)) await this.run(() => this.#fillPages(this.strip.pagesWith(next)));
  }

  protected override reveal(view: PageView): void {
    const page = view.text.index;
    if (!isFixedPage(this.book, page)) {
      this.strip.hide();
      super.reveal(view);
      return;
    }
    this.strip.reveal(this.strip.pagesWith(page));
    this.strip.viewpoint.seek(page, this.#aimOn(view));
    this.stage.hide();
  }

  /** What the place asks for on its page. Undefined if that is only the page itself. */
  #aimOn(view: PageView): Aim | undefined {
    // The most exact wish decides: a saved part of the page, then a depth, then the position of
    // the text at `offset`.
    const { offset, part, depth } = this.place;
    if (part) return part;
    if (depth !== undefined) return { x: 0, y: depth };
    if (!offset || offset <= view.startOf(0)) return undefined;
    const boxes = view.rangeOf(offset, offset + 20).getClientRects();
    // Boxes without width show nothing to aim at, so the first one with a width is used. Its
    // corner becomes a fraction of the page: 300 down a page 1200 high gives a `y` of 0.25.
    const box = [...boxes].find(({ width }) => width > 0);
    const { width, height } = this.strip.sizeOf(view.text.index);
    return box && { x: Math.max(0, box.left / width), y: Math.max(0, box.top / height) };
  }

  protected override spotOn(page: number): Spot | undefined {
    if (!isFixedPage(this.book, page)) return undefined;
    return { part: this.strip.partOf(page), depth: this.strip.depthOn(page) };
  }

  /** Many contents entries name only a page. Their headings are found by their words. */
  override async goToChapter(section: number, id: string, label: string): Promise<void> {
    // Only an entry without an id on a fixed page is searched for by its words. If no heading
    // matches, the base class handles the entry as usual.
    const text = !id && isFixedPage(this.book, section) && (await this.textOf(section));
    const offset = text ? headingAt(text, label) : undefined;
    if (offset === undefined) return super.goToChapter(section, id, label);
    await this.goTo({ section, offset });
  }

  override async goToAnchor(section: number, id: string): Promise<void> {
    const page = id ? this.book.sections[section] : undefined;
    // The text itself is not used here. It is awaited so that `depthOf` is asked only after the
    // section has been loaded.
    if (page?.depthOf) await this.textOf(section);
    const depth = page?.depthOf?.(id);
    if (depth === undefined) return super.goToAnchor(section, id);
    await this.goTo({ section, offset: 0, depth });
  }

  override async goToFraction(fraction: number): Promise<void> {
    const { section, inside } = this.locations.atFraction(fraction);
    if (!isFixedPage(this.book, section)) return super.goToFraction(fraction);
    // In a strip, the part now on screen is carried over and only its top changes, so the view
    // keeps its other measures. Without scrolling, the jump leads just to the page.
    const now = this.strip.isScrolled ? this.strip.partOf(this.place.section) : undefined;
    await this.goTo({ section, offset: 0, part: now && { ...now, top: inside } });
  }

  protected override async refit(geometry: Geometry): Promise<void> {
    // Done even while flowing text is visible, so that the strip fits the new window when it
    // appears again.
    this.strip.layout();
    if (this.isFlowing) return super.refit(geometry);
    this.stage.setGeometry(geometry);
    // A taller window shows more pages.
    await this.#surround(this.place.section);
  }

  /**
   * In a strip, a turn scrolls first, and only when `step` reports no movement does it leave the
   * run.
   */
  override async turn(step: 1 | -1): Promise<void> {
    if (this.isFlowing) return super.turn(step);
    if (!this.view) return;
    if (!this.strip.isScrolled) return this.turnChapter(step);
    if (this.strip.step(step)) {
      await this.followScroll();
      this.report();
      return;
    }
    // At the end of the book, short pages are visible before they become the place.
    const end = step > 0 ? this.strip.run.last : this.strip.run.first;
    // `null` means that no section follows in this direction. The place then moves to the
    // outermost page of the run, unless it is there already.
    const beyond = this.neighbour(end, step);
    if (beyond !== null) await this.turnInto(beyond, step);
    else if (this.place.section !== end) await this.goTo({ section: end, offset: 0 });
  }

  /** In fixed layout, each page is a chapter. */
  override async turnChapter(step: 1 | -1): Promise<void> {
    if (this.isFlowing) return super.turnChapter(step);
    if (!this.view) return;
    // Read before the jump, because the slide below needs the pages that were left behind.
    const pages = this.#pagesAt(this.place.section);
    // Counts from the outer page of the spread: from pages 4 and 5, forward leads to 6 and back to
    // 3.
    const next = step > 0 ? Math.max(...pages) + 1 : Math.min(...pages) - 1;
    if (!this.#isInRun(next)) {
      // `next - step` is the outer page again, from which the neighbouring section is looked up.
      const beyond = this.neighbour(next - step, step);
      return beyond === null ? undefined : this.turnInto(beyond, step);
    }
    await this.goTo({ section: next, offset: 0 });
    const isSliding = this.options.animation === "sliding" && document.visibilityState === "visible";
    // The sign flips in a reversed book: forward gives 1 normally and -1 when reversed.
    if (isSliding && !this.strip.isScrolled) this.strip.slide(pages, step > 0 !== this.isReversed ? 1 : -1);
  }

  override async turnToEnd(side: 1 | -1): Promise<void> {
    if (this.isFlowing) return super.turnToEnd(side);
    // The ends are those of the run, so a chapter of flowing text between fixed pages limits the
    // jump.
    if (this.view) await this.goTo({ section: this.strip.run[side > 0 ? "last" : "first"], offset: 0 });
  }

  override get scroller(): Scroller | undefined {
    if (this.isFlowing) return super.scroller;
    return this.strip.isScrolled ? this.strip : undefined;
  }

  override get zoom(): Zoom | undefined {
    return this.book.layout === "pre-paginated" ? this.strip.zoom : undefined;
  }

  override get pull(): Pull | undefined {
    return this.isFlowing ? super.pull : this.strip.pull;
  }

  /** After scrolling, the page that is being read becomes the place. */
  override async followScroll(): Promise<void> {
    if (this.isFlowing) return;
    // Read once before the wait, so the page that becomes the place is the one whose surroundings
    // were filled, even if scrolling goes on meanwhile.
    const page = this.strip.viewpoint.page;
    await this.#surround(page);
    // A new object without `part` or `depth`, so the aim of an earlier jump does not linger.
    this.place = { section: page, offset: 0 };
  }

  protected override isLastPage(view: PageView): boolean {
    if (!isFixedPage(this.book, view.text.index)) return super.isLastPage(view);
    const { last } = this.strip.run;
    // In double-page mode, either page of the final spread counts as last, provided that no
    // section follows the run.
    return this.#pagesAt(view.text.index).includes(last) && this.neighbour(last, 1) === null;
  }

  protected override pageInChapter(view: PageView): Progress {
    if (!isFixedPage(this.book, view.text.index)) return super.pageInChapter(view);
    // In a mixed book a fixed page is a chapter of one page. In a book of fixed pages only, the
    // count runs through the whole strip: index 4 is page 5.
    if (this.book.layout === "reflowable") return { currentPage: 1, totalPage: 1 };
    return { currentPage: view.text.index + 1, totalPage: this.strip.count };
  }
}

/** The paragraph that consists of these words and little else, such as a number before them. */
function headingAt(text: SectionText, label: string): number | undefined {
  // Compares letters and digits only, so case, spaces and punctuation make no difference.
  const plainly = (words: string) => words.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, "");
  // The number in front of a label is dropped: "3. The Sea" becomes "thesea".
  const wanted = plainly(label).replace(/^\p{N}+/u, "");
  // Without contents, the pages are listed by their numbers.
  if (!wanted) return undefined;
  return blockSpans(text).find(({ start, end }) => {
    const own = plainly(text.slice(start, end));
    // Fewer than 12 extra characters are allowed: "Chapter 3: The Sea" has 14 against 6 and
    // matches, while a long paragraph that mentions the words does not.
    return own.length < wanted.length + 12 && own.includes(wanted);
  })?.start;
}
