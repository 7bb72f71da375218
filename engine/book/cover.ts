// A book's cover for the library: a data URL in a format that every image view supports. It is made in a hidden page,
// so nothing here may wait for layout or animation frames.

import { imageSize, isLightPicture, lightPage } from "../../src/kit/text/pictureHeader";
import type { PictureAnswer, PictureRequest } from "../protocol";
import { isTooLargeToShow, type Size } from "../view/imageSize";
import type { Book } from "./book";
import { isOutside, resolvePath } from "./links";
import { pictureType } from "./pictureType";

/** Used unchanged, unless their bytes or pixels would slow down the library's lists. */
const plainTypes = ["image/png", "image/jpeg", "image/gif", "image/webp"];
const largeFile = 1_000_000;
const longestEdge = 1600;
/** Small print is legible in an enlarged picture, and the app's window shows it soon. */
const enlargedPixels = lightPage / 2;
/** Of a drawing, whose longer edge becomes 1200. */
const drawingPixels = 1_000_000;
const patience = 10_000;
const xlink = "http://www.w3.org/1999/xlink";

/** Empty if the book has no readable cover. */
export async function coverUrl(book: Book): Promise<string> {
  for (const find of [() => book.cover(), () => frontPicture(book)]) {
    try {
      const picture = await find();
      if (picture?.size) return await toDataUrl(picture);
    } catch (error) {
      console.warn("Unreadable cover", error);
    }
  }
  return "";
}

/** The picture on the first page, if the page contains little else. */
async function frontPicture(book: Book): Promise<Blob | null> {
  const section = book.sections[0];
  const body = (await section?.load())?.querySelector("body, svg");
  if (!section || !body || (body.textContent ?? "").trim().length > 200) return null;
  const source = pictureSource(body.querySelector("img, image"));
  const picture = source ? await pictureAt(book, section.href, source) : null;
  if (!picture) return null;
  const head = new Uint8Array(await picture.slice(0, 65_536).arrayBuffer());
  if (pictureType(head) === "image/svg+xml") return picture;
  const size = imageSize(head);
  // Smaller pictures are probably a publisher's logo or an ornament.
  return size && size.width >= 200 && size.height >= 250 ? picture : null;
}

export function pictureSource(picture: Element | null): string | null {
  if (!picture) return null;
  return picture.getAttribute("src") ?? picture.getAttribute("href") ?? picture.getAttributeNS(xlink, "href");
}

async function pictureAt(book: Book, base: string, source: string): Promise<Blob | null> {
  if (source.startsWith("data:image/")) return (await fetch(source)).blob();
  return isOutside(source) ? null : book.resource(resolvePath(base, source).path);
}

/**
 * A picture as a data URL, for the app's own window. SVGs are rasterised, since not every image view supports them, and
 * what would hold up the window is drawn anew.
 */
export async function pictureUrl(picture: Blob): Promise<string> {
  const typed = await withType(picture);
  if (typed.type === "image/svg+xml") return drawSvg(await typed.text());
  const bytes = new Uint8Array(await typed.arrayBuffer());
  if (isLightPicture(bytes, lightPage)) return readAsUrl(typed);
  refuseTooLarge(bytes);
  return drawSmaller(typed, ({ width, height }) => Math.sqrt(enlargedPixels / (width * height)));
}

export async function withType(picture: Blob): Promise<Blob> {
  const bytes = new Uint8Array(await picture.arrayBuffer());
  return new Blob([bytes], { type: pictureType(bytes) });
}

async function toDataUrl(picture: Blob): Promise<string> {
  const typed = await withType(picture);
  const { type, size } = typed;
  if (type === "image/svg+xml") return drawAside(typed);
  const pixels = refuseTooLarge(new Uint8Array(await typed.arrayBuffer()));
  const isSmall = size < largeFile && Math.max(pixels.width, pixels.height) <= 2 * longestEdge;
  if (plainTypes.includes(type) && isSmall) return readAsUrl(typed);
  return drawSmaller(typed, ({ width, height }) => longestEdge / Math.max(width, height));
}

/**
 * Draws a cover in the frame that the app has for heavy pictures: a drawing may never get ready, and the import would
 * give up the whole book.
 */
async function drawAside(drawing: Blob): Promise<string> {
  const frame = Object.assign(document.createElement("iframe"), { src: "picture.html", hidden: true });
  frame.setAttribute("sandbox", "allow-scripts");
  const request: PictureRequest = { picture: await drawing.arrayBuffer(), mostPixels: drawingPixels };
  const stop = new AbortController();
  try {
    return await new Promise((resolve, reject) => {
      const hear = ({ source, data }: MessageEvent<PictureAnswer>) => {
        if (source !== frame.contentWindow) return;
        if (data.drawn) resolve(readAsUrl(new Blob([data.drawn], { type: "image/png" })));
        else reject(new Error(data.problem));
      };
      window.addEventListener("message", hear, { signal: stop.signal });
      frame.onload = () => frame.contentWindow?.postMessage(request, "*", [request.picture]);
      setTimeout(() => reject(new Error("The drawing takes too long")), patience);
      document.body.append(frame);
    });
  } finally {
    stop.abort();
    frame.remove();
  }
}

/** Answers the picture's size, which is zero if its header does not tell it. */
function refuseTooLarge(picture: Uint8Array): Size {
  const size = imageSize(picture) ?? { width: 0, height: 0 };
  if (isTooLargeToShow(size)) throw new Error(`A picture of ${size.width} × ${size.height} pixels`);
  return size;
}

/** As a JPEG. Nothing is enlarged. */
export async function drawSmaller(picture: Blob, scaleOf: (size: Size) => number): Promise<string> {
  const image = await createImageBitmap(picture);
  const scale = Math.min(1, scaleOf(image));
  return draw(image, image.width * scale, image.height * scale, "image/jpeg");
}

export function readAsUrl(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(blob);
  });
}

function draw(image: CanvasImageSource, width: number, height: number, type: string): string {
  const canvas = document.createElement("canvas");
  canvas.width = Math.max(1, Math.round(width));
  canvas.height = Math.max(1, Math.round(height));
  const context = canvas.getContext("2d");
  if (!context) throw new Error("No canvas");
  // SVGs are made for white paper, but the library's background may be dark.
  context.fillStyle = "white";
  context.fillRect(0, 0, canvas.width, canvas.height);
  // The usual quality leaves out lines when a scan becomes much smaller.
  context.imageSmoothingQuality = "high";
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL(type, 0.85);
}

export async function drawSvg(text: string, edge = 1200): Promise<string> {
  const doc = new DOMParser().parseFromString(text, "image/svg+xml");
  const root = doc.documentElement;
  const sources = [...doc.querySelectorAll("image")].map(pictureSource);
  // An SVG that is displayed as an image can't load other files, so it would be empty.
  if (sources.some((source) => source && !source.startsWith("data:")))
    throw new Error("An incomplete drawing");
  const [, , boxWidth = 0, boxHeight = 0] = (root.getAttribute("viewBox") ?? "").split(/[\s,]+/).map(Number);
  const width = boxWidth || Number.parseFloat(root.getAttribute("width") ?? "") || 600;
  const height = boxHeight || Number.parseFloat(root.getAttribute("height") ?? "") || 800;
  const scale = edge / Math.max(width, height);
  // An SVG without a `viewBox` does not scale.
  if (!boxWidth) root.setAttribute("viewBox", `0 0 ${width} ${height}`);
  root.setAttribute("width", String(width * scale));
  root.setAttribute("height", String(height * scale));
  const image = new Image();
  const loaded = new Promise((resolve, reject) => {
    image.onload = resolve;
    image.onerror = () => reject(new Error("The drawing can't be shown"));
  });
  image.src = `data:image/svg+xml,${encodeURIComponent(new XMLSerializer().serializeToString(doc))}`;
  await loaded;
  return draw(image, width * scale, height * scale, "image/png");
}
