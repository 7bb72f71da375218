// A page's picture: the background, and on it the shapes of the black-and-white layer in the foreground's colours.

import { unpackBzz } from "./bzz";
import { type Chunk, Cursor, infoOf, type PageInfo } from "./djvuFile";
import { decodeIw44 } from "./iw44";
import { decodeJb2, type Shape, type Stamp } from "./jb2";

const mostDots = 12_000_000;
const greatestReduction = 8;
/** Behind sharp letters, colours may be so much coarser than the screen. */
const coarseness = 1.6;

type Pen = OffscreenCanvasRenderingContext2D;

/** How many dots of the scan, each way, make one of its picture, when it is shown at this share of its size. */
export function reductionFor({ width, height }: PageInfo, share: number): number {
  const least = Math.ceil(Math.sqrt((width * height) / mostDots));
  return Math.max(least, Math.min(greatestReduction, Math.floor(1.05 / share)));
}

export async function paintPage(chunks: Chunk[], reduction: number): Promise<OffscreenCanvas> {
  const info = infoOf(chunks);
  const [width, height] = [Math.ceil(info.width / reduction), Math.ceil(info.height / reduction)];
  const all = (...ids: string[]) => chunks.filter(({ id }) => ids.includes(id)).map(({ data }) => data);

  const [mask] = all("Sjbz");
  if (!mask && all("Smmr").length) throw new Error("The page is coded as a fax");

  /** Layers are whole fractions of the page, and lie in its lower left corner. */
  const drawColours = async (pen: Pen, wavelets: Uint8Array[], [photo]: Uint8Array[]) => {
    if (!wavelets.length && !photo) return;
    let fraction = 1;
    const layer = photo
      ? undefined
      : decodeIw44(wavelets, (coded) => {
          fraction = Math.max(1, Math.round(info.width / coded));
          return ((mask ? coarseness : 1) * reduction) / fraction;
        });
    const image = await createImageBitmap(
      layer ? new ImageData(layer.data, layer.width, layer.height) : new Blob([new Uint8Array(photo ?? [])]),
    );
    const scale = layer ? (layer.reduction * fraction) / reduction : width / image.width;
    const [wide, high] = [Math.max(width, image.width * scale), Math.max(height, image.height * scale)];
    pen.drawImage(image, 0, height - high, wide, high);
    image.close();
  };

  const page = info.turns % 2 ? penFor(height, width) : penFor(width, height);
  page.fillStyle = "white";
  page.fillRect(0, 0, page.canvas.width, page.canvas.height);
  page.translate(page.canvas.width / 2, page.canvas.height / 2);
  page.rotate((info.turns * Math.PI) / 2);
  page.translate(-width / 2, -height / 2);
  await drawColours(page, all("BG44", "BM44", "PM44"), all("BGjp"));

  if (mask) {
    const { stamps } = decodeJb2(mask, sharedShapes(all("Djbz")));
    const ink = penFor(width, height);
    const dots = ink.createImageData(width, height);
    stampAll(dots, stamps, paletteColours(all("FGbz")), info, reduction);
    ink.putImageData(dots, 0, 0);
    ink.globalCompositeOperation = "source-in";
    await drawColours(ink, all("FG44"), all("FGjp"));
    page.drawImage(ink.canvas, 0, 0);
  }
  return page.canvas;
}

export function penFor(width: number, height: number): Pen {
  // The dots are made and read by the processor: a detour over the graphics chip only costs time.
  const pen = new OffscreenCanvas(width, height).getContext("2d", { willReadFrequently: true });
  if (!pen) throw new Error("No canvas");
  return pen;
}

/** Neighbouring pages mostly use the same one. */
let lastDictionary: { offset: number; buffer: ArrayBufferLike; shapes: Shape[] } | undefined;

/** A dictionary may build on the one that comes after it. */
function sharedShapes([first, ...rest]: Uint8Array[]): Shape[] {
  if (!first) return [];
  const { byteOffset: offset, buffer } = first;
  if (lastDictionary?.offset !== offset || lastDictionary.buffer !== buffer)
    lastDictionary = { offset, buffer, shapes: decodeJb2(first, sharedShapes(rest)).library };
  return lastDictionary.shapes;
}

/** Blue, green and red of each stamp. */
function paletteColours([chunk]: Uint8Array[]): Uint8Array[] {
  if (!chunk) return [];
  const cursor = new Cursor(chunk);
  const hasChoices = cursor.number(1) & 0x80;
  const palette = cursor.take(3 * cursor.number(2));
  if (!hasChoices) return [];
  cursor.take(3);
  const choices = new Cursor(unpackBzz(chunk.subarray(cursor.at)));
  return Array.from({ length: choices.bytes.length >> 1 }, () => {
    const at = 3 * choices.number(2);
    return palette.subarray(at, at + 3);
  });
}

/** Each dot of the picture gets as much ink as the shapes cover of it. */
function stampAll(
  image: ImageData,
  stamps: Stamp[],
  colours: Uint8Array[],
  page: PageInfo,
  reduction: number,
) {
  const { data, width, height } = image;
  const share = Math.ceil(255 / reduction ** 2);
  const columns = Uint32Array.from({ length: page.width }, (_, x) => 4 * Math.floor(x / reduction));
  const spare = height * reduction - page.height;
  for (const [i, { shape, left, top }] of stamps.entries()) {
    const [blue = 0, green = 0, red = 0] = colours[i] ?? [];
    const { dots } = shape;
    const [firstColumn, endColumn] = [Math.max(0, left), Math.min(page.width, left + shape.width)];
    for (let y = Math.max(0, top); y < Math.min(page.height, top + shape.height); y++) {
      const row = 4 * width * Math.floor((y + spare) / reduction);
      const from = (y - top) * shape.width - left;
      for (let x = firstColumn; x < endColumn; x++) {
        if (!dots[from + x]) continue;
        const at = row + (columns[x] ?? 0);
        data[at] = red;
        data[at + 1] = green;
        data[at + 2] = blue;
        data[at + 3] = (data[at + 3] ?? 0) + share;
      }
    }
  }
}
