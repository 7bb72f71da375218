// Reads the size of a picture from its header, so that the page can be laid out before the picture is decoded.

export interface Size {
  width: number;
  height: number;
}

/** Holds the width and height of a picture that is not loaded yet. */
export const sizeMark = "data-pavrik-size";

/** Showing a picture takes 4 bytes for each pixel, however small its file is. */
const mostPixels = 100_000_000;

export const isTooLargeToShow = ({ width, height }: Size): boolean => width * height > mostPixels;

export function imageSize(bytes: Uint8Array): Size | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  try {
    if (view.getUint32(0) === 0x89504e47) return { width: view.getUint32(16), height: view.getUint32(20) };
    if (view.getUint32(0) === 0x47494638) {
      return { width: view.getUint16(6, true), height: view.getUint16(8, true) };
    }
    if (view.getUint16(0) === 0xffd8) return jpegSize(view);
    if (view.getUint32(4) === 0x66747970) return heifSize(view);
    if (view.getUint32(0) === 0x52494646 && view.getUint32(8) === 0x57454250) return webpSize(view);
  } catch {
    // The header is incomplete.
  }
  return null;
}

function jpegSize(view: DataView): Size | null {
  let turned = false;
  for (let at = 2; at < view.byteLength - 9; ) {
    if (view.getUint8(at) !== 0xff) return null;
    const marker = view.getUint8(at + 1);
    if (marker === 0xff) {
      at++;
      continue;
    }
    if (marker === 0xe1 && view.getUint32(at + 4) === 0x45786966) turned = isTurned(view, at + 10);
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
    if (isFrame) {
      const size = { width: view.getUint16(at + 7), height: view.getUint16(at + 5) };
      return turned ? { width: size.height, height: size.width } : size;
    }
    at += 2 + view.getUint16(at + 2);
  }
  return null;
}

/** Whether the Exif orientation turns the picture by 90 degrees. */
function isTurned(view: DataView, start: number): boolean {
  const little = view.getUint16(start) === 0x4949;
  const directory = start + view.getUint32(start + 4, little);
  const count = view.getUint16(directory, little);
  for (let i = 0; i < count; i++) {
    const entry = directory + 2 + i * 12;
    if (view.getUint16(entry, little) === 0x0112) return view.getUint16(entry + 8, little) >= 5;
  }
  return false;
}

/** AVIF and HEIC: the largest of the pictures in the file, since some are previews or tiles. */
function heifSize(view: DataView): Size | null {
  let largest: Size | null = null;
  for (let at = 8; at < view.byteLength - 16; at++) {
    if (view.getUint32(at) !== 0x69737065) continue;
    const size = { width: view.getUint32(at + 8), height: view.getUint32(at + 12) };
    if (!largest || size.width * size.height > largest.width * largest.height) largest = size;
  }
  return largest;
}

function webpSize(view: DataView): Size | null {
  const kind = view.getUint32(12);
  if (kind === 0x56503820) {
    return { width: view.getUint16(26, true) & 0x3fff, height: view.getUint16(28, true) & 0x3fff };
  }
  if (kind === 0x5650384c) {
    const bits = view.getUint32(21, true);
    return { width: (bits & 0x3fff) + 1, height: ((bits >> 14) & 0x3fff) + 1 };
  }
  if (kind === 0x56503858) {
    const read = (at: number) => view.getUint16(at, true) | (view.getUint8(at + 2) << 16);
    return { width: read(24) + 1, height: read(27) + 1 };
  }
  return null;
}
