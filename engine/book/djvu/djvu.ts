// DjVu: scanned pages, with the text that was recognised on them. All decoding is the worker's.

import { BookError } from "../../host";
import { engineErrorTexts } from "../../protocol";
import type { jobs } from "../../workers/djvu";
import { startWorker } from "../../workers/start";
import type { OpenBook, Painter } from "../book";
import { type PageText, paintedBook, whitePaper } from "../paged/pagedBook";
import type { PageInfo } from "./djvuFile";
import type { Picture } from "./layers";

/** Of a line's height, what lies below its baseline. */
const descent = 0.2;
const mostDots = 12_000_000;
const greatestReduction = 8;

export const openDjvu: OpenBook = async ({ bytes }) => {
  if (String.fromCharCode(...bytes.subarray(0, 4)) === "SDJV")
    throw new BookError(engineErrorTexts.protected);
  const worker = startWorker<typeof jobs>("djvu", { prepare: (call) => call("open", bytes) });

  async function text(index: number): Promise<PageText> {
    const { info, words, links } = await worker.call("read", index);
    const { wide, high, scale, toPage } = measuresOf(info);
    return {
      width: wide * scale,
      height: high * scale,
      runs: words.map(({ x, y, height, ...word }) => ({
        ...word,
        size: height,
        matrix: toPage.translate(x, -y - descent * height),
      })),
      links: links.map(({ href, x, y, width, height }) => ({
        href,
        x: x * scale,
        y: (high - y - height) * scale,
        width: width * scale,
        height: height * scale,
      })),
    };
  }

  /** An enlarged page is painted again at every move. */
  let last: { index: number; reduction: number; pictures: Picture[] } | undefined;
  /** One after the other, so that pages which were scrolled past in the meantime are left out. */
  let painting: Promise<unknown> = Promise.resolve();
  const painter =
    (index: number): Painter =>
    (canvas, { scale, left, top }, signal) => {
      const done = painting.then(async () => {
        if (signal.aborted) return;
        const info = await worker.call("info", index);
        const measures = measuresOf(info);
        const share = scale * measures.scale;
        const reduction = reductionFor(info, share);
        if (last?.index !== index || last.reduction !== reduction) {
          const pictures = await worker.call("pictures", index, reduction);
          for (const { image } of last?.pictures ?? []) image.close();
          last = { index, reduction, pictures };
        }
        const pen = whitePaper(canvas);
        pen.setTransform(new DOMMatrix().translate(-left, -top).scale(scale).multiply(measures.toPage));
        for (const { image, scale: size } of last.pictures)
          pen.drawImage(image, 0, -image.height * size, image.width * size, image.height * size);
      });
      painting = done.catch(() => undefined);
      // It is the page that is damaged, not the book.
      return done.catch((error) => Promise.reject(new Error(String(error))));
    };

  return paintedBook({ ...(await worker.call("describe")), text, painter, close: worker.end });
};

/** The page's sides in dots as it is shown, the pixels of a dot, and the way from the scan's lower left corner to the page. */
function measuresOf({ width, height, turns, dotsPerInch }: PageInfo) {
  const [wide, high] = turns % 2 ? [height, width] : [width, height];
  // Files often name a wrong resolution; a page stays within the sizes of paper.
  const longest = Math.max(wide, high);
  const scale = Math.max(600 / longest, Math.min(96 / dotsPerInch, 2000 / longest));
  const toPage = new DOMMatrix()
    .scale(scale)
    .translate(wide / 2, high / 2)
    .rotate(90 * turns)
    .translate(-width / 2, height / 2);
  return { wide, high, scale, toPage };
}

/** How many dots of the scan, each way, make one of its picture, when it is shown at this share of its size. */
function reductionFor({ width, height }: PageInfo, share: number): number {
  const least = Math.ceil(Math.sqrt((width * height) / mostDots));
  return Math.max(least, Math.min(greatestReduction, Math.floor(1.15 / share)));
}
