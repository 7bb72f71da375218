// A PDF page as a document: its words, unseen, each where it is painted, so that they can be selected, marked, found
// and read aloud; and its links.

import {
  AnnotationType,
  type PDFDocumentProxy,
  type PDFPageProxy,
  Util,
} from "pdfjs-dist/legacy/build/pdf.mjs";
import type { PageCrop } from "../../protocol";
import { htmlDocument } from "../markup";
import { linkArea, type PageLink } from "../paged/textLayer";
import { pageHref } from "../pageList";
import { pageOf } from "./outline";
import { type PageBox, pageBox } from "./painting";
import { jointOf, paragraphsOf, usualThresholds } from "./paragraphs";
import { type PageRun, runsOf } from "./runs";

const sheet = `p{margin:0}
span{position:absolute;white-space:pre;line-height:1;transform-origin:0 0;font-kerning:none;font-variant-ligatures:none}`;

/** Share of a letter's height that lies above its line. */
const ascent = 0.82;

export async function pageDocument(
  page: PDFPageProxy,
  file: PDFDocumentProxy,
  crop?: PageCrop,
): Promise<Document> {
  const box = pageBox(page, crop);
  const doc = htmlDocument(
    `<meta name="viewport" content="width=${box.width},height=${box.height}"><style>${sheet}</style>`,
  );
  // A page whose text or links can't be read may still be painted.
  const [{ main, others }, links] = await Promise.all([
    runsOf(page).catch(() => ({ main: [], others: [] })),
    linksOf(page, file, box).catch(() => []),
  ]);
  const around = main.map(({ text }) => text).join(" ");
  const addParagraph = () => doc.body.appendChild(doc.createElement("p"));
  for (const { lines } of paragraphsOf(main, usualThresholds)) {
    const paragraph = addParagraph();
    for (const [i, { parts, text }] of lines.entries()) {
      const next = lines[i + 1];
      const joint = next ? jointOf(text, next.text, around) : " ";
      for (const [j, { run, gap }] of parts.entries()) {
        const end = j < parts.length - 1 ? gap : joint;
        // A divided word is one for search and speech.
        const words = end === "divided" ? `${run.text.slice(0, -1)}\u00ad` : run.text + end;
        paragraph.append(spanOf(doc, run, words, box));
      }
    }
  }
  const rest = addParagraph();
  for (const run of others) rest.append(spanOf(doc, run, `${run.text} `, box));
  doc.body.append(...links.map(linkArea));
  return doc;
}

function spanOf(doc: Document, run: PageRun, words: string, box: PageBox): HTMLElement {
  const { x, y, angle } = run.origin;
  const size = run.size * box.zoom;
  const length = (run.right - run.left) * box.zoom;
  // The letters of this device are stretched to the length of the painted ones.
  const stretch = length / (widthOf(run.text, run.family) * size) || 1;
  const turn = angle + (run.isVertical ? Math.PI / 2 : 0);
  const raise = size * (run.isVertical ? 0.5 : ascent);
  // The blank behind text from the right stands on its left.
  const back = run.isRtl && words.length > run.text.length ? widthOf(" ", run.family) * size * stretch : 0;
  const left = x * box.zoom - box.left + raise * Math.sin(turn) - back * Math.cos(turn);
  const top = y * box.zoom - box.top - raise * Math.cos(turn) - back * Math.sin(turn);
  const span = doc.createElement("span");
  span.textContent = words;
  if (run.isRtl) span.dir = "rtl";
  span.setAttribute(
    "style",
    `left:${left.toFixed(1)}px;top:${top.toFixed(1)}px;font-size:${size.toFixed(2)}px;font-family:${run.family};` +
      `transform:rotate(${turn.toFixed(3)}rad) scaleX(${stretch.toFixed(4)})`,
  );
  return span;
}

const ruler = document.createElement("canvas").getContext("2d");
let rulerFamily = "";

/** In letters' heights. */
function widthOf(text: string, family: string): number {
  if (!ruler) return text.length / 2;
  if (family !== rulerFamily) {
    ruler.font = `100px ${family}`;
    ruler.fontKerning = "none";
    rulerFamily = family;
  }
  return ruler.measureText(text).width / 100;
}

/** Those that lead to a page, to the web or to a letter. Whatever else a file wants done at a tap is left out. */
export async function linksOf(page: PDFPageProxy, file: PDFDocumentProxy, box: PageBox): Promise<PageLink[]> {
  const viewport = page.getViewport({ scale: box.zoom, offsetX: -box.left, offsetY: -box.top });
  const links = (await page.getAnnotations())
    .filter(({ annotationType }) => annotationType === AnnotationType.LINK)
    .map(async ({ url, dest, rect }) => {
      const [x, y, right, bottom] = Util.normalizeRect(viewport.convertToViewportRectangle(rect));
      const area = { x, y, width: right - x, height: bottom - y };
      if (/^(https?|mailto):/i.test(url ?? "")) return [{ href: String(url), ...area }];
      const index = await pageOf(file, dest);
      return index === undefined ? [] : [{ href: pageHref(index), ...area }];
    });
  return (await Promise.all(links)).flat();
}
