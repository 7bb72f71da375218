// DjVu: scanned pages with recognised text. All decoding is done in a worker.

import { BookError } from "../../host";
import { engineErrorTexts } from "../../protocol";
import type { jobs } from "../../workers/djvu";
import { startWorker } from "../../workers/start";
import type { OpenBook, Painter } from "../book";
import { type PageText, paintedBook, whitePaper } from "../paged/pagedBook";
import type { PageInfo } from "./djvuFile";
import type { Picture } from "./layers";

/** The part of a line's height that is below its baseline. */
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

  /** The last page that was decoded, since a zoomed page is painted again after every movement. */
  let last: { index: number; reduction: number; pictures: Picture[] } | undefined;
  /** One page at a time, so that pages that have been scrolled past in the meantime can be skipped. */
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
      // Only this page is damaged, not the book.
      return done.then(
        () => undefined,
        (error) => Promise.reject(new Error(String(error))),
      );
    };

  return paintedBook({ ...(await worker.call("describe")), text, painter, close: worker.end });
};

/**
 * The displayed size of a page in pixels of the scan, the size of such a pixel, and the transform from the
 * scan's lower left corner to the page.
 */
function measuresOf({ width, height, turns, dotsPerInch }: PageInfo) {
  const [wide, high] = turns % 2 ? [height, width] : [width, height];
  // Files often specify a wrong resolution, so the page is kept within the usual paper sizes.
  const longest = Math.max(wide, high);
  const scale = Math.max(600 / longest, Math.min(96 / dotsPerInch, 2000 / longest));
  const toPage = new DOMMatrix()
    .scale(scale)
    .translate(wide / 2, high / 2)
    .rotate(90 * turns)
    .translate(-width / 2, height / 2);
  return { wide, high, scale, toPage };
}

/** The factor by which the scan can be reduced when it is displayed at this scale. */
function reductionFor({ width, height }: PageInfo, share: number): number {
  const least = Math.ceil(Math.sqrt((width * height) / mostDots));
  return Math.max(least, Math.min(greatestReduction, Math.floor(1.15 / share)));
}
