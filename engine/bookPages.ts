// Page numbers in the whole book. Chapters that have been shown are counted, the others estimated from their size.

import type { Progress } from "./protocol";

/**
 * Assumed before any chapter was counted. It weighs as much as three counted pages,
 * since a title page alone says little.
 */
const usual = { pages: 3, size: 3_600 };

export class BookPages {
  /** Page counts of the chapters that have been shown. */
  readonly #counted = new Map<number, number>();
  /** The current chapter. Its first page keeps its number, even if the estimates for other chapters change. */
  #shown = { section: 0, page: 1 };

  /** Takes the size of each document. */
  constructor(private readonly sizes: readonly number[]) {}

  /** To be called when the layout has changed. */
  clear(): void {
    this.#counted.clear();
    this.#shown = { section: 0, page: 1 };
  }

  /** The number in the book of a page whose number in its chapter is known. */
  progress(section: number, { currentPage, totalPage }: Progress): Progress {
    this.#counted.set(section, totalPage);
    if (section !== this.#shown.section) {
      // Numbers continue from the previous chapter, so that no turn skips or repeats one.
      const starts = this.#estimate();
      const step = (starts[section] ?? 1) - (starts[this.#shown.section] ?? 1);
      this.#shown = { section, page: section === 0 ? 1 : Math.max(section + 1, this.#shown.page + step) };
    }
    const starts = this.chapterStarts();
    return { currentPage: this.#shown.page + currentPage - 1, totalPage: (starts.at(-1) ?? 1) - 1 };
  }

  /** The page on which each document starts, and the page after the end of the book. */
  chapterStarts(): number[] {
    const { section, page } = this.#shown;
    const starts = this.#estimate();
    const own = starts[section] ?? 1;
    return starts.map((start, at) =>
      at < section ? 1 + Math.round(((start - 1) * (page - 1)) / (own - 1)) : start + page - own,
    );
  }

  #estimate(): number[] {
    let { pages, size } = usual;
    for (const [section, count] of this.#counted) {
      pages += count;
      size += this.sizes[section] ?? 0;
    }
    const starts = [1];
    for (const [section, own] of this.sizes.entries()) {
      const likely = Math.max(1, Math.round((own * pages) / size));
      starts.push((starts.at(-1) ?? 1) + (this.#counted.get(section) ?? likely));
    }
    return starts;
  }
}
