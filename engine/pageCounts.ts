// How many pages a chapter has in the present layout. What was laid out is counted; the rest is estimated from the length
// of its text.

import type { Progress } from "./protocol";
import type { Span } from "./text/blocks";
import type { PageView } from "./view/pageView";

export class PageCounts {
  /** The chapter that was laid out last. */
  #section = -1;
  /** Pages of its pieces, by their start. */
  readonly #ofPieces = new Map<number, number>();
  /** How many pages the reader was told there are before an offset: numbers go on from there, whatever was estimated. */
  readonly #told = new Map<number, number>();

  /** The layout has changed. */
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

  /** The page on show among those of its chapter, which is cut into `pieces`. */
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
    // From a chapter's start they are counted anew.
    if (piece.start === 0 && page === 0) this.#told.clear();
    const earlier = pieces.filter(({ start }) => start < piece.start);
    const toldEnd = this.#told.get(piece.end);
    const likely = toldEnd === undefined ? sum(earlier) : Math.max(earlier.length, toldEnd - pageCount);
    const before = earlier.length ? (this.#told.get(piece.start) ?? likely) : 0;
    // Who turns back into the first piece finds it shorter or longer than was thought: its pages share the numbers left.
    const own = toldEnd === undefined || isScrolled ? pageCount : Math.max(1, toldEnd - before);
    this.#told.set(piece.start, before).set(piece.end, before + own);
    const after = sum(pieces.filter(({ end }) => end > piece.end));
    const inside = pageCount > 1 ? Math.round((page * (own - 1)) / (pageCount - 1)) : 0;
    return { currentPage: before + inside + 1, totalPage: before + own + after };
  }
}
