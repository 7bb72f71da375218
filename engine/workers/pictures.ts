// Converts picture formats that occur in Office files and that browsers don't support.

import { convertMetafileToImageData, getMetafileInfo } from "emf-converter/lite";
import { gunzipSync } from "fflate";
import { allocate } from "../book/memory";
import type { PictureOptions } from "../book/office/pictures";
import { fromSymbolFont, isSymbolFont } from "../book/office/symbols";
import { readTiff } from "../book/tiff";
import { serve } from "./serve";

const longestEdge = 1600;
/** Canvas pixels per CSS pixel, for high-resolution screens. */
const sharpness = 2;
/** Safari's canvases hold no more. */
const mostPixels = 4096 * 4096;

// Formulas are often metafiles that use the Symbol font, which few devices have: a sum sign would appear as "å". The
// library has no option for that, so the canvas's own method is replaced in this worker.
const { fillText } = OffscreenCanvasRenderingContext2D.prototype;
OffscreenCanvasRenderingContext2D.prototype.fillText = function withSigns(text, ...place) {
  const { font } = this;
  const family = font.match(/px "?([^",]+)/)?.[1] ?? "";
  if (isSymbolFont(family)) this.font = font.replace(/px .*/, "px serif");
  fillText.call(this, fromSymbolFont(text, family), ...place);
  this.font = font;
};

/** The canvas of the current drawing: the first one that the library creates. */
interface Ground {
  isWhite: boolean;
  canvas?: OffscreenCanvas;
  reads: number;
}

let ground: Ground | undefined;

self.OffscreenCanvas = class extends OffscreenCanvas {
  constructor(width: number, height: number) {
    super(width, height);
    if (!ground || ground.canvas) return;
    ground.canvas = this;
    const pen = ground.isWhite && this.getContext("2d", { willReadFrequently: true });
    if (!pen) return;
    pen.fillStyle = "white";
    pen.fillRect(0, 0, width, height);
    pen.fillStyle = "black";
  }
};

const { getImageData } = OffscreenCanvasRenderingContext2D.prototype;
OffscreenCanvasRenderingContext2D.prototype.getImageData = function counted(...place) {
  if (ground && this.canvas === ground.canvas) ground.reads++;
  return getImageData.apply(this, place);
};

async function draw(bytes: Uint8Array<ArrayBuffer>, options: PictureOptions): Promise<Blob | null> {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  const first = view.getUint32(0, true);
  if ((first & 0xffff) === 0x8b1f) {
    const out = allocate(view.getUint32(bytes.length - 4, true));
    gunzipSync(bytes, { out });
    return draw(out, options);
  }
  if (first === 0x002a4949 || first === 0x2a004d4d) return toPng(readTiff(bytes), options);
  if ([12, 40, 52, 56, 108, 124].includes(first)) return withBitmapHeader(bytes, view);
  const drawing = await drawMetafile(bytes, options);
  return drawing ? toPng(drawing, options) : photoIn(bytes);
}

let last: Promise<unknown> = Promise.resolve();

/** Only one drawing at a time, since they share this state. */
function inTurn<T>(work: () => Promise<T>): Promise<T> {
  const done = last.then(work, work);
  last = done;
  return done;
}

async function drawMetafile(bytes: Uint8Array, options: PictureOptions): Promise<ImageData | null> {
  const own = await getMetafileInfo(bytes);
  if (!own) return null;
  const wanted = Math.max(options.width || own.width, options.height || own.height) * sharpness;
  const edge = Math.round(Math.min(longestEdge, wanted));
  const convert = () =>
    convertMetafileToImageData(bytes, {
      dpiScale: Math.max(1, edge / Math.max(own.width, own.height)),
      maxWidth: edge,
      maxHeight: edge,
      maxCanvasDimension: 2 * longestEdge,
      gdiAntialias: true,
    });
  const image = await inTurn(async () => {
    ground = { isWhite: false, reads: 0 };
    const onNothing = await convert();
    // The final read is for the result. Earlier ones combine a bitmap with what is below it, where an
    // empty canvas must not count as black.
    if (ground.reads < 2) return onNothing;
    ground = { isWhite: true, reads: 0 };
    return convert();
  }).finally(() => (ground = undefined));
  return image && new ImageData(new Uint8ClampedArray(image.data), image.width, image.height);
}

/** Adds the BMP file header, whose 14 bytes are missing. It says where the pixel data begins. */
function withBitmapHeader(bytes: Uint8Array<ArrayBuffer>, view: DataView): Blob {
  const size = view.getUint32(0, true);
  const isOld = size === 12;
  const depth = view.getUint16(isOld ? 10 : 14, true);
  const colors = (isOld ? 0 : view.getUint32(32, true)) || (depth <= 8 ? 1 << depth : 0);
  const masks = size === 40 && view.getUint32(16, true) === 3 ? 12 : 0;
  const header = new DataView(new ArrayBuffer(14));
  header.setUint16(0, 0x424d);
  header.setUint32(2, 14 + bytes.length, true);
  header.setUint32(10, 14 + size + masks + colors * (isOld ? 3 : 4), true);
  return new Blob([header, bytes], { type: "image/bmp" });
}

/** PICT, the Macintosh's picture format, is not supported, but many such files only contain a JPEG. */
function photoIn(bytes: Uint8Array<ArrayBuffer>): Blob | null {
  const start = bytes.findIndex(
    (byte, i) => byte === 0xff && bytes[i + 1] === 0xd8 && bytes[i + 2] === 0xff && bytes[i + 3] === 0xe0,
  );
  return start < 0 ? null : new Blob([bytes.subarray(start)], { type: "image/jpeg" });
}

/** Stretched to the proportions that the document specifies. */
async function toPng(image: ImageData, { width, height, onPaper }: PictureOptions): Promise<Blob> {
  const shape = width && height ? width / height : image.width / image.height;
  const edge = Math.min(2 * longestEdge, Math.max(image.width, image.height));
  const side = (share: number) => edge * Math.min(1, share);
  const canvas = await paint(image, side(shape), side(1 / shape), onPaper);
  return canvas.convertToBlob();
}

/** A comic's page, for the app: with all its pixels, if the web view can draw as many. */
async function drawPage(tiff: Uint8Array<ArrayBuffer>): Promise<Blob> {
  const image = readTiff(tiff);
  const scale = Math.min(1, Math.sqrt(mostPixels / (image.width * image.height)));
  const canvas = await paint(image, image.width * scale, image.height * scale, true);
  return canvas.convertToBlob({ type: "image/jpeg", quality: 0.95 });
}

async function paint(
  image: ImageData,
  width: number,
  height: number,
  onPaper = false,
): Promise<OffscreenCanvas> {
  const canvas = new OffscreenCanvas(Math.max(1, Math.round(width)), Math.max(1, Math.round(height)));
  const context = canvas.getContext("2d");
  if (!context) throw new Error("No canvas");
  context.fillStyle = onPaper ? "white" : "transparent";
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.drawImage(await createImageBitmap(image), 0, 0, canvas.width, canvas.height);
  return canvas;
}

export const jobs = serve({ draw, drawPage });
