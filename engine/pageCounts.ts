// How many pages a chapter and the book have in the present layout. What was laid out is counted; the rest is estimated
// from the length of its text.

import type { Locations } from "./locations";
import type { Progress } from "./protocol";
import type { Span } from "./text/blocks";
import type { PageView } from "./view/pageView";

export class PageCounts {
  /** The chapter that was laid out last. */
  #section = -1;
  /** Pages of its pieces, by their start. */
  readonly #ofPieces = new Map<number, number>();
  /** Pages of the chapters that were seen. */
  readonly #ofSections = new Map<number, number>();

  /** The layout has changed. */
  clear(): void {
    this.#ofPieces.clear();
    this.#ofSections.clear();
  }

  count(view: PageView): void {
    if (view.text.index !== this.#section) this.#ofPieces.clear();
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
    const before = sum(pieces.filter((piece) => piece.start < view.piece.start));
    const after = sum(pieces.filter((piece) => piece.end > view.piece.end));
    return { currentPage: before + view.page + 1, totalPage: before + view.pageCount + after };
  }

  countChapter(section: number, pages: number): void {
    this.#ofSections.set(section, pages);
  }

  /** Page of the whole book on which each of its documents starts. */
  chapterStarts(locations: Locations, documents: number): number[] {
    const sizeOf = (section: number) => locations.sizeBefore(section + 1) - locations.sizeBefore(section);
    let known = 0;
    let size = 0;
    for (const [section, pages] of this.#ofSections) {
      known += pages;
      size += sizeOf(section);
    }
    let page = 1;
    return Array.from({ length: documents }, (_, section) => {
      const start = page;
      page += this.#ofSections.get(section) ?? Math.max(1, Math.round((sizeOf(section) * known) / size));
      return start;
    });
  }
}
