// A PDF page as a document: an invisible text layer in reading order, and the links.

import {
  AnnotationType,
  type PDFDocumentProxy,
  type PDFPageProxy,
  Util,
} from "pdfjs-dist/legacy/build/pdf.mjs";
import type { PageCrop } from "../../protocol";
import { htmlDocument } from "../markup";
import { html } from "../paged/elements";
import { ascent, linkArea, type PageLink, textLayerSheet, textSpan } from "../paged/textLayer";
import { destinationHref, destinationOf } from "./outline";
import { type PageBox, pageBox } from "./painting";
import { jointOf, paragraphsOf, usualThresholds } from "./paragraphs";
import { type PageRun, runsOf } from "./runs";

export async function pageDocument(
  page: PDFPageProxy,
  file: PDFDocumentProxy,
  crop?: PageCrop,
): Promise<Document> {
  const box = pageBox(page, crop);
  const doc = htmlDocument(
    `<meta name="viewport" content="width=${box.width},height=${box.height}"><style>${textLayerSheet}</style>`,
  );
  // A page whose text or links can't be read may still be painted.
  const [{ main, others }, links] = await Promise.all([
    runsOf(page).catch(() => ({ main: [], others: [] })),
    linksOf(page, file, box).catch(() => []),
  ]);
  const around = main.map(({ text }) => text).join(" ");
  const paragraphs = paragraphsOf(main, usualThresholds).map(({ lines }) => {
    const spans = lines.flatMap(({ parts, text }, i) => {
      const next = lines[i + 1];
      const joint = next ? jointOf(text, next.text, around) : " ";
      return parts.map(({ run, gap }, j) => {
        const end = j < parts.length - 1 ? gap : joint;
        // A soft hyphen, so that search and speech treat a hyphenated word as a whole.
        return spanOf(run, end === "divided" ? `${run.text.slice(0, -1)}\u00ad` : run.text + end, box);
      });
    });
    return html("p", {}, spans);
  });
  const rest = html(
    "p",
    {},
    others.map((run) => spanOf(run, `${run.text} `, box)),
  );
  doc.body.append(html("div", { class: "text" }, [...paragraphs, rest]), ...links.map(linkArea));
  return doc;
}

/** `words` is the run's text, followed by what joins it to the next run. */
function spanOf(
  { text, left, right, size, isRtl, family, origin, isVertical }: PageRun,
  words: string,
  box: PageBox,
) {
  const { zoom } = box;
  const angle = origin.angle + (isVertical ? Math.PI / 2 : 0);
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  // The baseline of vertical text runs through the middle of its characters.
  const lower = isVertical ? (ascent - 0.5) * size * zoom : 0;
  const e = origin.x * zoom - box.left - sin * lower;
  const f = origin.y * zoom - box.top + cos * lower;
  const matrix = { a: cos, b: sin, c: -sin, d: cos, e, f };
  return textSpan({ text, matrix, size: size * zoom, width: (right - left) * zoom, isRtl, family }, words);
}

/** Links to a page, a website or an e-mail address. All other actions are left out. */
export async function linksOf(page: PDFPageProxy, file: PDFDocumentProxy, box: PageBox): Promise<PageLink[]> {
  const viewport = page.getViewport({ scale: box.zoom, offsetX: -box.left, offsetY: -box.top });
  const links = (await page.getAnnotations())
    .filter(({ annotationType }) => annotationType === AnnotationType.LINK)
    .map(async ({ url, dest, rect }) => {
      const [x, y, right, bottom] = Util.normalizeRect(viewport.convertToViewportRectangle(rect));
      const area = { x, y, width: right - x, height: bottom - y };
      if (/^(https?|mailto):/i.test(url ?? "")) return [{ href: String(url), ...area }];
      const target = await destinationOf(file, dest);
      return target ? [{ href: destinationHref(target), ...area }] : [];
    });
  return (await Promise.all(links)).flat();
}
