// The photos of a darkened page. Its colours are inverted, which would turn them into negatives, so they are laid over the
// page once more as they are.

import type { PictureCorners } from "../book/book";
import type { Size } from "./imageSize";
import { cutOut, hasOneTint } from "./paper";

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

/** For the outline of a photo. */
const shapeEdge = 120;

export interface Photo {
  corners: PictureCorners;
  /** Opaque where a photo that does not fill its rectangle is. */
  shape?: HTMLCanvasElement;
}

/** Diagrams, formulas and scans are inverted like the text. `canvas` shows the whole page. */
export function photosIn(canvas: HTMLCanvasElement, pictures: readonly PictureCorners[]): readonly Photo[] {
  return pictures.flatMap((corners) => {
    const cut = cutting(canvas, corners, { left: 0, top: 0, width: canvas.width, height: canvas.height });
    if (Math.min(cut.width, cut.height) < leastEdge) return [];
    const sample = sampleOf(cut, sampleEdge);
    const fillsPage = cut.width * cut.height > mostOfPage * canvas.width * canvas.height;
    if (fillsPage) {
      const isScan = lightShare(sample, scan.least) >= scan.share && hasOneTint(sample);
      return isScan ? [] : [{ corners }];
    }
    const shape = hasLightCorners(sample) ? shapeOf(cut) : undefined;
    return shape || lightShare(sample, drawing.least) < drawing.share ? [{ corners, shape }] : [];
  });
}

/** `page` is its position and size in pixels of the canvas. */
export function copyPhotos(
  canvas: HTMLCanvasElement,
  photos: readonly Photo[],
  page: Box,
): HTMLCanvasElement[] {
  return photos.flatMap(({ corners, shape }) => {
    const cut = cutting(canvas, corners, page);
    const { left, top, width, height } = cut;
    if (width < 1 || height < 1) return [];
    const copy = Object.assign(document.createElement("canvas"), { width, height });
    const pen = copy.getContext("2d");
    cut.draw(pen, { width, height });
    if (pen && shape) {
      pen.globalCompositeOperation = "destination-in";
      pen.drawImage(shape, ...cut.whole);
    }
    const share = (length: number, whole: number) => `${(100 * length) / whole}%`;
    copy.style.cssText = `position:absolute;left:${share(left + page.left, page.width)};top:${share(top + page.top, page.height)};width:${share(width, page.width)};height:${share(height, page.height)}`;
    return [copy];
  });
}

/** The visible part of a picture, and how to draw it at any size without the white paper around a rotated one. */
function cutting(canvas: HTMLCanvasElement, picture: PictureCorners, page: Box) {
  const across = picture.map(([x]) => Math.round(x * page.width - page.left));
  const down = picture.map(([, y]) => Math.round(y * page.height - page.top));
  const [start, end] = [Math.min(...across), Math.max(...across)];
  const [upper, lower] = [Math.min(...down), Math.max(...down)];
  const [left, top] = [Math.max(0, start), Math.max(0, upper)];
  const width = Math.min(canvas.width, end) - left;
  const height = Math.min(canvas.height, lower) - top;
  const draw = (pen: CanvasRenderingContext2D | null, size: Size) => {
    pen?.scale(size.width / width, size.height / height);
    pen?.translate(-left, -top);
    pen?.beginPath();
    for (const [i, x] of across.entries()) pen?.lineTo(x, down[i] ?? 0);
    pen?.clip();
    pen?.drawImage(canvas, 0, 0);
  };
  const whole = [start, upper, end - start, lower - upper] as const;
  return { left, top, width, height, whole, draw };
}

type Cutting = ReturnType<typeof cutting>;

function sampleOf({ draw }: Cutting, edge: number): Uint8ClampedArray {
  const size = { width: edge, height: edge };
  const pen = Object.assign(document.createElement("canvas"), size).getContext("2d", {
    willReadFrequently: true,
  });
  draw(pen, size);
  return pen?.getImageData(0, 0, edge, edge).data ?? new Uint8ClampedArray();
}

function shapeOf(cut: Cutting): HTMLCanvasElement | undefined {
  const [, , width, height] = cut.whole;
  // A picture that goes over the edge of the page is seen in part.
  if (cut.width < width || cut.height < height) return undefined;
  const photo = cutOut(sampleOf(cut, shapeEdge), shapeEdge);
  if (!photo) return undefined;
  const canvas = Object.assign(document.createElement("canvas"), { width: shapeEdge, height: shapeEdge });
  const shape = new ImageData(shapeEdge, shapeEdge);
  for (const [i, opacity] of photo.entries()) shape.data[4 * i + 3] = opacity;
  canvas.getContext("2d")?.putImageData(shape, 0, 0);
  return canvas;
}

function hasLightCorners(sample: Uint8ClampedArray): boolean {
  const last = sampleEdge - 1;
  return [0, last, last * sampleEdge, last * sampleEdge + last].every((i) =>
    sample.subarray(4 * i, 4 * i + 4).every((value) => value >= drawing.least),
  );
}

function lightShare(sample: Uint8ClampedArray, least: number): number {
  let [light, all] = [0, 0];
  for (let i = 0; i < sample.length; i += 4) {
    if ((sample[i + 3] ?? 0) < 255) continue;
    all++;
    if ((sample[i] ?? 0) + (sample[i + 1] ?? 0) + (sample[i + 2] ?? 0) > 3 * least) light++;
  }
  return light / all;
}
