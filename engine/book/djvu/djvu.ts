// DjVu: scanned pages, with the text that was recognised on them. All decoding is the worker's.

import { BookError } from "../../host";
import { engineErrorTexts } from "../../protocol";
import type { jobs } from "../../workers/djvu";
import { startWorker } from "../../workers/start";
import type { OpenBook, Painter } from "../book";
import { type PageText, paintedBook } from "../paged/pagedBook";
import type { PageInfo } from "./djvuFile";

/** Of a line's height, what lies below its baseline. */
const descent = 0.2;

export const openDjvu: OpenBook = async ({ bytes }) => {
  if (String.fromCharCode(...bytes.subarray(0, 4)) === "SDJV")
    throw new BookError(engineErrorTexts.protected);
  const worker = startWorker<typeof jobs>("djvu", { prepare: (call) => call("open", bytes) });

  async function text(index: number): Promise<PageText> {
    const { info, words, links } = await worker.call("read", index);
    const { wide, high, scale } = measuresOf(info);
    const toPage = new DOMMatrix()
      .scale(scale)
      .translate(wide / 2, high / 2)
      .rotate(90 * info.turns)
      .translate(-info.width / 2, info.height / 2);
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

  /** One after the other, so that pages which were scrolled past in the meantime are left out. */
  let painting: Promise<unknown> = Promise.resolve();
  const painter =
    (index: number): Painter =>
    (canvas, { scale, left, top }, signal) => {
      const done = painting.then(async () => {
        if (signal.aborted) return;
        const share = scale * measuresOf(await worker.call("info", index)).scale;
        const part = { x: left, y: top, width: canvas.width, height: canvas.height };
        canvas.getContext("2d")?.putImageData(await worker.call("paint", index, share, part), 0, 0);
      });
      painting = done.catch(() => undefined);
      // It is the page that is damaged, not the book.
      return done.catch((error) => Promise.reject(new Error(String(error))));
    };

  return paintedBook({ ...(await worker.call("describe")), text, painter, close: worker.end });
};

/** The page's sides in dots as it is shown, and the pixels of a dot. */
function measuresOf({ width, height, turns, dotsPerInch }: PageInfo) {
  const [wide, high] = turns % 2 ? [height, width] : [width, height];
  // Files often name a wrong resolution; a page stays within the sizes of paper.
  const longest = Math.max(wide, high);
  return { wide, high, scale: Math.max(600 / longest, Math.min(96 / dotsPerInch, 2000 / longest)) };
}
