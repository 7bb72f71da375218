// Keeps a DjVu file, and reads and paints its pages.

import { linksIn, listsIn, metadataIn } from "../book/djvu/annotations";
import { contentsOf, DjvuFile, infoOf } from "../book/djvu/djvuFile";
import { wordsIn } from "../book/djvu/hiddenText";
import { paintPage, penFor, reductionFor } from "../book/djvu/paintPage";
import { isOutside } from "../book/links";
import type { Box } from "../book/paged/elements";
import { pageHref } from "../book/pageList";
import { serve } from "./serve";

let file = new DjvuFile(new Uint8Array());
/** An enlarged page is painted again at every move. */
let last: { index: number; reduction: number; page: OffscreenCanvas } | undefined;

/** A page is still a page when its text, links or outline are damaged. */
function orNone<T>(read: () => T[]): T[] {
  try {
    return read();
  } catch (error) {
    console.warn("Damaged DjVu chunk", error);
    return [];
  }
}

const notesOn = (index: number) => orNone(() => listsIn(contentsOf(file.chunksOf(index), "ANT")));

export const jobs = serve({
  open(bytes: Uint8Array) {
    file = new DjvuFile(bytes);
  },
  describe: () => ({
    count: file.pages.length,
    contents: orNone(() => file.outline(pageHref)),
    metadata: metadataIn(notesOn(0)),
  }),
  info: (index: number) => infoOf(file.chunksOf(index)),
  read(index: number) {
    const chunks = file.chunksOf(index);
    const links = linksIn(notesOn(index)).flatMap((link) => {
      if (isOutside(link.href)) return link;
      const page = file.pageOf(link.href, index);
      return page < 0 ? [] : { ...link, href: pageHref(page) };
    });
    return { info: infoOf(chunks), links, words: orNone(() => contentsOf(chunks, "TXT").flatMap(wordsIn)) };
  },
  /** A part of the page, which as a whole is `share` times as large as the scan. */
  async paint(index: number, share: number, part: Box) {
    const chunks = file.chunksOf(index);
    const reduction = reductionFor(infoOf(chunks), share);
    if (last?.index !== index || last.reduction !== reduction)
      last = { index, reduction, page: await paintPage(chunks, reduction) };
    const pen = penFor(part.width, part.height);
    pen.imageSmoothingQuality = "medium";
    pen.drawImage(
      last.page,
      -part.x,
      -part.y,
      last.page.width * reduction * share,
      last.page.height * reduction * share,
    );
    return pen.getImageData(0, 0, part.width, part.height);
  },
});
