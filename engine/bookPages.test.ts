/*
 * Runs BookPages through a small book, forwards from two starting chapters and backwards chapter
 * by chapter. The sizes come to roughly 1,000 per page, so estimates are close to the real counts
 * without matching them exactly. A separate book with a tiny first chapter tests the weight of the
 * initial assumption.
 */
import { expect, it } from "vitest";
import { BookPages } from "./bookPages";

const lengths = [10, 30, 12, 20, 8];
const book = () => new BookPages(lengths.map((pages) => pages * 1_000 + (pages % 7) * 90));

it("numbers the pages of the whole book without a gap, wherever the reader began", () => {
  for (const start of [0, 3]) {
    const pages = book();
    const seen: number[] = [];
    for (let section = start; section < lengths.length; section++) {
      const totalPage = lengths[section] ?? 0;
      for (let currentPage = 1; currentPage <= totalPage; currentPage++) {
        seen.push(pages.progress(section, { currentPage, totalPage }).currentPage);
      }
    }
    const [first = 0] = seen;
    expect(seen, `from ${start}`).toEqual(seen.map((_, at) => first + at));
    const begin = lengths.slice(0, start).reduce((sum, count) => sum + count, 1);
    // From section 3 the true first page is 1 + 10 + 30 + 12 = 53, while the estimate gives 52.
    expect(Math.abs(first - begin)).toBeLessThanOrEqual(3);
    expect(pages.progress(4, { currentPage: 8, totalPage: 8 })).toEqual({
      currentPage: seen.at(-1),
      totalPage: seen.at(-1),
    });
  }
});

it("begins the book with page 1, and each chapter after the one before, also on the way back", () => {
  const pages = book();
  for (const section of [3, 2, 1, 0]) {
    const totalPage = lengths[section] ?? 0;
    const shown = pages.progress(section, { currentPage: 1, totalPage });
    const starts = pages.chapterStarts();
    expect(starts[0]).toBe(1);
    expect(starts[section]).toBe(shown.currentPage);
    expect(starts).toEqual([...new Set(starts)].sort((one, other) => one - other));
  }
  expect(pages.chapterStarts().slice(0, 4)).toEqual([1, 11, 41, 53]);
});

it("takes no title page for the measure of all pages", () => {
  const pages = new BookPages([500, 1_200 * 100]);
  // Measured by the title page alone, the second chapter would get 240 pages; with the assumed
  // three pages added, the total is 118.
  const { totalPage } = pages.progress(0, { currentPage: 1, totalPage: 1 });
  expect(totalPage).toBeGreaterThan(80);
  expect(totalPage).toBeLessThan(150);
});
