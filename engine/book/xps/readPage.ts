// Reads the text and links of a page with their positions, without drawing it.

import { WorkLimit } from "../paged/drawing";
import type { Box } from "../paged/elements";
import { boxOnPage, type PageLink, type TextRun } from "../paged/textLayer";
import { attribute, numbersIn } from "../paged/xml";
import { geometryOf } from "./geometry";
import { type GlyphRun, glyphRun } from "./glyphs";
import { type Scope, visualsIn } from "./scope";

/**
 * Walks the elements depth first, handing the transform, scope and link of each container down to
 * its children. An address for which `hrefOf` gives nothing yields no link, but its text is still
 * returned.
 */
export async function readPage(
  page: Element,
  pageScope: Scope,
  hrefOf: (address: string) => string | undefined,
) {
  const runs: TextRun[] = [];
  const links: PageLink[] = [];
  const effort = new WorkLimit();

  async function read(element: Element, scope: Scope, outer: DOMMatrix, depth: number, outerLink?: string) {
    await effort.step(depth);
    // Looked up in the parent's scope, since an element's own resources hold only for its
    // children.
    const matrix = outer.multiply(scope.matrix(element, "RenderTransform"));
    const link = attribute(element, "FixedPage.NavigateUri") ?? outerLink;
    const href = link && hrefOf(link);
    if (element.localName === "Glyphs") {
      const run = await glyphRun(element, scope);
      runs.push(...wordsOf(run, matrix));
      // The box reaches from one font size above `y` to a fifth of it below: with size 10 and `y`
      // 100, from 90 to 102.
      if (href)
        links.push({ href, ...boxOnPage({ ...run, y: run.y - run.size, height: 1.2 * run.size }, matrix) });
    } else if (element.localName === "Path") {
      // A path has no text, so its shape matters only where it carries a link.
      const data = href && scope.property(element, "Data");
      const geometry = data && geometryOf(data);
      if (href && geometry)
        links.push({ href, ...boxOnPage(boxOf(geometry.stroked), matrix.multiply(geometry.matrix)) });
    } else {
      const inner = await scope.inside(element);
      // Awaited one by one, so that the runs stay in document order.
      for (const visual of visualsIn(element)) await read(visual, inner, matrix, depth + 1, link);
    }
  }

  await read(page, pageScope, new DOMMatrix(), 0);
  return { runs, links };
}

/** Each word is a separate run, so that it covers its own glyphs, however the line is spaced. */
function wordsOf({ placed, size, y, isRtl }: GlyphRun, matrix: DOMMatrix): TextRun[] {
  const words: { text: string; left: number; right: number }[] = [];
  for (const { letters, start, advance } of placed) {
    const word = words.at(-1);
    // Spaces stay at the end of the word before them: "a", " ", "b" give "a " and "b".
    if (!word || (/\s$/.test(word.text) && letters.trim())) {
      words.push({ text: letters, left: start, right: start + advance });
      continue;
    }
    word.text += letters;
    word.left = Math.min(word.left, start);
    word.right = Math.max(word.right, start + advance);
  }
  return words.map(({ text, left, right }) => ({
    text,
    size,
    isRtl,
    width: right - left,
    matrix: matrix.translate(left, y),
  }));
}

/** The bounding box of a path's points, which is exact for the rectangles of links. */
function boxOf(path: string): Box {
  const xs: number[] = [];
  const ys: number[] = [];
  // The second group lets "e" through, so that an exponent does not end a number.
  for (const [, letter = "", rest] of path.slice(0, 5000).matchAll(/([mlhvcqs])([^a-df-z]*)/gi)) {
    const axis = { h: xs, v: ys }[letter.toLowerCase()];
    for (const [i, value] of numbersIn(rest).entries()) {
      // For "M10,20 h30 v5", `xs` becomes 10, 40 and `ys` 20, 25, so the box is 30 wide and 5
      // high.
      const list = axis ?? (i % 2 ? ys : xs);
      list.push(letter >= "a" ? value + (list.at(-1) ?? 0) : value);
    }
  }
  const [x, y] = [Math.min(...xs), Math.min(...ys)];
  return { x, y, width: Math.max(...xs) - x, height: Math.max(...ys) - y };
}
