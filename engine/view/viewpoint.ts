// What the user sees of a scrolled row of pages. It stays on the screen when pages turn out to have other sizes, and when
// the window changes its own.

import { type PagePart, zoomFor } from "../../src/kit/text/pagePart";
import type { Size } from "./imageSize";
import type { Point, Zoom } from "./zoom";

export interface Box extends Size {
  left: number;
  top: number;
}

/** Exactly this part of a page; or a point of it, in fractions of its size, with some of what precedes the point. */
export type Aim = PagePart | Point;

interface Sought {
  page: number;
  /** Undefined for the page as such. */
  aim: Aim | undefined;
  /** The user has scrolled or zoomed here, instead of being sent. */
  isByUser: boolean;
}

/** The part of the screen that shows what precedes a point. */
const lead = 0.12;

export class Viewpoint {
  #sought: Sought | undefined;
  /** The scroll position that this has led to. */
  #standing = "";
  #window = "";

  constructor(
    private readonly element: HTMLElement,
    private readonly zoom: Zoom,
    /** A page's place in the row, without the zoom. */
    private readonly boxOf: (page: number) => Box | undefined,
    /** The page at the current scroll position. */
    private readonly pageHere: () => number,
    /** Every page has the screen to itself, and stands in its middle. */
    private readonly isPaged = false,
  ) {}

  /** Brings a page into view: from its start, unless something on it is wanted. */
  seek(page: number, aim?: Aim): void {
    this.#goTo({ page, aim, isByUser: false });
  }

  /** To be called when the pages have been laid out anew, and `follow` before that. */
  restore(): void {
    this.#window = this.#windowNow;
    if (this.#sought) this.#goTo(this.#sought);
  }

  forget(): void {
    this.#sought = undefined;
  }

  get page(): number {
    return this.#sought && this.#isThere ? this.#sought.page : this.pageHere();
  }

  /** The point on this page that the user was sent to, as long as they have not moved. */
  get point(): Point | undefined {
    const aim = this.#isThere ? this.#sought?.aim : undefined;
    return aim && "y" in aim ? aim : undefined;
  }

  get isMovedByUser(): boolean {
    this.follow();
    return Boolean(this.#sought?.isByUser);
  }

  /** Notes where the user has scrolled to. In a window that has just been resized, it was the browser that scrolled. */
  follow(): void {
    if (this.#isThere || this.#window !== this.#windowNow) return;
    const page = this.pageHere();
    this.#sought = { page, aim: this.partOf(page), isByUser: true };
    this.#standing = this.#standingNow;
  }

  /** The visible part of a page. */
  partOf(page: number): PagePart | undefined {
    // A part that the user was sent to stays the same, although it may not fit this window exactly.
    const aim = this.#isThere && this.#sought?.page === page ? this.#sought.aim : undefined;
    if (aim && "zoom" in aim) return aim;
    const box = this.boxOf(page);
    if (!box) return undefined;
    const { scale, corner } = this.zoom;
    // Browsers scroll by whole pixels.
    const top = Math.abs(corner.y - box.top) < 1 ? 0 : corner.y - box.top;
    return {
      top: top / box.height,
      left: (corner.x - box.left) / box.width,
      width: this.element.clientWidth / scale / box.width,
      zoom: scale,
    };
  }

  #goTo(sought: Sought): void {
    const box = this.boxOf(sought.page);
    if (box) this.#show(box, sought.aim ?? { x: 0, y: 0 });
    this.#sought = sought;
    this.#standing = this.#standingNow;
  }

  #show(box: Box, aim: Aim): void {
    const { clientWidth, clientHeight } = this.element;
    if ("zoom" in aim) {
      const corner = { x: box.left + aim.left * box.width, y: box.top + aim.top * box.height };
      this.zoom.show(corner, zoomFor(aim, clientWidth / box.width));
      return;
    }
    const { scale } = this.zoom;
    const screen = { width: clientWidth / scale, height: clientHeight / scale };
    const [across, down] = [aim.x * box.width, aim.y * box.height];
    const spare = { x: screen.width - box.width, y: screen.height - box.height };
    const isInSight = across < screen.width * (1 - lead);
    this.zoom.show({
      x: box.left + (spare.x >= 0 ? -spare.x / 2 : isInSight ? 0 : across - screen.width * lead),
      y: box.top + (spare.y < 0 ? Math.max(0, down - screen.height * lead) : this.isPaged ? -spare.y / 2 : 0),
    });
  }

  get #isThere(): boolean {
    return this.#standing === this.#standingNow;
  }

  get #standingNow(): string {
    const { scrollLeft, scrollTop } = this.element;
    return [scrollLeft, scrollTop, this.zoom.scale].join();
  }

  get #windowNow(): string {
    return [this.element.clientWidth, this.element.clientHeight].join();
  }
}
