// Reads the text and links of a page with their positions, without drawing it.

import { WorkLimit } from "../paged/drawing";
import { boxOnPage, type PageLink, type TextRun } from "../paged/textLayer";
import { attribute, child, flag, numeric } from "../paged/xml";
import { boxIn, matrixOf, type Page } from "./document";
import { type Letter, lettersOf } from "./letters";

/**
 * Walks the layers and their parts, carrying the matrix from each object to the page, and gathers
 * text runs and links in document order. Nothing depends on the fonts, so widths and some
 * positions are estimates.
 */
export async function readPage(
  page: Page,
  toPage: DOMMatrix,
  hrefOf: (owner: Element) => string | undefined,
) {
  const runs: TextRun[] = [];
  const links: PageLink[] = [];
  const effort = new WorkLimit();

  async function read(element: Element, outer: DOMMatrix, depth: number): Promise<void> {
    await effort.step(depth);
    const href = child(element, "Actions") && hrefOf(element);
    // The boundary is in the coordinates of the parent, hence the outer matrix. Links are added
    // before the visibility check, so an invisible object can still be a clickable area.
    if (href) links.push({ href, ...boxOnPage(boxIn(attribute(element, "Boundary")), outer) });
    if (flag(element, "Visible") === false) return;
    const matrix = outer.multiply(matrixOf(element));
    if (element.localName === "TextObject")
      runs.push(...runsOf(lettersOf(element), numeric(element, "Size") ?? 0, matrix));
    for (const part of page.document.partsOf(element)) await read(part, matrix, depth + 1);
  }

  for (const layer of page.layers) await read(layer, toPage, 0);
  return { runs, links };
}

/** Successive characters on a line or in a column, split where their widths differ. */
function runsOf(letters: Letter[], size: number, matrix: DOMMatrix): TextRun[] {
  const runs: TextRun[] = [];
  let start: Letter | undefined;
  for (const [i, letter] of letters.entries()) {
    const [before, next] = [letters[i - 1], letters[i + 1]];
    const step = next?.y === letter.y ? next.x - letter.x : 0;
    // The distance to the next letter is more exact than the estimated width, but a gap of 1.6
    // times the font size or more is a jump: at size 4, the limit is 6.4.
    const width = step > 0 && step < 1.6 * size ? step : letter.width;
    const isInLine = before?.y === letter.y && letter.x > before.x && letter.x - before.x < 1.6 * size;
    const isInColumn = before?.x === letter.x && letter.y > before.y && letter.y - before.y < 1.6 * size;
    const run = runs.at(-1);
    // A run ends after a space or when the estimated width changes, as between Latin and Chinese.
    // Glyphs without text just widen it.
    if (
      run &&
      start &&
      isInLine &&
      (!letter.text || (before.width === letter.width && !run.text.endsWith(" ")))
    ) {
      run.text += letter.text;
      // Measured from the first letter: a start at 10 and a last letter at 18 with width 4 give
      // 12.
      run.width = letter.x + width - start.x;
      continue;
    }
    start = letter;
    const after = isInLine || isInColumn ? "nothing" : undefined;
    runs.push({ text: letter.text, size, width, after, matrix: matrix.translate(letter.x, letter.y) });
  }
  return runs;
}
