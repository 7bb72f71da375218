// Small SQLite files whose trees name the same pages again and again. Whoever walks them never comes to an end.

const PAGE = 512;
const DEPTH = 12;

/** The tree of the schema itself, which SQLite reads before anything else. */
export function endlessSchema(): Uint8Array<ArrayBuffer> {
  const image = new Uint8Array(PAGE * DEPTH);
  image.set(new TextEncoder().encode("SQLite format 3\0"));
  const view = new DataView(image.buffer);
  view.setUint16(16, PAGE);
  image.set([1, 1, 0, 64, 32, 32], 18);
  // The number of pages, the schema's format, and texts as UTF-8.
  view.setUint32(28, DEPTH);
  view.setUint32(44, 4);
  view.setUint32(56, 1);
  for (let page = 1; page < DEPTH; page++)
    fillBranch(image.subarray((page - 1) * PAGE, page * PAGE), page + 1);
  // The last page is a leaf with one row of five empty values.
  const leaf = (DEPTH - 1) * PAGE;
  image.set([13, 0, 0, 0, 1, 1, 248, 0, 1, 248], leaf);
  image.set([6, 1, 6], leaf + 504);
  return image;
}

/** A page of a table's tree, all of whose children are the same page. */
function fillBranch(page: Uint8Array, child: number): void {
  const start = child === 2 ? 100 : 0;
  const view = new DataView(page.buffer, page.byteOffset, page.byteLength);
  const cells = Math.floor((PAGE - start - 12) / 7);
  page[start] = 5;
  view.setUint16(start + 3, cells);
  view.setUint16(start + 5, PAGE - 5 * cells);
  view.setUint32(start + 8, child);
  for (let cell = 0; cell < cells; cell++) {
    const at = PAGE - 5 * (cell + 1);
    view.setUint16(start + 12 + 2 * cell, at);
    view.setUint32(at, child);
    page[at + 4] = cell + 1;
  }
}
