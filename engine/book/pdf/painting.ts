// Paints the pages of a PDF file, whole or in part, at any size.

import { AnnotationMode, type PDFPageProxy } from "pdfjs-dist/legacy/build/pdf.mjs";
import { BookError } from "../../host";
import { engineErrorTexts, type PageCrop } from "../../protocol";
import type { Size } from "../../view/imageSize";
import type { Painter, PictureCorners } from "../book";
import type { PdfFile } from "./pdfFile";

/** The visible area of a page, scaled so that all pages have about the same size and no text is tiny. */
export interface PageBox extends Size {
  /** Units for each point of the file. */
  zoom: number;
  /** The part that is cropped on the left. */
  left: number;
  top: number;
}

export interface PaintSetting {
  crop?: PageCrop;
  withoutAnnotations?: boolean;
}

/**
 * The greatest side length that the format allows, in points. Only pages that exceed
 * it in both directions are rejected.
 */
const longestEdge = 14_400;
const usualWidth = 1200;
const greatestHeight = 60_000;
/** The part of a page that remains if the crop would remove everything. */
const leastStrip = 0.1;

export function pageBox(page: PDFPageProxy, crop?: PageCrop): PageBox {
  const whole = page.getViewport({ scale: 1 });
  const zoom = Math.min(usualWidth / whole.width, greatestHeight / whole.height);
  const [left, width] = cropped(whole.width * zoom, crop?.left, crop?.right);
  const [top, height] = cropped(whole.height * zoom, crop?.top, crop?.bottom);
  return { zoom, left, top, width, height };
}

/** How far down the visible part of a page a point of the file's own coordinates lies, as a fraction of its height. */
export function depthsOf(page: PDFPageProxy, box: PageBox): (point: number[]) => number {
  const viewport = page.getViewport({ scale: box.zoom, offsetX: -box.left, offsetY: -box.top });
  return ([x = 0, y = 0]) => {
    const [, top = 0] = viewport.convertToViewportPoint(x, y);
    return Math.max(0, Math.min(1, top / box.height));
  };
}

function cropped(length: number, before = 0, after = 0): [start: number, length: number] {
  const [start = 0, end = 0] = [before, after].map(
    (cent) => Math.max(0, Math.min(50, Number(cent) || 0)) / 100,
  );
  const fit = Math.min(1, (1 - leastStrip) / (start + end));
  return [length * start * fit, Math.max(1, Math.round(length * (1 - (start + end) * fit)))];
}

export function painterOf(file: PdfFile, index: number, setting: PaintSetting = {}): Painter {
  return (canvas, { scale, left, top, findsPictures }, signal) =>
    file.withPage(index, async (page) => {
      if (signal.aborted) return undefined;
      const box = pageBox(page, setting.crop);
      const task = startPainting(page, {
        canvas,
        viewport: page.getViewport({
          scale: box.zoom * scale,
          offsetX: -box.left * scale - left,
          offsetY: -box.top * scale - top,
        }),
        annotationMode: setting.withoutAnnotations ? AnnotationMode.DISABLE : AnnotationMode.ENABLE,
        recordImages: findsPictures,
      });
      prepared.get(page)?.cancel();
      prepared.delete(page);
      signal.addEventListener("abort", () => task.cancel());
      await task.promise.finally(() => file.notePainted(page));
      return findsPictures ? picturesIn(page.imageCoordinates) : undefined;
    });
}

/** The library gives three corners of each picture: the first one, and those next to it. */
function picturesIn(found: ArrayLike<number> | null): PictureCorners[] {
  const numbers = Array.from(found ?? []);
  return Array.from({ length: numbers.length / 6 }, (_, i) => {
    const [x = 0, y = 0, x1 = 0, y1 = 0, x2 = 0, y2 = 0] = numbers.slice(6 * i, 6 * i + 6);
    return [
      [x, y],
      [x1, y1],
      [x1 + x2 - x, y1 + y2 - y],
      [x2, y2],
    ];
  });
}

/** Starts to load and decode a page's content, fonts and pictures while the app is still preparing for it. */
export function preparePage(file: PdfFile, index: number): void {
  const canvas = Object.assign(document.createElement("canvas"), { width: 1, height: 1 });
  file
    .withPage(index, async (page) => {
      const task = startPainting(page, { canvas, viewport: page.getViewport({ scale: 1 }) });
      // The data is now cached with the page, and nothing needs to be painted yet.
      task.onContinue = () => undefined;
      task.promise.catch(() => undefined);
      prepared.set(page, task);
    })
    .catch(() => undefined);
}

const prepared = new WeakMap<PDFPageProxy, { cancel(): void }>();

function startPainting(page: PDFPageProxy, parameters: Parameters<PDFPageProxy["render"]>[0]) {
  const { width, height } = page.getViewport({ scale: 1 });
  if (Math.min(width, height) > longestEdge) throw new BookError(engineErrorTexts.pageTooLarge);
  return page.render(parameters);
}

/** The maximum number of pixels in a picture of a page. */
const mostDots = 16_000_000;

/** Renders a whole page as a picture. `scaleFor` gets the page's size in points. */
export function pagePicture(file: PdfFile, index: number, scaleFor: (page: Size) => number): Promise<Blob> {
  return file.withPage(index, async (page) => {
    const { width, height } = page.getViewport({ scale: 1 });
    const limit = Math.min(Math.sqrt(mostDots / (width * height)), 16_000 / Math.max(width, height));
    const viewport = page.getViewport({ scale: Math.min(scaleFor({ width, height }), limit) });
    const canvas = document.createElement("canvas");
    canvas.width = Math.max(1, Math.round(viewport.width));
    canvas.height = Math.max(1, Math.round(viewport.height));
    // The "display" intent waits for animation frames, which hidden pages don't get.
    await startPainting(page, { canvas, viewport, intent: "print" }).promise.finally(() => page.cleanup());
    return (await fetch(canvas.toDataURL("image/jpeg", 0.88))).blob();
  });
}
