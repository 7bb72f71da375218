// Composes a page from two pictures: the background, and the bitonal shapes in the foreground's colours.

import { unpackBzz } from "./bzz";
import { type Chunk, Cursor, infoOf, type PageInfo } from "./djvuFile";
import { decodeIw44 } from "./iw44";
import { decodeJb2, type Shape, type Stamp } from "./jb2";

/** Behind sharp text, the background may have this much less resolution than the screen. */
const coarseness = 1.6;

/** Aligned with the page's lower left corner; may extend slightly beyond the other edges. */
export interface Picture {
  image: ImageBitmap;
  /** How many pixels of the scan, in each direction, correspond to one of the picture's. */
  scale: number;
}

/** From the bottom layer to the top one. */
export async function picturesOf(chunks: Chunk[], reduction: number): Promise<Picture[]> {
  const info = infoOf(chunks);
  const all = (...ids: string[]) => chunks.filter(({ id }) => ids.includes(id)).map(({ data }) => data);
  const [mask] = all("Sjbz");
  if (!mask && all("Smmr").length) throw new Error("The page is coded as a fax");

  /** The resolution of a colour layer is an integer fraction of the page's. */
  const coloursOf = async (wavelets: Uint8Array[], [photo]: Uint8Array[]) => {
    const fractionOf = (width: number) => Math.max(1, Math.round(info.width / width));
    if (photo) {
      const dots = await dotsOfPhoto(photo);
      return { dots, scale: fractionOf(dots.width) };
    }
    if (!wavelets.length) return undefined;
    let fraction = 1;
    const layer = decodeIw44(wavelets, (coded) => {
      fraction = fractionOf(coded);
      return ((mask ? coarseness : 1) * reduction) / fraction;
    });
    return { dots: new ImageData(layer.data, layer.width, layer.height), scale: fraction * layer.reduction };
  };

  const layers = [await coloursOf(all("BG44", "BM44", "PM44"), all("BGjp"))];
  if (mask) {
    const { stamps } = decodeJb2(mask, sharedShapes(all("Djbz")));
    const ink = new ImageData(Math.ceil(info.width / reduction), Math.ceil(info.height / reduction));
    stampAll(ink, stamps, paletteColours(all("FGbz")), info, reduction);
    const front = await coloursOf(all("FG44"), all("FGjp"));
    if (front) dye(ink, front.dots, reduction / front.scale);
    layers.push({ dots: ink, scale: reduction });
  }
  return Promise.all(
    layers
      .flatMap((layer) => layer ?? [])
      .map(async ({ dots, scale }) => ({ image: await createImageBitmap(dots), scale })),
  );
}

async function dotsOfPhoto(bytes: Uint8Array): Promise<ImageData> {
  const image = await createImageBitmap(new Blob([bytes.slice()]));
  const pen = new OffscreenCanvas(image.width, image.height).getContext("2d");
  if (!pen) throw new Error("No canvas");
  pen.drawImage(image, 0, 0);
  return pen.getImageData(0, 0, image.width, image.height);
}

/** Colours the ink by the foreground layer; `step` converts between their resolutions. */
function dye({ data, width, height }: ImageData, colours: ImageData, step: number): void {
  const source = colours.data;
  const lastColumn = colours.width - 1;
  for (let y = 0; y < height; y++) {
    const row = colours.width * Math.max(0, colours.height - 1 - Math.floor((height - y - 0.5) * step));
    for (let x = 0, at = 4 * y * width; x < width; x++, at += 4) {
      if (!data[at + 3]) continue;
      const from = 4 * (row + Math.min(lastColumn, Math.floor((x + 0.5) * step)));
      for (let i = 0; i < 3; i++) data[at + i] = source[from + i] ?? 0;
    }
  }
}

/** Cached, since successive pages usually share a dictionary. */
let lastDictionary: { offset: number; buffer: ArrayBufferLike; shapes: Shape[] } | undefined;

/** A dictionary may include another one. */
function sharedShapes([first, ...rest]: Uint8Array[]): Shape[] {
  if (!first) return [];
  const { byteOffset: offset, buffer } = first;
  if (lastDictionary?.offset !== offset || lastDictionary.buffer !== buffer)
    lastDictionary = { offset, buffer, shapes: decodeJb2(first, sharedShapes(rest)).library };
  return lastDictionary.shapes;
}

/** The colour of each shape on the page, in BGR order. */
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

/**
 * Scales the shapes down: the opacity of each pixel is the part of it that a shape covers. Later
 * shapes are drawn over earlier ones.
 */
function stampAll(
  { data, width, height }: ImageData,
  stamps: Stamp[],
  colours: Uint8Array[],
  page: PageInfo,
  reduction: number,
) {
  const columns = Uint32Array.from({ length: page.width }, (_, x) => Math.floor(x / reduction));
  const spare = height * reduction - page.height;
  /** How many scan pixels of the current row the shape covers. */
  const covered = new Uint16Array(width);
  for (const [i, { shape, left, top }] of stamps.entries()) {
    const [blue = 0, green = 0, red = 0] = colours[i] ?? [];
    const [firstColumn, endColumn] = [Math.max(0, left), Math.min(page.width, left + shape.width)];
    const dye = (row: number) => {
      for (let x = columns[firstColumn] ?? width; x <= (columns[endColumn - 1] ?? -1); x++) {
        const share = (covered[x] ?? 0) / reduction ** 2;
        if (!share) continue;
        covered[x] = 0;
        const at = 4 * (row * width + x);
        const below = Math.min((data[at + 3] ?? 0) / 255, 1 - share);
        const mix = (old = 0, own: number) => (old * below + own * share) / (below + share);
        data[at] = mix(data[at], red);
        data[at + 1] = mix(data[at + 1], green);
        data[at + 2] = mix(data[at + 2], blue);
        data[at + 3] = Math.ceil(255 * (below + share));
      }
    };
    const endRow = Math.min(page.height, top + shape.height);
    for (let y = Math.max(0, top); y < endRow; y++) {
      const row = Math.floor((y + spare) / reduction);
      const from = (y - top) * shape.width - left;
      for (let x = firstColumn; x < endColumn; x++) {
        const column = columns[x] ?? 0;
        if (shape.dots[from + x]) covered[column] = (covered[column] ?? 0) + 1;
      }
      if (y + 1 === endRow || Math.floor((y + 1 + spare) / reduction) !== row) dye(row);
    }
  }
}
