// A book of fixed pages: every document is a page. Moves and messages are those of any book.

import type { Book } from "./book/book";
import type { Place } from "./locations";
import type { BookOpenOptions, Progress } from "./protocol";
import { Reader, type Scroller } from "./reader";
import { pageSize, pictureSize } from "./view/pageSize";
import { PageStrip, spreadsOf } from "./view/pageStrip";
import type { PageView } from "./view/pageView";
import type { Pull } from "./view/pull";
import type { Stage } from "./view/stage";

export class FixedReader extends Reader {
  readonly strip: PageStrip;
  readonly #filled = new WeakMap<PageView, number>();

  constructor(book: Book, options: BookOpenOptions, before?: Stage) {
    super(book, options, before);
    const isSwapped = options.revertDirection === "yes";
    const isRtl = (book.direction === "rtl") !== isSwapped;
    const { gap, inset } = this.geometry;
    this.strip = new PageStrip(
      { mode: options.readerMode, margin: inset - 20, gap, isRtl, spreads: spreadsOf(book.sections, isRtl) },
      book.sections.length,
    );
    this.stage.adopt(this.strip.element);
  }

  override get view(): PageView | undefined {
    return this.strip.view(this.place.section);
  }

  override get views(): PageView[] {
    return this.#pagesAt(this.place.section).flatMap((page) => this.strip.view(page) ?? []);
  }

  /** A page, with the one beside it where there is one. */
  #pagesAt(page: number): number[] {
    return this.strip.isScrolled ? [page] : this.strip.pagesWith(page);
  }

  override get isReversed(): boolean {
    return this.strip.setting.isRtl;
  }

  override async findDirection(): Promise<void> {}

  protected override async show({ section }: Place): Promise<PageView> {
    await this.#fillAround(section);
    const view = this.strip.view(section);
    if (!view) throw new Error(`Page ${section} has no frame`);
    return view;
  }

  async #fillAround(page: number): Promise<void> {
    // Sizes first: they decide which pages are near enough to be seen.
    await this.#fillPages(this.strip.pagesWith(page));
    await this.#fillPages(this.strip.pagesWith(page));
  }

  async #fillPages(pages: number[]): Promise<void> {
    for (const page of pages) await this.#fillPage(page, pages);
  }

  async #fillPage(page: number, wanted: number[]): Promise<void> {
    const known = this.strip.view(page);
    if (known && this.#filled.get(known) === page) return;
    const text = await this.textOf(page);
    const content = await this.prepare(text, { start: 0, end: text.length });
    const size = pageSize(text.document) ?? pictureSize(content.tree) ?? this.strip.sizeOf(page);
    const view = known ?? (await this.strip.frameFor(page, wanted, (fresh) => this.attach(fresh)));
    this.strip.setSize(page, size);
    await this.fill(view, content, { ...this.geometry, ...size, mode: "page" });
    this.#filled.set(view, page);
  }

  protected override async lookAhead(view: PageView): Promise<void> {
    const next = Math.max(...this.strip.pagesWith(view.text.index)) + 1;
    if (next >= this.strip.count || this.strip.isScrolled) return;
    await this.run(() => this.#fillPages(this.strip.pagesWith(next)));
  }

  protected override reveal(view: PageView): void {
    const page = view.text.index;
    this.strip.reveal(this.strip.pagesWith(page));
    this.strip.scrollToPage(page);
    this.stage.clear();
  }

  protected override async refit(): Promise<void> {
    this.strip.layout();
    // A higher window shows more of them.
    await this.#fillAround(this.place.section);
    this.strip.reveal(this.strip.pagesWith(this.place.section));
  }

  override async turn(step: 1 | -1): Promise<void> {
    if (!this.view) return;
    if (!this.strip.isScrolled) return this.turnChapter(step);
    if (this.strip.step(step)) {
      await this.arrive();
      this.report();
      return;
    }
    // Low pages at an end of the book are in sight before they are the place.
    const end = step > 0 ? this.strip.count - 1 : 0;
    if (this.place.section !== end) await this.goTo({ section: end, offset: 0 });
  }

  /** Every page is a chapter. */
  override async turnChapter(step: 1 | -1): Promise<void> {
    if (!this.view) return;
    const pages = this.#pagesAt(this.place.section);
    const next = step > 0 ? Math.max(...pages) + 1 : Math.min(...pages) - 1;
    if (next < 0 || next >= this.strip.count) return;
    await this.goTo({ section: next, offset: 0 });
    const isSliding = this.options.animation === "sliding" && document.visibilityState === "visible";
    if (isSliding && !this.strip.isScrolled) this.strip.slide(pages, step > 0 !== this.isReversed ? 1 : -1);
  }

  override get scroller(): Scroller | undefined {
    return this.strip.isScrolled ? this.strip : undefined;
  }

  override get pull(): Pull {
    return this.strip.pull;
  }

  /** The reader has scrolled: the page that is being read becomes the place. */
  override async arrive(): Promise<void> {
    const page = this.strip.pageOnShow;
    await this.#fillAround(page);
    this.strip.reveal(this.strip.pagesWith(page));
    this.place = { section: page, offset: 0 };
  }

  protected override isLastPage(view: PageView): boolean {
    return this.#pagesAt(view.text.index).includes(this.strip.count - 1);
  }

  override progress(view: PageView): Progress {
    return { currentPage: view.text.index + 1, totalPage: this.strip.count };
  }
}
