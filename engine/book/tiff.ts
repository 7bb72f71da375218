// Reads the first picture of a TIFF file. The library that decodes it believes every number in the file, so the sizes
// are checked here before. It would also follow the list of pictures to its end, which a damaged file may not have.

import { inflateSync } from "fflate";
import { decode, decodeImage, type IFD, toRGBA8 } from "utif2";
import { imageSize } from "../../src/kit/text/pictureHeader";
import { allocate, claim } from "./memory";

/** Bytes for each value, by its type: numbers, and bytes without a meaning. Nothing else tells of pixels. */
const valueSizes: Record<number, number> = { 1: 1, 3: 2, 4: 4, 7: 1 };

/** Four bytes for each are claimed several times while it is drawn. */
const mostPixels = 50_000_000;

const jpeg = [6, 7];
const deflated = [8, 32946];
/** How the pixels can be packed. The library also knows cameras' own ways, which check nothing. */
const packings = [1, 2, 3, 4, 5, 32773, ...jpeg, ...deflated];

// For the colours of print, the library looks for another one there, which workers lack.
Reflect.set(globalThis, "window", globalThis);

// In a damaged fax, a line may not end where it should, and would grow until the memory is full.
let longestLine = 0;
Object.assign(decode, {
  _addNtimes(line: number[], count: number, value: number) {
    for (let i = 0; i < count && line.length <= longestLine; i++) line.push(value);
  },
});

/** Changes the file's bytes. */
export function readTiff(file: Uint8Array<ArrayBuffer>): ImageData {
  const page = firstPage(file);
  const isPhoto = valuesOf(page, 259)[0] === 7;
  // The library unpacks photos to three colours, grey ones and those with four channels as well.
  if (isPhoto) Object.assign(page, { t258: [8, 8, 8], t277: [3] });
  const value = (tag: number, usual: number) => valuesOf(page, tag)[0] ?? usual;
  const [width, height, packing] = [value(256, 0), value(257, 0), value(259, 1)];
  // Without tiles, its parts are strips of some lines.
  const partWidth = value(322, width);
  const partHeight = value(323, Math.min(value(278, height), height));
  if (!width || !height || !partWidth || !partHeight || !packings.includes(packing))
    throw new Error("A TIFF without a readable picture");
  if (width * height > mostPixels) throw new RangeError("The picture is too large");
  const depth = value(258, 1) * value(277, 1);
  const partSize = Math.ceil((partWidth * depth) / 8) * partHeight;
  claim(Math.ceil((width * depth) / 8) * height);
  if (page.t322) claim(partSize);
  longestLine = partWidth;
  const starts = valuesOf(page, page.t324 ? 324 : 273);
  if (jpeg.includes(packing)) {
    // Padded to whole blocks.
    const most = (partWidth + 16) * (partHeight + 16);
    const sizes = starts.map((start) => imageSize(file.subarray(start)));
    if (sizes.some((size) => size && size.width * size.height > most))
      throw new Error("A part of the picture is larger than its place");
  }
  const bytes = deflated.includes(packing) ? inflate(file, page, starts, partSize) : file;
  decodeImage(bytes.buffer, page);
  if (isPhoto) page.t262 = [2];
  return new ImageData(new Uint8ClampedArray(toRGBA8(page)), width, height);
}

function valuesOf(page: IFD, tag: number): number[] {
  const values = page[`t${tag}`];
  return typeof values === "object" ? Array.from(values, Number) : [];
}

/** Leaves nothing in the file's list of pictures but the first, with what is known of its pixels. */
function firstPage(file: Uint8Array<ArrayBuffer>): IFD {
  const view = new DataView(file.buffer);
  const isLittle = view.getUint16(0) === 0x4949;
  const start = view.getUint32(4, isLittle) + 2;
  const end = start + 12 * view.getUint16(start - 2, isLittle);
  for (let entry = start; entry < end; entry += 12) {
    const [tag, type] = [view.getUint16(entry, isLittle), view.getUint16(entry + 2, isLittle)];
    const size = view.getUint32(entry + 4, isLittle) * (valueSizes[type] ?? Number.POSITIVE_INFINITY);
    const isInside = size <= 4 || view.getUint32(entry + 8, isLittle) + size <= file.length;
    // Among the others are lists of further pictures.
    if (isInside && tag >= 254 && tag <= 532 && tag !== 330) continue;
    file.fill(0, entry, entry + 12);
    view.setUint16(entry + 2, 1, isLittle);
  }
  file.fill(0, end, end + 4);
  const [page] = decode(file.buffer);
  if (!page) throw new Error("A TIFF without a picture");
  return page;
}

/** Unpacks the parts, each into a place of the size that it should have, and changes the page as if they had been plain. */
function inflate(file: Uint8Array, page: IFD, starts: number[], partSize: number): Uint8Array<ArrayBuffer> {
  const headSize = 8;
  const bytes = allocate(headSize + starts.length * partSize);
  bytes.set(file.subarray(0, headSize));
  const lengths = valuesOf(page, page.t324 ? 325 : 279);
  const places = starts.map((start, at) => {
    const place = headSize + at * partSize;
    // Two bytes before it name the packing, and four behind it are a checksum.
    const packed = file.subarray(start + 2, start + (lengths[at] ?? 0) - 4);
    inflateSync(packed, { out: bytes.subarray(place, place + partSize) });
    return place;
  });
  const isTiled = page.t324 !== undefined;
  page.t259 = [1];
  page[isTiled ? "t324" : "t273"] = places;
  page[isTiled ? "t325" : "t279"] = places.map(() => partSize);
  return bytes;
}
