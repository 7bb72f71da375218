// The photos of a darkened page. Its colours are inverted, which would turn them into negatives, so they are laid over the
// page once more as they are.

import type { PictureCorners } from "../book/book";
import type { Size } from "./imageSize";

interface Box extends Size {
  left: number;
  top: number;
}

/** A picture of almost the whole page can be a scan, whose text has to become light. */
const mostOfPage = 0.7;
/**
 * What is paper, from 0 to 255, and how much of the picture it covers. The paper of a scan can be yellow or grey, but
 * there is more of it than of a bright sky.
 */
const scan = { least: 140, share: 0.65 };
const drawing = { least: 240, share: 0.5 };
/** Smaller pictures are symbols, in pixels. */
const leastEdge = 24;
const sampleEdge = 16;

/** Diagrams, formulas and scans are inverted like the text. `canvas` shows the whole page. */
export function photosIn(
  canvas: HTMLCanvasElement,
  pictures: readonly PictureCorners[],
): readonly PictureCorners[] {
  return pictures.filter((picture) => {
    const cut = cutting(canvas, picture, { left: 0, top: 0, width: canvas.width, height: canvas.height });
    if (Math.min(cut.width, cut.height) < leastEdge) return false;
    const fillsPage = cut.width * cut.height > mostOfPage * canvas.width * canvas.height;
    const { least, share } = fillsPage ? scan : drawing;
    return lightShare(cut, least) < share;
  });
}

/** `page` is its position and size in pixels of the canvas. */
export function copyPhotos(
  canvas: HTMLCanvasElement,
  photos: readonly PictureCorners[],
  page: Box,
): HTMLCanvasElement[] {
  return photos.flatMap((photo) => {
    const cut = cutting(canvas, photo, page);
    const { left, top, width, height } = cut;
    if (width < 1 || height < 1) return [];
    const copy = Object.assign(document.createElement("canvas"), { width, height });
    cut.draw(copy.getContext("2d"), { width, height });
    const share = (length: number, whole: number) => `${(100 * length) / whole}%`;
    copy.style.cssText = `position:absolute;left:${share(left + page.left, page.width)};top:${share(top + page.top, page.height)};width:${share(width, page.width)};height:${share(height, page.height)}`;
    return [copy];
  });
}

/** The visible part of a picture, and how to draw it at any size without the white paper around a rotated one. */
function cutting(canvas: HTMLCanvasElement, picture: PictureCorners, page: Box) {
  const across = picture.map(([x]) => Math.round(x * page.width - page.left));
  const down = picture.map(([, y]) => Math.round(y * page.height - page.top));
  const [left, top] = [Math.max(0, Math.min(...across)), Math.max(0, Math.min(...down))];
  const width = Math.min(canvas.width, Math.max(...across)) - left;
  const height = Math.min(canvas.height, Math.max(...down)) - top;
  const draw = (pen: CanvasRenderingContext2D | null, size: Size) => {
    pen?.scale(size.width / width, size.height / height);
    pen?.translate(-left, -top);
    pen?.beginPath();
    for (const [i, x] of across.entries()) pen?.lineTo(x, down[i] ?? 0);
    pen?.clip();
    pen?.drawImage(canvas, 0, 0);
  };
  return { left, top, width, height, draw };
}

function lightShare({ draw }: ReturnType<typeof cutting>, least: number): number {
  const size = { width: sampleEdge, height: sampleEdge };
  const pen = Object.assign(document.createElement("canvas"), size).getContext("2d", {
    willReadFrequently: true,
  });
  draw(pen, size);
  const data = pen?.getImageData(0, 0, sampleEdge, sampleEdge).data ?? [];
  let [light, all] = [0, 0];
  for (let i = 0; i < data.length; i += 4) {
    if ((data[i + 3] ?? 0) < 255) continue;
    all++;
    if ((data[i] ?? 0) + (data[i + 1] ?? 0) + (data[i + 2] ?? 0) > 3 * least) light++;
  }
  return light / all;
}
