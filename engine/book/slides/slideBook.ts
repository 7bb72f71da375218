// Makes a book from a presentation: a page for each slide, with the slides' titles as the table of contents.

import type { Size } from "../../view/imageSize";
import type { Book, BookMetadata } from "../book";
import { readAsUrl } from "../cover";
import { showablePicture } from "../office/pictures";
import { svgFile } from "../paged/drawing";
import { pageDocument, svg } from "../paged/elements";
import { coverOf, drawingPainters, pagedBook } from "../paged/pagedBook";
import { pageItem } from "../pageList";
import { drawItems, type PictureAddress, shapeSheet } from "./drawShape";
import { textSheet } from "./drawText";
import type { Fill, Item } from "./slide";

/**
 * Builds a paged book from a presentation, whose slides are fetched only when a page is loaded.
 * Loading draws the slide's items into a document in which pictures are mere addresses, written by
 * addressOf. The resource function takes such an address apart again, so the two must agree on its
 * format. The cover goes through the same steps for the first slide, but embeds the pictures.
 */
export interface Slide {
  background?: Fill;
  /** From the bottom to the top. */
  items: Item[];
}

/**
 * What the reader of a file format has to supply. The `source` given to `picture` is the one from
 * a slide's picture fills, and null leads to a missing picture rather than an error.
 */
export interface Presentation {
  metadata: BookMetadata;
  size: Size;
  /** One for each slide; empty for a slide without a title. */
  titles: string[];
  slide(index: number): Promise<Slide>;
  picture(source: string): Promise<Uint8Array | null>;
}

const paper = "body>div{background:white}";
const mostItems = 20_000;
/** Default titles of unnamed presentations. The file name is better. */
const unchosenTitle =
  /^(.{0,16}PowerPoint.{0,16}|(Slide|Folie|Snímek|Slajd|Dia|Diapositiv[ae]|Слайд|幻灯片|投影片|スライド|슬라이드) 1|No Slide Title)$/i;

/**
 * The source comes last and encoded, as it may contain slashes: "a/b.png" at 120.4 by 80 becomes
 * "121/80/0/a%2Fb.png". A scale of 0 stands for a picture that isn't tiled.
 */
const addressOf: PictureAddress = ({ source, tileScale = 0 }, { width, height }) =>
  `${Math.ceil(width)}/${Math.ceil(height)}/${tileScale}/${encodeURIComponent(source)}`;

export function slideBook({ metadata, size, titles, slide, picture }: Presentation): Book {
  const contents = titles.map((title, index) => {
    const item = pageItem(index);
    // A title of only white space or control characters falls back to the page's own label.
    return { ...item, label: title.replace(/[\s\p{Cc}]+/gu, " ").trim() || item.label };
  });

  const title = unchosenTitle.test(metadata.title) ? "" : metadata.title;

  async function load(index: number): Promise<Document> {
    const { background, items } = await slide(index);
    // The background is an item without a rotation that covers the slide, first in the list and so
    // beneath the rest. It doesn't count towards the limit, which cuts off the topmost items.
    const all = [{ frame: { x: 0, y: 0, ...size }, fill: background }, ...items.slice(0, mostItems)];
    return pageDocument(size, paper + shapeSheet + textSheet, drawItems(all, addressOf));
  }

  async function resource(path: string): Promise<Blob | null> {
    const steps = path.split("/");
    // Removes the three numbers from `steps`, so that joining the rest restores a source with
    // slashes. The path is expected to be decoded already.
    const [width = 0, height = 0, tileScale] = steps.splice(0, 3).map(Number);
    const bytes = await picture(steps.join("/"));
    // The scale of a tile refers to the picture's own size, so no target size is passed when
    // tiling.
    const shown = bytes && (await showablePicture(bytes, tileScale ? {} : { width, height }));
    return shown && tileScale ? tiled(shown, { width, height }, tileScale).catch(() => null) : shown;
  }

  /** Drawn from the first slide, since the thumbnails in files are blurred and often outdated. */
  async function cover(): Promise<Blob> {
    const doc = await load(0);
    // An SVG shown as an image can't load other files, so the pictures have to be embedded as data
    // before it is drawn.
    for (const image of doc.querySelectorAll("image")) {
      const shown = await resource(decodeURIComponent(image.getAttribute("href") ?? ""));
      image.setAttribute("href", shown ? await readAsUrl(shown) : "");
    }
    const page = svg("foreignObject", { ...size }, [doc.documentElement]);
    return coverOf(size, drawingPainters(async () => svgFile(svg("svg", { ...size }, [page])))(0));
  }

  // The number of titles determines the number of pages, which is why slides without a title need
  // an empty entry.
  return pagedBook(
    { metadata: { ...metadata, title }, contents, count: titles.length },
    (index) => ({ load: () => load(index) }),
    {
      cover,
      resource,
    },
  );
}

async function tiled(picture: Blob, size: Size, scale: number): Promise<Blob> {
  // Decoded only to learn its size: 200 by 100 at a scale of 0.5 gives tiles of 100 by 50.
  const { width, height } = await createImageBitmap(picture);
  const tile = { width: width * scale, height: height * scale };
  // With userSpaceOnUse the tile keeps its size in pixels, whatever the size of the filled area.
  const pattern = svg("pattern", { ...tile, id: "tile", patternUnits: "userSpaceOnUse" }, [
    svg("image", { ...tile, href: await readAsUrl(picture) }),
  ]);
  return svgFile(svg("svg", { ...size }, [pattern, svg("rect", { ...size, fill: "url(#tile)" })]));
}
