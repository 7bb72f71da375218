// Page numbers of the whole book. Chapters that were seen are counted, the others estimated from their length.

import type { Progress } from "./protocol";

/** What a page usually takes. It counts like three pages that were seen, since a title page alone says little. */
const usual = { pages: 3, size: 3_600 };

export class BookPages {
  /** Pages of the chapters that were seen. */
  readonly #counted = new Map<number, number>();
  /** The chapter on show. Its first page keeps its number, whatever is learnt of the others. */
  #shown = { section: 0, page: 1 };

  /** Takes the length of each document. */
  constructor(private readonly sizes: readonly number[]) {}

  /** The layout has changed. */
  clear(): void {
    this.#counted.clear();
    this.#shown = { section: 0, page: 1 };
  }

  /** The number of a page that was counted in its chapter. */
  progress(section: number, { currentPage, totalPage }: Progress): Progress {
    this.#counted.set(section, totalPage);
    if (section !== this.#shown.section) {
      // Numbers go on from the chapter before, so that no turn skips or repeats one.
      const starts = this.#estimate();
      const step = (starts[section] ?? 1) - (starts[this.#shown.section] ?? 1);
      this.#shown = { section, page: section === 0 ? 1 : Math.max(section + 1, this.#shown.page + step) };
    }
    const starts = this.chapterStarts();
    return { currentPage: this.#shown.page + currentPage - 1, totalPage: (starts.at(-1) ?? 1) - 1 };
  }

  /** On which page each document starts; after the last of them, the page that would follow the book. */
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
