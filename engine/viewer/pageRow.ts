// A row or column of painted pages, scrolled freely or page by page. Only pages near the viewport exist.

import { writePagePart } from "../../src/kit/text/pagePart";
import type { Painter } from "../book/book";
import type { PdfViewSettings } from "../protocol";
import { isShortcut, passFindOn } from "../shortcuts";
import type { Size } from "../view/imageSize";
import { PageCanvas } from "../view/pageCanvas";
import { screenStep } from "../view/screenSteps";
import { type Aim, type Box, Viewpoint } from "../view/viewpoint";
import { doubleTapTime, type Point, Zoom } from "../view/zoom";

export interface RowPages {
  count: number;
  sizeOf(index: number): Promise<Size>;
  painterOf(index: number): Painter;
  /** The user has come to a page, or to another part of it. */
  onPlace(index: number, pagePart: string): void;
  /** `hit` is the position on the tapped page, in the page's own coordinates. */
  onTap(hit: (Point & { index: number }) | undefined): void;
  onError(error: unknown): void;
}

/** The part of the row that a page occupies. */
interface Cell {
  index: number;
  start: number;
  length: number;
}

interface StandingPage {
  holder: HTMLElement;
  pageCanvas: PageCanvas;
  /** Settles after the first painting, or when the page is removed before. */
  painted: Promise<void>;
}

/** Pages are painted only after scrolling has paused for this time. */
const restTime = 60;
/** The part of the screen that each key scrolls in a freely scrolled column. */
const keySteps: Record<string, number> = {
  ArrowDown: 0.1,
  ArrowUp: -0.1,
  PageDown: 0.9,
  PageUp: -0.9,
  " ": 0.9,
};

export class PageRow {
  readonly #element = document.createElement("div");
  readonly #inner = document.createElement("div");
  readonly #zoom: Zoom;
  readonly #sizes = new Map<number, Size>();
  readonly #standing = new Map<number, StandingPage>();
  /** In order from the top or the left. */
  #cells: Cell[] = [];
  #page = -1;
  #pagePart = "";
  readonly #viewpoint: Viewpoint;
  #rest: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly settings: PdfViewSettings,
    /** Assumed for pages whose size is not known yet. */
    private readonly usualSize: Size,
    private readonly pages: RowPages,
  ) {
    const [overflow, pan] = settings.isHorizontal ? ["auto hidden", "pan-x"] : ["hidden auto", "pan-y"];
    this.#element.style.cssText = `position:fixed;inset:0;overflow:${overflow};touch-action:${pan};scrollbar-width:none;overflow-anchor:none;overscroll-behavior:contain`;
    this.#inner.style.position = "relative";
    document.body.append(this.#element);
    this.#zoom = new Zoom(this.#element, this.#inner);
    const pageHere = () => this.#pageHere;
    this.#viewpoint = new Viewpoint(
      this.#element,
      this.#zoom,
      (index) => this.#boxOf(index),
      pageHere,
      settings.isPaged,
    );
    this.#zoom.watch(document);
    this.#zoom.onChange = () => this.#moved();
    this.#element.addEventListener("scroll", () => this.#moved(), { passive: true });
    window.addEventListener("resize", () => this.#layOut());
    this.#listen();
    this.#layOut();
  }

  goTo(wanted: number, aim?: Aim): void {
    const index = Math.min(Math.max(wanted, 0), this.pages.count - 1);
    this.#element.style.scrollSnapType = "";
    if (this.settings.isPaged) this.#zoom.reset();
    this.#viewpoint.seek(index, aim);
    this.#moved();
    this.#tellPlace();
  }

  /** Resolves when the current page is painted, even if it has changed meanwhile. */
  async painted(): Promise<void> {
    for (let waitedFor = -1; waitedFor !== this.#page; ) {
      waitedFor = this.#page;
      await this.#standing.get(waitedFor)?.painted;
    }
  }

  #cellOf(index: number): Cell | undefined {
    return this.#cells[this.#isReversed ? this.pages.count - 1 - index : index];
  }

  get #isReversed(): boolean {
    return this.settings.isRtl && this.settings.isHorizontal;
  }

  /** The scroll position along the row, without the zoom. */
  get #scrolled(): number {
    return this.#element[this.settings.isHorizontal ? "scrollLeft" : "scrollTop"] / this.#zoom.scale;
  }

  set #scrolled(distance: number) {
    this.#element[this.settings.isHorizontal ? "scrollLeft" : "scrollTop"] = distance * this.#zoom.scale;
  }

  get #screen(): number {
    return (this.settings.isHorizontal ? innerWidth : innerHeight) / this.#zoom.scale;
  }

  /** A page is fitted to the width; if it can't be scrolled vertically, also to the height. */
  #fitted(index: number): Size {
    const { width, height } = this.#sizes.get(index) ?? this.usualSize;
    const isWhole = this.settings.isHorizontal || this.settings.isPaged;
    const scale = Math.min(innerWidth / width, isWhole ? innerHeight / height : Number.POSITIVE_INFINITY);
    return { width: Math.round(width * scale), height: Math.round(height * scale) };
  }

  /** Calculates all positions and keeps the visible page in view. */
  #layOut(): void {
    const { isHorizontal, isPaged, spacing } = this.settings;
    const { count } = this.pages;
    this.#viewpoint.follow();
    const along = isHorizontal ? "width" : "height";
    const screen = { width: innerWidth, height: innerHeight };
    let end = -spacing;
    this.#cells = Array.from({ length: count }, (_, place) => {
      const index = this.#isReversed ? count - 1 - place : place;
      const cell = { index, start: end + spacing, length: (isPaged ? screen : this.#fitted(index))[along] };
      end = cell.start + cell.length;
      return cell;
    });
    const whole = { ...screen, [along]: end };
    Object.assign(this.#inner.style, { width: `${whole.width}px`, height: `${whole.height}px` });
    this.#zoom.refresh();
    for (const index of this.#standing.keys()) this.#place(index);
    this.#viewpoint.restore();
    if (this.#page >= 0) this.#moved();
  }

  /** The part of the row that a page has to itself. */
  #roomOf(index: number): Box | undefined {
    const cell = this.#cellOf(index);
    if (!cell) return undefined;
    return this.settings.isHorizontal
      ? { left: cell.start, top: 0, width: cell.length, height: innerHeight }
      : { left: 0, top: cell.start, width: innerWidth, height: cell.length };
  }

  /** The page itself, in the middle of that part. */
  #boxOf(index: number): Box | undefined {
    const room = this.#roomOf(index);
    const { width, height } = this.#fitted(index);
    return (
      room && {
        left: room.left + ((room.width - width) >> 1),
        top: room.top + ((room.height - height) >> 1),
        width,
        height,
      }
    );
  }

  #place(index: number): void {
    const { holder, pageCanvas } = this.#standing.get(index) ?? {};
    const [room, box] = [this.#roomOf(index), this.#boxOf(index)];
    if (!holder || !pageCanvas || !room || !box) return;
    const inside = { ...box, left: box.left - room.left, top: box.top - room.top };
    for (const edge of ["left", "top", "width", "height"] as const) {
      holder.style[edge] = `${room[edge]}px`;
      pageCanvas.element.style[edge] = `${inside[edge]}px`;
    }
  }

  /** The user reads in the middle of the screen or, near the ends of the row, nearer to the edge. */
  get #pageHere(): number {
    const [from, screen] = [this.#scrolled, this.#screen];
    const after = this.#inner[this.settings.isHorizontal ? "offsetWidth" : "offsetHeight"] - from - screen;
    const line = from + (from < 1 ? 0 : Math.max(Math.min(screen / 2, from), screen - after - 1));
    return this.#cells.findLast(({ start }) => start <= line)?.index ?? this.#page;
  }

  #moved(): void {
    this.#viewpoint.follow();
    const [from, screen] = [this.#scrolled, this.#screen];
    const reach = screen * 1.1 + this.settings.spacing;
    const near = this.#cells.filter(
      ({ start, length }) => start < from + screen + reach && start + length > from - reach,
    );
    for (const [index, { holder, pageCanvas }] of this.#standing) {
      if (near.some((cell) => cell.index === index)) continue;
      pageCanvas.clear();
      holder.remove();
      this.#standing.delete(index);
    }
    for (const { index } of near) if (!this.#standing.has(index)) this.#add(index);
    const isSnapping = this.settings.isPaged && !this.#zoom.isZoomed;
    this.#element.style.scrollSnapType = isSnapping ? "both mandatory" : "";

    if (this.#page !== this.#viewpoint.page) this.#tellPlace();
    clearTimeout(this.#rest);
    this.#rest = setTimeout(() => {
      for (const { pageCanvas } of this.#standing.values()) void pageCanvas.update();
      if (this.#viewpoint.isMovedByUser) this.#tellPlace();
    }, restTime);
  }

  #tellPlace(): void {
    const { isHorizontal, isPaged } = this.settings;
    const { page } = this.#viewpoint;
    const isWhole = (isHorizontal || isPaged) && !this.#zoom.isZoomed;
    const part = isWhole ? undefined : this.#viewpoint.partOf(page);
    const pagePart = part ? writePagePart(part) : "";
    if (page !== this.#page || pagePart !== this.#pagePart) this.pages.onPlace(page, pagePart);
    this.#page = page;
    this.#pagePart = pagePart;
  }

  #add(index: number): void {
    const holder = this.#inner.appendChild(document.createElement("div"));
    holder.style.cssText = "position:absolute;scroll-snap-align:center;scroll-snap-stop:always";
    const pageCanvas = new PageCanvas(this.pages.onError);
    holder.append(pageCanvas.element);
    const painted = this.pages.sizeOf(index).then((size) => {
      if (!holder.isConnected) return;
      const before = this.#fitted(index);
      this.#sizes.set(index, size);
      const now = this.#fitted(index);
      if (now.width !== before.width || now.height !== before.height) this.#layOut();
      pageCanvas.setPage(this.pages.painterOf(index), size);
      return pageCanvas.update();
    });
    this.#standing.set(index, { holder, pageCanvas, painted });
    this.#place(index);
  }

  #listen(): void {
    const { isHorizontal, isPaged } = this.settings;
    let waiting: ReturnType<typeof setTimeout> | undefined;
    document.addEventListener("click", ({ clientX: x, clientY: y }) => {
      clearTimeout(waiting);
      if (waiting) this.#zoom.toggle({ x, y });
      const tap = () => {
        waiting = undefined;
        this.pages.onTap(this.#hit({ x, y }));
      };
      waiting = waiting ? undefined : setTimeout(tap, doubleTapTime);
    });
    document.addEventListener("keydown", passFindOn);
    document.addEventListener("keydown", (event) => {
      const step = keySteps[event.key];
      if (!step || isHorizontal || isPaged || isShortcut(event)) return;
      event.preventDefault();
      const way = event.shiftKey ? -step : step;
      if (Math.abs(way) < 0.5) this.#scrolled += way * this.#screen;
      else this.#scrolled = this.#screenAt(way > 0 ? 1 : -1);
    });
    // Most mice have no horizontal wheel.
    let lastTurn = 0;
    document.addEventListener("wheel", ({ deltaX, deltaY, ctrlKey, timeStamp }) => {
      if (!isHorizontal || ctrlKey || this.#zoom.isZoomed || Math.abs(deltaX) >= Math.abs(deltaY)) return;
      if (!isPaged) this.#scrolled += this.#isReversed ? -deltaY : deltaY;
      else if (timeStamp - lastTurn > 150) this.goTo(this.#page + Math.sign(deltaY));
      lastTurn = timeStamp;
    });
  }

  /** The scroll position one screen forward or back, or at the start of the next page. */
  #screenAt(direction: 1 | -1): number {
    const pages = this.#cells.map(({ start, length }) => ({ start, end: start + length }));
    return screenStep(pages, this.#scrolled, this.#screen, direction);
  }

  #hit({ x, y }: Point): (Point & { index: number }) | undefined {
    for (const [index, { pageCanvas }] of this.#standing) {
      const { left, right, top, bottom, width } = pageCanvas.element.getBoundingClientRect();
      if (x < left || x > right || y < top || y > bottom) continue;
      const scale = (this.#sizes.get(index) ?? this.usualSize).width / width;
      return { index, x: (x - left) * scale, y: (y - top) * scale };
    }
    return undefined;
  }
}
