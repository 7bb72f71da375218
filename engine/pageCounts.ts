// The page count of a chapter in the current layout. Pieces that have been laid out are counted, the others estimated
// from the length of their text.

import type { Progress } from "./protocol";
import type { Span } from "./text/blocks";
import type { PageView } from "./view/pageView";

export class PageCounts {
  /** The chapter that was laid out last. */
  #section = -1;
  /** Page counts of its pieces, by their start offset. */
  readonly #ofPieces = new Map<number, number>();
  /**
   * The number of pages reported as lying before an offset. Later numbers continue from it, whatever the estimates say.
   */
  readonly #told = new Map<number, number>();

  /** To be called when the layout has changed. */
  clear(): void {
    this.#ofPieces.clear();
    this.#told.clear();
  }

  count(view: PageView): void {
    const { start, end } = view.piece;
    const isOther = view.text.index !== this.#section;
    if (isOther) this.#ofPieces.clear();
    const hasGrown = (this.#ofPieces.get(start) ?? view.pageCount) !== view.pageCount;
    if (isOther || hasGrown || !(this.#told.has(start) || this.#told.has(end))) this.#told.clear();
    this.#section = view.text.index;
    this.#ofPieces.set(view.piece.start, view.pageCount);
  }

  /** The current page number and the page count of a chapter that consists of these pieces. */
  progress(view: PageView, pieces: Span[]): Progress {
    let known = 0;
    let characters = 0;
    for (const { start, end } of pieces) {
      const count = this.#ofPieces.get(start);
      if (count === undefined) continue;
      known += count;
      characters += end - start;
    }
    const pagesOf = ({ start, end }: Span) =>
      this.#ofPieces.get(start) ?? Math.max(1, Math.round(((end - start) * known) / Math.max(1, characters)));
    const sum = (some: Span[]) => some.reduce((total, piece) => total + pagesOf(piece), 0);
    const { piece, page, pageCount, isScrolled } = view;
    // At the start of a chapter, counting begins anew.
    if (piece.start === 0 && page === 0) this.#told.clear();
    const earlier = pieces.filter(({ start }) => start < piece.start);
    const toldEnd = this.#told.get(piece.end);
    const likely = toldEnd === undefined ? sum(earlier) : Math.max(earlier.length, toldEnd - pageCount);
    const before = earlier.length ? (this.#told.get(piece.start) ?? likely) : 0;
    // Turning back into an earlier piece may show that its estimate was wrong. Its pages
    // then share the numbers that are left.
    const own = toldEnd === undefined || isScrolled ? pageCount : Math.max(1, toldEnd - before);
    this.#told.set(piece.start, before).set(piece.end, before + own);
    const after = sum(pieces.filter(({ end }) => end > piece.end));
    const inside = pageCount > 1 ? Math.round((page * (own - 1)) / (pageCount - 1)) : 0;
    return { currentPage: before + inside + 1, totalPage: before + own + after };
  }
}
