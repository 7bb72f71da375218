// DjVu: scanned pages, with the text that was recognised on them. All decoding is the worker's.

import type { jobs } from "../../workers/djvu";
import { startWorker } from "../../workers/start";
import type { OpenBook } from "../book";
import { type PageText, picturedBook } from "../paged/pagedBook";

/** Of a line's height, what lies below its baseline. */
const descent = 0.2;

export const openDjvu: OpenBook = async ({ bytes }) => {
  const worker = startWorker<typeof jobs>("djvu", { prepare: (call) => call("open", bytes) });

  async function text(index: number): Promise<PageText> {
    const { info, words, links } = await worker.call("read", index);
    const [wide, high] = info.turns % 2 ? [info.height, info.width] : [info.width, info.height];
    // Files often name a wrong resolution; a page stays within the sizes of paper.
    const longest = Math.max(wide, high);
    const scale = Math.max(600 / longest, Math.min(96 / info.dotsPerInch, 2000 / longest));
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

  return picturedBook({
    ...(await worker.call("describe")),
    text,
    picture: (index) => worker.call("paint", index),
  });
};
