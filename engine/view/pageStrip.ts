// Displays fixed-layout pages: one, two side by side, or all of them below each other in a scrolled strip. Only pages
// near the current one have a frame.

import type { PagePart } from "../../src/kit/text/pagePart";
import type { Painter, Section } from "../book/book";
import type { ReaderMode } from "../protocol";
import { takeFrameInto } from "./contentFrame";
import { border } from "./geometry";
import type { Size } from "./imageSize";
import { PageCanvas } from "./pageCanvas";
import { isStrip } from "./pageSize";
import { PageView } from "./pageView";
import { Pull, slideTiming } from "./pull";
import { screenStep } from "./screenSteps";
import { Viewpoint } from "./viewpoint";
import { type Point, Zoom } from "./zoom";

interface Slot extends Size {
  left: number;
  top: number;
  scale: number;
}

export interface StripSetting {
  mode: ReaderMode;
  /** The margin around the strip. The app draws its header and footer lines above and below. */
  margin: number;
  gap: number;
  isRtl: boolean;
  /** The pages that are side by side in double-page mode, in reading order. */
  spreads: number[][];
  /** The side of the spread that each page asks for. */
  sides: Section["spread"][];
  /** The pages are those of a document with text, and not of a picture book, a comic or a presentation. */
  isForReading: boolean;
}

/** A sequence of fixed pages: the whole book, or what is between two chapters of flowing text. */
export interface Run {
  first: number;
  last: number;
}

/** The part of the screen above the line that is being read. */
const readingLine = 0.4;
/** Number of frames kept in addition to the visible ones. */
const spareFrames = 4;
/** After this time without zooming or scrolling, pages are painted again at full resolution. */
const restTime = 120;

export class PageStrip {
  readonly element = document.createElement("div");
  readonly pull = new Pull(this.element);
  readonly zoom: Zoom;
  readonly viewpoint: Viewpoint;
  readonly #inner = document.createElement("div");
  readonly #sizes = new Map<number, Size>();
  /** The least recently used first. */
  readonly #views = new Map<number, PageView>();
  /**
   * The canvases of painted pages lie behind their frames, since a canvas inside a frame without scripts stays blank.
   */
  readonly #canvases = new Map<PageView, PageCanvas>();
  #rest: ReturnType<typeof setTimeout> | undefined;
  /** The pages that are currently in the strip. */
  run: Run = { first: 0, last: -1 };
  #slots: Slot[] = [];
  #shown: number[] = [];
  #running: Animation[] = [];

  constructor(
    readonly setting: StripSetting,
    readonly count: number,
  ) {
    const isScrolled = setting.mode === "scroll";
    this.element.style.cssText = `position:fixed;inset:${border}px 0;overflow:hidden ${isScrolled ? "auto" : "hidden"};visibility:hidden;scrollbar-width:none;touch-action:pan-y`;
    this.#inner.style.cssText = "position:relative";
    this.zoom = new Zoom(this.element, this.#inner, () => this.#extent);
    const pageHere = () => (this.isScrolled ? this.#pageAtLine : (this.#shown[0] ?? this.run.first));
    this.viewpoint = new Viewpoint(this.element, this.zoom, (page) => this.#slots[page], pageHere);
    const follow = () => {
      this.viewpoint.follow();
      this.sharpenSoon();
    };
    this.element.addEventListener("scroll", follow, { passive: true });
    document.body.append(this.element);
    this.layout();
  }

  get isScrolled(): boolean {
    return this.setting.mode === "scroll";
  }

  view(page: number): PageView | undefined {
    return this.#views.get(page);
  }

  get views(): PageView[] {
    return [...this.#views.values()];
  }

  /** The visible page at a point of the window or, beside the pages, the one nearest to it. */
  viewAt({ x, y }: Point): PageView | undefined {
    const distanceTo = ({ frame }: PageView) => {
      const { left, right, top, bottom } = frame.getBoundingClientRect();
      return this.isScrolled ? Math.max(top - y, y - bottom) : Math.max(left - x, x - right);
    };
    const views = this.#shown.flatMap((page) => this.#views.get(page) ?? []).filter((view) => !view.isEmpty);
    return views.sort((one, other) => distanceTo(one) - distanceTo(other))[0];
  }

  setRun(run: Run): void {
    this.run = run;
    this.#slots = [];
    this.viewpoint.forget();
    this.layout();
  }

  /** The pages that have to be loaded to display this one. */
  pagesWith(page: number): number[] {
    if (this.setting.mode === "double")
      return this.setting.spreads.find((spread) => spread.includes(page)) ?? [page];
    if (this.setting.mode === "single") return [page];
    // The page may be scrolled to any position, so everything within a screen of it counts.
    const screen = this.element.clientHeight;
    const { top = 0, height = 0 } = this.#slots[page] ?? {};
    const isNear = (slot: Slot | undefined) =>
      slot && slot.top < top + height + screen && slot.top + slot.height > top - screen;
    const pages = [page];
    for (const step of [1, -1]) {
      for (let near = page + step; isNear(this.#slots[near]); near += step) pages.push(near);
    }
    return pages;
  }

  /** A frame for a page. The least recently used one is reused, unless its page is needed together with this one. */
  async frameFor(page: number, wanted: number[], attach: (view: PageView) => void): Promise<PageView> {
    const oldest = [...this.#views].find(
      ([index]) => !this.#shown.includes(index) && !wanted.includes(index),
    );
    // A painted page takes megabytes, and in a scrolled strip its neighbours are loaded anyway.
    const spare = this.isScrolled && this.#canvases.size ? 0 : spareFrames;
    if (oldest && this.#views.size > this.#shown.length + spare) {
      const [index, view] = oldest;
      this.#views.delete(index);
      this.#views.set(page, view);
      this.#setShown(view, false);
      return view;
    }
    const view = new PageView(await takeFrameInto(this.#inner));
    view.frame.style.position = "absolute";
    view.frame.style.transformOrigin = "0 0";
    this.#views.set(page, view);
    attach(view);
    return view;
  }

  /** Starts to paint a page whose frame and size are known. */
  paint(page: number, painter: Painter, onError: (error: unknown) => void): void {
    const view = this.#views.get(page);
    if (!view) return;
    const pageCanvas = this.#canvases.get(view) ?? new PageCanvas(onError);
    this.#canvases.set(view, pageCanvas);
    view.frame.before(pageCanvas.element);
    pageCanvas.setPage(painter, this.sizeOf(page));
    this.#setShown(view, false);
    this.#place(page, view);
    void pageCanvas.update();
  }

  /** Waits until the pages are painted and their pictures decoded. */
  async painted(pages: number[]): Promise<void> {
    const views = pages.flatMap((page) => this.#views.get(page) ?? []);
    const pictures = views.flatMap((view) => [...view.document.images].map((image) => image.decode()));
    await Promise.allSettled([...pictures, ...views.map((view) => this.#canvases.get(view)?.update())]);
  }

  sharpenSoon(): void {
    clearTimeout(this.#rest);
    this.#rest = setTimeout(() => {
      for (const page of this.#shown) void this.painted([page]);
    }, restTime);
  }

  /** A page's frame and, where there is one, its canvas layer. */
  #layers(view: PageView): HTMLElement[] {
    const pageCanvas = this.#canvases.get(view);
    return pageCanvas ? [pageCanvas.element, view.frame] : [view.frame];
  }

  #setShown(view: PageView, isShown: boolean): void {
    for (const { style } of this.#layers(view)) style.visibility = isShown ? "visible" : "hidden";
  }

  /** The size of the visible pages, measured symmetrically from the middle of the strip. */
  get #extent(): Size {
    const slots = this.#shown.flatMap((page) => this.#slots[page] ?? []);
    const middle = this.element.clientWidth / 2;
    const reach = Math.max(0, ...slots.flatMap(({ left, width }) => [middle - left, left + width - middle]));
    const height = this.isScrolled
      ? this.#inner.offsetHeight
      : Math.max(0, ...slots.map((slot) => slot.height));
    return { width: 2 * reach, height };
  }

  setSize(page: number, size: Size): void {
    const known = this.#sizes.get(page);
    if (known?.width === size.width && known.height === size.height) return;
    this.#sizes.set(page, size);
    this.layout();
  }

  /** A page's size or, before it is loaded, an estimate. */
  sizeOf(page: number): Size {
    return this.#sizes.get(page) ?? this.#sizes.values().next().value ?? { width: 600, height: 800 };
  }

  /** For a book whose pages tell only when they are loaded that they stand alone. */
  setSide(page: number, side: Section["spread"]): void {
    if (this.setting.sides[page] === side) return;
    this.setting.sides[page] = side;
    this.setting.spreads = spreadsOf(this.setting.sides, this.setting.isRtl);
    this.layout();
  }

  /** Calculates all positions again, for example after a resize, and keeps the visible lines in view. */
  layout(): void {
    this.viewpoint.follow();
    const { margin, gap } = this.setting;
    const width = Math.max(80, this.element.clientWidth - 2 * margin);
    // In a wide window the height decides on a page's size, so the margin has to count there, too.
    const height = Math.max(80, this.element.clientHeight - 2 * Math.max(0, margin));
    this.#slots = [];
    let top = 0;
    for (let page = this.run.first; page <= this.run.last; page++) {
      const size = this.sizeOf(page);
      if (this.isScrolled) {
        const scale = scrolledScale(size, { width, height }, this.setting.isForReading);
        const own = { width: size.width * scale, height: size.height * scale };
        this.#slots[page] = { left: margin + (width - own.width) / 2, top, ...own, scale };
        top += own.height + gap;
        continue;
      }
      const spread = this.pagesWith(page);
      const side = this.setting.mode === "double" ? this.setting.sides[page] : "center";
      const room = side === "center" ? width : width / 2;
      const scale = Math.min(room / size.width, height / size.height);
      const own = { width: size.width * scale, height: size.height * scale };
      const isLeft = spread.length > 1 ? (spread[0] === page) !== this.setting.isRtl : side === "left";
      // Two pages meet in the middle. A single one is centred unless it asks for a side.
      const middle = margin + width / 2;
      const isCentred = spread.length < 2 && (side ?? "center") === "center";
      const left = isCentred ? middle - own.width / 2 : isLeft ? middle - own.width : middle;
      this.#slots[page] = { left, top: (this.element.clientHeight - own.height) / 2, ...own, scale };
    }
    this.#inner.style.width = `${this.element.clientWidth}px`;
    this.#inner.style.height = `${this.isScrolled ? Math.max(0, top - gap) : this.element.clientHeight}px`;
    this.zoom.refresh();
    this.sharpenSoon();
    for (const [page, view] of this.#views) this.#place(page, view);
    this.viewpoint.restore();
  }

  #place(page: number, view: PageView): void {
    const { frame } = view;
    const slot = this.#slots[page];
    const size = this.sizeOf(page);
    if (!slot) return;
    frame.style.left = `${slot.left}px`;
    frame.style.top = `${slot.top}px`;
    frame.style.width = `${size.width}px`;
    frame.style.height = `${size.height}px`;
    frame.style.transform = `scale(${slot.scale})`;
    // Rounded to whole pixels, since the canvas would be blurred otherwise.
    const pageCanvas = this.#canvases.get(view)?.element;
    for (const edge of ["left", "top", "width", "height"] as const) {
      pageCanvas?.style.setProperty(edge, `${Math.round(slot[edge])}px`);
    }
  }

  /** Shows these pages, whose content has been loaded, and hides the others. */
  reveal(pages: number[]): void {
    if (!this.isScrolled && pages[0] !== this.#shown[0]) this.zoom.reset();
    this.#shown = pages;
    this.element.style.visibility = "visible";
    for (const [page, view] of this.#views) {
      this.#place(page, view);
      this.#setShown(view, this.isScrolled ? page in this.#slots : pages.includes(page));
    }
  }

  hide(): void {
    this.#shown = [];
    this.pull.take();
    this.element.style.visibility = "hidden";
    for (const view of this.#views.values()) this.#setShown(view, false);
  }

  /** Animates a page turn. `side` is where the new pages come from. */
  slide(left: number[], side: 1 | -1): void {
    const distance = side * this.element.clientWidth;
    const pulled = this.pull.take();
    const moving = [...this.#views].flatMap(([page, view]) => {
      const isNew = this.#shown.includes(page);
      if (!isNew && !left.includes(page)) return [];
      return this.#layers(view).map((layer) => {
        const frames = (isNew ? [distance + pulled, 0] : [pulled, -distance]).map((offset) => ({
          transform: `translateX(${offset}px) ${layer.style.transform}`,
          visibility: "visible",
        }));
        return layer.animate(frames, slideTiming);
      });
    });
    for (const animation of this.#running) animation.cancel();
    this.#running = moving;
  }

  // Scrolling

  /** The visible part of a page. Undefined if the page is simply shown whole. */
  partOf(page: number): PagePart | undefined {
    return this.#canMove ? this.viewpoint.partOf(page) : undefined;
  }

  /** Without zoom, only a strip can be scrolled. */
  get #canMove(): boolean {
    return this.isScrolled || this.zoom.isZoomed;
  }

  /** The line that the user is reading, as a distance from the top of the strip. */
  get #line(): number {
    const { before, after, screen } = this.room();
    return (before + Math.max(Math.min(screen * readingLine, before), screen - after)) / this.zoom.scale;
  }

  /** How far down a page the user is reading, in fractions of its height; 1 for a page that is shown whole. */
  depthOn(page: number): number {
    const slot = this.#slots[page];
    const whole = slot && this.#canMove ? (this.#line - slot.top) / slot.height : 1;
    return this.viewpoint.point?.y ?? whole;
  }

  /**
   * The page that the user is reading: the one above the middle of the screen or, near the
   * ends of the book, nearer to the edge.
   */
  get #pageAtLine(): number {
    const line = this.#line;
    const next = this.#slots.findIndex((slot: Slot | undefined) => slot && slot.top > line);
    return next < 0 ? this.run.last : Math.max(this.run.first, next - 1);
  }

  /** Scrolls by one screen, or to the start of the next page. False at the end. */
  step(direction: 1 | -1): boolean {
    if (direction > 0 ? this.isAtEnd : this.isAtStart) return false;
    const { before, screen } = this.room();
    const { scale } = this.zoom;
    const pages = this.#slots
      .slice(this.run.first)
      .map(({ top, height }) => ({ start: top * scale, end: (top + height) * scale }));
    this.scrollBy(screenStep(pages, before, screen, direction) - before);
    return true;
  }

  get isAtStart(): boolean {
    return this.room().before < 1;
  }

  get isAtEnd(): boolean {
    return this.room().after <= 2;
  }

  room(): { before: number; after: number; screen: number } {
    const { scrollTop, scrollHeight, clientHeight } = this.element;
    return { before: scrollTop, after: scrollHeight - scrollTop - clientHeight, screen: clientHeight };
  }

  scrollBy(distance: number): void {
    this.element.scrollTop += distance;
  }
}

/**
 * In a narrow window, pages are fitted to the width; in a wide one, they are fitted to the height as well.
 * Two kinds would become too small that way and may be as wide as the window is high: pages of a document, up
 * to their own size, and tall strips.
 */
function scrolledScale(page: Size, screen: Size, isForReading: boolean): number {
  const largest = isForReading ? 1 : isStrip(page) ? Number.POSITIVE_INFINITY : 0;
  const readable = Math.min(largest, screen.height / page.width);
  return Math.min(screen.width / page.width, Math.max(screen.height / page.height, readable));
}

/** Groups the pages into spreads, as the book specifies or else in pairs. */
export function spreadsOf(sides: Section["spread"][], isRtl: boolean): number[][] {
  const isTold = sides.some(Boolean);
  const opening = isRtl ? "right" : "left";
  const spreads: number[][] = [];
  let open: number[] | undefined;
  for (const [index, spread] of sides.entries()) {
    const isSecond = open && (!isTold || spread !== opening) && spread !== "center";
    if (open && isSecond) {
      open.push(index);
      open = undefined;
      continue;
    }
    const pair = [index];
    spreads.push(pair);
    const standsAlone = spread === "center" || (isTold && spread !== undefined && spread !== opening);
    open = standsAlone ? undefined : pair;
  }
  return spreads;
}
