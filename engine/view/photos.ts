// The photos of a darkened page. Its colours are inverted, which would turn them into negatives, so they are laid over the
// page once more as they are.

import type { Size } from "./imageSize";

export interface PhotoPlace extends Size {
  left: number;
  top: number;
}

/** A picture of almost the whole page is a scan, whose text has to become light. */
const mostOfPage = 0.7;
/** Smaller pictures are symbols, in pixels. */
const leastEdge = 24;
const sampleEdge = 16;

/** `places` are fractions of the page; `page` is its position and size in pixels of the canvas. */
export function copyPhotos(
  canvas: HTMLCanvasElement,
  places: readonly PhotoPlace[],
  page: PhotoPlace,
): HTMLCanvasElement[] {
  return places.flatMap((place) => {
    if (place.width * place.height > mostOfPage) return [];
    const left = Math.max(0, Math.round(place.left * page.width - page.left));
    const top = Math.max(0, Math.round(place.top * page.height - page.top));
    const right = Math.min(canvas.width, Math.round((place.left + place.width) * page.width - page.left));
    const bottom = Math.min(canvas.height, Math.round((place.top + place.height) * page.height - page.top));
    const [width, height] = [right - left, bottom - top];
    if (Math.min(width, height) < leastEdge || !isPhoto(canvas, { left, top, width, height })) return [];
    const copy = Object.assign(document.createElement("canvas"), { width, height });
    copy.getContext("2d")?.drawImage(canvas, -left, -top);
    const share = (length: number, whole: number) => `${(100 * length) / whole}%`;
    copy.style.cssText = `position:absolute;left:${share(left + page.left, page.width)};top:${share(top + page.top, page.height)};width:${share(width, page.width)};height:${share(height, page.height)}`;
    return [copy];
  });
}

/** Diagrams and formulas on white paper are inverted like the text. */
function isPhoto(canvas: HTMLCanvasElement, { left, top, width, height }: PhotoPlace): boolean {
  const sample = Object.assign(document.createElement("canvas"), { width: sampleEdge, height: sampleEdge });
  const pen = sample.getContext("2d", { willReadFrequently: true });
  if (!pen) return false;
  pen.drawImage(canvas, left, top, width, height, 0, 0, sampleEdge, sampleEdge);
  const { data } = pen.getImageData(0, 0, sampleEdge, sampleEdge);
  let white = 0;
  for (let i = 0; i < data.length; i += 4) {
    if (Math.min(data[i] ?? 0, data[i + 1] ?? 0, data[i + 2] ?? 0) > 235) white++;
  }
  return white < (sampleEdge * sampleEdge) / 2;
}
