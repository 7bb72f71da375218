// Holds a DjVu file and decodes its pages.

import { linksIn, listsIn, metadataIn } from "../book/djvu/annotations";
import { contentsOf, DjvuFile, infoOf } from "../book/djvu/djvuFile";
import { wordsIn } from "../book/djvu/hiddenText";
import { picturesOf } from "../book/djvu/layers";
import { isOutside } from "../book/links";
import { pageHref } from "../book/pageList";
import { handOver, serve } from "./serve";

/**
 * Each `open` replaces this, and the other jobs read whichever file was opened last.
 */
let file = new DjvuFile(new Uint8Array());

/** A page can be displayed even if its text, links or outline are damaged. */
function orNone<T>(read: () => T[]): T[] {
  // One error discards the whole list. `read` must work synchronously, since a rejected promise
  // would not be caught here.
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
      // Links within the book are resolved relative to the current page, hence `index`. A negative
      // result means no such page, and the empty array makes `flatMap` drop the link.
      const page = file.pageOf(link.href, index);
      return page < 0 ? [] : { ...link, href: pageHref(page) };
    });
    // Damaged text leaves `words` empty, but an error from `infoOf` still fails the whole job.
    return { info: infoOf(chunks), links, words: orNone(() => contentsOf(chunks, "TXT").flatMap(wordsIn)) };
  },
  async pictures(index: number, reduction: number) {
    const pictures = await picturesOf(file.chunksOf(index), reduction);
    for (const { image } of pictures) handOver(image);
    return pictures;
  },
});
