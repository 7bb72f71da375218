// Books of fixed pages that we draw ourselves. A page's tree only names its pictures: they are drawn when the page
// is shown, never for a search.

import type { Size } from "../../view/imageSize";
import type { Book, BookMetadata, ContentsItem } from "../book";
import { drawnUrl, readAsUrl } from "../cover";
import { html, pageDocument } from "./elements";
import { pageHref } from "./pageHref";
import { type PageLink, type TextRun, textLayer, textLayerSheet } from "./textLayer";

export interface Pages {
  metadata: BookMetadata;
  contents: ContentsItem[];
  count: number;
}

export interface PageText extends Size {
  runs: TextRun[];
  links: PageLink[];
}

export interface PicturedPages extends Pages {
  text(index: number): Promise<PageText>;
  picture(index: number): Promise<Blob>;
}

/** A4, for a page that does not tell. */
export const usualSize: Size = { width: 794, height: 1123 };
const coverEdge = 800;

export function pagedBook(
  { metadata, contents, count }: Pages,
  load: (index: number) => Promise<Document>,
  pictures: Pick<Book, "cover" | "resource">,
): Book {
  const sections = Array.from({ length: count }, (_, index) => ({
    href: pageHref(index),
    size: 1,
    // One damaged page is an empty one, and the others can be read.
    load: () => load(index).catch((error) => warned(error, pageDocument(usualSize, "", []))),
  }));
  return { metadata, contents, sections, layout: "pre-paginated", hasCfi: false, ...pictures };
}

/** Each page is one picture, with its text unseen above it. */
export function picturedBook(pages: PicturedPages): Book {
  const load = async (index: number) => {
    const { runs, links, ...size } = await pages.text(index);
    const picture = html("img", { class: "picture", src: `picture-${index}`, alt: "" });
    return pageDocument(size, textLayerSheet, [picture, ...textLayer(runs, links)]);
  };
  return pagedBook(pages, load, {
    cover: async () => coverOf(await pages.picture(0)),
    resource: (path) =>
      pages.picture(Number(path.replace("picture-", ""))).catch((error) => warned(error, null)),
  });
}

function warned<T>(error: unknown, substitute: T): T {
  console.warn("Unreadable page", error);
  return substitute;
}

/** A page's picture, small enough for the library. */
export async function coverOf(picture: Blob): Promise<Blob> {
  const image = new Image();
  image.src = await readAsUrl(picture);
  await new Promise((resolve, reject) => Object.assign(image, { onload: resolve, onerror: reject }));
  const scale = coverEdge / Math.max(image.width, image.height);
  return (await fetch(drawnUrl(image, image.width * scale, image.height * scale, "image/jpeg"))).blob();
}

/** A size that the file names, unless no page can have it. */
export function soundSize(width = 0, height = 0): Size {
  const isSound = [width, height].every((side) => side >= 8 && side <= 20_000);
  return isSound ? { width, height } : usualSize;
}
