// Books with fixed pages that are drawn by the engine. A page's document contains its text and refers to its pictures,
// which are drawn only when the page is displayed, and not during a search.

import type { Size } from "../../view/imageSize";
import type { Book, BookMetadata, ContentsItem, Painter, Section } from "../book";
import { readAsUrl } from "../cover";
import { pageHref, pageItem } from "../pageList";
import { pageDocument } from "./elements";
import { type PageLink, type TextRun, textLayer, textLayerSheet } from "./textLayer";

export interface Pages {
  metadata: BookMetadata;
  /** If empty, the pages are listed by number. */
  contents: ContentsItem[];
  count: number;
}

export interface PageText extends Size {
  runs: TextRun[];
  links: PageLink[];
}

export interface PaintedPages extends Pages {
  text(index: number): Promise<PageText>;
  painter(index: number): Painter;
  close?(): void;
}

/** A4, for pages without a specified size. */
const usualSize: Size = { width: 794, height: 1123 };
const coverEdge = 800;

export function pagedBook(
  { metadata, contents, count }: Pages,
  pageAt: (index: number) => Pick<Section, "load" | "paint">,
  rest: Pick<Book, "cover" | "resource" | "close">,
): Book {
  const indices = Array.from({ length: count }, (_, index) => index);
  const sections = indices.map((index) => {
    const { load, paint } = pageAt(index);
    // A damaged page is shown empty, so that the others can be read.
    const empty = (error: unknown) => {
      console.warn("Unreadable page", error);
      return pageDocument(usualSize, "", []);
    };
    return { href: pageHref(index), size: 1, paint, load: () => load().catch(empty) };
  });
  return {
    metadata,
    sections,
    contents: contents.length ? contents : indices.map(pageItem),
    layout: "pre-paginated",
    hasCfi: false,
    pageCount: count,
    ...rest,
  };
}

/** A book of painted pages with an invisible text layer. */
export function paintedBook(pages: PaintedPages): Book {
  const pageAt = (index: number) => ({
    load: async () => {
      const { runs, links, ...size } = await pages.text(index);
      return pageDocument(size, textLayerSheet, textLayer(runs, links));
    },
    paint: pages.painter(index),
  });
  return pagedBook(pages, pageAt, {
    cover: async () => coverOf(await pages.text(0), pages.painter(0)),
    resource: async () => null,
    close: pages.close,
  });
}

/**
 * Paints pages that are SVG drawings. The last few drawings are cached, since a zoomed page is
 * painted again after every movement.
 */
export function drawingPainters(draw: (index: number) => Promise<Blob>): (index: number) => Painter {
  const kept = new Map<number, Promise<HTMLImageElement>>();
  return (index) =>
    async (canvas, { scale, left, top }) => {
      const drawing = kept.get(index) ?? draw(index).then(imageOf);
      kept.delete(index);
      kept.set(index, drawing);
      for (const old of [...kept.keys()].slice(0, -3)) kept.delete(old);
      const image = await drawing;
      whitePaper(canvas).drawImage(image, -left, -top, image.width * scale, image.height * scale);
      return undefined;
    };
}

export function whitePaper(canvas: HTMLCanvasElement): CanvasRenderingContext2D {
  const pen = canvas.getContext("2d");
  if (!pen) throw new Error("No canvas");
  pen.fillStyle = "white";
  pen.fillRect(0, 0, canvas.width, canvas.height);
  return pen;
}

async function imageOf(drawing: Blob): Promise<HTMLImageElement> {
  const image = new Image();
  // With a blob URL, an SVG that contains HTML would taint the canvas.
  image.src = await readAsUrl(drawing);
  await new Promise((resolve, reject) => Object.assign(image, { onload: resolve, onerror: reject }));
  return image;
}

export async function coverOf({ width, height }: Size, paint: Painter): Promise<Blob> {
  const scale = coverEdge / Math.max(width, height);
  const canvas = document.createElement("canvas");
  Object.assign(canvas, { width: Math.max(1, width * scale), height: Math.max(1, height * scale) });
  await paint(canvas, { scale, left: 0, top: 0 }, new AbortController().signal);
  return (await fetch(canvas.toDataURL("image/jpeg", 0.85))).blob();
}

/** A size from the file in whole pixels, or the usual one if it is implausible. */
export function soundSize(width = 0, height = 0): Size {
  const isSound = [width, height].every((side) => side >= 8 && side <= 20_000);
  return isSound ? { width: Math.round(width), height: Math.round(height) } : usualSize;
}
