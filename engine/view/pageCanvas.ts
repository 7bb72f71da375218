// The canvases of a painted page. One shows the whole page at its normal size. When the user zooms in, the visible part
// is painted once more on top at full resolution, so memory use does not grow with the zoom.

import type { Painter } from "../book/book";
import type { Size } from "./imageSize";
import { copyPhotos, type Photo, photosIn } from "./photos";

/** The maximum number of pixels on a canvas, and the maximum side length that all devices support. */
const mostDots = 6_000_000;
const longestEdge = 8000;

interface Layer {
  /** Identifies what the canvas shows or will show. */
  key: string;
  canvas?: HTMLCanvasElement;
  /** On a darkened page: its photos once more, as they are. */
  photos?: HTMLCanvasElement[];
  stop?: AbortController;
  done?: Promise<void>;
}

export class PageCanvas {
  readonly element = document.createElement("div");
  readonly #ink = document.createElement("div");
  readonly #whole: Layer = { key: "" };
  readonly #detail: Layer = { key: "" };
  #page: { paint: Painter; size: Size } | undefined;
  #photos: readonly Photo[] = [];

  constructor(private readonly onError: (error: unknown) => void) {
    this.element.style.cssText =
      "position:absolute;isolation:isolate;background:var(--paper,white);box-shadow:0 0 0 1px #8883";
    this.#ink.style.cssText =
      "position:absolute;inset:0;mix-blend-mode:var(--blend,normal);filter:var(--ink,none)";
    this.element.append(this.#ink);
  }

  /** Sets the page to display; `update` paints it. */
  setPage(paint: Painter, size: Size): void {
    this.clear();
    this.#page = { paint, size };
  }

  clear(): void {
    this.#page = undefined;
    for (const layer of [this.#whole, this.#detail]) drop(layer);
  }

  /** Paints whatever is missing for the current size and position. Resolves when the whole page is painted. */
  async update(): Promise<void> {
    if (!this.#page) return;
    const { width, height } = this.#page.size;
    const limit = Math.min(Math.sqrt(mostDots / (width * height)), longestEdge / Math.max(width, height));
    const scale = Math.min((this.element.offsetWidth * devicePixelRatio) / width, limit);
    this.#paint(this.#whole, scale, { left: 0, top: 0, width: width * scale, height: height * scale });

    const box = this.element.getBoundingClientRect();
    const wanted = (box.width * devicePixelRatio) / width;
    const [left, top] = [Math.max(0, -box.left), Math.max(0, -box.top)];
    const seen = {
      left: left * devicePixelRatio,
      top: top * devicePixelRatio,
      width: (Math.min(box.width, innerWidth - box.left) - left) * devicePixelRatio,
      height: (Math.min(box.height, innerHeight - box.top) - top) * devicePixelRatio,
    };
    if (wanted > scale * 1.05 && seen.width >= 1 && seen.height >= 1) this.#paint(this.#detail, wanted, seen);
    else drop(this.#detail);
    await this.#whole.done;
  }

  /** `area` is given in pixels at this scale. The old canvas stays until the new one is painted. */
  #paint(layer: Layer, scale: number, area: Size & { left: number; top: number }): void {
    const [left = 0, top = 0, width = 1, height = 1] = [area.left, area.top, area.width, area.height].map(
      Math.round,
    );
    const isDark = getComputedStyle(this.element).getPropertyValue("--ink").startsWith("invert");
    const key = [scale.toFixed(4), left, top, width, height, isDark].join();
    if (!this.#page || layer.key === key || !width || !height) return;
    const { paint, size } = this.#page;
    const canvas = Object.assign(document.createElement("canvas"), { width, height });
    const across = (dots: number) => `${(100 * dots) / (size.width * scale)}%`;
    const down = (dots: number) => `${(100 * dots) / (size.height * scale)}%`;
    canvas.style.cssText =
      layer === this.#whole
        ? "position:absolute;inset:0;width:100%;height:100%"
        : `position:absolute;z-index:1;left:${across(left)};top:${down(top)};width:${across(width)};height:${down(height)}`;
    const stop = new AbortController();
    layer.stop?.abort();
    Object.assign(layer, { key, stop });
    const findsPictures = isDark && layer === this.#whole;
    layer.done = paint(canvas, { scale, left, top, findsPictures }, stop.signal)
      .catch((error) => {
        if (!stop.signal.aborted) this.onError(error);
        return undefined;
      })
      .then((pictures) => {
        if (stop.signal.aborted) return release(canvas);
        if (pictures) this.#photos = photosIn(canvas, pictures);
        free(layer);
        layer.canvas = this.#ink.appendChild(canvas);
        if (!isDark) return;
        const page = { width: size.width * scale, height: size.height * scale };
        layer.photos = copyPhotos(canvas, this.#photos, { left, top, ...page });
        for (const photo of layer.photos) photo.style.zIndex = layer === this.#whole ? "0" : "1";
        this.element.append(...layer.photos);
      });
  }
}

function free(layer: Layer): void {
  release(layer.canvas);
  layer.photos?.forEach(release);
  layer.photos = undefined;
}

function drop(layer: Layer): void {
  layer.stop?.abort();
  free(layer);
  Object.assign(layer, { key: "", canvas: undefined, stop: undefined, done: undefined });
}

/** Frees a canvas's memory at once, without waiting for garbage collection. */
function release(canvas: HTMLCanvasElement | undefined): void {
  canvas?.remove();
  if (canvas) canvas.width = 0;
}

/**
 * Gives all painted pages in an element this background colour and, if it is dark, inverts
 * their text. Returns whether it is dark.
 */
export function setPageColour(parent: HTMLElement, colour: string): boolean {
  const probe = parent.appendChild(document.createElement("div"));
  probe.style.color = "white";
  probe.style.color = colour;
  const [red = 255, green = 255, blue = 255] = (getComputedStyle(probe).color.match(/[\d.]+/g) ?? []).map(
    Number,
  );
  probe.remove();
  // The same threshold as the app uses for its text colour.
  const isDark = 0.299 * red + 0.587 * green + 0.114 * blue <= 128;
  parent.style.setProperty("--paper", `rgb(${red},${green},${blue})`);
  parent.style.setProperty("--blend", isDark ? "screen" : red + green + blue < 765 ? "multiply" : "normal");
  parent.style.setProperty("--ink", isDark ? "invert(1) hue-rotate(180deg) brightness(0.85)" : "none");
  return isDark;
}
